#!/usr/bin/env bash
# logout.sh QV40RUN BOOKFILE FAILINGDESKTOP: what a reader has written is not lost when the session ends, whichever way
# that happens. On a display that nobody sees.
set -euo pipefail
. "$(dirname "$0")/unseen_display.sh"
program=$1 bookfile=$2
ln -s "$3" failing.so # its own path may have a blank in it, where LD_PRELOAD ends a name
echo 'draw field from 300,300 to 3000,1500; name of selection = "words"' >making.txt
"$bookfile" make letter.qvn making.txt

open_display openbox "#336699" 1000x700
export XDG_CONFIG_HOME=$PWD/settings
words_are() { # a book, and what stands in it
    echo "expect \"$2\" text of field \"words\"" >found.scenario
    "$program" --scenario found.scenario "$1"
}
has_window() { window=$(xdotool search --onlyvisible --name "$1" 2>/dev/null); }
is_answered() { ! has_window '^LETTER'; }
has_ended() { ! kill -0 $quorvane 2>/dev/null; }
write_letter() {
    "$program" letter.qvn 2>errors.txt &
    quorvane=$!
    soon has_window 'Quorvane - LETTER'
    xdotool windowactivate --sync "$window" mousemove --window "$window" 100 100 click 1 type "$1"
    sleep 0.5
}

# Two signals that come together are one wish, about which the reader is asked. Who stays is asked again.
write_letter "Dear "
kill -TERM $quorvane
soon has_window '^LETTER'
xdotool key Escape
soon is_answered
xdotool type "Ann"
sleep 1 # until it is another wish
kill -TERM $quorvane
kill -HUP $quorvane
soon has_window '^LETTER'
import -window root asked.png
xdotool key Return
soon has_ended
words_are letter.qvn "Dear Ann"

# The desktop fails: the letter stays as it was, and a copy has the words.
for failure in no_picture no_window; do
    LD_PRELOAD=./failing.so write_letter " and Cyd"
    touch $failure
    xdotool key alt+f # a menu is a window of its own
    soon has_ended
    words_are letter.qvn "Dear Ann"
    words_are LETTER-unsaved.qvn "Dear Ann and Cyd"
    rm $failure LETTER-unsaved.qvn
done

# Who doesn't answer can't keep the session from ending.
write_letter " and Dan"
kill -TERM $quorvane
soon has_window '^LETTER'
sleep 1
kill -TERM $quorvane
soon has_ended
words_are letter.qvn "Dear Ann"
words_are LETTER-unsaved.qvn "Dear Ann and Dan"
rm LETTER-unsaved.qvn

# Nobody can be asked any more.
write_letter " and Ben"
kill -TERM $quorvane
soon has_window '^LETTER'
kill "$(pgrep -P $$ Xvfb)"
soon has_ended
words_are letter.qvn "Dear Ann"
words_are LETTER-unsaved.qvn "Dear Ann and Ben"
