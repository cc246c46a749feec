// How the bounds of an object follow the mouse that pulls one of its handles. These stand at the corners and
// in the middles of the bounds:
//
//     0  1  2
//     3     4
//     5  6  7
#pragma once

#include "data/records.h"
#include "engine/books/page_geometry.h"

#include <array>

namespace engine {

struct Handle {
    int column, row; // -1 left or top, 0 in the middle, 1 right or bottom
};
inline constexpr std::array<Handle, 8> handles{
    {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}};

// Pulls the sides of a rectangle that belong to a handle. Answers the handle that the mouse holds from now
// on: the one at the other side when that was crossed. What must stay visible between them is the object's
// own (its line and line ends).
int ResizeByHandle(data::PageObject &object, int handle, int dx, int dy, PageRect &rect, int lineWidth);
// The same about the centre, for the four corners.
int ResizeSymmetric(data::PageObject &object, int handle, int dx, int dy, PageRect &rect);
// The width of its line in pixels, where that keeps the sides of the bounds apart; else 0.
int ObjectLineWidth(const data::PageObject &object);

} // namespace engine
