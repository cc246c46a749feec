#!/usr/bin/env bash
# desktop.sh DEMO MANAGER QV40RUN BOOKFILE: the demo program and a book among the windows of other programs, used by
# keys and mouse of a display that nobody sees, under a window manager. Its pictures stay to be looked at.
set -euo pipefail
. "$(dirname "$0")/unseen_display.sh"
need xev xrandr xrdb

shot() { import -window root "$1.png"; }
title_is() { [ "$(xdotool getwindowname "$window" 2>/dev/null)" = "$1" ]; }
colour_is() { [ "$(import -window root -crop "1x1+$1+$2" -depth 8 txt:- | grep -o '#[0-9A-F]\{6\}')" = "$3" ]; }
width_is() { [ "$(xdotool getwindowgeometry --shell "$window" | grep WIDTH)" "$1" "WIDTH=$2" ]; }
is_modal() { xdotool getactivewindow | xargs xprop _NET_WM_STATE -id | grep -q MODAL; }
is_open() { xprop -id "$window" WM_STATE | grep -q "state: $1"; }
readonly desktop="#336699" caption="#000080" plain="#FFFFFF"

# Metacity has no key of its own for this.
mkdir -p .config/glib-2.0/settings
echo -e "[org/gnome/desktop/wm/keybindings]\nshow-desktop=['<Super>d']" >.config/glib-2.0/settings/keyfile
export GSETTINGS_BACKEND=keyfile
open_display "$2" "$desktop"
xev -geometry 300x600+20+40 -name other -event button >clicks.txt &

found() { window=$(xdotool search --onlyvisible --name "^$title\$" 2>/dev/null); } # not when one goes meanwhile
title=other
soon found
other=$window
title=Demo
start() {
    XDG_CONFIG_HOME=$PWD/settings "$@" 2>errors.txt &
    demo=$!
    soon found
    xdotool windowactivate --sync "$window"
}
# Where another window of ours waits for an answer, the keyboard goes there.
come_back() { # to the window with this title, or the main one
    sleep 0.2  # a program is left only after a moment
    xdotool windowactivate "$(xdotool search --onlyvisible --name "^${1:-nothing}\$" || echo "$window")"
    soon is_ours
}
is_ours() { [ "$(xdotool getactivewindow getwindowpid 2>/dev/null)" = $demo ]; }
start "$1"

# The window stands in the middle of the desktop, which is seen and used all around it.
soon colour_is 600 125 $caption
colour_is 1270 890 "$desktop" || fail "The desktop is covered."
shot beside
xdotool mousemove 60 400 click 1
soon grep -q ButtonPress clicks.txt
soon colour_is 600 125 $plain
xdotool mousemove 600 125 click 1
soon colour_is 600 125 $caption

# Maximised before it was ever moved, it is still used where it is seen when the desktop has settled.
xdotool mousemove 600 125 click --repeat 2 1
soon colour_is 400 10 $caption
sleep 1.2
xdotool mousemove 1252 10 click 1 # its last box but one
soon is_open Iconic
xdotool windowactivate "$window"
soon colour_is 400 10 $caption
xdotool mousemove 400 10 click --repeat 2 1
soon colour_is 1270 890 "$desktop"

# It follows the mouse.
drag() { # the window manager takes over in the middle
    xdotool mousemove "$1" "$2" mousedown 1 mousemove $(($1 + 10)) $(($2 + 100))
    soon follows_mouse "$3" "$4"
}
follows_mouse() {
    xdotool mousemove $(($1 + 10)) $(($2 + 5)) mousemove "$1" "$2"
    colour_is $(($1 - 40)) "$2" $caption
}
drag 640 125 740 225
shot moving
xdotool mouseup 1
colour_is 700 125 "$desktop" || fail "Something stays where the window was."

# Keys: the menu by Alt, a letter in it, Enter for the default button.
xdotool mousemove 340 300 key alt+w # the menu comes below the pointer
soon colour_is 440 330 "#000000" # a line between its items
shot menu
xdotool mousemove 1270 890 click 1 # on the desktop, which takes no keyboard
soon colour_is 440 330 $plain
# They count also when a busy program learns of them and of the user's return at once.
xdotool windowactivate --sync "$other"
kill -STOP $demo
come_back
xdotool key alt+w key q
kill -CONT $demo
soon is_modal # else Alt+Tab leads to its owner, which sends the user back to it
shot question
xdotool key Return
soon title_is "Demo - Yes"
xdotool mousemove 340 244 click 1
for item in 263 281 299; do
    xdotool mousemove 340 $item
    soon colour_is 440 $item $caption
done
xdotool click 1 key n
soon title_is "Demo - No"

