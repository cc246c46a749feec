#!/bin/sh
# letters.sh QV40RUN: a reader opens letters, writes in them, and keeps them under other names and in other folders, all
# by clicks and keys. Each file then has what was written into it, and only that.
set -e
mkdir letters mine
program=$1
play() { "$program" --scenario "$1" $2 > boxes; } # a scenario, and the book that it begins with

# Each letter names itself on a button. Their handlers need a system book beside them.
cat > write.scenario <<'END'
size 800 600
script script of this book =
    to handle sign who
      caption of who = "Signed by" && word 1 of name of this page
    end
script save as "letters/pen.sbk", true; send new
script draw field from 300,300 to 4000,1500; name of selection = "words"
script draw button from 300,1800 to 2000,2200; name of selection = "sign"
script draw button from 2300,1800 to 4000,2200; name of selection = "next"; caption of selection = "Next letter"
script draw button from 300,2500 to 2000,2900; name of selection = "keep"; caption of selection = "Keep"
script draw button from 2300,2500 to 4000,2900; name of selection = "replace"; caption of selection = "Replace the first"
script save as "letters/first.qvn", true; add extension "pen.sbk"
script script of this book =
    to handle buttonClick
      conditions
        when name of target = "sign"
          send sign target
        when name of target = "next"
          go to book other of this book
        when name of target = "keep"
          save as "mine/" & word 1 of name of this page & ".qvn", true
          caption of target = "Kept"
        when name of target = "replace"
          save as "letters/first.qvn", true
          caption of target = "Replaced"
      end
    end
script name of this page = "First"; caption of button "sign" = "First"; other of this book = "letters/second.qvn"; send save
script name of this page = "Second"; caption of button "sign" = "Second"; other of this book = "letters/first.qvn"
script save as "letters/second.qvn", true
END

play write.scenario
readonly words="100 100" sign="80 176" next="214 176" keep="80 222" replace="214 222"

# A copy without the system book could not be opened any more: the reader goes on with the letter as it was.
cat > refused.scenario <<END
size 800 600
click $words
type "Dear Ann"
click $sign
click $keep
key Enter
answer file mine/first.qvn
key Alt+F
type "a"
expect "Keep" caption of button "keep"
key Ctrl+S
boxes
END
play refused.scenario letters/first.qvn
grep -q 'needs PEN.SBK in its own folder' boxes
[ -z "$(ls mine)" ]

cp letters/pen.sbk mine
cat > kept.scenario <<END
size 800 600
click $words
key End
type " and Ben"
click $keep
click $words
key End
type "!"
answer Yes "FIRST.QVN"
click $next
click $words
type "Dear Carl"
click $replace
click $sign
click $next
answer Yes "FIRST.QVN"
key Alt+F4
END
play kept.scenario letters/first.qvn

is() { # a letter, its words, and what its buttons say
    cat > found.scenario <<END
expect "$2" text of field "words"
expect "$3" caption of button "sign" & "," & caption of button "keep" & "," & caption of button "replace"
END
    play found.scenario "$1"
}
is mine/First.qvn "Dear Ann and Ben!" "Signed by First,Kept,Replace the first"
is letters/first.qvn "Dear Carl" "Signed by Second,Keep,Replaced"
is letters/second.qvn "" "Second,Keep,Replace the first"

# A letter whose file has no extension is saved into that file, also when the dialog has asked for a name.
cp letters/second.qvn letters/plain
cat > plain.scenario <<END
size 800 600
click $words
type "Dear "
key Ctrl+S
expect "false" isChanged of this book
type "Dora"
key Alt+F
key A
key Enter
expect "false" isChanged of this book
END
play plain.scenario letters/plain
[ ! -e letters/plain.qvn ]
is letters/plain "Dear Dora" "Second,Keep,Replace the first"
