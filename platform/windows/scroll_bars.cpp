// What scroll bars show: range and position. The default work draws them.

#include "platform/default_work.h"
#include "platform/window_record.h"

#include <algorithm>

namespace platform {
namespace {

// Null for an unknown window and for numbers outside SB_HORZ to SB_CTL. SB_BOTH is outside, so the
// callers that need one bar's values do nothing for it.
ScrollBar *barOf(Window window, int bar) {
    WindowRecord *record = findWindow(window);
    return record && bar >= SB_HORZ && bar <= SB_CTL ? &record->bars[bar] : nullptr;
}

} // namespace

void setScrollBar(Window window, int bar, const ScrollBar &values) {
    ScrollBar *found = barOf(window, bar);
    // The new values are stored before the old ones are compared with them, so equal values cause
    // no drawing.
    if (found && std::exchange(*found, values) != values) redrawScrollBar(window, bar);
}

void ShowScrollBar(Window window, int bar, bool show) {
    const WindowRecord *record = findWindow(window);
    if (!record) return;
    if (bar == SB_CTL) {
        ShowWindow(window, show ? SW_SHOW : SW_HIDE);
        return;
    }
    // A number that names no bar of the frame gives no bits. The style then stays the same and the
    // call ends below.
    const uint32_t bits = (bar == SB_HORZ || bar == SB_BOTH ? WS_HSCROLL : 0) |
                          (bar == SB_VERT || bar == SB_BOTH ? WS_VSCROLL : 0);
    const uint32_t style = show ? record->style | bits : record->style & ~bits;
    if (style == record->style) return;
    SetWindowLong(window, GWL_STYLE, style);
    // The bars take room from the client area, so the frame has to be worked out again. Place,
    // size and order stay.
    SetWindowPos(window, {}, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}

void SetScrollRange(Window window, int bar, int least, int greatest, bool redraw) {
    ScrollBar *found = barOf(window, bar);
    if (!found) return;
    found->least = least;
    // A range of 10 to 5 is kept as 10 to 10, since std::clamp needs its lower bound not to exceed
    // the upper.
    found->greatest = std::max(least, greatest);
    found->position = std::clamp(found->position, found->least, found->greatest);
    // A range of a single value hides the bar of a frame. This may run window procedures, so
    // `found` is not used after it.
    if (bar != SB_CTL) ShowScrollBar(window, bar, least != greatest);
    if (redraw) redrawScrollBar(window, bar);
}

ScrollRange GetScrollRange(Window window, int bar) {
    const ScrollBar *found = barOf(window, bar);
    return found ? ScrollRange{found->least, found->greatest} : ScrollRange();
}

int SetScrollPos(Window window, int bar, int position, bool redraw) {
    ScrollBar *found = barOf(window, bar);
    if (!found) return 0;
    // Asked for 150 in a range of 0 to 100, it stores 100. The caller gets the position from
    // before.
    const int old = std::exchange(found->position, std::clamp(position, found->least, found->greatest));
    if (redraw && found->position != old) redrawScrollBar(window, bar);
    return old;
}

int GetScrollPos(Window window, int bar) {
    const ScrollBar *found = barOf(window, bar);
    return found ? found->position : 0;
}

} // namespace platform