# The task bar takes it when it is minimised, and gives it back; maximised, it fills the screen.
xdotool mousemove 1188 225 click 1
soon is_open Iconic
shot minimised
xdotool windowactivate "$window"
soon colour_is 700 225 $caption
xdotool mousemove 700 225 click --repeat 2 1
soon colour_is 400 10 $caption
shot maximised
output=$(xrandr | awk '/ connected/ { print $1 }')
xrandr --newmode small 60 1024 1024 1024 1024 768 768 768 768
xrandr --addmode "$output" small
xrandr --output "$output" --mode small
soon colour_is 991 15 "#C0C0C0" # its last box
xdotool mousemove 400 10 click --repeat 2 1
shot smaller
xrandr --output "$output" --mode 1280x900

# The clipboard: what another program has copied last is there when the user comes back.
copied_is() { [ "$(xclip -selection clipboard -o 2>/dev/null)" = "$1" ]; }
is_copied() { xclip -selection clipboard -o -t "$1" 2>/dev/null | cmp -s - "$2"; }
copy_in_other() { # type and file; xclip ends before the clipboard is its own
    xdotool windowactivate --sync "$other"
    xclip -selection clipboard -t "$1" "$2"
    soon is_copied "$1" "$2"
}
xdotool key alt+w key e
for text in one two three; do
    printf %s $text >copied
    copy_in_other UTF8_STRING copied
    come_back
    xdotool key Home key shift+End key ctrl+v key "1" key Home key shift+End key ctrl+c
    soon copied_is ${text}1
done
xdotool key Escape

# So are its pictures and rich text, and ours are there for others.
convert -size 60x40 xc:'#12AB34' green.png
copy_in_other image/png green.png
come_back
xdotool key alt+w key c
soon colour_is 340 250 "#12AB34"
shot picture
printf '{\\rtf1 words}' >copied
copy_in_other text/rtf copied
come_back Clipboard
soon title_is '{\rtf1 words}'
xdotool mousemove 340 250 click 1
soon title_is '{\rtf1 \b bold words}'
xclip -selection clipboard -o -t image/png >red.png
[ "$(convert red.png -format '%wx%h %[hex:p{5,5}]' info:)" = "80x60 FF0000" ] || fail "Others get another picture."

# Alt+F4 closes one window after the other, also where the desktop takes it.
xdotool key alt+F4
soon colour_is 300 105 $caption
xdotool key alt+F4
wait $demo || fail "The program has ended with code $?."

# It goes to another monitor, and fills that one.
xrandr --setmonitor left 640/300x900/400+0+0 "$output"
xrandr --setmonitor right 640/300x900/400+640+0 none
start "$1"
soon colour_is 200 125 $caption
drag 320 125 960 225
xdotool mouseup 1
shot right
fills() { # by its last box; the window manager may still have the mouse at first
    colour_is 1271 15 "#C0C0C0" || ! xdotool mousemove 1187 225 click 1
}
soon fills
shot filled
colour_is 635 15 "$desktop" || fail "It also lies on the other monitor."
xdotool key alt+F4
wait $demo || fail "The program has ended with code $?."
xrandr --delmonitor left
xrandr --delmonitor right

# On a dense display everything is twice as large, and the mouse points at what it shows.
echo "Xft.dpi: 168" | xrdb -merge
start "$1"
xdotool key alt+w key q
soon colour_is 560 354 $caption
shot dense
xdotool mousemove 559 511 click 1
soon title_is "Demo - Yes"
xdotool key alt+F4
wait $demo || fail "The program has ended with code $?."
echo "Xft.dpi: 96" | xrdb -merge

# Who has just logged in may start it before the window manager. Its dialogs are windows of their own then, too.
kill $manager
wait $manager || true
(sleep 0.5; exec "$2" >manager.txt 2>&1) &
start "$1"
come_back
xdotool key alt+w key q
soon is_modal
xdotool key n
soon title_is "Demo - No"

# A press beside an open list closes it, and counts: here it moves the dialog. The mouse is free again then.
xdotool key alt+w key e
soon colour_is 500 256 $caption
xdotool mousemove 801 337 click 1
soon colour_is 600 351 $caption # the first line of the list
shot list
drag 500 256 600 400
xdotool mouseup 1
leaves() { xdotool key Escape; colour_is 200 125 $caption; } # the window manager may still have the keyboard
soon leaves
xdotool key alt+w
soon colour_is 340 230 "#000000"
xdotool key Escape key Escape key alt+F4
wait $demo || fail "The program has ended with code $?."

# A book with a tool window, and a question for which its script waits: they come back from wherever the desktop has
# put them, and only the user answers.
cat >book.txt <<'END'
caption of mainWindow = "book"; rgbFill of this background = 0,0,255
send newBackground; size of this background = 3000,1500; name of this page = "tools"; rgbFill of this background = 0,255,0
send newBackground; size of this background = 3000,1500; name of this page = "question"; rgbFill of this background = 255,0,0
send first; new viewer; name of it = "tools"; new viewer; name of it = "question"
defaultPage of viewer "tools" = "page ""tools"""; defaultPosition of viewer "tools" = 650,100; caption of viewer "tools" = "tools"
defaultPage of viewer "question" = "page ""question"""; defaultPosition of viewer "question" = 500,400
openFile "book.script"; readFile "book.script" for 32000; closeFile "book.script"; script of this book = it
END
cat >book.script <<'END'
to handle enterBook
  show viewer "tools" as notActive
