#!/usr/bin/env bash
# two_colours.sh QV40RUN: on a screen with black and white alone, each of these steps can be seen.
set -euo pipefail
number=10
{
    echo 'size 480 380
colours 2
script sysRgbFill = 0,0,128
script sysRgbStroke = 255,255,255
shot 10.png'
    while read -r step; do
        number=$((number + 1))
        echo "script $step; focus = null"
        echo "shot $number.png"
    done <<'STEPS'
draw button from 300,300 to 1800,900; caption of selection = null
caption of selection = "Press me"
invert of selection = true
invert of selection = false; enabled of selection = false
caption of selection = null
borderStyle of selection = checkBox3D
checked of selection = true
draw field from 2100,300 to 4200,1500; borderStyle of selection = raised
text of selection = "Words"
enabled of selection = false
text of selection = null
borderStyle of selection = scrolling
draw comboBox from 300,1800 to 1800,2100
STEPS
} > steps.scenario
"$1" --scenario steps.scenario
before=
for picture in *.png; do
    if [ -n "$before" ] && cmp -s "$before" "$picture"; then
        echo "$picture shows nothing new."
        exit 1
    fi
    before=$picture
done
