#!/bin/sh
# moved_book.sh QV40RUN: what a book keeps of itself goes with it. Saved under another name and moved to another folder,
# when the old file has gone, it finds its own pages and objects.
set -e
mkdir elsewhere
cp "$(dirname "$0")/resources/sun.bmp" .
cat > kept.scenario <<'END'
size 800 600
script save as "old.qvn", true
script name of this page = "first"; send newPage; name of this page = "second"; draw button from 200,200 to 1200,700; name of selection = "b"
script new viewer; name of it = "window"; defaultPage of it = page "second"; defaultClientSize of it = 2880,1440; autoSize of it = false
script mark of this book = page "second"; link of page "second" = button "b"; all of this book = page "first",button "b" of page "second"
script script of this book = "to handle keep" & CRLF & "kept of this book = argument 1" & CRLF & "end"
script local a[][]; a[2][3] = page "second"; a[1][1] = "first"; send keep a
script local STACK l; push "I like" && this book && "most" onto l; saying of this book = l
script local STACK l; push "Ann:" & this page onto l; friends of this book = l
script import bitmap resource "sun.bmp" as "sun"; logo of this book = bitmap "sun"
script save as "new.qvn", true
END
cat > found.scenario <<'END'
size 800 600
script show viewer "window"
expect "second" name of currentPage of viewer "window"
script caption of item 2 of all of this book = "found"; go to mark of this book
expect "second found" name of this page && caption of link of this page
expect "Book most" word 3 of saying of this book && last word of saying of this book
expect "true bitmap \"sun\"" (friends of this book contains "Ann:" & page "second") && logo of this book
script send newPage; save as "other.qvn", true
expect "&Button" caption of link of page "second" of book "elsewhere\new.qvn"
script local a[][]; a = kept of book "elsewhere\new.qvn"; name of page "second" = "another"; saying of this book = name of a[2][3]
expect "second" saying of this book
script draw button from 300,300 to 1500,1500; name of selection = "b"; normalGraphic of button "b" = logo of book "elsewhere\new.qvn"
expect "bitmap \"sun\"" normalGraphic of button "b"
boxes
END
"$1" --scenario kept.scenario
rm old.qvn
mv new.qvn elsewhere
"$1" --scenario found.scenario elsewhere/new.qvn > boxes
[ ! -s boxes ]

# A list may have as many objects wherever the book lies, though others can't be told where so many are.
long=a-folder-with-a-name-that-takes-much-room-in-each-of-the-references
mkdir $long
cat > many.scenario <<END
size 800 600
script sysLockScreen = true; step i from 1 to 800; draw rectangle from i,300 to i + 300,900; end
script save as "$long/many.qvn", true; shapes of this book = objects of this page
expect "Rectangle id 799 of Page id 0" last item of shapes of this book
script get copyObject(item 1 of shapes of this book, this page); save as "many.qvn", true
script fillColor of last item of shapes of this book = 0,0,0
expect "800 0,0,0" itemCount(shapes of this book) && fillColor of rectangle id 799
END
"$1" --scenario many.scenario

# What meant another book means this one since it has taken the other one's name.
cat > taken.scenario <<'END'
size 800 600
script save as "taken.qvn", true; send new; friend of this book = page 1 of book "taken.qvn"; save as "taken.qvn", true
script name of this page = "mine"; send save
END
cat > found.scenario <<'END'
size 800 600
expect "mine" name of friend of this book
END
"$1" --scenario taken.scenario
mv taken.qvn elsewhere
"$1" --scenario found.scenario elsewhere/taken.qvn
