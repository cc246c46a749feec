#!/bin/sh
# full_pages.sh QV40RUN BOOKFILE: books with pages that were filled to the brim, by scripts and by keys, are sound.
set -e
books=40
awk -v books=$books -f "$(dirname "$0")/full_pages.awk" > full_pages.scenario
"$1" --scenario full_pages.scenario
for book in $(seq $books); do
    "$2" check "book$book.qvn"
    "$2" tree "book$book.qvn" > tree.txt
done
