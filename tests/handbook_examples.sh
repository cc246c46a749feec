#!/bin/sh
# handbook_examples.sh QV40RUN EXAMPLES: plays the examples of the handbook, on a page that has what they speak of.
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
