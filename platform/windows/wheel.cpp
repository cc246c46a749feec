// The wheel of the mouse. Programs know nothing of it: for them somebody clicks on the arrows of a scroll
// bar.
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
        return child->isVisible() && child->style & SBS_VERT && y >= child->rect.top &&
               y < child->rect.bottom && lstrcmpi(child->windowClass->data.name, "SCROLLBAR") == 0 &&
               isUsable(*child) && hasRange(child->bars[SB_CTL]);
    });
    return found == parent.children.end() ? nullptr : *found;
}

} // namespace

void turnWheel(Point screen, int notches) {
    constexpr int linesOfNotch = 3;
    const WindowRecord *window = innermostAt(screen), *control = nullptr;
    if (!isUsable(*window)) return;
    // The nearest one: of the window below the mouse, or of one around it.
    for (; window->parent; window = window->parent) {
        if (window->style & WS_VSCROLL && hasRange(window->bars[SB_VERT])) break;
        if ((control = controlFor(*window, screen.y))) break;
    }
    if (!window->parent) return;
    const Window receiver = window->window, bar = control ? control->window : Window();
    for (int line = std::abs(notches) * linesOfNotch; line > 0; --line)
        PostMessage(receiver, WM_VSCROLL, notches > 0 ? SB_LINEUP : SB_LINEDOWN, pack(0, bar.number()));
}

} // namespace platform
