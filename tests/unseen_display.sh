# For other tests to read in: a display that nobody sees, under a window manager.

need() { # these tools
    local tool
    for tool; do
        command -v "$tool" >/dev/null || { echo "$tool is not installed (tools/prepare desktop)"; exit 77; }
    done
}
fail() {
    import -window root failed.png
    echo "$1"
    cat errors*.txt
    exit 1
}
soon() { # waits until a command succeeds
    for _ in {1..300}; do
        "$@" && return
        sleep 0.1
        wake_openbox
    done
    fail "This never came true: $*"
}
# It may sleep over an event until the next one comes.
wake_openbox() { xprop -root -f AWAKE 8s -set AWAKE yes 2>/dev/null || true; }

open_display() { # with this window manager, colour and size
    need "$1" Xvfb xsetroot xdotool xclip import
    exec 3>display.txt
    Xvfb -displayfd 3 -screen 0 "${3:-1280x900}x24" -nolisten tcp -noreset 2>xvfb.txt &
    trap 'kill $(jobs -p) 2>/dev/null || true' EXIT
    soon test -s display.txt
    export DISPLAY=":$(cat display.txt)" HOME=$PWD
    xsetroot -solid "$2"
    "$1" >manager.txt 2>&1 &
    manager=$!
    soon is_managed
    # Sanitizer builds also see what a library below SDL never frees.
    echo "leak:libdbus-1.so" >leaks.txt
    export LSAN_OPTIONS="suppressions=$PWD/leaks.txt:print_suppressions=0"
}
is_managed() { xprop -root _NET_SUPPORTING_WM_CHECK | grep -q 'window id'; }
