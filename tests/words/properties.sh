#!/bin/sh
# properties.sh QV40RUN DATA: scripts read every system property. They set it to a value that it keeps, and to one that
# it refuses with an error, as properties.txt tells. Only sysGridSpacing can't even be read.
set -e
sources=$(dirname "$0")
properties() {
    awk -F'\t' -v canBeSet="$1" '$1 == "system property" && $4 != "" && $4 != "sysgridspacing" && ($8 != "") == canBeSet { print tolower($4) }' \
        "$2/catalogue.tsv" | sort
}
grep -v '^#' "$sources/properties.txt" | cut -f1 | tr 'A-Z' 'a-z' | sort > listed.txt
properties 1 "$2" | diff - listed.txt
{
    echo 'size 640 480
script send background
script draw recordField from 300,300 to 2700,700; name of selection = "name"
script send foreground; text of recordField "name" = "words"; focus = recordField "name"
script script of this book = "to get seenThere" & CRLF & "system seen" & CRLF & "return seen" & CRLF & "end"'
    for name in $(properties 0 "$2"); do echo "expect \"false\" $name = \"never\""; done
    grep -v '^#' "$sources/properties.txt" | while IFS='	' read -r name good bad error; do
        # What it shows afterwards is always what it has kept.
        steps="kept = $name" expected=
        if [ "$good" != - ]; then
            steps="sysErrorNumber = 0; kept = $good; $name = kept; seen = sysErrorNumber && ($name = kept)"
            expected='0 true'
        fi
        if [ "$bad" != - ]; then
            steps="$steps; sysErrorNumber = 0; given = $bad; $name = given; seen = seen && sysErrorNumber && ($name = kept)"
            expected="$expected $error true"
        fi
        case $name in startupBook | startupSysBooks) echo 'answer Yes "whenever it starts"' ;; esac
        echo "script system seen; local given, kept; seen = null; sysSuspend = false; $steps; sysSuspend = true"
        echo "expect \"$expected\" seenThere()"
    done
} > properties.scenario
"$1" --scenario properties.scenario

# One window has the keyboard, and another one is spoken to.
cat > windows.scenario <<'END'
size 800 600
script new viewer; name of it = "second"
script script of this book =
    to get windowsSeen
      local seen
      in viewer "second"
        seen = (focusWindow = mainWindow) && (targetWindow = mainWindow)
      end
      return seen && (focusWindow = mainWindow) && (targetWindow = mainWindow)
    end
script show viewer "second" at 300,200
expect "false false false true" windowsSeen()
click 100 100
expect "true false true true" windowsSeen()
END
"$1" --scenario windows.scenario
