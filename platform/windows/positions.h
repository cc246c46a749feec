// Places of windows: what the calls of creation, showing and activation share.
#pragma once

#include "platform/windows/tree.h"

#include <optional>

namespace platform {

// Puts a window, without any message, to its new place on the screen and, if given, in the order of its
// siblings; `flags` may show or hide it. Pixels that stay valid move along, the rest becomes damage.
void place(WindowRecord &window, const Rect &rect, const Rect &client, std::optional<size_t> order,
           unsigned flags);
// Where a window goes among its siblings, not counting itself.
struct ZOrder {
    size_t index = 0;
    bool topmost = false;
};
ZOrder wantedOrder(const WindowRecord &window, Window insertAfter);
// Brings a window before its siblings; the windows that it owns stay before it.
void bringToFront(WindowRecord &window);
// The same, also before topmost ones: the desktop has the last word on what covers what.
void bringBeforeAll(WindowRecord &window);
// A topmost window can be used again: it takes its place among those like it.
void backToTop(WindowRecord &window);

// The client area that WM_NCCALCSIZE gives a window of this size. Null: the window has gone meanwhile.
WindowRecord *layOutFrame(Window window, const Rect &rect, Rect &client, bool withOldPlaces);

constexpr Size minimisedSize = {36, 36};
Rect freeIconPlace(const WindowRecord &window); // at the bottom of the parent, from the left
// Moves a rectangle into a room; what is larger begins at its corner.
Rect movedInto(Rect rect, const Rect &room);
constexpr uint32_t sizeStates = WS_MINIMIZE | WS_MAXIMIZE;
// Brings a window into one of these states, or 0, by SetWindowPos with more flags. False: it has gone, or
// wants to stay minimised.
bool changeState(Window window, uint32_t state, unsigned flags);

} // namespace platform
