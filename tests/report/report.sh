#!/usr/bin/env bash
# report.sh VELAXIS: a script reads orders from a file and writes what was sold into another one.
set -euo pipefail
here=$(dirname "$0")
rm -f result.txt
"$1" run "$here/report.txt" "$here/orders.csv" result.txt | tee answer.txt
echo "3 articles, 2,095.50 in all, 1 line left out" | diff - answer.txt
diff "$here/expected.txt" result.txt
