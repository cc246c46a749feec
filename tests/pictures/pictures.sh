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
deep=$(printf %0200d 0)
mkdir "$deep"
cp books/sun.bmp "$deep"
echo "script importGraphic \"$deep/sun.bmp\"" > deep.scenario
"$1" --scenario deep.scenario

# A page scanned with 600 dots an inch is shown like a small picture, though it would be too large in the colours of the
# display. Both are black.
black() { # with this width and height, little-endian in octal digits, and so many bytes
    printf "BM\0\0\0\0\0\0\0\0\076\0\0\0\050\0\0\0$1\0\0$2\0\0\001\0\001\0"
    head -c 24 /dev/zero
    printf '\0\0\0\0\377\377\377\0'
    head -c "$3" /dev/zero
}
black '\140\023' '\150\033' 4349920 > large.bmp
black '\040\0' '\040\0' 128 > small.bmp
for size in large small; do
    cat > scan.scenario <<END
size 400 300
script import bitmap resource "$size.bmp" as "scan"
script draw button from 200,200 to 3000,3000; stretchGraphic of selection = true; normalGraphic of selection = bitmap "scan"
script selection = null
shot $size.png
END
    "$1" --scenario scan.scenario
done
cmp large.png small.png
