#!/bin/sh
# pictures.sh QV40RUN: pictures from files look the same in a book that is opened without them.
set -e
sources=$(dirname "$0")
cp "$sources/house.wmf" "$sources/../resources/sun.bmp" .
head -c 500 sun.bmp > cut.bmp
tail -c +23 house.wmf > plain.wmf
cp house.wmf house.xyz
cp house.wmf house.gif
head -c 200 "$sources/../../graphics/readers/samples/photo.jpg" > cut.jpg
"$1" --scenario "$sources/failures.scenario"
"$1" --scenario "$sources/pictures.scenario"
"$1" --scenario "$sources/conversion.scenario"
rm house.* sun.bmp
echo 'size 640 420
script focus = null
shot opened.png' > open.scenario
"$1" --scenario open.scenario pictures.qvn
cmp pictures.png opened.png

# A book finds what lies beside it, wherever the program was started. Whoever writes meanwhile goes on.
mkdir books
cp "$sources/../resources/sun.bmp" "$sources/../../graphics/readers/samples/photo.jpg" books
echo 'script draw field from 300,300 to 4000,900; name of selection = "words"; save as "books/beside.qvn", true' > make.scenario
"$1" --scenario make.scenario
cat > beside.scenario <<END
click 60 65
type "ab"
script importGraphic "sun.bmp"
type "cd"
expect "abcd" text of field "words"
script import bitmap resource "sun.bmp" as "sun"; import bitmap resource "photo.jpg" as "photograph"
expect "2" resourceCount("bitmap", this book)
script script of this page =
    to handle link
      linkDLL "QV40BMP"
        DWORD display = QVNBITMAP(STRING)
      end
    end
    to get canOpen order
      return display(order) < 65536
    end
script send link
expect "true" canOpen("open sun.bmp")
expect "false" canOpen("open moon.bmp")
END
"$1" --scenario beside.scenario 'books/beside.qvn'
