#!/bin/sh
# resources.sh QV40RUN: pictures on buttons look the same when their book is opened again, and in an exported file.
# Scripts that objects share.
set -e
sources=$(dirname "$0")
cp "$sources"/*.cur "$sources"/*.bmp "$sources"/*.ico "$sources"/*.txt .
echo 'size 500 300
script focus = null
shot opened.png' > open.scenario
"$1" --scenario "$sources/graphics.scenario"
"$1" --scenario open.scenario graphics.qvn
cmp graphics.png opened.png
cmp graphics.png replaced.png
cmp -i 6 -n "$(($(wc -c < sun.bmp) - 6))" sun.bmp again.bmp # but for the length in front
"$1" --scenario "$sources/scripts.scenario"
"$1" --scenario "$sources/pointer.scenario"
cp sun.bmp low.bmp
printf '\020' | dd of=low.bmp bs=1 seek=22 conv=notrunc 2>/dev/null # 16 rows
"$1" --scenario "$sources/words.scenario"
cmp replaced_words.png filled_words.png
LC_ALL=C sed 's/\xFF/\x80/g' sun.bmp > moon.bmp
"$1" --scenario "$sources/left.scenario"
"$1" --scenario "$sources/choosing.scenario"
