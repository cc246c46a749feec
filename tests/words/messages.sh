#!/bin/sh
# messages.sh QV40RUN DATA: sends each standard message once, with and without a selected object, and closes
# what it opens. Those that the table calls unavailable say so, and no others.
set -e
names=$(awk -F'\t' '/^[0-9]/ && $2 != "" && $2 != "Exit" { print $2 }' "$2/default-handlers.tsv")
refused=$(awk -F'\t' '$3 == "unavailable" && $6 == 8021 && $2 != "" { printf "%s ", $2 }' "$2/default-handlers.tsv")
for chosen in null "last item of objects of this page"; do
    {
        echo 'size 640 480'
        for name in $names; do
            echo "script draw button from 300,300 to 1500,900; selection = $chosen; sysSuspend = false; sysErrorNumber = 0"
            echo "script system refused; send $name; if sysErrorNumber = 8021; refused = refused & \"$name \"; end"
            echo 'key Escape'
            echo 'key Escape'
        done
        echo 'script sysSuspend = true; script of this book = "to get refusedOnes" & CRLF & "system refused" & CRLF & "return refused" & CRLF & "end"'
        echo "expect \"$refused\" refusedOnes()"
    } > messages.scenario
    "$1" --scenario messages.scenario
done
