/*
 * Scales, bounds and converts points on a page. MapPoints reduces each coordinate to a distance
 * from the old edge and scales it with MulDivRound; it and PageToDevicePoints overwrite the points
 * they are given. Nothing is kept between calls.
 */
#include "engine/books/page_geometry.h"

#include "utilities/units.h"

#include <cstdlib>

namespace engine {

int MulDivRound(int a, int b, int c) {
    const int64_t product = int64_t{a} * b;
    const bool negative = (product < 0) != (c < 0);
    // The sign then comes from the product alone, so 0 x 5 / 0 also gives INT16_MAX.
    if (c == 0) return negative ? INT16_MIN : INT16_MAX;
    const int64_t divisor = std::abs(int64_t{c});
    // Integer division cuts towards zero, so half the divisor is added to the magnitudes and the
    // sign is put back later: -3 x 5 / 2 becomes (15 + 1) / 2 = 8, then -8.
    const int64_t quotient = (std::abs(product) + divisor / 2) / divisor;
    return static_cast<int>(std::clamp<int64_t>(negative ? -quotient : quotient, INT16_MIN, INT16_MAX));
}

void MapPoints(const PageRect &from, const PageRect &to, std::span<PagePoint> points) {
    if (from == to) return;
    const auto mapped = [](int place, int oldEdge, int oldLength, int newEdge, int newLength) {
        const int distance = place - oldEdge;
        const bool keepsDistance = oldLength == newLength || oldLength == 0;
        return newEdge + (keepsDistance ? distance : MulDivRound(distance, newLength, oldLength));
    };
    for (PagePoint &point : points)
        point = {mapped(point.x, from.left, from.width(), to.left, to.width()),
                 mapped(point.y, from.top, from.height(), to.top, to.height())};
}

PageRect PointsBounds(std::span<const PagePoint> points) {
    if (points.empty()) return {};
    // Starts at a point, since an empty rectangle would draw 0, 0 into the bounds.
    PageRect bounds{points[0].x, points[0].y, points[0].x, points[0].y};
    for (const PagePoint point : points)
        bounds = {std::min(bounds.left, point.x), std::min(bounds.top, point.y),
                  std::max(bounds.right, point.x), std::max(bounds.bottom, point.y)};
    return bounds;
}

void PageToDevicePoints(std::span<PagePoint> points) {
    for (PagePoint &point : points) point = {utilities::PXTTOCXT(point.x), utilities::PYTTOCYT(point.y)};
}

} // namespace engine
