// What the host shows of programs besides their picture, and what it does to their windows.

#include "platform/host.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/menus/menu_tracking.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/monitors.h"
#include "platform/text.h"
#include "platform/windows/activation.h"
#include "platform/windows/positions.h"
#include "platform/windows/screen.h"

#include <utility>

namespace platform {

namespace {

struct LastTold {
    std::optional<Cursor> cursor;
    bool awaitsClick = false;
};

bool awaitsClick() {
    const WindowRecord *const capture = findWindow(GetCapture());
    const bool isList = capture && isTopLevel(*capture) && capture->isChild();
    return isMenuOpen() || isList;
}

} // namespace

HostWork takeHostWork() {
    HostWork work = std::exchange(shared<HostWork>(), {});
    LastTold &last = shared<LastTold>();
    if (last.cursor != shownCursor()) work.cursor = last.cursor = shownCursor();
    if (last.awaitsClick != awaitsClick()) work.awaitsClick = last.awaitsClick = awaitsClick();
    return work;
}

// ---- What the desktop shows ----

namespace {

// What a window and those in it have still to paint, on the screen.
Boxes unpainted(WindowRecord &window) {
    if (!window.isVisible()) return Boxes();
    Boxes all;
    if (dropHiddenDamage(window)) {
        Boxes client = window.damage, frame = window.frameDamage;
        client.move(window.client.left, window.client.top);
        frame.move(window.rect.left, window.rect.top);
        all = client | frame;
    }
    for (WindowRecord *child : window.children) all |= unpainted(*child);
    return all;
}

// How far the frame of a maximised window lies outside of its monitor.
int hiddenFrame(const WindowRecord &window) {
    return window.style & WS_MAXIMIZE ? frameWidths(window.style, window.extendedStyle).left : 0;
}

TopWindow describe(WindowRecord &window) {
    const std::string &name = window.windowClass->data.name;
    TopWindow top;
    top.window = window.window;
    top.place = window.rect;
    top.kind = window.isChild() || name == menuClass      ? TopWindow::loose
               : window.windowClass->atom == DIALOG_CLASS ? TopWindow::dialog
               : window.style & WS_POPUP                  ? TopWindow::popup
                                                          : TopWindow::main;
    InflateRect(top.place, -hiddenFrame(window), -hiddenFrame(window));
    top.openPlace = window.isIconic() ? window.normalPlace : top.place;
    const FrameWidths frame = frameWidths(window.style, window.extendedStyle);
    top.inside = {window.rect.left + frame.left, window.rect.top + frame.top, window.rect.right - frame.right,
                  window.rect.bottom - frame.bottom};
    top.shown = visibleArea(window) - unpainted(window);
    top.isIcon = window.isIconic();
    top.isMaximised = window.style & WS_MAXIMIZE || (window.isIconic() && window.wasMaximised);
    top.isActive = window.window == tree().active;
    top.isOnTop = window.extendedStyle & WS_EX_TOPMOST;
    const WindowRecord *owner = findWindow(window.owner);
    top.isModal = owner && owner->style & WS_DISABLED && !(window.style & WS_DISABLED);
    // Desktops lose windows whose owner is hidden: they belong to the next owner that can be seen.
    while (owner && !owner->isVisible()) owner = findWindow(owner->owner);
    if (owner) top.owner = owner->window;
    top.isSizable = window.style & WS_THICKFRAME;
    top.icon = window.icon();
    top.title = toUtf8(window.text);
    return top;
}

} // namespace

std::vector<TopWindow> topWindows() {
    std::vector<TopWindow> all;
    bool isBehindQuestion = false;
    for (WindowRecord *window : tree().screen.children) {
        if (!window->isVisible() || window->appearing || IsRectEmpty(window->rect)) continue;
        TopWindow top = describe(*window);
        // The desktop has menus in front of everything.
        if (!isBehindQuestion || top.kind != TopWindow::loose) all.push_back(std::move(top));
        isBehindQuestion = isBehindQuestion || isQuestionToAll(*window);
    }
    return all;
}

// ---- What it has done ----

namespace {

void command(Window window, unsigned command) {
    SendMessage(window, WM_SYSCOMMAND, command);
}

// A disabled window waits for one that it has opened: that one comes forward.
bool handsOver(Window window) {
    const WindowRecord *const record = findWindow(window);
    if (!record || !(record->style & WS_DISABLED)) return false;
    if (record->isIconic()) command(window, SC_RESTORE); // that one has gone with it
    if (const Window popup = GetLastActivePopup(window); popup != window) SetActiveWindow(popup);
    shared<HostWork>().active = GetActiveWindow();
    return true;
}

} // namespace

void takeWindowChange(const InputEvent &event) {
    using enum InputEvent::Change;
    const Window window = event.window ? event.window : GetActiveWindow();
    WindowRecord *const record = findWindow(window);
    switch (event.change) {
    case activated:
        if (event.window && event.window != GetActiveWindow()) cancelCapture(); // its menus close
        if (!handsOver(event.window)) SetActiveWindow(event.window);
        return comeBackToWindows(); // when no window is given, or it can't be active
    case placed:
        if (record && !record->isIconic()) {
            // A maximised one may go to another monitor, and is to stay there.
            if (IsZoomed(window))
                record->normalPlace = movedInto(record->normalPlace, roomAround(event.place));
            Rect place = event.place;
            InflateRect(place, hiddenFrame(*record), hiddenFrame(*record));
            SetWindowPos(window, {}, place.left, place.top, place.width(), place.height(),
                         SWP_NOZORDER | SWP_NOACTIVATE);
            shared<HostWork>().heard[window] = event.place;
        }
        return;
    case raised:
        if (record) bringBeforeAll(*record);
        return;
    case minimised:
        if (record && record->style & WS_MINIMIZEBOX && !record->isIconic()) command(window, SC_MINIMIZE);
        return;
    case maximised:
        if (record && record->style & WS_MAXIMIZEBOX && !IsZoomed(window)) command(window, SC_MAXIMIZE);
        return;
    case restored:
        if (record && record->style & sizeStates) {
            // One that comes back with its owner leaves the keyboard there.
            const Window owner = GetActiveWindow() == record->owner ? record->owner : Window();
            command(window, SC_RESTORE);
            SetActiveWindow(owner);
        }
        return;
    case closed:
        cancelCapture();
        if (!handsOver(window)) command(window, SC_CLOSE);
        return;
    }
}

} // namespace platform
