/*
 * Set operations on pixels, kept as lists of boxes in bands: the boxes of a band share top and
 * bottom and run left to right with gaps between them, and the bands run downwards. The operators
 * try shortcuts first, then combine walks down both lists in strips, combineBands walks a strip
 * sideways, and BandList joins equal bands that touch. So equal sets end up with equal lists.
 * fromBands expects this order and adds the bounds.
 */
#include "platform/boxes.h"

#include <climits>
#include <tuple>

namespace platform {

// Takes b away only where one rectangle is left: 0 to 10 without 3 to 6 would be two, so a stays
// whole. The result is written last, so out may be a or b itself.
bool SubtractRect(Rect &out, const Rect &a, const Rect &b) {
    Rect rest = a;
    if (Rect common; IntersectRect(common, a, b)) {
        const bool wholeWidth = common.left == a.left && common.right == a.right;
        const bool wholeHeight = common.top == a.top && common.bottom == a.bottom;
        if (wholeWidth && wholeHeight)
            rest = {};
        else if (wholeWidth && common.top == a.top)
            rest.top = common.bottom;
        else if (wholeWidth && common.bottom == a.bottom)
            rest.bottom = common.top;
        else if (wholeHeight && common.left == a.left)
            rest.left = common.right;
        else if (wholeHeight && common.right == a.right)
            rest.right = common.left;
    }
    out = IsRectEmpty(rest) ? Rect{} : rest;
    return !IsRectEmpty(out);
}

namespace {

// Which pixels an operation keeps: bit 2 x "in a" + "in b".
enum Keep : unsigned { keepBoth = 0b1000, keepAny = 0b1110, keepOne = 0b0110, keepFirst = 0b0100 };

// The boxes of one band.
using Band = std::span<const Rect>;

Band bandAt(std::span<const Rect> boxes, size_t first) {
    size_t last = first;
    while (last < boxes.size() && boxes[last].top == boxes[first].top) ++last;
    return boxes.subspan(first, last - first);
}

// Collects bands from top to bottom and joins equal neighbours.
class BandList {
public:
    explicit BandList(size_t expected) { boxes_.reserve(expected); }

    void add(const Rect &box) { boxes_.push_back(box); }

    // The boxes added since the last call are a band.
    void endBand() {
        const size_t count = boxes_.size() - start_;
        if (count == 0) return;
        // Bands 0 to 2 and 2 to 5 with the same left and right edges become one band 0 to 5. Both
        // starts stay where they were, so a third equal band can join as well.
        if (start_ - previous_ == count && boxes_[previous_].bottom == boxes_[start_].top &&
            std::equal(boxes_.begin() + previous_, boxes_.begin() + start_, boxes_.begin() + start_,
                       [](const Rect &a, const Rect &b) { return a.left == b.left && a.right == b.right; })) {
            const int bottom = boxes_[start_].bottom;
            for (size_t i = previous_; i < start_; ++i) boxes_[i].bottom = bottom;
            boxes_.resize(start_);
        } else {
            previous_ = start_;
            start_ = boxes_.size();
        }
    }

