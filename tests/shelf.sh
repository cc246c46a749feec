#!/usr/bin/env bash
# shelf.sh QV40RUN SAMPLES: what a reader has written into a book of the shelf is there after the books were made anew,
# and where there is nothing of theirs they get the new ones.
set -euo pipefail
export HOME=$PWD/home
mkdir home
cp -r "$2" samples
shelf() { # the folder of the reader's copies
    dirname "$("$(dirname "$0")/../tools/shelf" samples)"
}
open() { # a scenario for the book of the addresses
    "$1" --scenario "$2" "$(shelf)/people.qvn"
}
cat > write.scenario <<'END'
size 800 600
script send newPage; text of recordField "name" = "Ada Byron"
script save changes to this book
END
cat > read.scenario <<'END'
size 800 600
script search for "Ada Byron"
expect "Ada Byron" text of recordField "name"
END
# A full disk leaves no book that was copied in part.
(ulimit -f 64 && shelf) >errors.txt 2>&1 || true
cmp samples/album.qvn "$(shelf)/album.qvn"
open "$1" write.scenario
cp samples/quiz.qvn samples/people.qvn # new versions of both books
cp samples/quiz.qvn samples/album.qvn
cp samples/tour.qvn "$(shelf)/shelf.qvn" # by another book
cmp samples/shelf.qvn "$(shelf)/shelf.qvn"
cmp samples/tour.qvn "$(shelf)/my shelf.qvn"
cp samples/quiz.qvn "$(shelf)/shelf.qvn" # and once more
cmp samples/quiz.qvn "$(shelf)/my shelf 2.qvn"
open "$1" read.scenario
cmp samples/album.qvn "$(shelf)/album.qvn" # nobody has written into the old one
# All is there, so it doesn't matter that nothing can be written any more.
shelf >place.txt
(ulimit -f 0 && shelf) 2>errors.txt | cmp - place.txt
# A new version of a book that finds no room comes next time. The shelf opens meanwhile.
cp samples/tour.qvn samples/album.qvn
(ulimit -f 16 && shelf) >place.txt 2>errors.txt
cmp samples/quiz.qvn "$(<place.txt)/album.qvn"
shelf | cmp - place.txt
cmp samples/tour.qvn "$(<place.txt)/album.qvn"
# A link belongs to the reader, also while the stick with the book isn't there. The shelf itself opens all the same.
cd "$(<place.txt)"
ln -sf /gone/people.qvn /gone/shelf.qvn .
cd - >/dev/null
shelf | cmp - place.txt
[ "$(readlink "$(<place.txt)/people.qvn")" = /gone/people.qvn ]
cmp samples/shelf.qvn "$(<place.txt)/shelf.qvn"
# Two starts at once.
for _ in 1 2 3; do
    rm -r home/*
    shelf >other.txt &
    shelf | cmp - place.txt
    wait $!
    cmp other.txt place.txt
done
