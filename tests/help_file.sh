#!/bin/sh
# help_file.sh QV40RUN BOOK: without a handbook, or with a damaged one, the user reads one sentence.
set -e
mkdir program
ln "$(dirname "$1")"/*.so "$1" program 2>/dev/null || cp "$(dirname "$1")"/*.so "$1" program
cp "$2" book.qvn # another test may have the book open
cat > help.scenario <<END
answer OK "$1"
key F1
answer OK
key Alt+H
type "c"
script go to page 2
expect "2" pageNumber of this page
END
ask() { sed "s|^answer OK \".*|answer OK \"$1\"|" help.scenario > told.scenario; program/QV40RUN --scenario told.scenario book.qvn; }

ask "Cannot find file"
: > program/QV40.HLP
ask "not loadable"
head -c 5000 "$(dirname "$1")/QV40.HLP" > program/QV40.HLP
ask "not loadable"
