#!/bin/sh
# copies.sh QV40RUN BOOKFILE SAMPLES: copies all pages of the sample books into a new one. There they must look the
# same, to the pixel, and their buttons must answer.
set -e
fail() { echo "$1"; exit 1; }

for book in tour shapes looks; do
    cp "$3/$book.qvn" $book.qvn # another test may have it open
    pages=$("$2" tree $book.qvn | sed -n 's/^  pageCount: //p')
    show() { # the pages of a book from one on
        for page in $(seq $pages); do
            [ $page = 1 ] && [ $1 = original ] || echo 'script go to next page'
            echo 'script caption of mainWindow = "Page"'
            echo "shot $book$page-$1.png"
        done
    }
    { echo 'size 800 600'; show original; } > show.scenario
    "$1" --scenario show.scenario $book.qvn
    {
        echo 'size 800 600'
        echo "script size of this book = size of book \"$book.qvn\""
        echo "script step i from $pages to 1 by -1; get copyObject(page i of book \"$book.qvn\", page 1 of this book); end"
        show copy
        [ $book = tour ] && cat <<END
script go to page 3
type "Ada"
click 354 182
expect "Hello, Ada!" textline 1 of text of field "answer"
END
        :
    } > copy.scenario
    "$1" --scenario copy.scenario
    for page in $(seq $pages); do
        cmp $book$page-original.png $book$page-copy.png || fail "Page $page of $book.qvn looks different where it was copied to."
    done
done
