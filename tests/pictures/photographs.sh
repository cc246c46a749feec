#!/bin/sh
# photographs.sh QV40RUN: the same picture from files of different formats looks the same on a page, and so it does in a book
# that is opened without the files.
set -e
program=$1
cp "$(dirname "$0")"/../../graphics/readers/samples/* .
show() { # show NAME FILES...: a book with these in a row, and how it looks
    name=$1 x=300
    shift
    echo 'size 500 300' > $name.scenario
    for file; do
        echo "script importGraphic \"$file\"; position of selection = $x, 300" >> $name.scenario
        x=$((x + 600))
    done
    echo "script focus = null; select null; save as \"album.qvn\", true
shot $name.png" >> $name.scenario
    "$program" --scenario $name.scenario
}
show others photo.png many.png many.png true.pcx true.pcx
show photographs photo.jpg many-interlaced-own-table.gif many.pcx true-interlaced.png true-lzw.tif
cmp others.png photographs.png

mkdir -p elsewhere
mv album.qvn elsewhere
cd elsewhere
echo 'size 500 300
script focus = null
shot opened.png' > open.scenario
"$program" --scenario open.scenario album.qvn
cmp ../photographs.png opened.png
