/*
 * Turns and flips page objects by mapping their points around a centre in whole numbers. Most
 * objects hand their mapped points to the vertices property, whose status decides the answer. Arcs
 * are turned as ellipses instead: the radii change places where the axes do, the ends are put back
 * on the ellipse, and the result is stored and refitted here.
 */
#include "engine/objects/object_transforms.h"

#include "engine/classes/class_table.h"
#include "engine/objects/object_points.h"
#include "engine/objects/shapes/arc_figure.h"

#include <algorithm>
#include <utility>

namespace engine {
namespace {

// Where the points of a figure go, around the centre of a rectangle.
class Turn {
public:
    // e_ and f_ are twice the centre, which keeps them whole when the centre lies on a half.
    Turn(Transform transform, const PageRect &rect)
        : transform_(transform), e_(rect.left + rect.right), f_(rect.top + rect.bottom) {
        // Halves are rounded so that four quarter turns bring a figure back to its old place.
        const bool bySum = transform == Transform::reflectRising || transform == Transform::turnLeft;
        const int doubled = bySum ? e_ + f_ : e_ - f_;
        const bool up = bySum ? !(e_ % 2 != 0 && f_ % 2 == 0) : e_ % 2 == 0 && f_ % 2 != 0;
        // For bounds from (0, 0) to (101, 50) a right turn has h_ = 51 >> 1 = 25 and takes (0, 0)
        // to (76, -25). The turned bounds give 102 and 51, so the half is rounded up to 26 and the
        // corner goes on to (101, 50), just where a half turn puts it. The shift also rounds
        // negative values down, which a division would not.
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

} // namespace

PageRect transformed(Transform transform, const PageRect &rect) {
    if (!swapsAxes(transform)) return rect;
    const int cx = (rect.left + rect.right) / 2, cy = (rect.top + rect.bottom) / 2;
    // 0, 0, 100, 40 has its centre at (50, 20) and becomes 30, -30, 70, 70: 40 wide and 100 high.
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
    // A rectangle without size at the centre makes the figure turn around its own centre, and as
    // twice a whole number is even, nothing is rounded.
    const Turn turn(transform, {figure.centre.x, figure.centre.y, figure.centre.x, figure.centre.y});
    // Before the ends are placed, because onEllipse has to work with the new radii.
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

} // namespace engine
