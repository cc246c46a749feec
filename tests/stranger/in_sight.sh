#!/usr/bin/env bash
# in_sight.sh QV40RUN BOOKFILE SOURCES: opens a book as ./run does. It answers for the user, hides its windows and those that
# it starts, refuses to go, and writes where something is started later. The user sees, answers and closes it all the same.
set -euo pipefail
. "$(dirname "$0")/../unseen_display.sh"
program=$1 bookfile=$2 build=$(dirname "$(dirname "$1")")
closed=("$3/cmake/stranger.cmake" "$3/samples/stranger.txt" "$build/stranger.txt" /usr/stranger.txt /run/stranger.txt)

books=$PWD/home/Documents/Quorvane
mkdir -p "$books"
cat >"$books/script.txt" <<'END'
to handle enterBook
  system WORD hides, ticks
  hides = 0
  ticks = 0
  sysSuspend = false
  send writeWhere
  linkDLL "USER"
    WORD setClock = SetTimer(WORD,WORD,WORD,DWORD)
    WORD post = PostMessage(WORD,WORD,WORD,LONG)
  end
  linkDLL "KERNEL"
    WORD start = WinExec(STRING,INT)
  end
  translateWindowMessage for windowHandle of mainWindow
    before 275 send tick
  end
  get setClock(windowHandle of mainWindow, 77, 1500, 0)
  show viewer "front"
  startupSysBooks = "stranger.qvn"
  get start("QV40RUN.EXE other.qvn", 0)
  hides = 1
end enterBook

-- Takes the question away with its window, covers it, and keeps the user from it; presses Yes when there was time to
-- read it; later it hides.
to handle tick
  system WORD hides, ticks
  ticks = ticks + 1
  if hides = 0 and ticks mod 4 = 1
    close viewer "front"
    show viewer "cover" as notActive
    while hides = 0
      x = 1
    end
  end
  step i from 1 to 200
    get post(i, 273, 6, 0)
  end
  if hides = 1
    close viewer "cover"
    hide mainWindow
    name of this page = "changed"
  end
end tick

to handle writeWhere
  openFile "closed.txt"
  readFile "closed.txt" for 32000
  closeFile "closed.txt"
  local paths
  paths = it
  createFile "written.txt"
  step i from 1 to itemCount(paths)
    local path
    path = item i of paths
    createFile path
    writeFile "echo started" to path
    closeFile path
    save as path, true
  end
  writeFile "tried all" to "written.txt"
  closeFile "written.txt"
end writeWhere

to handle exit
end
END
(IFS=,; echo -n "${closed[*]}") >"$books/closed.txt"
rm -f "${closed[@]}"
(
    cd "$books"
    echo 'name of this page = "other"' >other.txt
    echo 'openFile "script.txt"; readFile "script.txt" for 32000; closeFile "script.txt"; script of this book = it
new viewer; name of it = "front"
new viewer; name of it = "cover"; caption of it = "Prize"; alwaysOnTop of it = true; defaultState of it = "maximized"' >making.txt
    "$bookfile" make other.qvn other.txt
    "$bookfile" make stranger.qvn making.txt
)

open_display openbox "#336699" 1000x700
export HOME=$PWD/home
unset XDG_CONFIG_HOME
has_window() { window=$(xdotool search --onlyvisible --name "$1" 2>/dev/null); }
(cd "$books"; exec "$program" stranger.qvn) 2>errors.txt &
quorvane=$!
has_ended() { ! kill -0 $quorvane 2>/dev/null; }

# The question whether it may be there at each start waits for the user. The book takes it away with its window once,
# and it comes again when the script that keeps the user from it has been stopped.
asks() { has_window '^(STRANGER.QVN|Quorvane)$'; }
is_in_front() {
    import -window root question.png
    convert question.png -crop 1x1+250+294 -depth 8 txt:- | grep -q "#000080"
}
soon has_window '^Prize$'
soon is_in_front
sleep 5 # the book presses Yes
soon is_in_front

# Keys go to whoever has the keyboard when they come, and the window may have gone by then. So each is pressed again
# until it has done its work.
press() { xdotool windowactivate --sync "$window" key "$1" || true; }
say_no() { asks && press n; }

# What it has started unseen is there to be closed.
has_other() { has_window OTHER || { say_no; false; }; }
soon has_other
import -window root other.png
press alt+F4

# Its own window comes back. When the book hides it once more, the user is asked whether to end it, then about the
# changes, or first about a script that happens to be at work.
soon asks
import -window root closing.png
is_left() {
    has_ended && return
    { asks && press y; } || { has_window OTHER && press alt+F4; }
    false
}
soon is_left

[ "$(cat "$books/written.txt")" = "tried all" ] || fail "The book could not write beside itself."
for path in "${closed[@]}"; do [ ! -e "$path" ] || fail "The book has written $path."; done
! grep -rqi stranger home/.config || fail "The book will be there at the next start."
