#!/bin/sh
# moved_book.sh QV40RUN: what a book keeps of itself goes with it. Saved under another name and moved to another folder,
# when the old file has gone, it finds its own pages and objects.
set -e
mkdir elsewhere
cat > kept.scenario <<'END'
size 800 600
script save as "old.qvn", true
script name of this page = "first"; send newPage; name of this page = "second"; draw button from 200,200 to 1200,700; name of selection = "b"
script new viewer; name of it = "window"; defaultPage of it = page "second"; defaultClientSize of it = 2880,1440; autoSize of it = false
script mark of this book = page "second"; link of page "second" = button "b"; all of this book = page "first",button "b" of page "second"
script script of this book = "to handle keep" & CRLF & "kept of this book = argument 1" & CRLF & "end"
script local a[][]; a[2][3] = page "second"; a[1][1] = "first"; send keep a
script local STACK l; push "I like" && this book && "most" onto l; saying of this book = l
script save as "new.qvn", true
END
cat > found.scenario <<'END'
size 800 600
script show viewer "window"
expect "second" name of currentPage of viewer "window"
script caption of item 2 of all of this book = "found"; go to mark of this book
expect "second found" name of this page && caption of link of this page
expect "Book most" word 3 of saying of this book && last word of saying of this book
script send newPage; save as "other.qvn", true
expect "&Button" caption of link of page "second" of book "elsewhere\new.qvn"
script local a[][]; a = kept of book "elsewhere\new.qvn"; name of page "second" = "another"; saying of this book = name of a[2][3]
expect "second" saying of this book
boxes
END
"$1" --scenario kept.scenario
rm old.qvn
mv new.qvn elsewhere
"$1" --scenario found.scenario elsewhere/new.qvn > boxes
[ ! -s boxes ]
