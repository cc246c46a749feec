#!/bin/sh
# handbook_examples.sh QV40RUN EXAMPLES SOURCES: plays the examples of the handbook, on a page that has what they speak
# of.
set -e
cat - "$2" > examples.scenario <<END
size 800 600
script draw field from 500,500 to 2500,1400; name of selection = "answer"; text of selection = "blue sea" & CRLF & "two"
script draw button from 4000,500 to 5500,900; name of selection = "ball"
script draw comboBox from 4000,1500 to 5500,1900; name of selection = "choice"
script send newPage; send previous
script draw field from 500,2000 to 2500,2400; name of selection = "sum"; draw field from 500,2500 to 2500,2900; name of selection = "name"
script draw button from 4000,2500 to 5500,2900; name of selection = "add"; selection = null
END
"$1" --scenario examples.scenario

# Topics stay what they are in a folder whose name looks like that of a page for readers.
ln -s "$3/help" r2
mkdir made
awk -v out=made -f r2/tables.awk -f r2/forms.awk -f r2/pages.awk "$PWD"/r2/topics/*.txt
grep -q "^topics.Effects" made/list.txt
