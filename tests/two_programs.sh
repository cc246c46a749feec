#!/usr/bin/env bash
# two_programs.sh QV40RUN: objects and pages go over the clipboard from one program to another that was started by
# itself, on a display that nobody sees. Other programs get a photograph as a picture.
set -euo pipefail
. "$(dirname "$0")/unseen_display.sh"
need identify
program=$1
cp "$(dirname "$0")"/../graphics/readers/samples/photo.jpg .

# Both books do the same when a letter is typed: copy, or paste and tell what is on the page then.
cat >make.scenario <<'END'
script draw button from 300,300 to 1800,900; importGraphic "photo.jpg"
script script of this book =
    to handle keyChar letter
      conditions
      when letter = 97
        send selectAll; send copy
      when letter = 98
        select item 2 of objects of this page; send copy
      when letter = 99
        send selectPage; send copy
      else
        send paste
      end conditions
      createFile "told.txt"; writeFile itemCount(objects of this page) && pageCount of this book to "told.txt"; closeFile "told.txt"
    end
script select null; save as "from.qvn", true
script send selectAll; send clear
script save as "to.qvn", true
END
"$program" --scenario make.scenario

open_display openbox white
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
[ "$(xclip -selection clipboard -o -t image/png | identify -format '%wx%h' -)" = 24x16 ] ||
    fail "Others get no photograph."
type_in to v "3 1"
type_in from c "2 1"
type_in to v "2 2"
