// What the host does for programs besides showing their picture.

#include "platform/host.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/text.h"
#include "platform/windows/screen.h"
#include "platform/windows/tree.h"

#include <algorithm>
#include <utility>

namespace platform {
namespace {

struct LastTold {
    Window main;
    std::string title;
    std::optional<Cursor> cursor;
    Icon icon;
    bool minimised = false;
};

// The one that the host's window stands for. It stays the same for as long as it is there.
const WindowRecord *mainWindow() {
    Window &main = shared<LastTold>().main;
    if (const WindowRecord *window = findWindow(main); window && isShownMainWindow(*window)) return window;
    const auto &windows = tree().screen.children;
    const auto front =
        std::ranges::find_if(windows, [](const auto *window) { return isShownMainWindow(*window); });
    main = front == windows.end() ? Window() : (*front)->window;
    return findWindow(main);
}

template<class Value>
void tell(std::optional<Value> &work, Value &last, const Value &now) {
    if (last != now) work = last = now;
}

} // namespace

HostWork takeHostWork() {
    HostWork work = std::exchange(shared<HostWork>(), {});
    LastTold &last = shared<LastTold>();
    if (const WindowRecord *main = mainWindow()) {
        if (last.title != main->text) work.title = toUtf8(last.title = main->text);
        tell(work.icon, last.icon, main->icon());
        const auto isOpen = [](const WindowRecord *window) {
            return isShownMainWindow(*window) && !window->isIconic();
        };
        tell(work.minimised, last.minimised, std::ranges::none_of(tree().screen.children, isOpen));
    }
    if (last.cursor != shownCursor()) work.cursor = last.cursor = shownCursor();
    return work;
}

ShownWindows shownWindows() {
    ShownWindows shown;
    const WindowRecord *const main = mainWindow();
    for (const WindowRecord *window : tree().screen.children)
        if (window->isVisible() && !window->appearing)
            (window == main ? shown.all : shown.others) |= Boxes(window->rect);
    shown.all = (shown.all | shown.others) & Boxes(tree().screen.rect);
    if (main && !main->isIconic()) {
        const FrameWidths frame = frameWidths(main->style, main->extendedStyle);
        shown.main = {main->rect.left + frame.left, main->rect.top + frame.top,
                      main->rect.right - frame.right, main->rect.bottom - frame.bottom};
    }
    return shown;
}

void resizeMainWindow(Size inside) {
    const WindowRecord *const main = mainWindow();
    if (!main || main->isIconic()) return;
    const FrameWidths frame = frameWidths(main->style, main->extendedStyle);
    SetWindowPos(main->window, {}, 0, 0, inside.width + frame.left + frame.right,
                 inside.height + frame.top + frame.bottom, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void restoreMainWindow() {
    if (const WindowRecord *main = mainWindow(); main && main->isIconic())
        SendMessage(main->window, WM_SYSCOMMAND, SC_RESTORE);
}

} // namespace platform