end
to handle keyDown
  show viewer "question" as modal
  caption of mainWindow = "answered"
end
END
"$4" make book.qvn book.txt
title=book
start "$3" book.qvn
tools_are_seen() { colour_is 750 180 "#00FF00"; }
is_asked() { title_is book && colour_is 400 600 "#0000FF" && tools_are_seen && colour_is 600 500 "#FF0000" && is_modal; }
is_away() { colour_is 400 600 "$desktop" && sleep 1.2; } # until the program has heard of it
soon tools_are_seen
xdotool key a
soon is_asked
xdotool set_num_desktops 2 set_desktop 1
soon is_away
xdotool set_desktop 0
soon is_asked
xdotool key super+d
soon is_away
xdotool windowactivate "$window"
soon is_asked
xdotool windowminimize "$window"
soon is_away
xdotool windowactivate "$window"
soon is_asked
shot asked
xdotool key alt+F4
soon title_is answered
has_keyboard() { [ "$(xdotool getactivewindow)" = "$window" ]; }
soon has_keyboard

# The minimise box of the tool window. Some desktops minimise its owner with it.
xdotool mousemove 827 112 click 1
soon colour_is 750 180 "$desktop"
sleep 1.2
xdotool windowactivate "$window"
tools_come() { xdotool search --name '^tools$' windowactivate 2>/dev/null; tools_are_seen; }
soon tools_come
shot tools

# Who comes back by a click has the keyboard there, also when the tool window had it before.
xdotool windowactivate --sync "$other"
soon colour_is 750 180 "$desktop"
xdotool mousemove 400 600 click 1
soon tools_are_seen
soon has_keyboard

# Maximised by the menu of the desktop, it gets its old size back.
xdotool windowactivate --sync "$window" key alt+space key x
soon width_is = 1280
sleep 1.2
xdotool mousemove 400 10 click --repeat 2 1
soon width_is = 584
xdotool key alt+F4
soon is_modal
xdotool key n
wait $demo || fail "The program has ended with code $?."

# A program that starts with a dialog has the keyboard there, and leaves the mouse where it is.
xdotool windowactivate --sync "$other" mousemove 60 400
XDG_CONFIG_HOME=$PWD/settings "$3" mistyped.qvn 2>errors.txt &
demo=$!
title=Error
soon found
soon has_keyboard
xdotool key Return
title="Quorvane - .*"
soon found
soon has_keyboard
[[ "$(xdotool getmouselocation)" = "x:60 y:400 "* ]] || fail "The mouse has moved."
xdotool key alt+F4
wait $demo || fail "The program has ended with code $?."

# So has the first question of a book, also when a tool window has come before it.
cat >book.script <<'END'
to handle enterBook
  show viewer "tools" as notActive
  pause 50
  ask "Who?"
  caption of mainWindow = it
end
to handle keyDown
  linkDLL "USER"
    WORD setClock = SetTimer(WORD,WORD,WORD,DWORD)
  end
  translateWindowMessage for windowHandle of mainWindow
    before 275 send alarm
  end
  get setClock(windowHandle of mainWindow, 1, 500, 0)
  activate viewer "tools"
  ask "When?"
  caption of mainWindow = "answered"
end
to handle alarm
  untranslateAllWindowMessages for windowHandle of mainWindow
  request "Time is up"
end
END
"$4" make book.qvn book.txt
xdotool windowactivate --sync "$other"
XDG_CONFIG_HOME=$PWD/settings "$3" book.qvn 2>errors.txt &
demo=$!
title=Quorvane
soon found
soon has_keyboard
xdotool key a n n Return
title=ann
soon found
soon has_keyboard

# A tool window asks, and an alarm above it: both come back with the book.
asks() { [ "$(xdotool search --onlyvisible --name '^Quorvane$' | wc -l)" = "$1" ] && is_modal; }
xdotool key a
soon asks 2
xdotool windowminimize "$window"
soon is_away
xdotool windowactivate "$window"
soon asks 2
shot alarm
xdotool key Return
soon asks 1
xdotool key Return
soon title_is answered
xdotool windowactivate --sync "$window"
xdotool key alt+F4
soon is_modal
xdotool key n
wait $demo || fail "The program has ended with code $?."
title=Demo

# One ordinary window for those who want it. The main window fills it, and it grows for others.
echo -e "[Quorvane]\ndesktop=window" >settings/quorvane/qv40.ini
start "$1"
soon width_is = 952
xdotool windowsize "$window" 300 200
soon width_is = 300
xdotool key alt+w key q
soon width_is != 300
shot grown
xdotool key n
soon title_is "Demo - No"
soon width_is = 300

# The end of the user's session, or `kill`, is a request to close.
kill -TERM $demo
wait $demo || fail "The program has ended with code $? when it was asked to close."
