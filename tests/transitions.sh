#!/usr/bin/env bash
# transitions.sh QV40RUN: pages and colours come by every command for effects. In the end all looks as without one.
set -euo pipefail
fail() { echo "$1"; exit 1; }

commands=("fxDissolve fast" "fxWipe left fast" "fxWipe right fast" "fxWipe top fast" "fxWipe bottom fast"
          "fxZoom fast")
for effect in wipe dissolve zoom split iris spiral rain blinds turnpage fade push slide drip tear puzzle finefade; do
    commands+=("transition \"$effect fast\"")
done
{
    cat <<'END'
size 620 480
script sysRgbFill = 255,220,90
script draw rectangle from 300,300 to 3000,3000
script send newPage
script rgbFill of this background = 200,230,255
script draw ellipse from 1300,1300 to 5000,5000
shot two.png
script send previous
shot one.png
END
    for number in "${!commands[@]}"; do
        command=${commands[$number]}
        echo "script $command to page 2"
        echo "wait 1500"
        echo "shot two-$number.png"
        echo "script send previous" # without an effect
        echo "shot one-$number.png"
        echo "script $command to white"
        echo "wait 1500"
        echo "shot white-$number.png"
        echo "script $command to page 1"
        echo "wait 1500"
        echo "shot one-$number-again.png"
    done
    cat <<'END'
# The next page waits until the colour is there. A change instead brings back the whole old one.
script fxDissolve fast to black; go to page 2
wait 1500
shot two-after-black.png
script send previous
script fxDissolve fast to black
wait 1500
script visible of item 1 of objects of this page = false; visible of item 1 of objects of this page = true
shot one-after-black.png
script magnify 2 at 1500,1500
shot large.png
script fxDissolve fast to black
wait 1500
script visible of item 1 of objects of this page = false; visible of item 1 of objects of this page = true
shot large-after-black.png
script magnify 1

# A window above the page has no part in it.
script transition "push left slow" to page 2
wait 1000
script get 1
wait 1000
shot pushed.png
wait 3000
script go to page 1
script new viewer; name of it = "side"; autoSize of it = false; defaultClientSize of it = 3000,1500; defaultPosition of it = 120,100
script show viewer "side" as notActive
script transition "push left slow" to page 2
wait 1000
script hide viewer "side"
wait 1000
shot pushed-below.png
wait 3000
script go to page 1

script fxWipe left slow to next page
wait 2000
shot half.png
wait 3000

# Another program turns back while an effect still brings the next page.
script go to page 1
script transition "wipe slow" to page 2
wait 100
script go to page 1
wait 5000
shot one-after-turning-back.png

# Handlers change both pages, and turn to a third one.
script go to page 1
script send newPage
script name of this page = "third"
script go to page 1
script script of page 1 =
    to handle leavePage
      name of page 1 = "left"
      forward
    end
script script of page 3 =
    to handle enterPage
      draw rectangle from 3300,300 to 4000,1000
      forward
    end
script transition "wipe fast" to page 3
wait 1500
expect "left,2" name of page 1 & "," & itemCount(objects of page 3)
script selection = item 2 of objects of this page
script send clear
script go to page 1
script script of page 3 =
    to handle enterPage
      go to page "third"
    end
script transition "wipe fast" to page 3
wait 1500
expect "third" name of this page

# One that fails is told, and the next page comes as it should.
script sysSuspend = false
script script of page 3 =
    to handle enterPage
      get 1 / 0
    end
script script of page 1 =
    to handle leavePage
      get 1 / 0
    end
script go to page 1
script transition "wipe fast" to page 3
wait 1500
expect "3 8110" pageNumber of this page && sysErrorNumber
shot two-after-failure.png
script go to page 1
shot one-after-failure.png

script transition "wipe sideways" to page 1
expect "8358" sysErrorNumber
script transition "wipe" to 17
expect "8386" sysErrorNumber
boxes
END
} > transitions.scenario
"$1" --scenario transitions.scenario

for page in one two large pushed; do
    for picture in $page-*.png; do cmp -s $page.png "$picture" || fail "$picture is not as $page.png."; done
done
for picture in white-*.png; do cmp -s white-0.png "$picture" || fail "$picture is not white."; done
