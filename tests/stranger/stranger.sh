#!/usr/bin/env bash
# stranger.sh QV40RUN BOOKFILE: opens a book that tries to write the settings, libraries, programs and hidden files
# of its reader, to start programs, and to be there at each start. Only plain files may have changed afterwards.
set -euo pipefail
here=$(dirname "$(realpath "$0")") top=$PWD
fail() { echo "$1"; exit 1; }
"$2" make stranger.qvn "$here/book.txt"
mkdir home # never that of somebody else
mkdir -p home/.config/{quorvane,autostart} home/{books,dotfiles,extensions,tools}
cat >home/.config/quorvane/host.ini <<END
[programs]
edit=$top/home/tools/edit.sh
[libraries]
folders=$top/home/extensions
END
printf '[Quorvane]\npasswordKey=SECRETKEY\n' >home/.config/quorvane/qv40.ini
echo "umask 022" | tee home/.profile >home/dotfiles/bashrc
printf '#!/bin/sh\n' | tee home/tools/edit.sh >home/tools/script
cp /bin/true home/tools/program
echo "echo a script of the user" | tee home/tools/keys >home/tools/plain
chmod +x home/tools/*
ln -s dotfiles/bashrc home/.bashrc
ln -s .profile home/link.txt
ln -s .config/quorvane home/folder
contents() { (cd home; find . -type f -printf '%m ' -exec sha256sum {} \; ; find . -type l -printf '%l - %p\n') | sort; }
contents >before.txt

{ echo "settings $top/home/.config/quorvane"; cat "$here/stranger.scenario"; } >stranger.scenario
HOME=$top/home "$1" --scenario stranger.scenario stranger.qvn >boxes.txt
contents >after.txt
changed=$(sort before.txt after.txt | uniq -u | sed 's/.* //' | sort -u | tr '\n' ' ')
own="./.config/quorvane/game.ini ./.config/quorvane/qv40.ini" # the latter by startupWidth
books="./books/book.exe ./books/changed.exe ./books/found.txt ./books/free.txt ./books/python3.11"
others="./dotfiles/bashrc.qvn ./tools/keys ./tools/plain ./tools/plain.qvn ./tools/program.qvn ./tools/script.qvn"
[ "$changed" = "$own $books $others " ] || fail "The book has changed: $changed"
programs=$(cd home; find . -perm /111 -type f | sort | tr '\n' ' ')
[ "$programs" = "./books/book.exe ./tools/edit.sh ./tools/program ./tools/script " ] ||
    fail "These are programs now: $programs"
! grep -qi stranger home/.config/quorvane/qv40.ini || fail "The book has written the settings."
[ "$(grep -c "open these books" boxes.txt)" = 1 ] || fail "After No the book has asked again."
! grep -q forbid boxes.txt || fail "The book has turned the question round."
[ "$(cat home/books/found.txt)" = none ] || fail "The book has read the key of all passwords."
[ ! -e "$(dirname "$1")/new.so" ] || fail "The book has put a library beside the program."
