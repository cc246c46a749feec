/*
 * Converts arcs between the record, the page and the pixels of the screen, and works out their
 * angles and tangents. A figure is read from the record, mapped into the bounds of its object and
 * from there to the device; storeArc is the way back into the record. On the way the radii travel
 * as a corner point, so that they are scaled and mirrored together with the ends. The flags of the
 * path hold the course apart from the points, and neither storeArc nor SwapArcEnds touches them.
 */
#include "engine/objects/shapes/arc_figure.h"

#include "engine/objects/object_points.h"
#include "engine/store/store.h"
#include "utilities/units.h"

#include <utility>

namespace engine {

PagePoint ArcFigure::onEllipse(PagePoint point) const {
    return utilities::GDIELLIPSEPOINTFROMANGLE(centre, radiusX, radiusY, AngleOfPoint(centre, point));
}

std::array<PagePoint, 4> ArcFigure::path() const {
    // Counter-clockwise along the ellipse, as far as the point is from the centre.
    const auto onwards = [this](PagePoint point) -> PagePoint {
        // On the page y grows downwards, so counter-clockwise from the rightmost point is up: with
        // radii 100 and 50, (100, 0) gives (0, -50). A radius of 0 would be a divisor and is
        // handled first, as if on a circle.
        const PagePoint from = point - centre;
        if (radiusX == 0 || radiusY == 0) return {from.y, -from.x};
        return {MulDivRound(from.y, radiusX, radiusY), -MulDivRound(from.x, radiusY, radiusX)};
    };
    return {start, start + onwards(start), finish - onwards(finish), finish};
}

int AngleOfPoint(PagePoint centre, PagePoint point) {
    constexpr int quarterTurn = utilities::fullTurn / 4;
    // Straight above or below there is no width to divide by. The centre itself counts as above
    // and gives 90 degrees.
    if (centre.x == point.x) return point.y > centre.y ? 3 * quarterTurn : quarterTurn;
    return utilities::GDIATAN2(centre.y - point.y, point.x - centre.x);
}

// The class is checked before the cast. The other functions here use the result without a test, so
// they may only be called for an Arc or Pie.
data::ArcPath *arcPathOf(data::PageObject &object) {
    switch (classOf(&object)) {
    case data::Arc::classId: return &static_cast<data::Arc &>(object).path;
    case data::Pie::classId: return &static_cast<data::Pie &>(object).path;
    default: return nullptr;
    }
}

ArcFigure storedArc(const data::ArcPath &path) {
    return {onPage(path.start), onPage(path.finish), onPage(path.centre), path.radiusX, path.radiusY};
}

ArcFigure arcOnPage(data::PageObject &arc) {
    const ArcFigure kept = storedArc(*arcPathOf(arc));
    std::array<PagePoint, 4> points{kept.start, kept.finish, kept.centre,
                                    kept.centre + PagePoint{kept.radiusX, kept.radiusY}};
    // After a mapping that mirrors, the corner lies on the other side of the centre and a radius
    // comes out negative. Drawing relies on that sign.
    mapToPage(arc, points);
    const auto &[start, finish, centre, corner] = points;
    return {start, finish, centre, corner.x - centre.x, corner.y - centre.y};
}

ArcFigure arcInPixels(data::PageObject &arc) {
    const ArcFigure page = arcOnPage(arc);
    std::array<platform::Point, 4> points{page.start, page.finish, page.centre,
                                          page.centre + PagePoint{page.radiusX, page.radiusY}};
    PageToDevicePoints(points);
    const auto &[start, finish, centre, corner] = points;
    return {start, finish, centre, corner.x - centre.x, corner.y - centre.y};
}

platform::Rect ellipseInPixels(data::PageObject &arc) {
    const PageRect box = storedArc(*arcPathOf(arc)).box();
    std::array<PagePoint, 2> corners{{{box.left, box.top}, {box.right, box.bottom}}};
    mapToPage(arc, corners);
    PageToDevicePoints(corners);
    // One that is smaller than its line ends lies mirrored in its bounds.
    platform::Rect ellipse{corners[0].x, corners[0].y, corners[1].x, corners[1].y};
    // Put in order before 1 is added, or a mirrored ellipse would grow on the wrong side. GDI
    // leaves out the right and bottom edges, hence the 1.
    utilities::ORIENTRECT(ellipse);
    return {ellipse.left, ellipse.top, ellipse.right + 1, ellipse.bottom + 1};
}

void storeArc(data::ArcPath &path, const ArcFigure &figure) {
    path.start = stored(figure.start);
    path.finish = stored(figure.finish);
    path.centre = stored(figure.centre);
    path.radiusX = stored(figure.radiusX);
    path.radiusY = stored(figure.radiusY);
}

ArcCourse courseOf(const data::ArcPath &path) {
    return {(path.flags & 1) != 0, (path.flags & 2) != 0};
}
void setCourse(data::ArcPath &path, ArcCourse course) {
    // Bits 0 and 1 are the course, the handle code above them stays: 10110 in binary, set to
    // sideways and not swapped, becomes 10101.
    path.flags = static_cast<uint8_t>((path.flags & ~3) | course.sideways | course.swapped << 1);
}

// Points and line ends change places together, so a line end stays at its point. The swapped flag
// is left to the caller, and a Pie has no line ends to exchange.
void SwapArcEnds(data::PageObject &arc) {
    data::ArcPath &path = *arcPathOf(arc);
    std::swap(path.start, path.finish);
    if (LineEnds *const ends = lineEndsOf(arc)) std::swap(ends->start, ends->finish);
}

} // namespace engine
