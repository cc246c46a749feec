/*
 * Works out which pixels an object covers, starting from its bounds in page units.
 * ObjectVisualBounds widens these by the line and its ends, takes fixed margins for groups, and
 * asks objects from libraries for their own answer. The conversions at the end differ in whether
 * the pixels at the right and lower edge belong to the result.
 */
#include "engine/objects/object_geometry.h"

#include "engine/classes/class_table.h"
#include "engine/display/record_styles.h"
#include "engine/engine_start.h"
#include "engine/objects/object_points.h"
#include "engine/objects/shapes/arc_figure.h"
#include "utilities/units.h"

#include <array>

namespace engine {
namespace {

// Half of a line lies outside the points between which it runs.
PageRect withLine(const PageRect &bounds, int width) {
    // The two parts add up to one pixel more than the line. Width 3 gives 1 before and 3 after;
    // width 0 still gives 1 after.
    const int before = width / 2, after = width - before + 1;
    return {bounds.left - pixelsAcross(before), bounds.top - pixelsDown(before),
            bounds.right + pixelsAcross(after), bounds.bottom + pixelsDown(after)};
}

// The bounds have room for line ends as they were when the points were set. Since then the line may have been
// stretched, and its ends have turned with it; or it has become so small that the line itself is pushed out.
void addLineEnds(platform::Rect &box, data::PageObject &object, const LineEnds &ends, int lineWidth) {
    // Each outline is widened by half a line and one pixel, then united with the box, which can
    // therefore grow but not shrink.
    const auto add = [&](platform::Rect around) {
        platform::InflateRect(around, lineWidth / 2 + 1, lineWidth / 2 + 1);
        platform::UnionRect(box, box, around);
    };
    std::vector<platform::Point> path;
    // An arc's path is worked out from its ellipse, and the box takes in the whole ellipse, not
    // just the part that is drawn.
    if (arcPathOf(object)) {
        const auto along = arcInPixels(object).path();
        path.assign(along.begin(), along.end());
        add(ellipseInPixels(object));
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
    // The question has a call record of its own, since there is no caller's status to report to.
    // If it fails, the object is measured like the others below.
    if (isFromLibrary(classId)) {
        CallRecord own;
        Rect painted{};
        if (DispatchGet(own, &object, property::paintBounds, &painted) && !own.status)
            return BoundsToPixels({painted.left, painted.top, painted.right, painted.bottom});
    }
    // This needs the class numbers from Line to Curve to stay together. Other classes get width 0
    // and no line ends.
    const bool isLine = classId >= objectClass::Line && classId <= objectClass::Curve;
    const int width = isLine ? PenWidthOfIndex(RecordStyles(&object).get().penIndex) : 0;
    platform::Rect box = BoundsToPixels(withLine(bounds, width));
    const LineEnds *const ends = isLine ? lineEndsOf(object) : nullptr;
    if (ends && ends->present) addLineEnds(box, object, *ends, width);
    return box;
}

// Neighbours that share an edge at 100 both turn it into the same pixel number, so they neither
// overlap nor leave a gap.
platform::Rect PartToPixels(const PageRect &part) {
    return {utilities::PXTTOCXT(part.left), utilities::PYTTOCYT(part.top), utilities::PXTTOCXT(part.right),
            utilities::PYTTOCYT(part.bottom)};
}

// The right and lower sides are exclusive: if both corners fall in pixel 10, the result runs from
// 10 to 11.
platform::Rect BoundsToPixels(const PageRect &bounds) {
    std::array<platform::Point, 2> corners{{{bounds.left, bounds.top}, {bounds.right, bounds.bottom}}};
    PageToDevicePoints(corners);
    return {corners[0].x, corners[0].y, corners[1].x + 1, corners[1].y + 1};
}

} // namespace engine
