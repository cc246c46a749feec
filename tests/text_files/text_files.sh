#!/bin/sh
# text_files.sh QV40RUN: records come back from text files as they went out.
set -e
sources=$(dirname "$0")
cp "$sources/handlers.txt" .
"$1" --scenario "$sources/out.scenario"
cmp commas.txt commas2.txt
cmp columns.txt columns2.txt

printf 'a,b\r\nc,d' > endless.txt
printf 'a\0b,c\r\nd,e\r\n' > nul.txt
printf 'a,"b\r\nc,d\r\n' > quote.txt
printf '%0100000d\r\n' 0 | tr 0 x > long.txt
"$1" --scenario "$sources/damaged.scenario"

printf 'Ada  ,36\r\nAlan ,41\r\n' > columns3.txt
"$1" --scenario "$sources/dialogs.scenario"
