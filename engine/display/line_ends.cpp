#include "engine/display/line_ends.h"

#include "utilities/units.h"

#include <cmath>

namespace engine {
namespace {

using platform::Point;

// How far the notch of a filled end reaches in from its back: a little more than a quarter of its length.
int notch(int length) {
    const int64_t square = int64_t{length} * length;
    const int64_t divisor = 3 * square - square / 16;
    return divisor ? static_cast<int>(length * (square - 3 * (square / 16)) / divisor) : 0;
}

} // namespace

PagePoint lineEndVector(LineEnd end, Point from, Point tip) {
    const double dx = tip.x - from.x, dy = tip.y - from.y, length = std::hypot(dx, dy);
    if (length == 0) return {};
    return {static_cast<int>(end.size * 10 * dx / length), static_cast<int>(end.size * 10 * dy / length)};
}

LineEndOutline::LineEndOutline(uint8_t style, Point tip, Point vector) {
    if (style < lineEnd::filledHead || style > lineEnd::solidTail || vector == Point{}) return;
    const bool isHead = style % 2 == 0;
    const Point notchBy{notch(vector.x), notch(vector.y)};
    const Point side = isHead ? Point{-vector.y / 4, vector.x / 4} : Point{vector.y / 4, -vector.x / 4};
    // A head begins behind the end of the line and comes to its point there; a tail opens beyond it.
    const Point back = isHead ? tip - vector : tip + vector;
    corners_ = {back + side, tip, back - side, isHead ? back + notchBy : back - notchBy};
    count_ = style == lineEnd::openHead || style == lineEnd::openTail ? 3 : 4;
}

LineEndOutline lineEndInPixels(LineEnd end, Point from, Point tip) {
    const PagePoint vector = lineEndVector(end, from, tip);
    return {end.style, tip, {utilities::FMPXTTOCXT(vector.x), utilities::FMPYTTOCYT(vector.y)}};
}

} // namespace engine
