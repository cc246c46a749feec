// Showing, hiding, minimising and maximising.

#include "platform/host.h"
#include "platform/metrics.h"
#include "platform/monitors.h"
#include "platform/windows/activation.h"
#include "platform/windows/positions.h"

#include <algorithm>
#include <utility>

namespace platform {
namespace {

// They go with the window and come back with it, but for those that were hidden before.
void tellOwned(Window owner, bool show) {
    if (show && IsIconic(owner)) return; // they wait until it is opened
    // Reaches just the windows owned directly; showWithOwner calls back here for the next level.
    // Each handle is looked up anew, because a message to one window may end another.
    for (const Window top : childrenOf(tree().screen)) {
        const WindowRecord *record = findWindow(top);
        if (!record || record->owner != owner) continue;
        if (show ? record->hiddenWithOwner : record->isVisible())
            SendMessage(top, WM_SHOWWINDOW, show, show ? 3 : 1);
        else if (show)
            tellOwned(top, true); // a script has hidden that one meanwhile
    }
}

} // namespace

// Tries slots from the lower left, row by row upwards, until no other icon stands there. In a room
// 640 wide with a spacing of 75 there are 8 to a row, so slot 9 is the second place of the second
// row from below. The search ends because the siblings are finite in number, and the window itself
// does not block its own place.
Rect freeIconPlace(const WindowRecord &window) {
    constexpr int outside = -32000;
    // These icons may share one place far outside, so no slot is searched.
    if (isTopLevel(window) && showsIcons())
        return {outside, outside, outside + minimisedSize.width, outside + minimisedSize.height};
    const Rect room = isTopLevel(window) ? roomAround(Window()) : window.parent->client;
    // At least one per row, or a parent narrower than the spacing would lead to a division by zero
    // below.
    const int spacing = GetSystemMetrics(SM_CXICONSPACING), perRow = std::max(room.width() / spacing, 1);
    for (int slot = 0;; ++slot) {
        const int left = slot % perRow * spacing + (spacing - minimisedSize.width) / 2;
        // Each icon stands at the top of its place, with two lines for its title below.
        const int top = room.height() - (slot / perRow + 1) * GetSystemMetrics(SM_CYICONSPACING);
        const auto taken = [&](const WindowRecord *sibling) {
            return sibling != &window && sibling->isIconic() &&
                   sibling->place().topLeft() == Point{left, top};
        };
        if (std::none_of(window.parent->children.begin(), window.parent->children.end(), taken))
            return {left, top, left + minimisedSize.width, top + minimisedSize.height};
    }
}

// The window must exist, as the first look at the record is not checked. `state` is WS_MINIMIZE,
// WS_MAXIMIZE or 0 for open. False means that the window refused to open or is gone.
bool changeState(Window window, uint32_t state, unsigned flags) {
    WindowRecord *record = findWindow(window);
    const uint32_t old = record->style & sizeStates;
    if (state == old) return SetWindowPos(window, {}, 0, 0, 0, 0, flags | SWP_NOMOVE | SWP_NOSIZE);
    if (old == WS_MINIMIZE && !SendMessage(window, WM_QUERYOPEN)) return false;

    Rect wanted;
    if (state == WS_MAXIMIZE) {
        const SizeLimits limits = sizeLimits(window);
        wanted = {limits.maximisedPlace.x, limits.maximisedPlace.y,
                  limits.maximisedPlace.x + limits.maximised.width,
                  limits.maximisedPlace.y + limits.maximised.height};
    }
    // The window may have been destroyed while it answered a message, so the old pointer must not
    // be used.
    if (!(record = findWindow(window))) return false;
    // Kept just when leaving the open state. From maximised to icon, the place from before
    // maximising has to survive.
    if (!old) record->normalPlace = record->place();
    if (state == WS_MINIMIZE) {
        // SW_RESTORE reads this later to choose between maximised and open.
        record->wasMaximised = old == WS_MAXIMIZE;
        wanted = freeIconPlace(*record);
    } else if (!state) {
        wanted = record->normalPlace;
    }
    // Written before SetWindowPos, so that the messages it sends find the new state.
    record->style = (record->style & ~sizeStates) | state;
    // An icon and an open window have no pixels in common.
    const bool changesPicture = state == WS_MINIMIZE || old == WS_MINIMIZE;
    const bool done = SetWindowPos(window, {}, wanted.left, wanted.top, wanted.width(), wanted.height(),
                                   flags | SWP_FRAMECHANGED | (changesPicture ? SWP_NOCOPYBITS : 0));
    if (done && changesPicture) tellOwned(window, state != WS_MINIMIZE);
    // An icon does without the keyboard, even when it is active.
    if (done && old == WS_MINIMIZE && GetActiveWindow() == window && !GetFocus()) SetFocus(window);
    // A dialog that went with its owner comes back with the keyboard; if it has ended since, another one.
    if (done && old == WS_MINIMIZE && !GetActiveWindow()) {
        SetActiveWindow(GetLastActivePopup(window));
        comeBackToWindows();
    }
    // Messages sent above may have ended the window.
    return IsWindow(window);
}

bool ShowWindow(Window window, int state) {
    WindowRecord *record = findWindow(window);
    if (!record) return false;
    const bool wasVisible = record->isVisible();
    // Anything but SW_HIDE shows the window; the sizes are sorted out further down.
    const bool show = state != SW_HIDE;
    // From now on it has a will of its own.
    const bool hadGone = std::exchange(record->hiddenWithOwner, false);
    if (wasVisible != show) {
        // Zero tells the window that a call shows or hides it. tellOwned sends 1 or 3 when the
        // owner is the cause.
        SendMessage(window, WM_SHOWWINDOW, show, 0);
        if (!(record = findWindow(window))) return wasVisible;
    }
    if (!show) {
        SetWindowPos(window, {}, 0, 0, 0, 0,
                     SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_HIDEWINDOW);
        return wasVisible;
    }

    const bool quiet = state == SW_SHOWNOACTIVATE || state == SW_SHOWNA || state == SW_SHOWMINNOACTIVE ||
                       state == SW_MINIMIZE || record->isChild();
    const unsigned flags = SWP_SHOWWINDOW | SWP_NOZORDER | (quiet ? SWP_NOACTIVATE : 0);
    uint32_t wanted = record->style & sizeStates;
    switch (state) {
    case SW_SHOWMINIMIZED:
    case SW_MINIMIZE:
    case SW_SHOWMINNOACTIVE: wanted = WS_MINIMIZE; break;
    case SW_SHOWMAXIMIZED: wanted = WS_MAXIMIZE; break;
    case SW_SHOWNORMAL:
    case SW_SHOWNOACTIVATE: wanted = 0; break;
    // Maximised, minimised, then restored gives maximised again. A second SW_RESTORE finds no icon
    // and gives the normal place.
    case SW_RESTORE: wanted = record->isIconic() && record->wasMaximised ? WS_MAXIMIZE : 0; break;
    default: break;
    }
    // Has to be asked before changeState alters the style. SW_SHOWMINIMIZED is the one way to
    // minimise that does not call leaveWindow.
    const bool minimised = wanted == WS_MINIMIZE && !record->isIconic();
    if (changeState(window, wanted, flags) && minimised && state != SW_SHOWMINIMIZED) leaveWindow(window);
    // Its owned windows went along with it when its owner went, so they come back with it too.
    if (hadGone) tellOwned(window, true);
    return wasVisible;
}

void CloseWindow(Window window) {
    if (const WindowRecord *record = findWindow(window); record && !record->isIconic())
        ShowWindow(window, SW_MINIMIZE);
}

void showWithOwner(Window window, bool show) {
    WindowRecord *record = findWindow(window);
    // A window that was hidden by itself lacks the mark and stays hidden when its owner returns.
    if (!record || record->isVisible() == show || (show && !record->hiddenWithOwner)) return;
    // Set before the window changes, since tellOwned and ShowWindow go by this mark.
    record->hiddenWithOwner = !show;
    SetWindowPos(window, {}, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE |
                     (show ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
    tellOwned(window, show);
}

} // namespace platform
