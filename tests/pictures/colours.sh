#!/bin/sh
# colours.sh QV40RUN: a screen with 256 colours shows a picture as one with all colours does, and does so again
# after a page with others. With two colours, a key colour that a picture doesn't have changes nothing.
set -e
cp "$(dirname "$0")/house.wmf" "$(dirname "$0")/../resources/sun.bmp" .
echo 'size 500 400
script importGraphic "house.wmf"; send convertPicture; select null; send newPage
script importGraphic "sun.bmp"; name of selection = "sun"; select null; save as "colours.qvn", true
shot all.png' > make.scenario
echo 'size 500 400
colours 256
script go page 2; focus = null
shot first.png
script go page 1
script importGraphic "sun.bmp"; position of selection = 3000, 100; select null
shot others.png
script go page 2
shot again.png' > show.scenario
echo 'size 500 400
colours 2
script go page 2; focus = null
shot plain.png
script rgbFill of paintObject "sun" = 1,2,3; useChromaKey of paintObject "sun" = true
shot keyed.png' > key.scenario
"$1" --scenario make.scenario
"$1" --scenario show.scenario colours.qvn
"$1" --scenario key.scenario colours.qvn
cmp all.png first.png
cmp all.png again.png
cmp plain.png keyed.png
