#!/usr/bin/env bash
# desktop.sh DEMO: the demo program in a real window, used by keys and mouse of a display that nobody sees.
set -euo pipefail
for tool in Xvfb xdotool xclip; do
    command -v $tool >/dev/null || { echo "$tool is not installed (tools/prepare developers)"; exit 77; }
done

fail() { echo "$1"; cat errors.txt; exit 1; }
soon() { # waits until a command succeeds
    for _ in {1..300}; do "$@" && return; sleep 0.1; done
    fail "This never came true: $*"
}
title_is() { [ "$(xdotool getwindowname "$window" 2>/dev/null)" = "$1" ]; }

exec 3>display.txt
Xvfb -displayfd 3 -screen 0 1280x900x24 -nolisten tcp 2>xvfb.txt &
trap 'kill $(jobs -p) 2>/dev/null || true' EXIT
soon test -s display.txt
export DISPLAY=":$(cat display.txt)"

# Sanitizer builds also see what a library below SDL never frees.
echo "leak:libdbus-1.so" >leaks.txt
export LSAN_OPTIONS="suppressions=$PWD/leaks.txt:print_suppressions=0"

XDG_CONFIG_HOME=$PWD/settings "$1" 2>errors.txt &
demo=$!
found() { window=$(xdotool search --onlyvisible --name '^Demo$' 2>/dev/null); }
soon found
xdotool windowfocus --sync "$window"

# Keys: the menu by Alt, a letter in it, Enter for the default button.
xdotool key alt+w key q key Return
soon title_is "Demo - Yes"

# The mouse, after the window has got another size.
xdotool windowsize --sync "$window" 700 500
xdotool mousemove --window "$window" 80 32 click 1 mousemove --window "$window" 80 86 click 1 key n
soon title_is "Demo - No"

# The clipboard: what another program has copied last is there when the user comes back.
copied_is() { [ "$(xclip -selection clipboard -o 2>/dev/null)" = "$1" ]; }
root=$(xdotool search --maxdepth 0 --name '')
xdotool key alt+w key e
for text in one two three; do
    xdotool windowfocus --sync "$root"
    printf %s $text | xclip -selection clipboard
    xdotool windowfocus --sync "$window" key Home key shift+End key ctrl+v key "1" key Home key shift+End key ctrl+c
    soon copied_is ${text}1
done
xdotool key Escape

xdotool key alt+F4
wait $demo || fail "The program has ended with code $?."

# The end of the user's session, or \`kill\`, is a request to close.
XDG_CONFIG_HOME=$PWD/settings "$1" 2>errors.txt &
demo=$!
soon found
kill -TERM $demo
wait $demo || fail "The program has ended with code $? when it was asked to close."
