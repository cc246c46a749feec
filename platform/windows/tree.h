// The tree of windows: who lies in whom and before whom, what shows of each, and what of that is damaged.
//
// All places are pixels of the screen here. Nothing in this file sends a message.
#pragma once

#include "platform/handle_table.h"
#include "platform/window_record.h"

namespace platform {

struct WindowTree {
    WindowTree();

    // Small numbers and the last ones have a meaning of their own where a sibling is expected.
    HandleTable<WindowRecord> windows{16, 0xFFF0};
    WindowRecord screen; // the parent of all top-level windows

    Window active, focus, capture;
    Window locked; // LockWindowUpdate
    Boxes missed;  // what the locked window would have drawn
};

WindowTree &tree();

inline bool isTopLevel(const WindowRecord &window) {
    return window.parent == &tree().screen;
}
inline bool isShownMainWindow(const WindowRecord &window) {
    return window.isVisible() && isTopLevel(window) && !(window.style & (WS_CHILD | WS_POPUP));
}
// The window itself when it is a top-level one.
WindowRecord &topLevelOf(WindowRecord &window);
Window topLevelOf(Window window);                                        // 0 for a stale one
bool isInside(const WindowRecord &window, const WindowRecord &ancestor); // or the same
bool isOwnedBy(const WindowRecord &window, const WindowRecord &owner);   // directly or through others
bool isShown(const WindowRecord &window);                                // with all its parents
bool isUsable(const WindowRecord &window);                               // it and all its parents are enabled
// A question that nobody covers.
inline bool isQuestionToAll(const WindowRecord &window) {
    return window.staysInFront && isUsable(window);
}
// The innermost window that shows a point of the screen, enabled or not; no message is sent. Maybe the
// screen.
WindowRecord *innermostAt(Point point);
// Handles of a window's children, front to back, for walks that send messages.
std::vector<Window> childrenOf(const WindowRecord &window);

size_t orderOf(const WindowRecord &window); // 0 is the front
void link(WindowRecord &window, WindowRecord &parent, size_t order);
void unlink(WindowRecord &window);

// What shows of a window with its frame, and of its client area without the children that are cut out.
const Boxes &visibleArea(WindowRecord &window);
const Boxes &visibleClient(WindowRecord &window);
// Painting is held back by WM_SETREDRAW, LockWindowUpdate, or because the window is just being shown.
bool isHeldBack(const WindowRecord &window);

// Something has changed within `touched`: the window's own area, and those of the siblings behind it, must be
// found anew.
void forgetAreas(WindowRecord &window, const Rect &touched);
void forgetAll(WindowRecord &window); // its own area and those of all windows in it

// Adds damage to the window and to its children, as far as they show.
void damageWindow(WindowRecord &window, const Boxes &where, bool erase);
// Damage of the client area alone; of the children, too, unless the window leaves them out.
void damageClient(WindowRecord &window, const Boxes &where, bool erase);
// Pixels of the parent's client area that a window no longer covers.
void uncover(WindowRecord &parent, const Boxes &where);
// Drops what is hidden by now. True: there is something left to paint.
bool dropHiddenDamage(WindowRecord &window);

// Moves a window with its children; the client area keeps its place in the window.
void shift(WindowRecord &window, int dx, int dy);

} // namespace platform
