// The host side of the machine: who shows the screen and brings input. The one Host is a window on the user's
// desktop (platform/desktop), a module that is loaded only when a window is wanted. A headless machine needs
// none: tests and scenarios bring its input and look at its screen.
//
// The thread that called Machine::run serves the host. It gets the baton when all tasks wait, and when 16 ms
// have passed at a drawing or message call. Nobody else calls a Host, so what programs want of it is noted
// and waits for its next turn; only sounds don't.
#pragma once

#include "platform/boxes.h"
#include "platform/handles.h"
#include "platform/monitors.h"
#include "platform/sounds.h"
#include "platform/surface.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

struct InputEvent {
    enum Kind {
        move,
        press,
        release,
        keyDown,
        keyUp,
        character,
        locks,        // whether Caps Lock and Num Lock are on, which also others change
        keysLost,     // all keys count as released, and nobody is told
        left,         // the user works in another program now: the same, and no window of ours is active
        windowChange, // what the user or the desktop has done to one of our windows
        closeRequest, // all programs are to end
        newMonitors
    } kind;
    Point point;        // mouse: a point of the screen
    int button = 0;     // press, release: 0 left, 1 right, 2 middle
    bool first = false; // press: never the second one of a double click, however soon it comes
    uint16_t key = 0;   // a VK_ code
    bool extended = false;
    unsigned char character_ = 0; // Windows-1252
    bool capsLock = false, numLock = false;

    enum Change { activated, placed, raised, minimised, maximised, restored, closed } change = activated;
    // The top window that has changed, 0 for the active one or, when there is none, the last one that was;
    // of a press, the one on which it came, 0 for whichever lies there.
    Window window;
    Rect place; // where it is now

    std::vector<Monitor> monitors; // newMonitors: all of them
};

// Takes an event into the machine's input, in order of arrival (input_queue.cpp). Called with the baton held.
void takeInput(const InputEvent &event);

// The wheel of the mouse has been turned over a point of the screen, away from the user or (below 0) to them.
// The scroll bar there moves.
void turnWheel(Point screen, int notches);

// The clipboard, in the forms of the host: UTF-8, RTF, PNG, and for machines like this one everything as it
// is.
enum class ClipboardForm { text, richText, picture, everything };
inline constexpr ClipboardForm clipboardForms[] = {ClipboardForm::text, ClipboardForm::richText,
                                                   ClipboardForm::picture, ClipboardForm::everything};
using ClipboardContents = std::map<ClipboardForm, std::string>;
// Another program of the host has copied this. To ours it appears as if one of them had just done so.
void takeClipboard(ClipboardContents contents);
// What ours have copied.
bool hasClipboard(ClipboardForm form);
std::string clipboardIn(ClipboardForm form); // empty when there is none

// The user has dropped these files onto a point of the screen: WM_DROPFILES for the window there, if it wants
// them.
void takeDroppedFiles(Point screen, const std::vector<std::string> &hostNames);

// What has changed on the screen since the last call.
Boxes takeScreenChanges();

// A top window as the user's desktop is to show it.
struct TopWindow {
    Window window;
    Window owner; // stands behind it
    enum Kind {
        main,
        popup,
        dialog,
        loose // a menu, a list or a tip: it comes and goes, and nobody else moves it
    } kind = main;
    Rect place;          // a maximised one fills its monitor
    Rect openPlace;      // also of an icon
    Rect inside;         // without its frame
    Boxes shown;         // what others of ours leave of it, and what waits to be painted isn't there
    bool isIcon = false; // minimised
    bool isMaximised = false, isActive = false;
    bool isOnTop = false; // before all others
    bool isModal = false; // its owner can't be used meanwhile
    bool isSizable = false;
    Icon icon;
    std::string title; // UTF-8
};
std::vector<TopWindow> topWindows(); // those that are to be seen, front to back

// The user drags a window by its frame.
struct WindowDrag {
    Window window;
    Point press;  // where the button went down
    int edge = 0; // 0: it moves; else the low bits of SC_SIZE
    Size least, greatest;
};

// What else programs have wanted since the last call; whatever has not changed is left out.
struct HostWork {
    std::optional<Cursor> cursor;   // 0: none
    std::optional<Window> active;   // is to have the keyboard, in place of one that the user has chosen
    std::optional<Point> pointer;   // where it is to be moved
    std::optional<WindowDrag> drag; // only when movesWindows()
    // Programs have heard that their windows are in these places now, and may have put them elsewhere.
    std::map<Window, Rect> heard;
    std::optional<bool>
        awaitsClick;        // a menu or a list is open: any click closes it, also one beside our windows
    bool clipboard = false; // something has been copied, or everything taken off
    bool beep = false;
    bool staysOpen = false; // the user has been asked about the end of the session, and doesn't want it
};
HostWork takeHostWork();

class Host {
public:
    virtual ~Host() = default;
    // Shows the changed part of the screen.
    virtual void show(const Surface &screen, const Boxes &changed) = 0;
    // All tasks wait: hand waiting input to takeInput, or wait for some until the given tick (empty: for
    // ever). False: the host is finished and wants all tasks to end.
    virtual bool serve(std::optional<uint64_t> until) = 0;
    // All programs have ended. The last chance to ask the machine for something.
    virtual void leave() {}
    // Plays a sound in place of the last one; none: there is silence. False: there is no device. The one call
    // that comes from tasks, since they want the answer: they hold the baton, and the host waits for its
    // turn.
    virtual bool play(std::shared_ptr<const Sound>, bool /*loops*/) { return false; }
    // The process is to end: a signal has come. The host asks the programs to close, and when that is not
    // enough, is finished. False: it can't. Any thread may call this.
    virtual bool askToClose() { return false; }
    // What the desktop does itself, always or never: it goes on with what the user has begun to drag, so that
    // windows snap to each other; and it shows icons, which then have no place on the screen.
    virtual bool movesWindows() const { return false; }
    virtual bool showsIcons() const { return false; }
};

// For a host whose desktop has gone, wherever it finds that out: ends all programs as they stand, and then
// the process.
[[noreturn]] void endWithoutDesktop();

// No user sees the windows: the machine is headless, or runs a console program. Boxes answer themselves then.
bool isUnseen();
// The host does, as it says.
bool movesWindows();
bool showsIcons();

} // namespace platform
