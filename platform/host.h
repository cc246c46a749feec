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
        entered,      // and has come back
        restore,      // the main window, which was minimised
        mainSize,     // the main window is to have this size without its frame
        closeActive,  // the active window is to close
        closeRequest, // all programs are to end
        screenSize
    } kind;
    Point point;        // mouse: screen pixels; sizes: width and height
    int button = 0;     // press, release: 0 left, 1 right, 2 middle
    bool first = false; // press: never the second one of a double click, however soon it comes
    uint16_t key = 0;   // a VK_ code
    bool extended = false;
    unsigned char character_ = 0; // Windows-1252
    bool capsLock = false, numLock = false;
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

// What users see of the screen, since nothing is of interest between the windows.
struct ShownWindows {
    Boxes all, others; // others: without the main window
    // The main window, without its frame, whose place a window of the host can take. Empty while there is
    // none or it is an icon.
    Rect main;
};
ShownWindows shownWindows();

// What else programs have wanted since the last call; whatever has not changed is left out. Texts are UTF-8.
struct HostWork {
    std::optional<std::string> title; // of the main window
    std::optional<Icon> icon;         // likewise
    std::optional<bool> minimised;    // all main windows are
    std::optional<Cursor> cursor;     // 0: none
    std::optional<Point> pointer;     // where it is to be moved
    bool clipboard = false;           // something has been copied, or everything taken off
    bool beep = false;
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
    // Plays a sound in place of the last one; none: there is silence. False: there is no device. The one call
    // that comes from tasks, since they want the answer: they hold the baton, and the host waits for its
    // turn.
    virtual bool play(std::shared_ptr<const Sound>, bool /*loops*/) { return false; }
    // The process is to end: a signal has come. The host asks the programs to close, and when that is not
    // enough, is finished. False: it can't. Any thread may call this.
    virtual bool askToClose() { return false; }
};

// No user sees the windows: the machine is headless, or runs a console program. Boxes answer themselves then.
bool isUnseen();

} // namespace platform
