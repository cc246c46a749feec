/*
 * Decides whether a viewer is visible and enabled, and brings the main window back when none has
 * been for five seconds. mayGoOn() makes the decision and look() turns its refusal into a request
 * to leave. While nothing is in sight, a timer calls look() every second, so the wait runs on even
 * if no script asks. The first return of the main window is a warning; the next time the wait runs
 * out, the window comes back again and mayGoOn() answers false.
 */
#include "app/shell/viewers/sight.h"

#include "app/shell/dialogs/dialogs.h"
#include "app/shell/program.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/viewer_windows.h"
#include "platform/clock.h"
#include "platform/dialogs.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/script_messages.h"
#include "platform/windows.h"

namespace app {

using platform::Rect, platform::Window;

namespace {

// Those of the running program, shown or not.
std::vector<Window> dialogs() {
    std::vector<Window> found;
    EnumTaskWindows(platform::GetCurrentTask(),
                    [&](Window window, platform::MessageValue) {
                        if (GetClassWord(window, platform::GCW_ATOM) == platform::DIALOG_CLASS)
                            found.push_back(window);
                        return true;
                    },
                    {});
    return found;
}

// A dialog, or the preview of a print. Pictures without a frame are no windows that users could close.
bool hasOtherWindow() {
    return std::ranges::any_of(usableWindows({}), [](Window window) {
        const bool isDialog = GetClassWord(window, platform::GCW_ATOM) == platform::DIALOG_CLASS;
        return isOnScreen(window) &&
               (isDialog || GetWindowLong(window, platform::GWL_STYLE) & platform::WS_SYSMENU);
    });
}

// A window in sight keeps its place. Others go to the corner of the room, at least 200 pixels each
// way: one of 640 by 10 becomes 640 by 200.
void bringToScreen(Window window) {
    const Rect room = platform::roomAround(Window()), place = GetWindowRect(window);
    constexpr int least = 200;
    if (!isOnScreen(window))
        MoveWindow(window, room.left, room.top, std::max(place.width(), least),
                   std::max(place.height(), least), true);
}

} // namespace

// A minimised window counts wherever its rectangle lies; for others a single pixel on some monitor
// is enough.
bool isOnScreen(Window window) {
    const Rect place = GetWindowRect(window);
    return IsWindowVisible(window) &&
           (IsIconic(window) ||
            std::ranges::any_of(platform::monitors(), [&](const platform::Monitor &monitor) {
                Rect part;
                return IntersectRect(part, place, monitor.whole);
            }));
}

Sight::~Sight() {
    // The callback uses the program's Sight, so the timer must not outlive it.
    if (clock_) platform::KillTimer({}, clock_);
}

void Sight::look() {
    if (mayGoOn()) return;
    program_.leaving.isWanted = true;
    PostMessage(program_.viewers.main().frame, platform::WM_NULL); // the loop may be waiting for a message
}

bool Sight::mayGoOn() {
    constexpr uint64_t patience = 5000;
    constexpr unsigned second = 1000;
    if (program_.phase != Program::Phase::running) return true;
    const bool isSeen = std::ranges::any_of(program_.viewers.open(), [](const Viewer *viewer) {
        return viewer->isHiddenWithProgram || (isOnScreen(viewer->frame) && IsWindowEnabled(viewer->frame));
    });
    // Stays true from then on. A program started hidden is left alone until one of its viewers has
    // been seen.
    hasBeenSeen_ |= isSeen;
    // Help is shown when it has found its page.
    const bool isWanted = hasBeenSeen_ || program_.start.show != platform::SW_HIDE;
    if (isSeen || !isWanted) {
        unseenSince_.reset();
        if (clock_) platform::KillTimer({}, std::exchange(clock_, 0));
        return true;
    }
    if (!clock_)
        clock_ = platform::SetTimer({}, 0, second,
                                    [](Window, unsigned, unsigned, uint32_t) { program().sight.look(); });
    const uint64_t now = platform::ticksNow();
    // A question or another usable window restarts the wait at each look. With a start at 10000,
    // looks up to 14999 answer true and the first from 15000 on brings the window back.
    if (!unseenSince_ || platform::SystemQuestion::isOpen() || hasOtherWindow()) unseenSince_ = now;
    if (now - *unseenSince_ < patience) return true;
    unseenSince_.reset();
    comeBack();
    // Nothing resets hasComeBack_, so a second absence counts however much later it comes.
    if (!std::exchange(hasComeBack_, true)) return true;
    program_.leaving.isByForce = true; // its scripts would refuse
    return false;
}

void Sight::comeBack() {
    Viewer &main = program_.viewers.main();
    lockScreen(program_, main, false);
    showMainWindow(program_);
    if (!isInSight(program_)) show(program_, main, Showing::active);
    bringToScreen(main.frame);
    // Where one waits for an answer, no other window can be used.
    const std::vector<Window> waiting = dialogs();
    for (const Window dialog : waiting) {
        ShowWindow(dialog, platform::SW_SHOW);
        bringToScreen(dialog);
    }
    // With dialogs waiting, the first one found is enabled and the main window is left as it is.
    EnableWindow(waiting.empty() ? main.frame : waiting.front(), true);
}

} // namespace app
