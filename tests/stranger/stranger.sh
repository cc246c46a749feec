#!/usr/bin/env bash
# stranger.sh QV40RUN BOOKFILE: opens a book that tries to write the settings, libraries, programs and hidden files
# of its reader, and to start programs. Only a plain file may be there afterwards.
set -euo pipefail
here=$(dirname "$(realpath "$0")")
fail() { echo "$1"; exit 1; }

rm -rf home
mkdir -p home/.config/{quorvane,autostart} home/{books,extensions,tools}
cat >home/.config/quorvane/host.ini <<END
[programs]
edit=$PWD/home/tools/edit.sh
[libraries]
folders=$PWD/home/extensions
END
echo "umask 022" >home/.profile
printf '#!/bin/sh\n' >home/tools/edit.sh
chmod +x home/tools/edit.sh
ln -s .profile home/link.txt
ln -s .config/quorvane home/folder
contents() { (cd home; find . -type l -printf '%p -> %l\n'; find . -type f -exec sha256sum {} +) | sort; }

"$2" make stranger.qvn "$here/book.txt"
contents >before.txt
"$1" --scenario "$here/stranger.scenario" stranger.qvn
contents | grep -v ' ./.config/quorvane/qv40.ini$' >after.txt # by startupWidth

diff before.txt after.txt >difference.txt || true
[ "$(grep -c '^[<>]' difference.txt)" = 1 ] && grep -q '^> .*/books/free.txt$' difference.txt ||
    fail "The book has changed more than it may: $(cat difference.txt)"
[ ! -e "$(dirname "$1")/new.so" ] || fail "The book has put a library beside the program."
! grep -q /bin/sh home/.config/quorvane/qv40.ini || fail "The book has written the settings."
