/*
 * Turns shapes into sets of pixels with whole-number tests. RoundedBox rests on one number, the
 * pixels that a corner takes from each end of a row: row gives the interval left over, rowWithin
 * compares it with its neighbours, and boxes and outline collect the results. The polygon code
 * keeps a list of the edges that cross the current row and fills between their crossings. Sector
 * compares directions by cross products of doubled coordinates, which needs no angles, and picks
 * or sorts given pixels by them.
 */
#include "platform/drawing/shapes.h"

#include <cmath>

namespace platform {

Boxes sweep(const Boxes &path, int width) {
    Boxes swept;
    // Row j of the disc adds the path widened by that row's extent and moved to its height. With
    // width 4, row 0 gets left = 1, since 3² + 3² exceeds 16 and 1² + 3² does not; it is widened
    // by -1 and 0 and moved by -2.
    for (int j = 0; j < width; ++j) {
        // Pixel (i, j) of the square belongs to the disc when it lies within its circle.
        const auto inDisc = [&](int i) {
            const int64_t x = 2 * i + 1 - width, y = 2 * j + 1 - width;
            return x * x + y * y <= int64_t{width} * width;
        };
        // The search ends at the middle column at the latest: there x is 0 or -1, and 1 + (width -
        // 1)² does not exceed width².
        int left = 0;
        while (!inDisc(left)) ++left;
        Boxes row = path.widened(left - width / 2, width - 1 - left - width / 2);
        row.move(0, j - width / 2);
        swept |= row;
    }
    return swept;
}

// ---- Boxes with elliptic corners ----

RoundedBox::RoundedBox(const Rect &box, Size corner)
    : box_(box), corner_{std::clamp(corner.width, 0, std::max(0, box.width())),
                         std::clamp(corner.height, 0, std::max(0, box.height()))} {}

// A slot serves all rows with the same remainder modulo 64, and a new row replaces the old one.
// fromEdge must not be negative, as -1 marks an unused slot; row sees to that.
int RoundedBox::cut(int fromEdge) const {
    Known &known = known_[static_cast<size_t>(fromEdge) % std::size(known_)];
    if (known.fromEdge != fromEdge) known = {fromEdge, computeCut(fromEdge)};
    return known.cut;
}

// The corner's size is that of the whole ellipse. For 4 x 4 and fromEdge 0, y is -3 and the guess
// 2, raised to 3 for parity; 9 * 16 exceeds 16 * 7, so x drops to 1 and (4 - 1 - 1) / 2 = 1 pixel
// is missing.
int RoundedBox::computeCut(int fromEdge) const {
    // In doubled coordinates around the corner's centre a pixel is inside when X² H² + Y² W² <= W² H². Boxes
    // may reach far beyond the surface, hence the wide numbers.
    __extension__ using Wide = __int128;
    const int64_t w = corner_.width, h = corner_.height, y = 2 * int64_t{fromEdge} + 1 - h;
    // Also keeps a height of 0 from the division below, because y is then above 0.
    if (y >= 0 || w == 0) return 0;
    const Wide limit = Wide{w * w} * (h * h - y * y);
    const auto inside = [&](int64_t x) { return Wide{x * x} * (h * h) <= limit; };
    // The greatest x of the right parity: a good guess, then the exact answer.
    auto x = static_cast<int64_t>(std::sqrt(static_cast<double>(h * h - y * y)) * static_cast<double>(w) /
                                  static_cast<double>(h));
    // x stands for 2 i + 1 - w with a whole i, so x + w must be odd. If 1 lies outside too, x ends
    // at -1 and the cut is w / 2, which empties the row of a box as wide as its corner.
    if ((x + w) % 2 == 0) ++x;
    while (x >= 0 && !inside(x)) x -= 2;
    return static_cast<int>((w - 1 - x) / 2);
}

Interval RoundedBox::row(int y) const {
    if (y < box_.top || y >= box_.bottom) return {};
    const int missing = cut(std::min(y - box_.top, box_.bottom - 1 - y));
    return {box_.left + missing, box_.right - missing};
}

Interval RoundedBox::rowWithin(int y) const {
    // A row beyond the box is {0, 0}, which forces left to 0 or more and right to 0 or less, so
    // the first and last rows have nothing within.
    const Interval above = row(y - 1), here = row(y), below = row(y + 1);
    return {std::max({above.left, here.left + 1, below.left}),
            std::min({above.right, here.right - 1, below.right})};
}

RoundedBox RoundedBox::inner(int width) const {
    Rect box = box_;
    InflateRect(box, -width, -width);
    // The corner holds whole diameters, hence twice the width; the constructor raises a negative
    // rest to 0.
    return {box, {corner_.width - 2 * width, corner_.height - 2 * width}};
}

Boxes RoundedBox::boxes(const Rect &visible) const {
    std::vector<Rect> rows;
    for (int y = std::max(visible.top, box_.top); y < std::min(visible.bottom, box_.bottom); ++y)
        if (const Interval all = row(y); !all.empty()) rows.push_back({all.left, y, all.right, y + 1});
    return Boxes::fromRows(std::move(rows));
}

Boxes RoundedBox::outline(const Rect &visible) const {
    std::vector<Rect> rows;
    for (int y = std::max(visible.top, box_.top); y < std::min(visible.bottom, box_.bottom); ++y) {
        const Interval all = row(y), within = rowWithin(y);
        if (all.empty()) continue;
        if (within.empty()) {
            rows.push_back({all.left, y, all.right, y + 1});
        } else {
            rows.push_back({all.left, y, within.left, y + 1});
            rows.push_back({within.right, y, all.right, y + 1});
        }
    }
    return Boxes::fromRows(std::move(rows));
}

// ---- Polygons ----

Boxes polygon(std::span<const Point> points, std::span<const int> counts, bool winding, const Rect &visible) {
    struct Edge {
        Point top, bottom;
        int direction;
        // The first pixel whose centre is on the edge or right of it.
        int crossing(int y) const {
            const int64_t down = bottom.y - top.y, right = int64_t{y - top.y} * (bottom.x - top.x);
            // Rounds up for both signs, as division cuts towards zero: 1 / 2 becomes 1, and -3 / 2
            // becomes -1.
            return top.x + static_cast<int>(right > 0 ? (right + down - 1) / down : right / down);
        }
    };
    std::vector<Edge> edges; // those that cross rows, by their first row
    size_t first = 0;
    for (const int count : counts) {
        for (int i = 0; i < count; ++i) {
            const Point a = points[first + i], b = points[first + (i + 1) % count];
            // Level edges are dropped; the edges that meet them already bound the rows.
            if (a.y < b.y)
                edges.push_back({a, b, 1});
            else if (b.y < a.y)
                edges.push_back({b, a, -1});
        }
        first += count;
    }
    std::sort(edges.begin(), edges.end(), [](const Edge &a, const Edge &b) { return a.top.y < b.top.y; });

    struct Crossing {
        int x, direction;
    };
    std::vector<Rect> rows;
    std::vector<const Edge *> active;
    std::vector<Crossing> crossings;
    size_t next = 0;
    for (int y = edges.empty() ? visible.bottom : std::max(visible.top, edges[0].top.y); y < visible.bottom;
         ++y) {
        while (next < edges.size() && edges[next].top.y <= y) active.push_back(&edges[next++]);
        // An edge counts from its top row to before its bottom row, so a corner between two
        // descending edges is crossed once. This also drops edges that ended above the visible
        // part.
        std::erase_if(active, [y](const Edge *edge) { return edge->bottom.y <= y; });
        if (active.empty() && next == edges.size()) break;

        crossings.clear();
        for (const Edge *edge : active) crossings.push_back({edge->crossing(y), edge->direction});
        std::sort(crossings.begin(), crossings.end(),
                  [](const Crossing &a, const Crossing &b) { return a.x < b.x; });
        int inside = 0; // crossings so far, or the sum of their directions
        for (size_t i = 0; i < crossings.size(); ++i) {
            // For two nested squares of the same direction, crossed at 0, 2, 6 and 8, winding sums
            // to 1, 2, 1, 0 and fills 0 to 8; otherwise 2 to 6 stays open. As inside starts at 0,
            // crossings[i - 1] is not read for i = 0.
            if (inside != 0 && crossings[i - 1].x < crossings[i].x)
                rows.push_back({crossings[i - 1].x, y, crossings[i].x, y + 1});
            inside = winding ? inside + crossings[i].direction : 1 - inside;
        }
    }
    return Boxes::fromRows(std::move(rows));
}

// ---- Sectors ----

namespace {

// Above 0: b lies clockwise of a on the screen, by less than half a turn.
constexpr auto cross = [](const auto &a, const auto &b) { return a.x * b.y - a.y * b.x; };
constexpr auto dot = [](const auto &a, const auto &b) { return a.x * b.x + a.y * b.y; };

} // namespace

Sector::Sector(const Rect &box, Point start, Point end) : box_(box) {
    // A box with an odd number of pixels has one in its middle, and a point beside that gives a level ray.
    // Between two middle pixels, the ray starts at their common corner.
    const auto ray = [&](Point p) {
        return Ray{2 * int64_t{p.x} + box.width() % 2 - box.left - box.right,
                   2 * int64_t{p.y} + box.height() % 2 - box.top - box.bottom};
    };
    // start_ must be set first, since turned measures from it.
    start_ = ray(start);
    end_ = turned(ray(end));
    allAround_ = cross(start_, end_.ray) == 0 && dot(start_, end_.ray) >= 0;
}

Sector::Ray Sector::to(Point pixel) const {
    return {2 * int64_t{pixel.x} + 1 - box_.left - box_.right,
            2 * int64_t{pixel.y} + 1 - box_.top - box_.bottom};
}

Sector::Turned Sector::turned(const Ray &ray) const {
    // The first half runs counter-clockwise from the first ray to before its opposite; the
    // opposite itself opens the second half.
    const int64_t side = cross(start_, ray);
    return {ray, side > 0 || (side == 0 && dot(start_, ray) < 0)};
}

bool Sector::before(const Turned &a, const Turned &b) {
    // The cross product orders only rays less than half a turn apart, so the halves are compared
    // first.
    return a.secondHalf != b.secondHalf ? b.secondHalf : cross(a.ray, b.ray) < 0;
}

bool Sector::contains(const Turned &ray) const {
    return allAround_ || before(ray, end_);
}

Boxes Sector::part(const Boxes &pixels) const {
    std::vector<Rect> rows;
    for (const Rect &box : pixels.list())
        for (int y = box.top; y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x)
                if (contains(turned(to({x, y})))) rows.push_back({x, y, x + 1, y + 1});
    return Boxes::fromRows(std::move(rows));
}

std::vector<Point> Sector::inOrder(const Boxes &pixels, bool withSecondRay) const {
    struct Found {
        Turned ray;
        Point pixel;
    };
    std::vector<Found> found;
    for (const Rect &box : pixels.list())
        for (int y = box.top; y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x) {
                const Turned ray = turned(to({x, y}));
                if (contains(ray) ||
                    (withSecondRay && cross(ray.ray, end_.ray) == 0 && dot(ray.ray, end_.ray) > 0))
                    found.push_back({ray, {x, y}});
            }
    // Stable, so that pixels on the same ray keep the order in which they were visited.
    std::ranges::stable_sort(found, before, &Found::ray);
    std::vector<Point> ordered(found.size());
    std::ranges::transform(found, ordered.begin(), &Found::pixel);
    return ordered;
}

} // namespace platform
