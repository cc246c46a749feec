#!/bin/sh
# text_files.sh QV40RUN OTHERDISK: records come back from text files as they went out, and nothing is lost on disks that
# ignore case, are full or can't be read.
set -e
sources=$(dirname "$0")

play_out() {
    cp "$sources/handlers.txt" .
    "$1" --scenario "$sources/out.scenario"
    cmp commas.txt commas2.txt
    cmp columns.txt columns2.txt
}
play_out "$1"

printf 'a,b\r\nc,d' > endless.txt
printf 'a\0b,c\r\nd,e\r\n' > nul.txt
printf 'a,"b\r\nc,d\r\n' > quote.txt
printf '%0100000d\r\n' 0 | tr 0 x > long.txt
"$1" --scenario "$sources/damaged.scenario"

printf 'Ada  ,36\r\nAlan ,41\r\n' > columns3.txt
printf locked | tee broken.qvn > locked.txt
chmod 444 locked.txt
"$1" --scenario "$sources/dialogs.scenario"

mkdir other_disk
cd other_disk
export OTHER_DISK="$PWD" ASAN_OPTIONS=verify_asan_link_order=0
LD_PRELOAD=$2 play_out "$1"
rm ./*
head -c 70000 /dev/zero > ballast.txt
printf 'Ada,36\r\n' > list.txt
for i in $(seq 500); do printf 'Ada,%d\r\n' "$i"; done > damaged.txt
OTHER_DISK_ROOM=100000 LD_PRELOAD=$2 "$1" --scenario "$sources/small_disk.scenario"
for i in $(seq 6000); do printf 'line %d\r\n' "$i"; done | cmp - log.txt
grep -q '^"Blaise"' list.txt
[ "$(ls | tr '\n' ' ')" = "ballast.txt damaged.txt list.txt log.txt " ]
OTHER_DISK_ROOM=1 LD_PRELOAD=$2 "$1" --scenario "$sources/last_words.scenario"
