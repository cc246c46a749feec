#!/bin/sh
# commands.sh TIRELESS: all that commands and statements do to each class of objects, looked after as in sessions by chance.
# A folder for each class keeps what was played, and what went wrong.
here=$(cd "$(dirname "$0")" && pwd)
data=$here/../../data
awk -f "$here/commands.awk" "$data/menus.tsv" "$data/default-handlers.tsv" "$data/classes.tsv"
for scenario in *.scenario; do
    class=${scenario%.scenario}
    mkdir "$class"
    cp "$here/../pictures/house.wmf" "$class"
    mv "$scenario" "$class"
    echo "$class"
done | xargs -P 4 -I CLASS sh -c 'cd CLASS && "$0" play CLASS.scenario || { echo "in $PWD"; exit 1; }' "$1"
