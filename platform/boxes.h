// A set of pixels as a list of boxes in bands: sorted by row, then column, without overlap; the boxes of a
// band share top and bottom, and equal neighbour bands are joined. So the same pixels always give the same
// list. Clips, visible areas, damage and regions are all made of these.
#pragma once

#include "platform/geometry.h"

#include <algorithm>
#include <span>
#include <vector>

namespace platform {

enum class RegionType { error = 0, null = 1, simple = 2, complex = 3 };

class Boxes {
public:
    Boxes() = default;
    explicit Boxes(const Rect &box); // an empty rectangle gives the empty set

    bool empty() const { return boxes_.empty(); }
    RegionType type() const;
    const Rect &bounds() const { return bounds_; } // all 0 when empty
    std::span<const Rect> list() const & { return boxes_; }
    std::span<const Rect> list() && = delete; // it would outlive the boxes

    bool contains(Point point) const;
    bool touches(const Rect &box) const; // at least one pixel in common
    bool covers(const Rect &box) const;  // all pixels of the box
    void move(int dx, int dy);
    // Each row of pixels grown to the left by -left and to the right by `right`.
    Boxes widened(int left, int right) const;
    // Calls visit(part) for each part of a box that lies in the set, from top to bottom.
    template<class Visit>
    void eachWithin(const Rect &box, Visit visit) const {
        for (size_t i = firstBelow(box.top); i < boxes_.size() && boxes_[i].top < box.bottom; ++i)
            if (Rect part; IntersectRect(part, boxes_[i], box)) visit(part);
    }

    friend bool operator==(const Boxes &a, const Boxes &b) { return a.boxes_ == b.boxes_; }
    friend Boxes operator&(const Boxes &a, const Boxes &b);
    friend Boxes operator|(const Boxes &a, const Boxes &b);
    friend Boxes operator^(const Boxes &a, const Boxes &b);
    friend Boxes operator-(const Boxes &a, const Boxes &b);
    Boxes &operator&=(const Boxes &other) { return *this = *this & other; }
    Boxes &operator|=(const Boxes &other) { return *this = *this | other; }
    Boxes &operator-=(const Boxes &other) { return *this = *this - other; }

    // Takes boxes one row high, as shapes produce them: in any order, also overlapping.
    static Boxes fromRows(std::vector<Rect> rows);
    // All pixels of many sets, faster than one by one.
    static Boxes join(std::vector<Boxes> sets);

private:
    // The first box that reaches below a row. Bands are in order, so their bottoms are as well.
    size_t firstBelow(int y) const {
        return static_cast<size_t>(std::partition_point(boxes_.begin(), boxes_.end(),
                                                        [y](const Rect &box) { return box.bottom <= y; }) -
                                   boxes_.begin());
    }
    static Boxes fromBands(std::vector<Rect> boxes); // already as the list must be

    std::vector<Rect> boxes_;
    Rect bounds_;
};

inline Boxes movedBy(Boxes boxes, Point by) {
    boxes.move(by.x, by.y);
    return boxes;
}

} // namespace platform
