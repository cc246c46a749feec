#!/usr/bin/env bash
# drag.sh BUILD: processor time for each step of the mouse, while a window of a book is dragged over a page with
# 1,000 shapes on a desktop that nobody sees. 60 steps a second leave 16 ms for each.
set -euo pipefail
build=$(realpath "$1")
cd "$(mktemp -d)"
trap 'kill $(jobs -p) 2>/dev/null || true; rm -r "$PWD"' EXIT
cat >shapes.txt <<'END'
step i from 0 to 999
  x = (i mod 40) * 210 + 20
  y = (i div 40) * 225 + 20
  sysRgbFill = (i * 37) mod 255, (i * 91) mod 255, (i * 53) mod 255
  draw ellipse from x,y to x + 260, y + 260
end step
new viewer
name of it = "palette"
defaultPage of viewer "palette" = "page 1"
autoSize of viewer "palette" = false
defaultClientSize of viewer "palette" = 2880,1440
script of this book = "to handle enterBook" & CRLF & "show viewer ""palette"" at 400,300" & CRLF & "end"
END
"$build/bin/bookfile" make shapes.qvn shapes.txt

exec 3>display
Xvfb -displayfd 3 -screen 0 1280x900x24 -nolisten tcp -noreset 2>/dev/null &
until [ -s display ]; do sleep 0.1; done
export DISPLAY=":$(cat display)" HOME=$PWD
openbox 2>/dev/null &
until xprop -root _NET_SUPPORTING_WM_CHECK | grep -q 'window id'; do sleep 0.1; done
"$build/bin/QV40RUN" shapes.qvn 2>/dev/null &
program=$!
until xdotool search --onlyvisible --class quorvane >/dev/null 2>&1; do sleep 0.1; done
sleep 2

used() { awk -v tick="$(getconf CLK_TCK)" '{ print ($14 + $15) * 1000 / tick }' /proc/$program/stat; }
before=$(used)
{
    echo "mousemove 500 310 mousedown 1"
    for i in {1..200} {199..0}; do echo "mousemove $((500 + i)) $((310 + i / 2))"; echo "sleep 0.016"; done
    echo "mouseup 1"
} | xdotool -
awk -v from="$before" -v to="$(used)" 'BEGIN { printf "%.1f ms a step\n", (to - from) / 400 }'
