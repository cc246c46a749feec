#!/usr/bin/env bash
# kept_place.sh QV40RUN BOOKFILE: a window whose script puts it back when the user moves it is there on the desktop, too,
# and the mouse meets what it points at. On a display that nobody sees.
set -euo pipefail
. "$(dirname "$0")/unseen_display.sh"

cat >book.script <<'END'
to handle windowMoved
  position of mainWindow = 100,100
end
to handle buttonClick
  caption of mainWindow = "Clicked"
end
END
cat >book.txt <<'END'
draw button from 0,0 to 9000,6000
openFile "book.script"; readFile "book.script" for 32000; closeFile "book.script"; script of this book = it
END
"$2" make book.qvn book.txt
open_display openbox "#336699" 1000x700
"$1" book.qvn 2>errors.txt &
find_window() { window=$(xdotool search --onlyvisible --name "$1" 2>/dev/null); }
soon find_window 'Quorvane - BOOK'
xdotool windowactivate --sync "$window"
is_at() { xdotool getwindowgeometry "$window" | grep -q "Position: $1 "; }
soon is_at 100,100
for place in "300 200" "300 200" "250 150"; do
    xdotool windowmove "$window" $place
    sleep 0.5
    soon is_at 100,100
done
xdotool mousemove --window "$window" 40 60 click 1
soon find_window '^Clicked'
