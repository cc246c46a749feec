#!/usr/bin/env bash
# play.sh PROGRAM SAMPLES SCENARIO: plays a scenario with a copy of the sample book that its first line names, as in
# "# Book: tour", or with a new book.
set -euo pipefail
book=$(sed -n '1s/^# Book: \(.*\)/\1.qvn/p' "$3")
[ -z "$book" ] || cp "$2/$book" .
exec "$1" --scenario "$3" $book
