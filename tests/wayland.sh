#!/usr/bin/env bash
# wayland.sh QV40RUN BOOKFILE: what has been written is kept when a desktop without X11 ends. It is shown on a display
# that nobody sees.
set -euo pipefail
. "$(dirname "$0")/unseen_display.sh"
program=$1 bookfile=$2
need weston
echo 'draw field from 300,300 to 3000,1500; name of selection = "words"
script of this page = "to handle enterPage" & CRLF & "text of field ""words"" = ""Dear Ann""" & CRLF & "end"' >making.txt
"$bookfile" make letter.qvn making.txt

open_display openbox "#336699" 1000x700
export XDG_CONFIG_HOME=$PWD/settings XDG_RUNTIME_DIR=$PWD/runtime
mkdir -m 700 runtime
weston --backend=x11-backend.so --shell=kiosk-shell.so --socket=desktop >weston.txt 2>&1 &
weston=$!
soon test -S runtime/desktop
DISPLAY= WAYLAND_DISPLAY=desktop "$program" letter.qvn 2>errors.txt &
quorvane=$!
beside_page() { import -window root -crop 1x1+100+200 -depth 8 -format '%[hex:p{0,0}]' info:; }
is_shown() { [ "$(beside_page)" = 808080 ]; }
soon is_shown
kill $weston
has_ended() { ! kill -0 $quorvane 2>/dev/null; }
soon has_ended
echo 'expect "Dear Ann" text of field "words"' >found.scenario
"$program" --scenario found.scenario LETTER-unsaved.qvn
