// From logical to device coordinates and back, for each axis alone.
#pragma once

#include "platform/boxes.h"
#include "platform/contexts.h"
#include "platform/geometry.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

namespace platform {

// Numbers beyond this are far outside any surface; what drawing computes from them still fits an int.
inline constexpr int farthest = 1 << 28;
inline constexpr Rect everywhere{-farthest, -farthest, farthest, farthest};
constexpr int tame(int64_t number) {
    return static_cast<int>(std::clamp<int64_t>(number, -farthest, farthest));
}

// False, and nothing done, when the boxes would end up beyond that.
inline bool moveWithinReach(Boxes &boxes, int dx, int dy) {
    const Rect &bounds = boxes.bounds();
    for (const int64_t edge : {int64_t{bounds.left} + dx, int64_t{bounds.top} + dy,
                               int64_t{bounds.right} + dx, int64_t{bounds.bottom} + dy})
        if (edge != tame(edge)) return false;
    boxes.move(dx, dy);
    return true;
}

// The corners of what callers give as a place and a size.
constexpr Rect boxAt(int x, int y, int width, int height) {
    return {tame(x), tame(y), tame(int64_t{x} + width), tame(int64_t{y} + height)};
}

// a x b / c, rounded to the nearest, halves away from zero.
inline int scaled(int64_t a, int b, int c) {
    const int64_t product = tame(a) * int64_t{b};
    const int64_t size = std::abs(product), by = std::abs(int64_t{c});
    const int64_t quotient = (size + by / 2) / by;
    return tame((product < 0) != (c < 0) ? -quotient : quotient);
}

struct Mapping {
    int mode = MM_TEXT;
    Point window, viewport; // origins
    Size windowExtent{1, 1}, viewportExtent{1, 1};

    Point toDevice(Point p) const {
        return {scaled(int64_t{p.x} - window.x, viewportExtent.width, windowExtent.width) + viewport.x,
                scaled(int64_t{p.y} - window.y, viewportExtent.height, windowExtent.height) + viewport.y};
    }
    Point toLogical(Point p) const {
        return {scaled(int64_t{p.x} - viewport.x, windowExtent.width, viewportExtent.width) + window.x,
                scaled(int64_t{p.y} - viewport.y, windowExtent.height, viewportExtent.height) + window.y};
    }
    Rect toDevice(const Rect &r) const {
        const Point a = toDevice(r.topLeft()), b = toDevice(Point{r.right, r.bottom});
        return {a.x, a.y, b.x, b.y};
    }
    Rect toLogical(const Rect &r) const {
        const Point a = toLogical(r.topLeft()), b = toLogical(Point{r.right, r.bottom});
        return {a.x, a.y, b.x, b.y};
    }

    // Sizes: by the scale of their axis, without its sign.
    int widthToDevice(int width) const {
        return scaled(width, std::abs(viewportExtent.width), std::abs(windowExtent.width));
    }
    int heightToDevice(int height) const {
        return scaled(height, std::abs(viewportExtent.height), std::abs(windowExtent.height));
    }
    int widthToLogical(int width) const {
        return scaled(width, std::abs(windowExtent.width), std::abs(viewportExtent.width));
    }
    int heightToLogical(int height) const {
        return scaled(height, std::abs(windowExtent.height), std::abs(viewportExtent.height));
    }
};

// Edges in order, whichever way they were given or mapped.
constexpr Rect inOrder(const Rect &r) {
    return {std::min(r.left, r.right), std::min(r.top, r.bottom), std::max(r.left, r.right),
            std::max(r.top, r.bottom)};
}

} // namespace platform
