/*
 * Answers which object of a page lies under a point, and what the mouse would do to it there.
 * ObjectAtPoint walks the page and its background through hitsLayer and hitsAmong, which opens
 * groups and hands single objects to HitTestObject. That one checks visibility and bounds, then
 * lets a function chosen by class decide on the exact shape, or the plain box if there is none.
 * One HitSearch travels through all of it: its `hit` is filled anew for each object tried, so it
 * means something only after a true answer. The plain geometry at the end is shared by the
 * classes.
 */
#include "engine/display/hit_testing.h"

#include "engine/books/layers.h"
#include "engine/classes/near_arrays.h"
#include "engine/clients/clients.h"
#include "engine/display/draw_lists.h"
#include "engine/display/record_styles.h"
#include "engine/objects/button_layout.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/object_list.h"
#include "engine/objects/object_points.h"
#include "engine/objects/shapes/arc_figure.h"
#include "engine/objects/shapes/curve_lines.h"
#include "engine/text/hotwords.h"
#include "engine/text/scroll_bar.h"
#include "utilities/units.h"

#include <cstdlib>

namespace engine {
namespace {

// Right and lower side included.
bool isWithin(const PageRect &rect, PagePoint point, int reach = 0) {
    return point.x >= rect.left - reach && point.x <= rect.right + reach && point.y >= rect.top - reach &&
           point.y <= rect.bottom + reach;
}

int penWidth(data::PageObject &object) {
    return utilities::FMCXTTOPXT(PenWidthOfIndex(RecordStyles(&object).get().penIndex));
}
// ---- Line ends ----

bool LineEndHit(LineEnd end, PagePoint from, PagePoint tip, PagePoint point, int reach) {
    // A cheap test before the outline is worked out. lineEndVector makes the end 10 times its size
    // long, and its sides stand off by a quarter of that, so 20 times the size leaves ample room.
    // An end of size 40 is 400 units long and is looked at within 800.
    const int farthest = 20 * end.size;
    if (std::abs(point.x - tip.x) > farthest || std::abs(point.y - tip.y) > farthest) return false;
    const LineEndOutline outline(end.style, tip, lineEndVector(end, from, tip));
    const auto corners = outline.corners();
    // An open end is two strokes that meet at the tip, corner 1, so only these count and not the
    // space between them.
    if (outline.isOpen())
        return isNearLine(corners[0], corners[1], point, reach) ||
               isNearLine(corners[1], corners[2], point, reach);
    return !corners.empty() && PointInPolygon(point, corners, reach);
}

// The path must run from one end of the line to the other, since the direction of each end comes
// from the neighbouring point. forEachLineEnd can't be stopped, so `hit` keeps the first success
// and spares the test of the second end.
bool hitsLineEnds(HitSearch &search, data::PageObject &object, std::span<const PagePoint> path) {
    const LineEnds *const ends = lineEndsOf(object);
    bool hit = false;
    if (!ends) return false;
    forEachLineEnd(*ends, path, [&](LineEnd end, PagePoint from, PagePoint tip) {
        hit = hit || LineEndHit(end, from, tip, search.point, search.reach);
    });
    return hit;
}

// ---- The classes ----

bool HitEllipse(HitSearch &search, data::PageObject &object) {
    // PointInEllipse works in pixels, so the point is converted just like the bounds. The reach
    // plays no part here.
    platform::Point pixel = search.point;
    PageToDevicePoints({&pixel, 1});
    return PointInEllipse(BoundsToPixels(onPage(object.bounds)), pixel);
}

// Two overlapping rectangles cover all but the corners: one is narrower by half a corner width on
// each side, the other lower by half a corner height at top and bottom. With bounds from 1000 to
// 4000 and a corner width of 400, the first runs from 1200 to 3800. Only points outside both need
// the ellipse of a corner.
bool HitRoundedRectangle(HitSearch &search, data::PageObject &object) {
    const auto &rectangle = static_cast<const data::RoundedRectangle &>(object);
    const PageRect bounds = onPage(object.bounds);
    const int width = rectangle.cornerWidth, height = rectangle.cornerHeight;
    PageRect narrower = bounds, lower = bounds;
    platform::InflateRect(narrower, -width / 2, 0);
    platform::InflateRect(lower, 0, -height / 2);
    if (isWithin(narrower, search.point) || isWithin(lower, search.point)) return true;

    platform::Point pixel = search.point;
    PageToDevicePoints({&pixel, 1});
    const platform::Rect box = BoundsToPixels(bounds);
    const int across = utilities::FMPXTTOCXT(width), down = utilities::FMPYTTOCYT(height);
    const int left = pixel.x < box.left + across ? box.left : box.right - across;
    const int top = pixel.y < box.top + down ? box.top : box.bottom - down;
    return PointInEllipse({left, top, left + across, top + down}, pixel);
}

bool hitsPath(HitSearch &search, data::PageObject &object, std::span<const PagePoint> path) {
    const int reach = penWidth(object) + search.reach;
    // Starts at 1 because each step joins a point to the one before it. A path of fewer than two
    // points hits nothing.
    for (size_t i = 1; i < path.size(); ++i)
        if (isNearLine(path[i - 1], path[i], search.point, reach)) return true;
    return false;
}

// Line and AngledLine.
bool HitLine(HitSearch &search, data::PageObject &object) {
    const std::vector<PagePoint> points = VerticesToPage(object);
    return hitsPath(search, object, points) || hitsLineEnds(search, object, points);
}

// The body is tested along the lines that CurveToLines makes of the vertices, because the curve
// need not pass through a vertex in the middle. The line ends take their direction from the
// vertices themselves.
bool HitCurve(HitSearch &search, data::PageObject &object) {
    const std::vector<PagePoint> points = VerticesToPage(object);
    std::vector<PagePoint> line;
    CurveToLines(points, line);
    return hitsPath(search, object, line) || hitsLineEnds(search, object, points);
}

bool HitPolygon(HitSearch &search, data::PageObject &object) {
    // The outline lies half inside and half outside the polygon, so half the pen counts as reach,
    // rounded up: a width of 15 gives 8.
    return PointInPolygon(search.point, VerticesToPage(object), (penWidth(object) + 1) / 2);
}

// Arc and Pie.
bool HitArc(HitSearch &search, data::PageObject &object) {
    const bool isPie = classOf(&object) == objectClass::Pie;
    const ArcFigure figure = arcOnPage(object);
    const PagePoint point = search.point;
    // From the centre to itself there is no direction, so the angles below could not decide this
    // point.
    if (isPie && point == figure.centre) return true;

    const int width = std::max(penWidth(object), search.reach);
    // Squared distance from the centre after both offsets have grown by `outwards`, which saves
    // the square root. A ring point 300 across and 400 down with a width of 30 gives 330² + 430² =
    // 293800 outside and 270² + 370² = 209800 inside, so distances from about 458 to 542 count.
    // Offsets stop at 0, as a negative one would grow again when squared.
    const auto squaredDistance = [&](PagePoint other, int outwards) {
        const int64_t dx = std::max(std::abs(other.x - figure.centre.x) + outwards, 0),
                      dy = std::max(std::abs(other.y - figure.centre.y) + outwards, 0);
        return dx * dx + dy * dy;
    };
    const PagePoint onRing = figure.onEllipse(point);
    const int64_t distance = squaredDistance(point, 0);
    // A pie is filled, so it has no inner limit. An arc is hit only in the band on both sides of
    // its ellipse.
    const bool isInRing =
        distance <= squaredDistance(onRing, width) && (isPie || distance >= squaredDistance(onRing, -width));

    const int angle = AngleOfPoint(figure.centre, point), start = AngleOfPoint(figure.centre, figure.start),
              finish = AngleOfPoint(figure.centre, figure.finish);
    // When the start is greater than the finish, the arc runs through zero. From 300 to 60, the
    // angles 350 and 20 belong to it and 180 does not.
    const bool isBetween =
        start <= finish ? angle >= start && angle <= finish : angle >= start || angle <= finish;
    return (isInRing && isBetween) || hitsLineEnds(search, object, figure.path());
}

// Classes from libraries decide for themselves: any answer other than 0 is a hit. The search
// carries no call record, so the message gets its own, whose status is not looked at.
bool HitExtension(HitSearch &search, data::PageObject &object) {
    CallRecord own;
    return DispatchSend(own, &object, objectMessage::pointInObject, pack(search.point.x, search.point.y)) !=
           0;
}

// Null: anywhere in its bounds. Whoever writes a class that wants to know better adds its line here.
HitFunction hitFunctionOf(uint16_t classId) {
    switch (classId) {
    case objectClass::Ellipse: return HitEllipse;
    case objectClass::RoundedRectangle: return HitRoundedRectangle;
    case objectClass::Line:
    case objectClass::AngledLine: return HitLine;
    case objectClass::Polygon:
    case objectClass::IrregularPolygon: return HitPolygon;
    case objectClass::Arc:
    case objectClass::Pie: return HitArc;
    case objectClass::Curve: return HitCurve;
    default: return isFromLibrary(classId) ? HitExtension : nullptr;
    }
}

bool HitBox(const HitSearch &search, const data::PageObject &object) {
    PageRect box = onPage(object.bounds);
    // An object without any size can't be hit. One that is flat in a single direction is made one
    // pixel thick, so that it can still be met.
    if (box.left == box.right && box.top == box.bottom) return false;
    if (box.left == box.right) box.right += utilities::FMCXTTOPXT(1);
    if (box.top == box.bottom) box.bottom += utilities::FMCYTTOPYT(1);
    return isWithin(box, search.point);
}

// ---- What the mouse does to it ----

void describeButton(ObjectHit &hit, const data::Button &button) {
    const auto is = [&](uint8_t flag) { return (button.buttonFlags & flag) != 0; };
    const bool isLabel = button.borderStyle == buttonStyle::label;
    hit.isEnabled = is(buttonFlag::enabled);
    hit.isOutOfTab = isLabel || is(buttonFlag::excludedFromTab);
    hit.looksPressedWhenHeld = !isLabel && is(buttonFlag::highlight);
    hit.isInverted = is(buttonFlag::inverted);
}

// Works from the outside in: the scroll bar wins over the text beneath it, and only then is a
// hotword looked for. If one is found, it becomes the object and the field its holder, while the
// bounds stay those of the field. When the field lies in a group, hitsAmong replaces that holder
// afterwards.
void describeText(const HitSearch &search, ObjectHit &hit, data::Field &field) {
    const PagePoint point = search.point;
    hit.isEnabled = !(field.textFlags & textFlag::disabled);
    hit.isActivated = field.layoutFlags & layoutFlag::activated;
    // The line of a combo box looks like an item of a list, but clicks open one.
    hit.isList = (field.textFlags & (textFlag::list | textFlag::comboBox)) == textFlag::list;
    hit.isOnScrollBar = ScrollBarIsAt(field, point);
    const bool isRecordField = classOf(&field) == objectClass::RecordField;
    if (hit.isOnScrollBar || (!isRecordField && !field.hotwords)) return;
    CallRecord own;
    const Text text(own, field);
    const data::Hotword *const hotword = HotwordAtPoint(text, point);
    // Readers pass through a disabled hotword to the field, which then stays the object that was
    // hit. Authors get the hotword.
    if (!hotword || (hotword->hotwordFlags & hotwordFlag::disabled && !search.asAuthor)) return;
    hit.holder = hit.object;
    hit.object = {classOf(hotword), hotword->id};
}

// ---- Searching a layer ----

// Texts can be drawn into the window while their fields are not: then both can be hit.
bool isPaintedWith(const data::PageObject &object, bool direct) {
    const bool isDirect = object.displayFlags & displayFlag::direct;
    return isDirect == direct || (direct && isTextDirect(object));
}

bool hitsAmong(HitSearch &search, data::PageObject *object, bool direct, int depth = 0) {
    // Most objects are far away, and nothing else is asked of them.
    if (!object || depth > mostGroups || !isWithin(onPage(object->bounds), search.point, search.farthest))
        return false;
    // Whether something is drawn directly is asked of single objects only. A group is opened in
    // both passes, since its members may differ.
    if (classOf(object) != objectClass::Group)
        return isPaintedWith(*object, direct) && !isStrayRecordField(*object) &&
               HitTestObject(search, *object);
    const auto &group = static_cast<const data::Group &>(*object);
    if (!(group.displayFlags & displayFlag::visible)) return false;
    CallRecord own;
    const auto members = itemsOf<data::GroupMember>(own, &group, group.members, group.memberCount);
    // The last member is painted last and so lies in front. Counting down this way also copes with
    // an empty group.
    for (size_t i = members.size(); i-- > 0;) {
        const Near<data::PageObject> member(members[i].object.offset);
        if (!hitsAmong(search, nearRecord(object, member), direct, depth + 1)) continue;
        search.hit.holder = {objectClass::Group, object->id}; // the outermost one comes last
        return true;
    }
    return false;
}

// The record may be a page or a background: both are read as data::Page to get at their objects.
bool hitsLayer(HitSearch &search, const std::byte *record, bool direct) {
    CallRecord own;
    const auto objects = objectsOf(own, *reinterpret_cast<const data::Page *>(record));
    for (size_t i = objects.size(); i-- > 0;)
        if (hitsAmong(search, nearRecord(record, objects[i]), direct)) return true;
    return false;
}

} // namespace

// `farthest` is built from `reach`, so it must stay declared after it. It must also be no less
// than what HitTestObject allows around the bounds, or hitsAmong would drop objects that could
// still be hit.
HitSearch::HitSearch(PagePoint point)
    : point(point), reach(utilities::FMCXTTOPXT(2)),
      farthest(reach + utilities::FMCXTTOPXT(PenWidthOfIndex(9))) {}

// `hit` is written only on success, so callers that read it after a miss must clear it first.
// Without an instance the search is made as for a reader.
bool ObjectAtPoint(LayerRequest layer, PagePoint point, ObjectHit *hit) {
    const LayerPointer known = layerOfObject(layer.call, layer.record);
    if (!known || !hit) return false;
    const Layer *const background = known->background;
    HitSearch search(point);
    search.asAuthor = context().instance && context().instance->isAuthor;
    // Directly drawn objects lie over all others, even those of the background over plain ones of
    // the page. So both layers are searched for them before either is searched for the rest.
    for (const bool direct : {true, false}) {
        const bool onLayer = hitsLayer(search, layer.record, direct);
        if (!onLayer && !(background && background->record && hitsLayer(search, background->record, direct)))
            continue;
        *hit = search.hit;
        // A layer that has no background is itself taken for one, so whatever is hit on it lies on
        // the background.
        hit->onBackground = !onLayer || !background;
        return true;
    }
    return false;
}

bool HitTestObject(HitSearch &search, data::PageObject &object) {
    if (!(object.displayFlags & displayFlag::visible)) return false;
    if ((object.objectFlags & objectFlag::hiddenFromReaders) && !search.asAuthor) return false;

    // Half the pen sticks out of the bounds, and the reach comes on top: a pen of 30 and a reach
    // of 30 let points up to 45 units outside go on to the class.
    if (!isWithin(onPage(object.bounds), search.point, penWidth(object) / 2 + search.reach)) return false;

    const HitFunction hits = hitFunctionOf(classOf(&object));
    // Fills the whole structure, so that no flag or holder is left from an object tried before. It
    // comes before the describing functions, which only add to it.
    search.hit = {.object = {classOf(&object), object.id}, .bounds = onPage(object.bounds)};
    if (!(hits ? hits(search, object) : HitBox(search, object))) return false;
    if (classOf(&object) == objectClass::Button)
        describeButton(search.hit, static_cast<const data::Button &>(object));
    else if (classFacts(&object).is(classMark::text))
        describeText(search, search.hit, static_cast<data::Field &>(object));
    return true;
}

// ---- Plain geometry ----

bool isNearLine(PagePoint from, PagePoint to, PagePoint point, int reach) {
    // The band is as wide as the reach on both sides together, hence twice the reach.
    return utilities::PTONLINE(from, to, point, 2 * reach);
}

// Counts the edges that lie left of the point and, separately, those above it; an odd number of
// either means inside. The last corner is joined to the first. A point within the reach of an edge
// is a hit at once, whatever the counts.
bool PointInPolygon(PagePoint point, std::span<const PagePoint> corners, int reach) {
    // Of an edge that passes the point in one direction: where, and whether before or after it.
    bool insideAcross = false, insideDown = false;
    const auto passes = [reach](int64_t x, int64_t y, int64_t ax, int64_t ay, int64_t bx, int64_t by,
                                bool &inside) {
        // The upper limit is left out, so a corner shared by two edges that go on in the same
        // direction counts once. An edge with ay equal to by never gets past this line, which
        // keeps the division below from dividing by zero.
        if (y < std::min(ay, by) || y >= std::max(ay, by)) return false;
        const int64_t at = ax + (y - ay) * (bx - ax) / (by - ay);
        if (at - reach < x) inside = !inside;
        return std::abs(x - at) <= reach;
    };
    for (size_t i = 0; i < corners.size(); ++i) {
        const PagePoint a = corners[i], b = corners[(i + 1) % corners.size()];
        // Catches what `passes` leaves out at a level edge: its right end and the reach beyond
        // both ends.
        const bool isOnLevelEdge = a.y == b.y && std::abs(point.y - a.y) <= reach &&
                                   point.x >= std::min(a.x, b.x) - reach &&
                                   point.x <= std::max(a.x, b.x) + reach;
        if (isOnLevelEdge || passes(point.x, point.y, a.x, a.y, b.x, b.y, insideAcross) ||
            passes(point.y, point.x, a.y, a.x, b.y, b.x, insideDown))
            return true;
    }
    return insideAcross || insideDown;
}

// The equation of the ellipse, multiplied out so that nothing is divided; 64 bits hold the
// products. In a box of 200 by 100 the half axes are 100 and 50. An offset of 60, 30 gives 9000000
// against 16000000 and is inside; 90, 40 gives 20250000 against 9000000 and is outside.
bool PointInEllipse(const platform::Rect &box, platform::Point point) {
    const int64_t a = box.width() / 2, b = box.height() / 2;
    const int64_t dx = point.x - box.left - a, dy = point.y - box.top - b;
    return b * b * dx * dx <= a * a * (b * b - dy * dy);
}

} // namespace engine
