#!/usr/bin/env bash
# report.sh VELAXIS: a script reads orders from a file and writes what was sold into another one.
set -euo pipefail
here=$(dirname "$0")
"$1" run "$here/report.txt" "$here/orders.csv" result.txt | tee answer.txt
echo "3 articles, 2,095.50 in all, 1 line left out" | diff - answer.txt
diff "$here/expected.txt" result.txt

# What fails is told with its place.
printf 'to get main\n  total = 5\n  return total / 0\nend\n' > wrong.txt
! "$1" run wrong.txt 2> wrong.log
grep -q 'Divide by zero. (line 3, ' wrong.log
printf -- '-- Nothing but statements\n\nbeep 1\n' > plain.txt
! "$1" run plain.txt 2> plain.log
grep -q 'begins to run at "to get main"' plain.log
printf 'to get main\n  x = 1\nend\n' > silent.txt
! "$1" run silent.txt 2> silent.log
grep -q 'Return missing' silent.log
