/*
 * Turns a quadratic curve into straight pieces by halving it until what is left is nearly flat.
 * CurveToLines puts down the first point and hands on three vertices at a time; CurveSegment adds
 * what follows, without its own first point, so that joints do not appear twice.
 */
#include "engine/objects/shapes/curve_lines.h"

#include <cstdlib>

namespace engine {
namespace {

// Whether the way over c is as good as straight.
bool IsFlat(PagePoint p0, PagePoint c, PagePoint p1) {
    const PagePoint a = c - p0, b = p1 - c;
    const auto sign = [](int number) { return (number > 0) - (number < 0); };
    if (sign(a.x) != sign(b.x) || sign(a.y) != sign(b.y)) return false;
    // The signs agree, so both parts run along the same axis. From here on no divisor is 0.
    if (a.x == 0 || a.y == 0) return true;
    const bool steep = std::abs(a.x) < std::abs(a.y), steepOn = std::abs(b.x) < std::abs(b.y);
    if (steep != steepOn) return false;
    // The longer side over the shorter, in 256ths: (10, 20) gives 512 and (10, 21) gives 537,
    // which is too far apart to be flat.
    const int slope = steep ? a.y * 256 / a.x : a.x * 256 / a.y;
    const int slopeOn = steep ? b.y * 256 / b.x : b.x * 256 / b.y;
    return std::abs(slope - slopeOn) < 2;
}

void CurveSegment(PagePoint p0, PagePoint c, PagePoint p1, int depth, std::vector<PagePoint> &line) {
    // Rounded up also beside the page, where coordinates are below 0: it must stay between the two.
    const auto middle = [](PagePoint a, PagePoint b) -> PagePoint {
        return {(a.x + b.x + 1) >> 1, (a.y + b.y + 1) >> 1};
    };
    if (!IsFlat(p0, c, p1)) {
        // For (0, 0), (100, 0), (100, 100) this gives a = (50, 0), b = (100, 50) and m = (75, 25).
        // At depth 0, m is c itself, the test below fails, and the recursion ends with two pieces
        // by way of c.
        const PagePoint a = middle(p0, c), b = middle(c, p1), m = depth > 0 ? middle(a, b) : c;
        if (std::abs(m.x - c.x) > 1 || std::abs(m.y - c.y) > 1) {
            CurveSegment(p0, a, m, depth - 1, line);
            CurveSegment(m, b, p1, depth - 1, line);
            return;
        }
        line.push_back(m);
    }
    line.push_back(p1);
}

} // namespace

void CurveToLines(std::span<const PagePoint> vertices, std::vector<PagePoint> &line) {
    line.clear();
    if (vertices.size() < 2) return;
    line.push_back(vertices[0]);
    // Neighbouring segments share a vertex: 0, 1, 2 and then 2, 3, 4. Depth 4 allows at most 16
    // parts of two pieces.
    for (size_t i = 1; i + 1 < vertices.size(); i += 2)
        CurveSegment(vertices[i - 1], vertices[i], vertices[i + 1], 4, line);
    // An even number leaves one vertex without a partner, and it is reached by a straight piece.
    // With two vertices that is the whole line.
    if (vertices.size() % 2 == 0) line.push_back(vertices.back());
}

} // namespace engine
