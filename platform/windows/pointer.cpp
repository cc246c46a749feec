// What the pointer points at, and what a click does before the window hears of it.

#include "platform/images.h"
#include "platform/input.h"
#include "platform/windows/activation.h"
#include "platform/windows/creation.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/tree.h"

namespace platform {
namespace {

bool isPress(unsigned message) {
    switch (message) {
    case WM_LBUTTONDOWN:
    case WM_RBUTTONDOWN:
    case WM_MBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDBLCLK:
    case WM_MBUTTONDBLCLK:
    case WM_NCLBUTTONDOWN:
    case WM_NCRBUTTONDOWN:
    case WM_NCMBUTTONDOWN:
    case WM_NCLBUTTONDBLCLK:
    case WM_NCRBUTTONDBLCLK:
    case WM_NCMBUTTONDBLCLK: return true;
    default: return false;
    }
}

Hit hitTestAmong(const std::vector<Window> &windows, Point point) {
    for (const Window window : windows) {
        const WindowRecord *record = findWindow(window);
        if (!record || !record->isVisible() || !PtInRect(record->rect, point)) continue;
        if (record->style & WS_DISABLED) {
            if (isTopLevel(*record)) return {window, HTERROR};
            continue; // its parent answers
        }
        if (!record->isIconic() && PtInRect(record->client, point))
            if (const Hit inner = hitTestAmong(childrenOf(*record), point); inner.window) return inner;
        const auto code = static_cast<int>(SendMessage(window, WM_NCHITTEST, 0, pack(point)));
        if (code != HTTRANSPARENT && IsWindow(window)) return {window, code};
    }
    return {};
}

} // namespace

Hit hitTest(Point screen, Window top) {
    if (top)
        if (const Hit hit = hitTestAmong({top}, screen); hit.window) return hit;
    return hitTestAmong(childrenOf(tree().screen), screen);
}

Window WindowFromPoint(Point screen) {
    const Hit hit = hitTest(screen);
    return hit.code == HTERROR ? Window() : hit.window;
}

bool prepareMouse(Window window, int hit, unsigned message, Point point) {
    const LParam how = pack(hit, static_cast<int>(message));
    if (hit == HTERROR) {
        if (!isPress(message)) {
            SetCursor(LoadCursor({}, IDC_ARROW));
            return false;
        }
        // The window waits for one that it has opened: that one comes forward.
        MessageBeep();
        const Window popup = GetLastActivePopup(window);
        if (popup != window) SetActiveWindow(popup);
        return false;
    }
    WindowRecord *record = findWindow(window);
    if (isPress(message) && record) {
        const Window top = topLevelOf(*record).window;
        if (top != GetActiveWindow() && !topLevelOf(*record).isChild()) {
            const LResult answer = SendMessage(window, WM_MOUSEACTIVATE, top, how);
            if (answer != MA_NOACTIVATE && answer != MA_NOACTIVATEANDEAT && IsWindow(top))
                activate(top, WA_CLICKACTIVE);
            if (answer == MA_ACTIVATEANDEAT || answer == MA_NOACTIVATEANDEAT) return false;
        }
    }
    SendMessage(window, WM_SETCURSOR, window, how);
    if (isPress(message)) tellParents(window, message, pack(point));
    return IsWindow(window);
}

} // namespace platform
