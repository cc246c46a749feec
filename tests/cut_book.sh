#!/bin/sh
# Of a book that was cut off, bookfile shows what is left and says that something is missing.
# cut_book.sh BOOKFILE BOOK
set -e
head -c 9000 "$2" > cut.qvn
"$1" check "$2"
"$1" tree "$2" > whole.txt
for command in check tree; do
    if "$1" $command cut.qvn > left.txt; then
        echo "bookfile $command calls a cut-off book whole"
        exit 1
    fi
    [ -s left.txt ]
done
