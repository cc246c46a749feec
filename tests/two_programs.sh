#!/usr/bin/env bash
# two_programs.sh QV40RUN: objects and pages go over the clipboard from one program to another that was started by
# itself, on a display that nobody sees. Other programs get a photograph as a picture.
set -euo pipefail
for tool in Xvfb openbox xdotool xclip identify; do
    command -v $tool >/dev/null || { echo "$tool is not installed (tools/prepare desktop)"; exit 77; }
done
program=$1
soon() { # waits until a command succeeds
    for _ in {1..300}; do
        "$@" && return
        sleep 0.1
    done
    cat errors-*.txt
    echo "This never came true: $*"
    exit 1
}
rm -rf ./*
cp "$(dirname "$0")"/../graphics/readers/samples/photo.jpg .

# Both books do the same when a letter is typed: copy, or paste and tell what is on the page then.
cat >make.scenario <<'END'
script draw button from 300,300 to 1800,900; importGraphic "photo.jpg"
script script of this book = "to handle keyChar letter" & CRLF & "conditions" & CRLF & "when letter = 97" & CRLF & "send selectAll; send copy" & CRLF & "when letter = 98" & CRLF & "select item 2 of objects of this page; send copy" & CRLF & "when letter = 99" & CRLF & "send selectPage; send copy" & CRLF & "else" & CRLF & "send paste" & CRLF & "end conditions" & CRLF & "createFile ""told.txt""; writeFile itemCount(objects of this page) && pageCount of this book to ""told.txt""; closeFile ""told.txt""" & CRLF & "end"
script select null; save as "from.qvn", true
script send selectAll; send clear
script save as "to.qvn", true
END
"$program" --scenario make.scenario

exec 3>display.txt
Xvfb -displayfd 3 -screen 0 1280x900x24 -nolisten tcp -noreset 2>xvfb.txt &
trap 'kill $(jobs -p) 2>/dev/null || true' EXIT
soon test -s display.txt
export DISPLAY=":$(cat display.txt)" HOME=$PWD
openbox 2>openbox.txt &
managed() { xprop -root _NET_SUPPORTING_WM_CHECK | grep -q 'window id'; }
soon managed
for book in from to; do
    XDG_CONFIG_HOME=$PWD/settings "$program" $book.qvn 2>errors-$book.txt &
    soon xdotool search --onlyvisible --name "${book^^}.QVN" >/dev/null
done

told_is() { [ "$(cat told.txt 2>/dev/null)" = "$1" ]; }
type_in() { # a book, a letter, and what it tells then
    rm -f told.txt
    xdotool search --onlyvisible --name "${1^^}.QVN" windowactivate --sync key "$2"
    soon told_is "$3"
}
type_in from a "2 1"
type_in to v "2 1"
type_in from b "2 1"
[ "$(xclip -selection clipboard -o -t image/png | identify -format '%wx%h' -)" = 24x16 ] || { echo "Others get no photograph."; exit 1; }
type_in to v "3 1"
type_in from c "2 1"
type_in to v "2 2"
