#!/bin/sh
# bookfile.sh BOOKFILE BOOK QV40RUN: what the tool does with files that are not as they should be.
set -e
fail() { echo "$1"; exit 1; }

# Of a book that was cut off it shows what is left, and says that something is missing.
cp "$2" whole.qvn # another test may have the book open
head -c 12000 whole.qvn > cut.qvn
"$1" check whole.qvn
"$1" tree whole.qvn > whole.txt
for command in check tree; do
    ! "$1" $command cut.qvn > left.txt || fail "bookfile $command calls a cut-off book whole"
    [ -s left.txt ]
done

# It makes a book under the very name that it is given, but not in place of a protected one.
echo 'name of this page = "First"' > small.txt
"$1" make Small.qvn small.txt
"$1" tree Small.qvn | grep -q 'Page id .* "First"'
chmod a-w Small.qvn
! "$1" make Small.qvn small.txt || fail "bookfile make replaces a read-only book"

# What readers have written stays: in a book that is made anew under another name, in one that is changed by a script
# where it is.
echo 'name of this page = "First"' > cards.txt
"$1" make cards.qvn cards.txt
[ -n "$(find cards.qvn -newermt 2001-01-01)" ] || fail "copies of changed books would be left as they are"
"$1" make cards.qvn cards.txt
touch -d '2000-01-01 UTC' cards.qvn # as they once were
"$1" make cards.qvn cards.txt
[ ! -e cards-saved-1.qvn ] || fail "bookfile make keeps a book that nobody has saved"
touch cards.qvn # as a save does
printf 'go to page 1 of book "cards.qvn"\nname of this page = "Second"\n' > update.txt
"$1" make cards.qvn update.txt
[ ! -e cards-saved-1.qvn ] || fail "bookfile make puts a book aside that it changes"
"$1" make cards.qvn cards.txt | grep -q 'kept as cards-saved-1.qvn'
"$1" tree cards-saved-1.qvn | grep -q '"Second"'

# A book that is changed stays where it is, also behind a link, and nobody else may read it then.
mkdir private
"$1" make private/cards.qvn cards.txt
chmod 600 private/cards.qvn
ln -s private/cards.qvn linked.qvn
printf 'go to page 1 of book "linked.qvn"\nname of this page = "Second"\n' > update.txt
"$1" make linked.qvn update.txt
"$1" tree private/cards.qvn | grep -q '"Second"'
[ "$(stat -c %a private/cards.qvn)" = 600 ]

# The handbook makes and changes a book so.
example() { # TOPIC NUMBER
    awk -v wanted="$2" '/^    / { if (!isIn++) ++number; if (number == wanted) print substr($0, 5); next } { isIn = 0 }' \
        "$(dirname "$0")/../help/topics/$1" | sed 's/^~ //'
}
example 1-first-page.txt 2 > add.txt
example 6-files.txt 1 > my.txt
example 6-files.txt 3 > update.txt
"$1" make my.qvn my.txt
"$1" make my.qvn update.txt
"$1" tree my.qvn | grep -q 'caption: Add them'

# A list of one's own for the sample "People" may have empty lines, and short ones.
cp -r "$(dirname "$0")/../samples" samples
printf 'Bob|Mill Road 1\n\n\r\nAnn' > samples/people/people.txt
"$1" make people.qvn samples/people.txt
[ "$("$1" tree people.qvn | grep -c '^ *Page id')" = 2 ] || fail "the sample People loses people"

# So is one that asks its readers something.
printf 'script of this book = "to handle enterBook" & CRLF & "ask 1" & CRLF & "end"\n' > asks.txt
printf 'sysSuspendMessages = true\ngo to page 1 of book "asks.qvn"\nname of this page = "Second"\n' > update.txt
"$1" make asks.qvn asks.txt
"$1" make asks.qvn update.txt
"$1" tree asks.qvn | grep -q '"Second"'

# Files that the script reads may be UTF-8, as it is itself, or Windows-1252.
printf 'café' > utf8.txt
printf 'caf\351' > ansi.txt
for name in utf8 ansi; do
    printf 'openFile "%s.txt"\nreadFile "%s.txt" for 0\nname of this page = it\n' $name $name > letters.txt
    "$1" make letters.qvn letters.txt
    "$1" tree letters.qvn | grep -q '"café"' || fail "bookfile make reads other letters from $name.txt"
done

# Books are dated today.
printf 'sysDateFormat = "y"\nname of this page = sysDate\n' > date.txt
"$1" make date.qvn date.txt
"$1" tree date.qvn | grep -q "Page id .* \"$(date +%Y)\"" || fail "bookfile make has a clock of its own"

# Transitions come to their end, though nobody watches.
printf 'send newPage\nfxDissolve slow to page 1\nname of this page = "First"\n' > slow.txt
"$1" make slow.qvn slow.txt

# What the book does by itself doesn't begin.
cat > busy.txt <<'END'
script of this book = "to handle idle" & CRLF & "createFile ""idle.txt""" & CRLF & "closeFile ""idle.txt""" & CRLF & "end"
END
"$1" make busy.qvn busy.txt
[ ! -e idle.txt ] || fail "bookfile make lets the book work by itself"
"$1" tree slow.qvn | grep -q 'Page id .* "First"'

# A mistake is told with its line, one in a script that a line brings as well.
printf 'x = 5\ntext of field "none" = x\n' > wrong.txt
! "$1" make wrong.qvn wrong.txt 2> wrong.log || fail "bookfile make takes what can't be done"
grep -q '(line 2)' wrong.log
printf 'x = 5\nscript of this page = "to handle" & CRLF & "beep beep"\n' > wrong.txt
! "$1" make wrong.qvn wrong.txt 2> wrong.log || fail "bookfile make takes a wrong script"
grep -q '(line 1, column .* of a text in line 2)' wrong.log

# Somebody opens a book while it is made anew: it stays theirs.
"$1" make open.qvn small.txt
cat > meanwhile.txt <<'END'
createFile "begun.txt"
closeFile "begun.txt"
sysSuspend = false
do
sysError = null
openFile "go.txt"
until sysError is null
name of this page = "Second"
END
"$1" make open.qvn meanwhile.txt 2> open.log &
making=$!
until [ -e begun.txt ]; do kill -0 $making; sleep 0.1; done
mkfifo opened finished
printf 'shot opened\nshot finished\n' > reader.scenario
"$3" --scenario reader.scenario open.qvn &
timeout 60 cat opened > opened.png # comes when the book is open
touch go.txt
! wait $making || fail "bookfile make replaces an open book"
grep -q 'The book is open' open.log
cat finished > finished.png
wait $!
"$1" tree open.qvn | grep -q '"First"'

# What can't be written is told, and nothing is left half done.
! "$1" list whole.qvn > /dev/full || fail "bookfile calls a list written that is not"
! (trap '' XFSZ; ulimit -f 4; "$1" make large.qvn small.txt) 2> large.log || fail "bookfile make needs no room"
grep -q '^error [1-9]' large.log
long=$(printf '%0245d' 0).qvn # there is no longer name under which it could be kept
touch "$long"
! "$1" make "$long" small.txt 2> long.log || fail "bookfile make replaces what it can't keep"
grep -q '^error' long.log
[ -e "$long" ] && ! ls bookfile-* 2> none.log
