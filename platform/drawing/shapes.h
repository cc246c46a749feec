// The pixels of lines, ellipses, rounded rectangles, arcs and polygons. Plain geometry in pixels of a
// surface: no context, no colour. Drawing calls and regions share it.
//
// `visible` limits the work to what can be seen: rows and columns beyond it may be left out.
#pragma once

#include "platform/boxes.h"
#include "platform/geometry.h"

#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

namespace platform {

// A line of one pixel: from its first point to before its last one, a pixel at each step along the greater
// direction (b steps), and (2 a i + b - 1) div (2 b) steps aside (a in all) at step i, so that ties stay
// behind.
class Line {
public:
    Line(Point from, Point to)
        : from_(from), stepX_(to.x < from.x ? -1 : 1), stepY_(to.y < from.y ? -1 : 1),
          steep_(std::abs(to.y - from.y) > std::abs(to.x - from.x)),
          steps_(std::max(std::abs(to.x - from.x), std::abs(to.y - from.y))),
          aside_(std::min(std::abs(to.x - from.x), std::abs(to.y - from.y))) {}

    int64_t pixels() const { return steps_; }
    Point pixel(int64_t i) const { return at(i, (2 * aside_ * i + steps_ - 1) / (2 * steps_)); }

    // The steps that lie within `visible`, seen along the greater direction.
    struct Steps {
        int64_t first, end;
    };
    Steps within(const Rect &visible) const {
        const int start = steep_ ? from_.y : from_.x, step = steep_ ? stepY_ : stepX_;
        const int64_t low = steep_ ? visible.top : visible.left,
                      high = steep_ ? visible.bottom : visible.right;
        const int64_t first = step > 0 ? low - start : start - high + 1;
        const int64_t end = step > 0 ? high - start : start - low + 1;
        return {std::max<int64_t>(first, 0), std::min(end, steps_)};
    }

    // Visits the line as boxes one pixel thick: neighbours with the same place aside go together.
    template<class Visit>
    void eachRun(const Rect &visible, Visit visit) const {
        const Steps steps = within(visible);
        for (int64_t i = steps.first, next; i < steps.end; i = next) {
            const int64_t aside = (2 * aside_ * i + steps_ - 1) / (2 * steps_);
            next = aside_ == 0 ? steps.end : ((2 * aside + 1) * steps_ + 2 * aside_) / (2 * aside_);
            next = std::min(next, steps.end);
            const Point a = at(i, aside), b = at(next - 1, aside);
            visit(
                Rect{std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x) + 1, std::max(a.y, b.y) + 1});
        }
    }

private:
    Point at(int64_t along, int64_t aside) const {
        return {from_.x + stepX_ * static_cast<int>(steep_ ? aside : along),
                from_.y + stepY_ * static_cast<int>(steep_ ? along : aside)};
    }

    Point from_;
    int stepX_, stepY_;
    bool steep_;
    int64_t steps_, aside_;
};

// What a disc of width x width pixels covers on its way over the pixels of a path.
Boxes sweep(const Boxes &path, int width);

// The pixels of one row from left to before right.
struct Interval {
    int left = 0, right = 0;
    bool empty() const { return right <= left; }
    friend bool operator==(const Interval &, const Interval &) = default;
};

// A box with elliptic corners: a corner as large as the box makes an ellipse, an empty one a rectangle.
class RoundedBox {
public:
    RoundedBox(const Rect &box, Size corner);

    const Rect &box() const { return box_; }
    bool empty() const { return IsRectEmpty(box_); }
    Interval row(int y) const;         // empty where there is none
    Interval rowWithin(int y) const;   // without the pixels that have a neighbour outside
    RoundedBox inner(int width) const; // smaller by this much on each side
    // Rows at least that far from both ends are all alike.
    int curvedRows() const { return (corner_.height + 1) / 2; }

    Boxes boxes(const Rect &visible) const;
    Boxes outline(const Rect &visible) const; // the pixels that have a neighbour outside

private:
    int cut(int fromEdge) const; // pixels missing at each side, so many rows from the top or bottom
    int computeCut(int fromEdge) const;

    Rect box_;
    Size corner_;
    // The same rows are asked for again and again, those of the upper half also for the lower one.
    struct Known {
        int fromEdge = -1, cut = 0;
    };
    mutable Known known_[64];
};

// The pixels whose centres lie inside, the corners being pixel centres themselves. A centre on a left or
// upper edge is inside, on a right or lower one outside. `counts` cuts the points into closed polygons.
Boxes polygon(std::span<const Point> points, std::span<const int> counts, bool winding, const Rect &visible);

// What lies between two rays from the centre of a box, counter-clockwise on the screen. The first ray belongs
// to it, the second does not; equal rays mean all around.
class Sector {
public:
    Sector(const Rect &box, Point start, Point end);

    // The pixels that it contains, as a set and in order from the first ray on; the latter also with those on
    // the second ray.
    Boxes part(const Boxes &pixels) const;
    std::vector<Point> inOrder(const Boxes &pixels, bool withSecondRay = false) const;

private:
    struct Ray {
        int64_t x, y;
    };
    // With the half of the turn in which it lies, seen from the first ray.
    struct Turned {
        Ray ray;
        bool secondHalf;
    };
    Ray to(Point pixel) const; // the pixel's centre, seen from the centre of the box, doubled
    Turned turned(const Ray &ray) const;
    static bool before(const Turned &a, const Turned &b);
    bool contains(const Turned &ray) const;

    Rect box_;
    Ray start_;
    Turned end_;
    bool allAround_;
};

} // namespace platform
