/*
 * Moves the sides of a rectangle with the mouse and tells which handle is held afterwards.
 * ResizeByHandle treats the two directions apart, each through `pull`, which mirrors the
 * coordinates for the right and lower side. What a side does after running out of room depends on
 * earlier steps, so this state is shared between calls. ResizeSymmetric applies the same to the
 * quarter between the centre and the held corner.
 */
#include "engine/objects/object_handles.h"

#include "engine/classes/class_table.h"
#include "engine/display/record_styles.h"
#include "engine/engine_start.h"
#include "engine/objects/object_points.h"
#include "platform/machine.h"
#include "utilities/fatal.h"
#include "utilities/units.h"

#include <algorithm>

namespace engine {
namespace {

int handleAt(int column, int row) {
    const auto matches = [=](Handle one) { return one.column == column && one.row == row; };
    return static_cast<int>(std::ranges::find_if(handles, matches) - handles.begin());
}

// A side that is pulled past the other one takes it along, and the mouse runs ahead. Only one drag goes on at
// a time.
struct Crossing {
    // True while the mouse has used up the room but has not yet passed the opposite side. `mouse`
    // then says where it is, in the mirrored coordinates of `pull`, since the side itself has
    // stayed behind.
    bool inProgress = false;
    int mouse = 0;
};
// One for each direction, as a corner can cross in one and not in the other.
struct Drag {
    Crossing across, down;
};

// `side` is the one that is pulled, `inner` what must remain between the two. Answers whether the mouse has
// left the rectangle at the other side. `sign` -1 is for the right and lower side: all coordinates are
// mirrored.
bool pull(Crossing &crossing, int sign, int by, int &side, int &other, int innerSide, int innerOther) {
    int pulled = sign * side + sign * by, opposite = sign * other;
    // What is left between the inner sides after the pull. Take right 100, left 0, no line and a
    // pull of -130: mirrored, `pulled` is 30, `opposite` 0 and `room` -30. The mouse has left at
    // the other side, which moves to 30 while `pulled` goes back to 0. Mirrored back, left is -30
    // and right is 0.
    const int room = sign * innerOther - (sign * innerSide + sign * by);
    bool left = false;
    if (room < 0) {
        // The first step without room starts from the pulled side; later ones add up, because that
        // side no longer shows where the mouse is.
        crossing.mouse = crossing.inProgress ? crossing.mouse + sign * by : pulled;
        left = opposite < crossing.mouse;
        crossing.inProgress = !left;
        opposite = std::max(pulled, opposite);
        pulled += room;
    } else {
        crossing.inProgress = false;
    }
    side = sign * pulled;
    other = sign * opposite;
    return left;
}

} // namespace

int ResizeByHandle(data::PageObject &object, int handle, int dx, int dy, PageRect &rect, int lineWidth) {
    if (handle < 0 || handle >= static_cast<int>(handles.size())) return handle;
    // Lines of width 0 or 1 reserve nothing. Width 3 takes 2 pixels at each side, so the sides
    // stay at least 4 pixels apart.
    const int line = lineWidth ? lineWidth - 1 : 0;
    PageRect inner{rect.left + pixelsAcross(line), rect.top + pixelsDown(line),
                   rect.right - pixelsAcross(line), rect.bottom - pixelsDown(line)};
    InsetByLineEndMargins(inner, object);

    Drag &drag = platform::shared<Drag>();
    auto [column, row] = handles[static_cast<size_t>(handle)];
    const auto pullDown = [&] {
        return row < 0 ? pull(drag.down, 1, dy, rect.top, rect.bottom, inner.top, inner.bottom)
                       : pull(drag.down, -1, dy, rect.bottom, rect.top, inner.bottom, inner.top);
    };
    const auto pullAcross = [&] {
        return column < 0 ? pull(drag.across, 1, dx, rect.left, rect.right, inner.left, inner.right)
                          : pull(drag.across, -1, dx, rect.right, rect.left, inner.right, inner.left);
    };
    // A handle in the middle of a side has a 0 here, and the movement in that direction is
    // ignored.
    if (row != 0 && pullDown()) row = -row;
    if (column != 0 && pullAcross()) column = -column;
    utilities::ORIENTRECT(rect);
    return handleAt(column, row);
}

int ResizeSymmetric(data::PageObject &object, int handle, int dx, int dy, PageRect &rect) {
    const bool isCorner = handle == 0 || handle == 2 || handle == 5 || handle == 7;
    if (!isCorner) {
        utilities::QUORVANEFATAL(__FILE__, __LINE__);
        return handle;
    }
    const PagePoint centre{rect.left + rect.width() / 2, rect.top + rect.height() / 2};
    PageRect quarter = rect;
    const Handle held = handles[static_cast<size_t>(handle)];
    (held.column < 0 ? quarter.right : quarter.left) = centre.x;
    (held.row < 0 ? quarter.bottom : quarter.top) = centre.y;
    // Width 0 lets the line reserve no room, but the margins of line ends still count.
    handle = ResizeByHandle(object, handle, dx, dy, quarter, 0);

    // The handle may have changed by crossing the centre. Its new position tells which side of the
    // quarter is the outer one; the opposite side is mirrored about the inner one.
    const Handle now = handles[static_cast<size_t>(handle)];
    rect = quarter;
    if (now.column < 0)
        rect.right = 2 * quarter.right - quarter.left;
    else
        rect.left = 2 * quarter.left - quarter.right;
    if (now.row < 0)
        rect.bottom = 2 * quarter.bottom - quarter.top;
    else
        rect.top = 2 * quarter.top - quarter.bottom;
    return handle;
}

// The style index is read at the offset that the class table gives, and just for classes marked
// wideLine.
int ObjectLineWidth(const data::PageObject &object) {
    const ClassRow &itsClass = classFacts(&object);
    return itsClass.is(classMark::wideLine)
               ? PenWidthOfIndex(reinterpret_cast<const uint8_t *>(&object)[itsClass.lineStyleAt])
               : 0;
}

} // namespace engine
