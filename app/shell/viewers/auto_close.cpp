/*
 * Closes the viewers that wait for a click or a key and keeps that input from doing anything else,
 * apart from a press on the page itself. catchNextClick gives the mouse capture to the newest
 * waiting viewer, and takesClick and takesKey close viewers only while that capture holds. They
 * set program.awaitsRelease, so that the release belonging to the press is swallowed too.
 */
#include "app/shell/viewers/auto_close.h"

#include "app/shell/viewers/viewer_windows.h"
#include "data/default-handlers.h"
#include "platform/input.h"
#include "platform/windows.h"

namespace app {

using platform::Window;

namespace {

// The second press of a quick pair arrives as a double click in place of a button-down, so both
// have to count as presses.
bool isLeftPress(unsigned message) {
    return message == platform::WM_LBUTTONDOWN || message == platform::WM_LBUTTONDBLCLK;
}
bool isPress(unsigned message) {
    return isLeftPress(message) || message == platform::WM_RBUTTONDOWN ||
           message == platform::WM_RBUTTONDBLCLK;
}
bool isRelease(unsigned message) {
    return message == platform::WM_LBUTTONUP || message == platform::WM_RBUTTONUP;
}

bool waitsForClick(const Viewer &viewer) {
    return viewer.closesByClick && !viewer.isClosing && IsWindowVisible(viewer.frame);
}
// The one that was opened last.
Viewer *waitingForClick(Program &program) {
    const std::vector<Viewer *> open = program.viewers.open();
    const auto found =
        std::find_if(open.rbegin(), open.rend(), [](const Viewer *viewer) { return waitsForClick(*viewer); });
    return found == open.rend() ? nullptr : *found;
}

// A handler that hears of it may spare others, or show one again, which waits for another click.
void closeWaiting(Program &program) {
    // Each viewer is tested again when its turn comes, since handlers may have closed or hidden
    // it. With A, B and C opened in this order, C closes first; if B then refuses, A stays open
    // too.
    const std::vector<Viewer *> open = program.viewers.open();
    for (auto viewer = open.rbegin(); viewer != open.rend(); ++viewer)
        if (waitsForClick(**viewer) && !closeViewer(program, **viewer)) break;
}

} // namespace

void catchNextClick(Program &program) {
    const Viewer *const viewer = waitingForClick(program);
    // A negative state means that the button is down. Taking the capture then would draw the
    // release away from the window that got the press.
    const auto isHeld = [](int button) { return platform::GetKeyState(button) < 0; };
    if (viewer && !isHeld(platform::VK_LBUTTON) && !isHeld(platform::VK_RBUTTON)) SetCapture(viewer->client);
}

bool takesClick(Program &program, Viewer &viewer, unsigned message, platform::Point point) {
    // The flag is read and cleared in one step, so one taken press swallows no more than one
    // release.
    if (isRelease(message)) return std::exchange(program.awaitsRelease, false);
    if (!isPress(message)) return false;
    program.awaitsRelease = false; // the release may have gone to the frame of a window
    if (!viewer.closesByClick || platform::GetCapture() != viewer.client) return false;
    platform::ReleaseCapture();
    program.awaitsRelease = true;
    // With the capture, presses outside the window arrive here as well. In a client window 200
    // pixels wide, a press at x = 250 or x = -5 closes viewers but reaches no object.
    if (PtInRect(GetClientRect(viewer.client), point)) {
        const platform::Point page = viewer.toPage(point);
        const engine::Reference under = objectAt(viewer, page);
        sendMouseMessage(program, viewer,
                         isLeftPress(message) ? message::ButtonDown : message::RightButtonDown,
                         under ? under : viewer.page, page);
    }
    closeWaiting(program);
    return true;
}

bool takesKey(Program &program, const platform::Message &message) {
    const bool isPressed =
        message.number == platform::WM_KEYDOWN || message.number == platform::WM_SYSKEYDOWN;
    const bool isReleased = message.number == platform::WM_KEYUP || message.number == platform::WM_SYSKEYUP;
    if (!isPressed && !isReleased) return false;
    // Any key message ends the waiting. A release is swallowed as the end of the taken input,
    // while a press goes its usual way.
    if (std::exchange(program.awaitsRelease, false)) return isReleased;
    // Repeats of a key that is held down do not count, so the key press that opened a viewer does
    // not close it by repeating.
    const bool isFirst = isPressed && !(message.lParam & platform::KEY_WASDOWN);
    const Viewer *const viewer = isFirst ? waitingForClick(program) : nullptr;
    if (!viewer || platform::GetCapture() != viewer->client) return false;
    platform::ReleaseCapture();
    program.awaitsRelease = true;
    closeWaiting(program);
    return true;
}

} // namespace app
