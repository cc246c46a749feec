/*
 * Measures a tree of boxes from the leaves up, then hands out rectangles from the root down.
 * size() combines the least sizes of the parts, place() writes the rectangle of a control or frame
 * into the caller's vector, and share() divides a box among the parts and calls place() for each.
 * Sizes are not kept but worked out anew at each level. The vector must already be long enough for
 * the largest index in the tree.
 */
#include "platform/dialogs/layout_part.h"

#include <algorithm>

namespace platform {

namespace {

constexpr Rect frameInset{6, 11, 6, 6}; // from a group box to what it holds

} // namespace

bool LayoutPart::grows(bool sideways) const {
    if (kind == control) return sideways ? wide : high;
    // Sideways a frame takes extra width whatever it holds; its height grows only if a part's
    // does.
    if (kind == frame && sideways) return true;
    return std::ranges::any_of(parts, [&](const LayoutPart &part) { return part.grows(sideways); });
}

Size LayoutPart::size() const {
    if (kind == control) return least;
    Size all;
    const int count = static_cast<int>(parts.size());
    for (const LayoutPart &part : parts) {
        // Even parts all count as wide as the widest: widths 30 and 50 with a gap of 4 need 2 * 50
        // + 4 = 104.
        const Size size = part.size();
        if (even)
            all = {std::max(all.width, count * size.width), std::max(all.height, size.height)};
        else if (kind == across)
            all = {all.width + size.width, std::max(all.height, size.height)};
        else
            all = {std::max(all.width, size.width), all.height + size.height};
    }
    // The max keeps an empty box from counting minus one gap.
    const int gaps = gap * std::max(count - 1, 0);
    (kind == across ? all.width : all.height) += gaps;
    if (kind == frame) {
        // For a frame, least.width is a lower limit for the contents, before the insets are added.
        all.width = std::max(all.width, least.width) + frameInset.left + frameInset.right;
        all.height += frameInset.top + frameInset.bottom;
    }
    return all;
}

void LayoutPart::place(const Rect &box, std::vector<Rect> &places) const {
    if (kind == control) {
        if (index < 0) return; // only takes room
        Rect own = box;
        // What cannot grow keeps its size: at the left, in the middle of its line.
        if (!wide) own.right = own.left + std::min(least.width, box.width());
        if (!high) {
            own.top += std::max(box.height() - least.height, 0) / 2;
            own.bottom = own.top + least.height;
        }
        places[static_cast<size_t>(index)] = own;
        return;
    }
    if (kind != frame) return share(box, places);
    // Unlike a control, a frame is not checked for index -1, so it must have an index of its own.
    places[static_cast<size_t>(index)] = box;
    share({box.left + frameInset.left, box.top + frameInset.top, box.right - frameInset.right,
           box.bottom - frameInset.bottom},
          places);
}

// Room that is left over goes to the parts that can use it, to each the same.
void LayoutPart::share(const Rect &box, std::vector<Rect> &places) const {
    const bool sideways = kind == across;
    int needed = gap * std::max(static_cast<int>(parts.size()) - 1, 0), takers = 0;
    for (const LayoutPart &part : parts) {
        needed += sideways ? part.size().width : part.size().height;
        takers += part.grows(sideways);
    }
    // In a box that is too small nothing is left over; uneven parts then keep their least size and
    // run past its end.
    int left = std::max((sideways ? box.width() : box.height()) - needed, 0);
    Point corner = box.topLeft();
    for (const LayoutPart &part : parts) {
        const Size size = part.size();
        int extent = sideways ? size.width : size.height;
        if (even) {
            const int count = static_cast<int>(parts.size());
            extent = (box.width() - gap * (count - 1)) / count;
        } else if (part.grows(sideways)) {
            // Dividing by the takers still to come uses up the rounding: 10 units for three takers
            // go out as 3, 3 and 4. The divisor cannot be 0 here, because takers was counted with
            // the same grows() test.
            const int more = left / takers--;
            extent += more;
            left -= more;
        }
        if (sideways) {
            part.place({corner.x, box.top, corner.x + extent, box.bottom}, places);
            corner.x += extent + gap;
        } else {
            part.place({box.left, corner.y, box.right, corner.y + extent}, places);
            corner.y += extent + gap;
        }
    }
}

} // namespace platform
