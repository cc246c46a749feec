// Points and rectangles on pages.
//
// Records and scripts hold page coordinates (1/1440 inch) in 16 bits. Everything is computed in 32 bits and
// comes back through `stored`: what would lie beyond the 16 bits is the outermost coordinate, so that an
// object moved off the page stays on that side of it.
#pragma once

#include "data/stored.h"
#include "platform/geometry.h"

#include <algorithm>
#include <cstdint>
#include <span>

namespace engine {

using PagePoint = platform::Point;
using PageRect = platform::Rect;

constexpr int16_t stored(int coordinate) {
    return static_cast<int16_t>(std::clamp<int>(coordinate, INT16_MIN, INT16_MAX));
}
inline data::StoredPoint stored(PagePoint point) {
    return {stored(point.x), stored(point.y)};
}
inline data::StoredRectangle stored(const PageRect &rect) {
    return {stored(rect.left), stored(rect.top), stored(rect.right), stored(rect.bottom)};
}
inline PagePoint onPage(data::StoredPoint point) {
    return {point.x, point.y};
}
inline PageRect onPage(data::StoredRectangle rect) {
    return {rect.left, rect.top, rect.right, rect.bottom};
}

// Moves a rectangle. At the outermost coordinate it stops and keeps its size.
inline PageRect moved(PageRect rect, int dx, int dy) {
    platform::OffsetRect(rect, std::clamp(dx, INT16_MIN - rect.left, INT16_MAX - rect.right),
                         std::clamp(dy, INT16_MIN - rect.top, INT16_MAX - rect.bottom));
    return rect;
}

// a x b / c, halves away from zero. Within 16 bits, also when c is 0.
int MulDivRound(int a, int b, int c);

// Moves points from one rectangle into another, in proportion. Where the first has no width (or height) there
// is no proportion: the points only move along with its edge.
void MapPoints(const PageRect &from, const PageRect &to, std::span<PagePoint> points);

// The smallest rectangle with all points on it or inside; all 0 without points.
PageRect PointsBounds(std::span<const PagePoint> points);

// To pixels of the device that is drawn on.
void PageToDevicePoints(std::span<PagePoint> points);

} // namespace engine