    std::vector<Rect> take() { return std::move(boxes_); }

private:
    std::vector<Rect> boxes_;
    size_t previous_ = 0, start_ = 0; // where the last two bands begin
};

// Walks the edges of both bands from left to right.
void combineBands(Band a, Band b, int top, int bottom, unsigned keep, BandList &out) {
    size_t edgeA = 0, edgeB = 0; // even: a left edge comes next
    // Edge 2i is the left of box i and 2i + 1 its right; INT_MAX means that no edge remains.
    const auto next = [](Band band, size_t edge) {
        if (edge == 2 * band.size()) return INT_MAX;
        return edge % 2 ? band[edge / 2].right : band[edge / 2].left;
    };
    int left = 0;
    bool inside = false;
    for (;;) {
        const int x = std::min(next(a, edgeA), next(b, edgeB));
        if (x == INT_MAX) break;
        // Edges at the same x are passed together. When one band ends at 5 and the other begins
        // there, a union stays inside and gives one box.
        if (next(a, edgeA) == x) ++edgeA;
        if (next(b, edgeB) == x) ++edgeB;
        // An odd count of passed edges means inside. Inside a alone picks bit 2, which keepFirst,
        // 0b0100, has set; inside both picks bit 3, which it has not.
        const bool now = keep >> (2 * (edgeA % 2) + edgeB % 2) & 1;
        if (now && !inside) left = x;
        if (!now && inside) out.add({left, top, x, bottom});
        inside = now;
    }
    out.endBand();
}

// Begins at the given boxes of a and b; those before them do not count.
std::vector<Rect> combine(std::span<const Rect> a, std::span<const Rect> b, unsigned keep, size_t atA = 0,
                          size_t atB = 0) {
    BandList out(a.size() - atA + b.size() - atB);
    Band bandA = bandAt(a, atA), bandB = bandAt(b, atB);
    int y = INT_MIN;
    while (!bandA.empty() || !bandB.empty()) {
        // An intersection is finished with either list and a difference with a; the other
        // operations run through both.
        if (keep == keepBoth && (bandA.empty() || bandB.empty())) break;
        if (keep == keepFirst && bandA.empty()) break;
        const int topA = bandA.empty() ? INT_MAX : std::max(y, bandA[0].top);
        const int topB = bandB.empty() ? INT_MAX : std::max(y, bandB[0].top);
        const int top = std::min(topA, topB);
        const bool inA = topA == top, inB = topB == top;
        // A strip ends where a band in it ends or the other band begins: bands 0 to 10 and 4 to 6
        // give strips 0 to 4, 4 to 6 and 6 to 10.
        const int bottom = std::min(inA ? bandA[0].bottom : topA, inB ? bandB[0].bottom : topB);
        combineBands(inA ? bandA : Band{}, inB ? bandB : Band{}, top, bottom, keep, out);
        if (inA && bandA[0].bottom == bottom) bandA = bandAt(a, atA += bandA.size());
        if (inB && bandB[0].bottom == bottom) bandB = bandAt(b, atB += bandB.size());
        y = bottom;
    }
    return out.take();
}

} // namespace

Boxes::Boxes(const Rect &box) {
    if (IsRectEmpty(box)) return;
    boxes_.push_back(box);
    bounds_ = box;
}

RegionType Boxes::type() const {
    return boxes_.empty() ? RegionType::null : boxes_.size() == 1 ? RegionType::simple : RegionType::complex;
}

bool Boxes::contains(Point point) const {
    return touches({point.x, point.y, point.x + 1, point.y + 1});
}

bool Boxes::touches(const Rect &box) const {
    Rect common;
    if (!IntersectRect(common, box, bounds_)) return false;
    for (size_t i = firstBelow(box.top); i < boxes_.size() && boxes_[i].top < box.bottom; ++i)
        if (boxes_[i].left < box.right && boxes_[i].right > box.left) return true;
    return false;
}

bool Boxes::covers(const Rect &box) const {
    if (IsRectEmpty(box)) return true;
    int y = box.top; // all rows above are covered
    for (size_t i = firstBelow(box.top); i < boxes_.size() && boxes_[i].top <= y; ++i) {
        // Boxes in a band never touch, so a single box must span the whole width. Where none does,
        // y stays and the next band begins below it, which ends the loop.
        if (boxes_[i].left > box.left || boxes_[i].right < box.right) continue;
        y = boxes_[i].bottom;
        if (y >= box.bottom) return true;
    }
    return false;
}

void Boxes::move(int dx, int dy) {
    for (Rect &box : boxes_) OffsetRect(box, dx, dy);
    if (!empty()) OffsetRect(bounds_, dx, dy);
}

// The offsets are added to the edges: with -1 and 2 a box from 5 to 8 becomes 4 to 10, and one
// from 11 to 12 then begins at 10 and is joined to it.
Boxes Boxes::widened(int left, int right) const {
    BandList out(boxes_.size());
    for (size_t i = 0; i < boxes_.size();) {
        Rect joined{boxes_[i].left + left, boxes_[i].top, boxes_[i].right + right, boxes_[i].bottom};
        for (++i; i < boxes_.size() && boxes_[i].top == joined.top && boxes_[i].left + left <= joined.right;
             ++i)
            joined.right = boxes_[i].right + right;
        out.add(joined);
        if (i == boxes_.size() || boxes_[i].top != joined.top) out.endBand();
    }
    return fromBands(out.take());
}

Boxes operator&(const Boxes &a, const Boxes &b) {
    Rect common;
    if (!IntersectRect(common, a.bounds_, b.bounds_)) return {};
    // A single box that holds all of the other set leaves that set as it is.
    if (a.boxes_.size() == 1 && common == b.bounds_) return b;
    if (b.boxes_.size() == 1 && common == a.bounds_) return a;
    return Boxes::fromBands(
        combine(a.boxes_, b.boxes_, keepBoth, a.firstBelow(common.top), b.firstBelow(common.top)));
}

Boxes operator|(const Boxes &a, const Boxes &b) {
    if (a.empty()) return b;
    if (b.empty()) return a;
    return Boxes::fromBands(combine(a.boxes_, b.boxes_, keepAny));
}

Boxes operator^(const Boxes &a, const Boxes &b) {
    return Boxes::fromBands(combine(a.boxes_, b.boxes_, keepOne));
}

Boxes operator-(const Boxes &a, const Boxes &b) {
    Rect common;
    if (!IntersectRect(common, a.bounds_, b.bounds_)) return a;
    // Unlike the intersection, this begins at the first boxes, as rows of a above the common part
    // stay.
    return Boxes::fromBands(combine(a.boxes_, b.boxes_, keepFirst));
}

Boxes Boxes::fromBands(std::vector<Rect> boxes) {
    Boxes made;
    if (boxes.empty()) return made;
    made.bounds_ = {INT_MAX, boxes.front().top, INT_MIN, boxes.back().bottom};
    for (const Rect &box : boxes) {
        made.bounds_.left = std::min(made.bounds_.left, box.left);
        made.bounds_.right = std::max(made.bounds_.right, box.right);
    }
    made.boxes_ = std::move(boxes);
    return made;
}

Boxes Boxes::join(std::vector<Boxes> sets) {
    // Five sets are joined as 0 with 1 and 2 with 3, then 0 with 2, then 0 with 4. So a set goes
    // through few unions, instead of one growing list being walked for each set.
    for (size_t step = 1; step < sets.size(); step *= 2) // neighbours first
        for (size_t i = 0; i + step < sets.size(); i += 2 * step) sets[i] |= sets[i + step];
    return sets.empty() ? Boxes() : std::move(sets[0]);
}

// Rows with the same top must share their bottom, which is taken from the first of them, and rows
// with different tops must not overlap.
Boxes Boxes::fromRows(std::vector<Rect> rows) {
    const auto before = [](const Rect &a, const Rect &b) {
        return std::tie(a.top, a.left) < std::tie(b.top, b.left);
    };
    if (!std::is_sorted(rows.begin(), rows.end(), before)) std::sort(rows.begin(), rows.end(), before);

    BandList out(rows.size());
    for (size_t i = 0; i < rows.size();) {
        Rect joined = rows[i];
        for (++i; i < rows.size() && rows[i].top == joined.top && rows[i].left <= joined.right; ++i)
            joined.right = std::max(joined.right, rows[i].right);
        if (joined.left < joined.right) out.add(joined);
        if (i == rows.size() || rows[i].top != joined.top) out.endBand();
    }
    return fromBands(out.take());
}

} // namespace platform
