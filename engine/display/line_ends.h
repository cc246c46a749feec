// Line ends: the arrow heads and tails of lines, arcs and curves.
#pragma once

#include "data/records.h"
#include "engine/books/page_geometry.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace engine {

namespace lineEnd {
// Filled ones get the object's fill colour.
inline constexpr uint8_t none = 0, filledHead = 12, filledTail = 13, openHead = 14, openTail = 15,
                         solidHead = 16, solidTail = 17;
} // namespace lineEnd

using data::LineEnd, data::LineEnds;

// Scripts know sizes from 1 to 9.
constexpr int lineEndSizeInScripts(int size) {
    return (size - 10) / 5;
}
constexpr int lineEndSizeFromScripts(int size) {
    return 5 * size + 10;
}

// Its length along the line that comes from one point and ends at the other, in page units. The two points
// only give the direction.
PagePoint lineEndVector(LineEnd end, platform::Point from, platform::Point tip);

// The outline at the tip of a line, in whatever units the tip and the vector have: three corners to be joined
// when it is open, four to be filled, none when the line has no such end.
class LineEndOutline {
public:
    LineEndOutline(uint8_t style, platform::Point tip, platform::Point vector);
    std::span<const platform::Point> corners() const { return {corners_.data(), count_}; }
    bool isOpen() const { return count_ == 3; }

private:
    std::array<platform::Point, 4> corners_{};
    size_t count_ = 0;
};
// As it is drawn; all in pixels.
LineEndOutline lineEndInPixels(LineEnd end, platform::Point from, platform::Point tip);

// Calls back for each end that a line has, with the point from which the line gets there. `path` leads along
// the line from one end to the other.
template<class Each>
void forEachLineEnd(const LineEnds &ends, std::span<const platform::Point> path, Each each) {
    if (!ends.present || path.size() < 2) return;
    if (ends.start.style != lineEnd::none) each(ends.start, path[1], path.front());
    if (ends.finish.style != lineEnd::none) each(ends.finish, path[path.size() - 2], path.back());
}

} // namespace engine
