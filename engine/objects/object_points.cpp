/*
 * Reads the points of page objects in the frame of their bounds and writes changed points back.
 * Reading goes from the stored points through the rectangle around them into the bounds less the
 * room for line ends. Writing has a fixed order: the old extent is marked for painting, the points
 * are stored, the orientation is noted, and then the bounds are laid anew, the record marked, the
 * group told and the object painted. Shapes take another way: they copy the record's values as
 * they are, without mapping or refitting.
 */
#include "engine/objects/object_points.h"

#include "engine/classes/class_table.h"
#include "engine/classes/near_arrays.h"
#include "engine/objects/page_object.h"
#include "engine/objects/shapes/arc_figure.h"
#include "engine/status.h"
#include "utilities/units.h"

namespace engine {

// The one place that says which classes have a list; whether points can change in number and where
// they are stored both follow from it.
data::VertexList *vertexListOf(data::PageObject &object) {
    switch (classOf(&object)) {
    case objectClass::Polygon: return &static_cast<data::Polygon &>(object).vertices;
    case objectClass::IrregularPolygon: return &static_cast<data::IrregularPolygon &>(object).vertices;
    case objectClass::AngledLine: return &static_cast<data::AngledLine &>(object).vertices;
    case objectClass::Curve: return &static_cast<data::Curve &>(object).vertices;
    default: return nullptr;
    }
}

namespace {

// These lie in the frame of the reference, not where the object is seen now; VerticesToPage
// answers that.
std::vector<PagePoint> storedPoints(data::PageObject &object) {
    const std::span<data::StoredPoint> from = PointStoreOf(object);
    std::vector<PagePoint> points(from.size());
    std::ranges::transform(from, points.begin(), [](data::StoredPoint point) { return onPage(point); });
    return points;
}

// The numbers of the corners, as handles have them.
constexpr int topLeft = 0, topRight = 2, bottomLeft = 5, bottomRight = 7;

// Tells where the second point lies as seen from the first. From (10, 50) to (40, 20) it is
// topRight; equal coordinates count as left or top.
int cornerOf(PagePoint first, PagePoint second) {
    const bool right = first.x < second.x, below = first.y < second.y;
    return right ? below ? bottomRight : topRight : below ? bottomLeft : topLeft;
}

} // namespace

// The span points into the record itself, so writing to it changes the object, and it has to be
// fetched again after a list was resized. It relies on start and finish lying next to each other,
// and on a rectangle having the layout of two points. A failure with the list goes to a call
// record of its own and does not disturb the caller's status.
std::span<data::StoredPoint> PointStoreOf(data::PageObject &object) {
    if (classOf(&object) == objectClass::Line) return {&static_cast<data::Line &>(object).start, 2};
    if (data::ArcPath *const path = arcPathOf(object)) return {&path->start, 2};
    if (const data::VertexList *const list = vertexListOf(object)) {
        CallRecord own;
        return itemsOf<data::StoredPoint>(own, &object, list->points, list->count);
    }
    return {reinterpret_cast<data::StoredPoint *>(&object.bounds), 2};
}

bool hasVertexList(data::PageObject &object) {
    return vertexListOf(object) != nullptr;
}

bool hasOwnPoints(data::PageObject &object) {
    return hasVertexList(object) || arcPathOf(object) || classOf(&object) == objectClass::Line;
}

// Having points of one's own is not enough: polygons have a list but no line ends.
LineEnds *lineEndsOf(data::PageObject &object) {
    switch (classOf(&object)) {
    case objectClass::Line: return &static_cast<data::Line &>(object).lineEnds;
    case objectClass::Arc: return &static_cast<data::Arc &>(object).lineEnds;
    case objectClass::AngledLine: return &static_cast<data::AngledLine &>(object).lineEnds;
    case objectClass::Curve: return &static_cast<data::Curve &>(object).lineEnds;
    default: return nullptr;
    }
}

// A line has its rectangle worked out each time, and an arc answers with the box of its figure
// rather than of its two ends. Lists keep theirs in the record. For all other objects it is the
// bounds, so that mapping leaves the points where they are.
PageRect referenceOf(data::PageObject &object) {
    if (classOf(&object) == objectClass::Line) return PointsBounds(storedPoints(object));
    if (const data::ArcPath *const arc = arcPathOf(object)) return storedArc(*arc).box();
    const data::VertexList *const list = vertexListOf(object);
    return onPage(list ? list->reference : object.bounds);
}

// ---- On the page ----

void mapToPage(data::PageObject &object, std::span<PagePoint> points) {
    PageRect target = onPage(object.bounds);
    // If the reference runs from 0 to 100, the bounds from 0 to 220 and the right margin is 20,
    // the target ends at 200, and the point at 100 lands there. The head fills the rest.
    InsetByLineEndMargins(target, object);
    MapPoints(referenceOf(object), target, points);
}

void VerticesToPage(data::PageObject &object, std::vector<PagePoint> &points) {
    // Clearing keeps the memory of the vector for the next use.
    points.clear();
    for (const data::StoredPoint point : PointStoreOf(object)) points.push_back(onPage(point));
    mapToPage(object, points);
}

std::vector<PagePoint> VerticesToPage(data::PageObject &object) {
    std::vector<PagePoint> points;
    VerticesToPage(object, points);
    return points;
}

PageRect LineEndMargins(data::PageObject &object) {
    const LineEnds *const ends = lineEndsOf(object);
    if (!ends || !ends->present) return {};

    // Points and reference are both taken unmapped. The margins are therefore plain distances that
    // do not grow with the bounds, and mapToPage can ask for them without going round in a circle.
    std::vector<PagePoint> path = storedPoints(object);
    if (const data::ArcPath *const arc = arcPathOf(object)) {
        // The heads of an arc follow the direction of the curve at its ends, not the straight line
        // between them.
        const auto along = storedArc(*arc).path();
        path.assign(along.begin(), along.end());
    }
    const PageRect reference = referenceOf(object);
    PageRect margins;
    forEachLineEnd(*ends, path, [&](LineEnd end, PagePoint from, PagePoint tip) {
        const LineEndOutline outline(end.style, tip, lineEndVector(end, from, tip));
        if (outline.corners().empty()) return;
        const PageRect around = PointsBounds(outline.corners());
        // Starting from zeros, a side only ever moves outwards. With a reference from 0 to 100 and
        // heads from -4 to 106, left becomes -4 and right 6; a head that stays inside changes
        // nothing.
        margins = {std::min(margins.left, around.left - reference.left),
                   std::min(margins.top, around.top - reference.top),
                   std::max(margins.right, around.right - reference.right),
                   std::max(margins.bottom, around.bottom - reference.bottom)};
    });
    return margins;
}

void InsetByLineEndMargins(PageRect &rect, data::PageObject &object) {
    const PageRect margins = LineEndMargins(object);
    // As left and top are negative or 0, subtracting moves all four sides inwards: margins of -4
    // and 6 make 4 to 94 out of 0 to 100. Narrow bounds turn over, 0 to 8 becoming 4 to 2.
    rect = {rect.left - margins.left, rect.top - margins.top, rect.right - margins.right,
            rect.bottom - margins.bottom};
}

// ---- Changes ----

namespace {

void writePoints(data::PageObject &object, std::span<const PagePoint> points) {
    const std::span<data::StoredPoint> store = PointStoreOf(object);
    // Points beyond the room of the object are left out, and stored ones without a new value stay.
    for (size_t i = 0; i < std::min(store.size(), points.size()); ++i) store[i] = stored(points[i]);
}

} // namespace

// Has to come before the change, since the extent is worked out from what the record holds at that
// moment.
void leaveOldPlace(data::PageObject &object) {
    if (object.displayFlags & displayFlag::visible) DamageObjectExtent(object);
}

// The mapped points are complete before the first one is written. Afterwards the reference of a
// list still belongs to the old points, so RefitBounds has to follow before anything is mapped
// again.
void settlePoints(data::PageObject &object) {
    leaveOldPlace(object);
    if (data::ArcPath *const arc = arcPathOf(object))
        storeArc(*arc, arcOnPage(object));
    else
        writePoints(object, VerticesToPage(object));
}

namespace {

void changePoints(data::PageObject &object, std::span<const PagePoint> points) {
    data::ArcPath *const arc = arcPathOf(object);
    if (arc && points.size() == 2) {
        // The ellipse stays, and an end that has moved goes where its new place leads.
        ArcFigure figure = arcOnPage(object);
        // An end that has not moved is left as it is, so that finding its place on the ellipse
        // again cannot shift it by rounding.
        if (figure.start != points[0]) figure.start = figure.onEllipse(points[0]);
        if (figure.finish != points[1]) figure.finish = figure.onEllipse(points[1]);
        storeArc(*arc, figure);
    } else {
        writePoints(object, points);
    }
    RefitVertices(object);
}

bool resizeVertices(CallRecord &call, data::PageObject &object, data::VertexList &list, size_t count) {
    // The same number needs no new array. 0 does not take this way out, because an empty span may
    // also stand for a damaged list.
    if (count > 0 && count == PointStoreOf(object).size()) return true;
    if (!resizeArray<data::StoredPoint>(call, &object, list.points, count)) return false;
    // Only after the array has its new size, so that on failure the count still fits the old one.
    list.count = static_cast<uint16_t>(count);
    return true;
}

} // namespace

void storePoints(data::PageObject &object, std::span<const PagePoint> points) {
    leaveOldPlace(object);
    changePoints(object, points);
}

bool SetVertex(CallRecord &call, data::PageObject &object, size_t index, PagePoint point) {
    // All points are mapped and stored, not just the one. The others lie in the old frame, and
    // refitting lays a new one around them.
    std::vector<PagePoint> points = VerticesToPage(object);
    if (index >= points.size()) return fail(call, status::numberOutOfRange);
    points[index] = point;
    storePoints(object, points);
    return true;
}

bool ReplaceVertices(CallRecord &call, data::PageObject &object, std::span<const PagePoint> points) {
    leaveOldPlace(object);
    data::VertexList *const list = vertexListOf(object);
    // A polygon with 4 points may get 6, which resizes its list. A line given 3 fails, as it has
    // no list, but passes with 2.
    if (points.size() != PointStoreOf(object).size()) {
        if (!list || points.empty()) return fail(call, status::numberOutOfRange);
        if (!resizeVertices(call, object, *list, points.size())) return false;
    }
    changePoints(object, points);
    return true;
}

// Takes the values unmapped. Members that the class does not have keep their defaults, and
// setShape passes over them by the same tests.
ObjectShape shapeOf(data::PageObject &object) {
    const std::span<data::StoredPoint> points = PointStoreOf(object);
    ObjectShape shape{.bounds = object.bounds, .points = {points.begin(), points.end()}};
    if (classOf(&object) == objectClass::Line)
        shape.orientation = static_cast<data::Line &>(object).orientation;
    if (const data::VertexList *const list = vertexListOf(object)) shape.reference = list->reference;
    if (const data::ArcPath *const arc = arcPathOf(object)) shape.arc = *arc;
    if (const LineEnds *const ends = lineEndsOf(object)) shape.lineEnds = *ends;
    return shape;
}

bool setShape(CallRecord &call, data::PageObject &object, const ObjectShape &shape) {
    leaveOldPlace(object);
    if (data::VertexList *const list = vertexListOf(object)) {
        // The only step that can fail comes before the first field is written, so a failure leaves
        // the shape as it was.
        if (!resizeVertices(call, object, *list, shape.points.size())) return false;
        list->reference = shape.reference;
    }
    const std::span<data::StoredPoint> points = PointStoreOf(object);
    std::copy_n(shape.points.begin(), std::min(points.size(), shape.points.size()), points.begin());
    if (classOf(&object) == objectClass::Line)
        static_cast<data::Line &>(object).orientation = shape.orientation;
    if (data::ArcPath *const arc = arcPathOf(object)) *arc = shape.arc;
    if (LineEnds *const ends = lineEndsOf(object)) *ends = shape.lineEnds;
    // The bounds come from the shape and are not laid around the points, which would lose the
    // stretch between the two. For objects without points of their own this also settles what the
    // copying above wrote into the bounds.
    object.bounds = shape.bounds;
    OBJTOUCH(&object);
    tellGroupOf(object);
    if (object.displayFlags & displayFlag::visible) DamageObject(object, change::fields);
    return true;
}

// Sends the bounds as they are now, so they must be final before the call. Objects that lie
// directly on a page or background send nothing.
void tellGroupOf(data::PageObject &object) {
    std::byte *const parent = holderOf(object);
    if (!parent || classOf(parent) != objectClass::Group) return;
    CallRecord own; // what the group makes of it is its own affair
    DispatchSend(own, parent, objectMessage::memberChanged, pack(object.bounds.left, object.bounds.top),
                 pack(object.bounds.right, object.bounds.bottom));
}

namespace {

// Undoes InsetByLineEndMargins: a reference from 0 to 100 with margins of -4 and 6 gives bounds
// from -4 to 106, and taking the margins off leads back to 0 to 100. Right after a refit the
// stored points are therefore also the points on the page.
data::StoredRectangle boundsAroundPoints(data::PageObject &object) {
    PageRect bounds = referenceOf(object);
    const PageRect margins = LineEndMargins(object);
    bounds = {bounds.left + margins.left, bounds.top + margins.top, bounds.right + margins.right,
              bounds.bottom + margins.bottom};
    utilities::ORIENTRECT(bounds);
    return stored(bounds);
}

} // namespace

void RefitBounds(data::PageObject &object, bool tellGroup) {
    // The reference has to be renewed first, because the bounds and the margins below are both
    // measured from it.
    if (data::VertexList *const list = vertexListOf(object))
        list->reference = stored(PointsBounds(storedPoints(object)));
    object.bounds = boundsAroundPoints(object);
    OBJTOUCH(&object);
    if (tellGroup) tellGroupOf(object);
    if (object.displayFlags & displayFlag::visible) DamageObject(object, change::fields);
}

void RefitVertices(data::PageObject &object) {
    // Comes first so that the group and the painting find the record complete.
    UpdateOrientation(object);
    RefitBounds(object, true);
}

void UpdateOrientation(data::PageObject &object, bool afterDrag) {
    if (classOf(&object) == objectClass::Line) {
        auto &line = static_cast<data::Line &>(object);
        const int corner = cornerOf(onPage(line.start), onPage(line.finish));
        // The corner takes bits 1 to 6, the others stay. A finish to the lower right is corner 7:
        // an orientation of 1 becomes 15.
        line.orientation = static_cast<uint8_t>((line.orientation & ~0x7E) | corner << 1);
    }
    data::ArcPath *const arc = arcPathOf(object);
    if (!arc) return;

    const int corner = cornerOf(onPage(arc->start), onPage(arc->finish)), before = arc->flags >> 2;
    // Here the corner starts at bit 2, and the two low bits are kept: corner 5 with low bits 2
    // gives 22.
    arc->flags = static_cast<uint8_t>((arc->flags & 0x03) | corner << 2);
    if (!afterDrag || corner == before) return;
    const auto [sideways, swapped] = courseOf(*arc);
    // Corners that lie diagonally opposite want the same, neighbours the reverse. An arc with both
    // values true at bottomRight and dragged to topRight wants false, so its ends are swapped;
    // dragged to topLeft it stays.
    const bool wanted = corner == topLeft || corner == bottomRight ? sideways : !sideways;
    if (wanted == swapped) return;
    SwapArcEnds(object);
    // Set after the swap, so that these values are the ones that remain.
    setCourse(*arc, {sideways, wanted});
}

// Expects the new bounds in the line already and the former ones as the argument. It neither marks
// the record nor paints.
void LinePointsFollowBounds(data::Line &line, const PageRect &oldBounds) {
    // Which coordinates of its ends lie on the left and at the top.
    const int corner = line.orientation >> 1 & 0x3F;
    if (corner != topLeft && corner != topRight && corner != bottomLeft && corner != bottomRight)
        return; // a damaged line stays where it is
    const bool endsLeft = corner == topLeft || corner == bottomLeft,
               endsAbove = corner == topLeft || corner == topRight;
    // Each moves as its side does. In bounds that are too small for the heads of the line the sides change
    // places, and so they find back when there is room again.
    const PageRect bounds = onPage(line.bounds);
    // One step for the left and top sides, one for the right and bottom. If bounds from 0 to 100
    // become 0 to 150, near.x is 0 and far.x 50: with the finish on the right, the start stays and
    // the finish moves by 50. If the whole line is moved, both steps are equal.
    const PagePoint near{bounds.left - oldBounds.left, bounds.top - oldBounds.top},
        far{bounds.right - oldBounds.right, bounds.bottom - oldBounds.bottom};
    line.start =
        stored(onPage(line.start) + PagePoint{endsLeft ? far.x : near.x, endsAbove ? far.y : near.y});
    line.finish =
        stored(onPage(line.finish) + PagePoint{endsLeft ? near.x : far.x, endsAbove ? near.y : far.y});
    // The heads turn with the line, so their margins may have changed, and the bounds are laid
    // around the points once more.
    line.bounds = boundsAroundPoints(line);
}

} // namespace engine
