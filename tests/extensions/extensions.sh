#!/bin/sh
# extensions.sh QV40RUN: a book with objects of an extension, which it needs from then on.
set -e
fail() { echo "$1"; exit 1; }

cat > make.scenario <<'END'
size 800 600
script draw rectangle from 200,200 to 900,900; add extension "gauge.qvx"; add extension "gauge.qvx"
expect "true GAUGE.QVX gauge 0" isExtensionAdded("gauge.qvx") && queryAddedExtension() && queryObject("gauge.qvx") && extensionRefCount("gauge.qvx")
script sysRgbFill = 250,240,200; draw gauge from 1000,1000 to 4000,3000; name of last item of objects of this page = "boiler"
# Capitals make no difference in its names.
script level of gauge "boiler" = 70; LABEL of gauge "boiler" = "bar"
expect "70 bar gauge" level of gauge "boiler" && label of gauge "boiler" && object of gauge "boiler"

# What the gauge knows it answers itself, whatever handlers there are. One number in brackets is for it, too.
script script of this page =
    to get level
      return level of gauge "boiler"
    end
    to set level to x
      level of gauge "boiler" = x
    end
script level of this page = 60; increment level of gauge "boiler" by 5
expect "65 65" level of this page && level(1) of gauge "boiler"
script level(1) of gauge "boiler" = 70; clear script of this page

# It is an object like any other: it has a script and properties of its author, and comes back when it was cleared.
script script of gauge "boiler" =
    to handle buttonClick
      level of self = level of self + 5; clicks of self = clicks of self + 1
    end
script clicks of gauge "boiler" = 1
click 170 170
expect "75 2 clicks" level of gauge "boiler" && clicks of gauge "boiler" && userProperties of gauge "boiler"
script select gauge "boiler"; send clear
expect "0" extensionRefCount("gauge.qvx")
script send undo; level of gauge "boiler" = 70
expect "1 bar 2" extensionRefCount("gauge.qvx") && label of gauge "boiler" && clicks of gauge "boiler"
script select gauge "boiler"; send copy; send paste
expect "2 70 bar 2" extensionRefCount("gauge.qvx") && level of last item of objects of this page && label of last item of objects of this page && clicks of last item of objects of this page
script bounds of last item of objects of this page = 4200,1000,7200,3000; level of last item of objects of this page = 20
script label of last item of objects of this page = "°C"; fillColor of last item of objects of this page = 120,80,100
script caption of mainWindow = "Boiler"

# Readers can turn the needle, and its script hears of that.
script script of gauge "boiler" =
    to handle levelChanged newLevel
      heard of self = heard of self && newLevel
    end
script adjustable of gauge "boiler" = true
press 171 130
move 220 160
release 220 160
expect " 50 71 71 boiler" heard of gauge "boiler" && level of gauge "boiler" && name of focus

# By keys, too, when it has the focus.
script focus = null; heard of gauge "boiler" = ""
key Tab
expect "boiler" name of focus
shot focused.png
key LeftArrow
key Next
key Home
key Home
expect " 70 60 0 0" heard of gauge "boiler" && level of gauge "boiler"

# A small one stays within its box.
shot alone.png
script draw gauge from 5000,300 to 5100,400; send clear; focus = gauge "boiler"
shot alone_again.png

# A colour and a list are set as those of all objects.
script needleColor of gauge "boiler" = 240,50,100; marks of gauge "boiler" = "30,80"
expect "240,50,100 80" needleColor of gauge "boiler" && item 2 of marks of gauge "boiler"
script sysSuspend = false; needleColor of gauge "boiler" = "bluish"
expect "Not 240,50,100" word 1 of sysError && needleColor of gauge "boiler"
shot turned.png
script level of gauge "boiler" = 70; focus = null; script of gauge "boiler" =
    to handle buttonClick
      level of self = 75
    end
script adjustable of gauge "boiler" = false
shot made.png
answer file boiler.qvn
script send saveAs
END
"$1" --scenario make.scenario

cmp alone.png alone_again.png || fail 'A gauge leaves something behind.'

cat > show.scenario <<'END'
size 800 600
script caption of mainWindow = "Boiler"
shot opened.png
expect "70" level of gauge "boiler"
click 170 170
expect "75" level of gauge "boiler"
END
"$1" --scenario show.scenario boiler.qvn
cmp made.png opened.png || fail 'The page looks different after it was saved and opened.'

