/*
 * Turns the mouse wheel into scrolling by lines. turnWheel posts WM_MOUSEWHEEL to the window under
 * the mouse; scrollByWheel makes WM_VSCROLL messages of the lines, or hands them to the parent
 * where there is nothing to scroll.
 */
#include "platform/wheel.h"

#include "platform/controls.h"
#include "platform/host.h"
#include "platform/messages.h"
#include "platform/text.h"
#include "platform/windows/tree.h"

namespace platform {
namespace {

bool hasRange(const ScrollBar &bar) {
    return bar.greatest > bar.least;
}

// A control beside what it scrolls, at the height of the mouse.
const WindowRecord *controlFor(const WindowRecord &parent, int y) {
    const auto found = std::ranges::find_if(parent.children, [&](const WindowRecord *child) {
        // Other classes use the same style bit for something else, so the class name must match as
        // well.
        return child->isVisible() && child->style & SBS_VERT && y >= child->rect.top &&
               y < child->rect.bottom && lstrcmpi(child->windowClass->data.name, "SCROLLBAR") == 0 &&
               isUsable(*child) && hasRange(child->bars[SB_CTL]);
    });
    return found == parent.children.end() ? nullptr : *found;
}

} // namespace

void turnWheel(Point screen, int notches) {
    // Lines up are negative: one notch of 1 gives -3, which scrollByWheel turns into three
    // SB_LINEUP.
    constexpr int linesOfNotch = 3;
    const WindowRecord &window = *innermostAt(screen);
    // The screen has no parent and gets nothing; over a disabled window the turn is dropped.
    if (window.parent && isUsable(window))
        PostMessage(window.window, WM_MOUSEWHEEL, -notches * linesOfNotch, pack(screen));
}

void scrollByWheel(const WindowRecord &window, int lines, Point screen) {
    const bool hasBar = window.style & WS_VSCROLL && hasRange(window.bars[SB_VERT]);
    const WindowRecord *const control = hasBar ? nullptr : controlFor(window, screen.y);
    if (!hasBar && !control) {
        if (!isTopLevel(window)) SendMessage(window.parent->window, WM_MOUSEWHEEL, lines, pack(screen));
        return;
    }
    // 0 stands for the window's own bar.
    const uint16_t bar = control ? control->window.number() : uint16_t{0};
    for (int line = std::abs(lines); line > 0; --line)
        PostMessage(window.window, WM_VSCROLL, lines < 0 ? SB_LINEUP : SB_LINEDOWN, pack(0, bar));
}

} // namespace platform
