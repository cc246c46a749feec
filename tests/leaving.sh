#!/usr/bin/env bash
# leaving.sh QV40RUN BOOKFILE: users leave by the mouse alone, whatever a book does, and find everything as it was
# when they come back from another program. On a display that nobody sees; its pictures stay to be looked at.
set -euo pipefail
. "$(dirname "$0")/unseen_display.sh"
need xev

readonly active="#000080" desktop="#336699"

make_book() { # its name, and its script from the input
    cat >"$1.txt"
    echo "openFile \"$1.txt\"; readFile \"$1.txt\" for 32000; closeFile \"$1.txt\"; script of this book = it; send fill" >making.txt
    "$bookfile" make "$1.qvn" making.txt
}
program=$1 bookfile=$2
make_book busy <<'END'
to handle fill
  draw button from 200,200 to 1800,700; script of selection = "to handle buttonClick" & CRLF & "while true" & CRLF & "x = 1" & CRLF & "end" & CRLF & "end"
  draw button from 200,900 to 1800,1400; script of selection = "to handle buttonClick" & CRLF & "pause 30000 seconds" & CRLF & "end"
end
END
make_book endless <<'END'
to handle fill
end
to handle enterBook
  while true
    x = 1
  end
end
END
make_book stubborn <<'END'
to handle fill
end
to handle exit
end
END
make_book wide <<'END'
to handle fill
  draw button from 200,200 to 1800,700
  script of selection = "to handle buttonClick" & CRLF & "send openWide" & CRLF & "end"
  new viewer
  name of it = "wide"
end
to handle openWide
  show viewer "wide"
  bounds of viewer "wide" = 0,0,30000,30000
  pause 50
  hide viewer "wide"
  caption of mainWindow = "seen"
end
END
make_book desk <<'END'
to handle fill
  name of this page = "desk"
  draw field from 200,2500 to 5000,4000; name of selection = "notes"
  send newBackground; size of this background = 3000,1500; name of this page = "login"
  draw field from 200,200 to 1800,600; name of selection = "who"
  send newPage; name of this page = "tools"
  draw button from 200,200 to 1300,600
  script of selection = "to handle buttonClick" & CRLF & "in mainWindow" & CRLF & "fxWipe left slow to page ""login""" & CRLF & "caption of mainWindow = text of field ""who"" && ""after"" && text of field ""notes"" of page ""desk""" & CRLF & "end" & CRLF & "end"
  send first
  send makeViewer "login", "20,30"
  send makeViewer "tools", "20,300"
  revertFocus of viewer "tools" = true
end
to handle makeViewer called, place
  new viewer
  name of it = called
  defaultPage of viewer called = "page """ & called & """"
  defaultPosition of viewer called = place
end
to handle enterBook
  show viewer "login" as modal
  caption of mainWindow = "Hello" && text of field "who" of page "login"
  show viewer "tools" as notActive
end
END

open_display openbox "$desktop" 1000x700
export XDG_CONFIG_HOME=$PWD/settings
xev -geometry 100x100+880+580 -name other >/dev/null &

has_window() { window=$(xdotool search --onlyvisible --name "$1" 2>/dev/null); } # not when one goes meanwhile
soon has_window '^other$'
other=$window
colour_is() { [ "$(import -window root -crop "1x1+$1+$2" -depth 8 txt:- | grep -o '#[0-9A-F]\{6\}')" = "$3" ]; }
click() { xdotool mousemove "$1" "$2" click --repeat "${3:-1}" 1; }
open_book() {
    "$program" "$1.qvn" 2>errors.txt &
    quorvane=$!
    soon has_window "$2"
    soon colour_is 300 148 $active
}
has_ended() { ! kill -0 $quorvane 2>/dev/null; }
readonly menu_box="220 148" yes="454 390"
is_asked() { colour_is 635 302 $active; }
agree() { soon is_asked; import -window root "$1.png"; click $yes; soon colour_is 300 148 $active; }

# Scripts that go on and on.
open_book busy BUSY
for button in "270 210" "270 256"; do
    click $button
    sleep 0.3
    click $menu_box
    agree "busy-${button% *}"
done
click $menu_box 2
soon has_ended

# A book that never opens.
open_book endless ENDLESS
click $menu_box
agree endless
click $menu_box 2
soon has_ended

# One that refuses to close.
open_book stubborn STUBBORN
click $menu_box 2
sleep 1
click $menu_box 2
soon is_asked
import -window root stubborn.png
click $yes
soon has_ended

# One with a window that is larger than the desktop can bear.
open_book wide WIDE
click 270 210
soon has_window '^seen$'
click $menu_box 2
soon is_asked
xdotool key n
soon has_ended

# To another program and back by Alt+Tab: during a login, beside a tool window, and in the middle of an effect.
go_away() { xdotool windowactivate --sync "$other"; }
title_is() { has_window "^$1\$"; }
"$program" desk.qvn 2>errors.txt &
quorvane=$!
soon colour_is 100 42 $active
go_away
soon colour_is 100 42 "#FFFFFF"
xdotool key alt+Tab
soon colour_is 100 42 $active
xdotool type Ann
click 32 42 2
soon title_is "Hello Ann"

click 300 400
xdotool type "some words"
import -window root tools.png
go_away
soon colour_is 180 340 $desktop
xdotool key alt+Tab
soon colour_is 180 340 "#FFFFFF"
xdotool type " more"
click 82 358
sleep 0.5
import -window root effect.png
go_away
xdotool key alt+Tab
soon title_is "Ann after some words more"
import -window root end.png
xdotool windowactivate --sync "$window" key alt+F4
soon is_asked
xdotool key n
soon has_ended
