#!/usr/bin/env bash
# full_screen.sh QV40RUN BOOKFILE: a book that fills the screen when it opens goes on doing so, also where a window that
# stays on top has gone behind it. On a display that nobody sees.
set -euo pipefail
. "$(dirname "$0")/unseen_display.sh"

colour_is() { [ "$(import -window root -crop "1x1+$1+$2" -depth 8 txt:- | grep -o '#[0-9A-F]\{6\}')" = "$3" ]; }
readonly blue="#0000FF" red="#FF0000" white="#FFFFFF"

cat > slide.txt <<'END'
borderStyle of mainWindow = none; captionBar of mainWindow = none; matColor of mainWindow = red
name of this page = "slide"; rgbFill of this background = 0,0,255
send newBackground; name of this page = "clock"; send first
new viewer; name of it = "clock"; defaultPage of viewer "clock" = "page ""clock"""; defaultPosition of viewer "clock" = 450,300
alwaysOnTop of viewer "clock" = true
openFile "slide.script"; readFile "slide.script" for 32000; closeFile "slide.script"; script of this book = it
END
cat > slide.script <<'END'
to handle enterBook
  state of mainWindow = maximized
  hide menuBar
  forward
end
to handle keyDown pressed1
  if pressed1 = keyC
    state of mainWindow = normal; bounds of mainWindow = 0,0,1000,700
    show viewer "clock"
    parentWindow of viewer "clock" = null
  else
    rgbFill of parent of page "slide" = 255,255,255
  end if
end
END
"$2" make slide.qvn slide.txt
open_display openbox "#336699" 1000x700
"$1" slide.qvn 2>errors.txt &
soon colour_is 5 5 $red
sleep 1.5 # what the desktop does to a new window is told after a second
colour_is 995 695 $red || fail "It has become small again."

xdotool key c
soon colour_is 600 302 "#000080" # the caption of the clock
xdotool mousemove 300 200 click 1
soon colour_is 600 302 $blue
xdotool key x
soon colour_is 300 200 $white
soon colour_is 600 302 $white
