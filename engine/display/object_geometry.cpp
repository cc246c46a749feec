#include "engine/display/object_geometry.h"

#include "engine/core/class_table.h"
#include "engine/core/engine_start.h"
#include "engine/display/arcs.h"
#include "engine/display/object_points.h"
#include "engine/display/record_styles.h"
#include "platform/machine.h"
#include "utilities/fatal.h"
#include "utilities/units.h"

#include <array>
#include <cstdlib>

namespace engine {
namespace {

// ---- Pulling one side past the other ----

struct Handle {
    int column, row; // -1 left or top, 0 in the middle, 1 right or bottom
};
constexpr std::array<Handle, 8> handles{
    {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}};

int handleAt(int column, int row) {
    const auto matches = [=](Handle one) { return one.column == column && one.row == row; };
    return static_cast<int>(std::ranges::find_if(handles, matches) - handles.begin());
}

// A side that is pulled past the other one takes it along, and the mouse runs ahead. Only one drag goes on at
// a time.
struct Crossing {
    bool inProgress = false;
    int mouse = 0;
};
struct Drag {
    Crossing across, down;
};

// `side` is the one that is pulled, `inner` what must remain between the two. Answers whether the mouse has
// left the rectangle at the other side. `sign` -1 is for the right and lower side: all coordinates are
// mirrored.
bool pull(Crossing &crossing, int sign, int by, int &side, int &other, int innerSide, int innerOther) {
    int pulled = sign * side + sign * by, opposite = sign * other;
    const int room = sign * innerOther - (sign * innerSide + sign * by);
    bool left = false;
    if (room < 0) {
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

// ---- Turning and flipping ----

// Where the points of a figure go, around the centre of a rectangle.
class Turn {
public:
    Turn(Transform transform, const PageRect &rect)
        : transform_(transform), e_(rect.left + rect.right), f_(rect.top + rect.bottom) {
        // Halves are rounded so that four quarter turns bring a figure back to its old place.
        const bool bySum = transform == Transform::reflectRising || transform == Transform::turnLeft;
        const int doubled = bySum ? e_ + f_ : e_ - f_;
        const bool up = bySum ? !(e_ % 2 != 0 && f_ % 2 == 0) : e_ % 2 == 0 && f_ % 2 != 0;
        h_ = (doubled + up) >> 1;
    }

    PagePoint operator()(PagePoint point) const {
        const auto [x, y] = point;
        switch (transform_) {
        case Transform::flipHorizontally: return {e_ - x, y};
        case Transform::flipVertically: return {x, f_ - y};
        case Transform::reflectRising: return {h_ - y, h_ - x};
        case Transform::reflectFalling: return {h_ + y, x - h_};
        case Transform::turnLeft: return {y + e_ - h_, h_ - x};
        case Transform::halfTurn: return {e_ - x, f_ - y};
        case Transform::turnRight: return {e_ - y - h_, x - h_};
        }
        return point;
    }

private:
    Transform transform_;
    int e_, f_, h_;
};

// ---- Curves ----

// Whether the way over c is as good as straight.
bool IsFlat(PagePoint p0, PagePoint c, PagePoint p1) {
    const PagePoint a = c - p0, b = p1 - c;
    const auto sign = [](int number) { return (number > 0) - (number < 0); };
    if (sign(a.x) != sign(b.x) || sign(a.y) != sign(b.y)) return false;
    if (a.x == 0 || a.y == 0) return true;
    const bool steep = std::abs(a.x) < std::abs(a.y), steepOn = std::abs(b.x) < std::abs(b.y);
    if (steep != steepOn) return false;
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

// ---- Resizing ----

int ResizeByHandle(data::PageObject &object, int handle, int dx, int dy, PageRect &rect, int lineWidth) {
    if (handle < 0 || handle >= static_cast<int>(handles.size())) return handle;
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
    handle = ResizeByHandle(object, handle, dx, dy, quarter, 0);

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

// ---- Turning and flipping ----

PageRect transformed(Transform transform, const PageRect &rect) {
    if (!swapsAxes(transform)) return rect;
    const int cx = (rect.left + rect.right) / 2, cy = (rect.top + rect.bottom) / 2;
    return {cx + rect.top - cy, cy + rect.left - cx, cx + rect.bottom - cy, cy + rect.right - cx};
}

bool TransformPoints(CallRecord &call, data::PageObject &object, Transform transform) {
    std::vector<PagePoint> points = VerticesToPage(object);
    std::ranges::transform(points, points.begin(), Turn(transform, onPage(object.bounds)));
    DispatchSet(call, &object, property::vertices, points.data(), points.size());
    return call.status == 0;
}

bool TransformArc(data::PageObject &arc, Transform transform) {
    ArcFigure figure = arcOnPage(arc);
    const Turn turn(transform, {figure.centre.x, figure.centre.y, figure.centre.x, figure.centre.y});
    if (swapsAxes(transform)) std::swap(figure.radiusX, figure.radiusY);
    figure.start = figure.onEllipse(turn(figure.start));
    figure.finish = figure.onEllipse(turn(figure.finish));
    leaveOldPlace(arc);
    storeArc(*arcPathOf(arc), figure);
    // Mirrored, it would run the other way round.
    if (transform < Transform::turnLeft) SwapArcEnds(arc);
    RefitVertices(arc);
    return true;
}

// ---- Lines and areas ----

int ObjectLineWidth(const data::PageObject &object) {
    switch (classOf(&object)) {
    case objectClass::Rectangle:
    case objectClass::Ellipse:
    case objectClass::RoundedRectangle:
    case objectClass::Arc:
    case objectClass::Pie:
    case objectClass::PaintObject:
    case objectClass::Picture:
    case objectClass::Stage: break;
    default: return 0;
    }
    const uint8_t lineStyleAt = classFacts(&object).lineStyleAt;
    return PenWidthOfIndex(reinterpret_cast<const uint8_t *>(&object)[lineStyleAt]);
}

namespace {

// Half of a line lies outside the points between which it runs.
PageRect withLine(const PageRect &bounds, int width) {
    const int before = width / 2, after = width - before + 1;
    return {bounds.left - pixelsAcross(before), bounds.top - pixelsDown(before),
            bounds.right + pixelsAcross(after), bounds.bottom + pixelsDown(after)};
}

// The bounds have room for line ends as they were when the points were set. Since then the line may have been
// stretched, and its ends have turned with it; or it has become so small that the line itself is pushed out.
void addLineEnds(platform::Rect &box, data::PageObject &object, const LineEnds &ends, int lineWidth) {
    const auto add = [&](platform::Rect around) {
        platform::InflateRect(around, lineWidth / 2 + 1, lineWidth / 2 + 1);
        platform::UnionRect(box, box, around);
    };
    std::vector<platform::Point> path;
    if (arcPathOf(object)) {
        const ArcFigure arc = arcInPixels(object);
        const auto along = arc.path();
        path.assign(along.begin(), along.end());
        add(arc.box());
    } else {
        VerticesToPage(object, path);
        PageToDevicePoints(path);
        add(PointsBounds(path));
    }
    forEachLineEnd(ends, path, [&](LineEnd end, platform::Point from, platform::Point tip) {
        const LineEndOutline outline = lineEndInPixels(end, from, tip);
        if (!outline.corners().empty()) add(PointsBounds(outline.corners()));
    });
}

} // namespace

platform::Rect ObjectVisualBounds(data::PageObject &object) {
    const PageRect bounds = onPage(object.bounds);
    const uint16_t classId = classOf(&object);
    if (classId == objectClass::Group)
        return BoundsToPixels({bounds.left - pixelsAcross(4), bounds.top - pixelsDown(4),
                               bounds.right + pixelsAcross(6), bounds.bottom + pixelsDown(6)});
    const bool isLine = classId >= objectClass::Line && classId <= objectClass::Curve;
    const int width = isLine ? PenWidthOfIndex(RecordStyles(&object).get().penIndex) : 0;
    platform::Rect box = BoundsToPixels(withLine(bounds, width));
    const LineEnds *const ends = isLine ? lineEndsOf(object) : nullptr;
    if (ends && ends->present) addLineEnds(box, object, *ends, width);
    return box;
}

platform::Rect PartToPixels(const PageRect &part) {
    return {utilities::PXTTOCXT(part.left), utilities::PYTTOCYT(part.top), utilities::PXTTOCXT(part.right),
            utilities::PYTTOCYT(part.bottom)};
}

platform::Rect BoundsToPixels(const PageRect &bounds) {
    std::array<platform::Point, 2> corners{{{bounds.left, bounds.top}, {bounds.right, bounds.bottom}}};
    PageToDevicePoints(corners);
    return {corners[0].x, corners[0].y, corners[1].x + 1, corners[1].y + 1};
}

void CurveToLines(std::span<const PagePoint> vertices, std::vector<PagePoint> &line) {
    line.clear();
    if (vertices.size() < 2) return;
    line.push_back(vertices[0]);
    for (size_t i = 1; i + 1 < vertices.size(); i += 2)
        CurveSegment(vertices[i - 1], vertices[i], vertices[i + 1], 4, line);
    if (vertices.size() % 2 == 0) line.push_back(vertices.back());
}

} // namespace engine