# Pages and objects bring the extension into another book, but only where they need it.
cat > copy.scenario <<'END'
script get copyObject(page 1 of book "boiler.qvn", page 1 of this book); go to page 2
expect "GAUGE.QVX 70 bar" queryAddedExtension() && level of gauge "boiler" && label of gauge "boiler"
END
cat > object.scenario <<'END'
script get copyObject(rectangle id 0 of page 1 of book "boiler.qvn", this page)
expect "1 " itemCount(objects of this page) && queryAddedExtension()
script get copyObject(gauge "boiler" of page 1 of book "boiler.qvn", this page)
expect "GAUGE.QVX 70 bar 30,80" queryAddedExtension() && level of gauge "boiler" && label of gauge "boiler" && marks of gauge "boiler"
END
cat > paste.scenario <<'END'
script go to book "boiler.qvn"; select gauge "boiler"; send copy; send new
expect "" queryAddedExtension()
script send paste
expect "GAUGE.QVX 70 bar 30,80" queryAddedExtension() && level of selection && label of selection && marks of selection
script go to book "boiler.qvn"; select this page; send copy; send new; send paste
expect "GAUGE.QVX 70" queryAddedExtension() && level of gauge "boiler"
END
for scenario in copy object paste; do "$1" --scenario $scenario.scenario; done

# Without the library the book can't be opened, and is left alone.
programs=$(dirname "$1")
mkdir without
cp "$1" without/program
for file in "$programs"/*.so; do ln -s "$file" without/; done
rm -f without/GAUGE.so
cp boiler.qvn before.qvn
echo 'boxes' > without.scenario
without/program --scenario without.scenario boiler.qvn > boxes.txt
grep -q GAUGE.QVX boxes.txt || fail "Nobody says which library is missing: $(cat boxes.txt)"
cmp before.qvn boiler.qvn || fail 'The book was changed although it could not be opened.'
"$1" --scenario show.scenario boiler.qvn

# A system book answers for the book at once, and whenever it is opened.
cat > helper.scenario <<'END'
script script of this book =
    to get twice n
      return n * 2
    end
answer file helper.sbk
script send saveAs
END
"$1" --scenario helper.scenario
cp helper.sbk older.sbk
printf '\003' | dd of=older.sbk bs=1 seek=7 conv=notrunc status=none # as the version before wrote it
echo 'script add extension "older.sbk"
expect "14" twice(7)' > older.scenario
"$1" --scenario older.scenario
cat > bind.scenario <<END
script sysBooks = "$PWD/helper.sbk"
expect "14" twice(7)
script sysBooks = null
answer file $programs/GAUGE.QVX
script send addExtension
script draw gauge from 1000,1000 to 4000,3000; add extension "helper.sbk"
expect "14 GAUGE.QVX,HELPER.SBK" twice(7) && queryAddedExtension()
answer file bound.qvn
script send saveAs
END
"$1" --scenario bind.scenario
cat > remove.scenario <<'END'
size 800 600
expect "14" twice(7)
script send removeExtension
click 210 86
click 365 155
shot details.png
click 210 98
click 365 128
shot removed.png
click 365 74
expect "GAUGE.QVX false" queryAddedExtension() && isExtensionAdded("helper.sbk")
script select item 1 of objects of this page; send clear; send removeExtension "gauge.qvx"
expect "" queryAddedExtension()
END
"$1" --scenario remove.scenario bound.qvn

# Who has listed a folder in a wrong way learns of it when a library is missing.
mkdir -p own
printf '[libraries]\nfolders=extensions\n' > own/host.ini
printf 'settings own\nscript sysSuspend = false; add extension "lamp.qvx"\nexpect "is not a full" words 7 to 10 of sysError\n' > folders.scenario
"$1" --scenario folders.scenario

# It can't be taken away from objects that need it. The user is told, and the script ends.
cat > used.scenario <<'END'
script remove extension "gauge.qvx"; name of this page = "wrong"
expect "GAUGE.QVX " queryAddedExtension() && name of this page
script add extension "gauge.qvx"; name of this page = "right"
expect "right" name of this page
boxes
END
"$1" --scenario used.scenario boiler.qvn > used.txt
printf '%s\n' "Remove Extension: You can't remove the extension, one of its controls is still in use. [OK]" \
    'Add Extension: Extension is already installed. [OK]' | cmp - used.txt || fail "$(cat used.txt)"
echo 'script add extension "nowhere.qvx"' > missing.scenario
! "$1" --scenario missing.scenario 2> missing.txt && grep -q 'Cannot find file: nowhere.qvx' missing.txt ||
    fail "$(cat missing.txt)"
