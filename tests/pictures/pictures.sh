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
