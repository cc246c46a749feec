// Arc and Pie. Drawn with the mouse, they are quarters of an ellipse; their ends can be moved along it later.
#include "engine/display/painting.h"
#include "engine/display/record_styles.h"
#include "engine/objects/drawing_style.h"
#include "engine/objects/object_handles.h"
#include "engine/objects/object_points.h"
#include "engine/objects/object_transforms.h"
#include "engine/objects/page_object.h"
#include "engine/objects/shapes/arc_figure.h"
#include "engine/objects/shapes/shapes.h"
#include "platform/drawing.h"
#include "utilities/units.h"

#include <cstdlib>

namespace engine {
namespace {

using data::ArcPath;

// The quarter between two points. Which of the two corners that are left is the centre depends on the course.
ArcFigure quarter(PagePoint start, PagePoint finish, ArcCourse course) {
    // From (0, 0) to (100, 50), first sideways, the course is swapped: start is (100, 50), finish
    // (0, 0), and the centre becomes (0, 50). The arc then leaves (0, 0) level, as the mouse did.
    const PagePoint centre =
        course.sideways != course.swapped ? PagePoint{start.x, finish.y} : PagePoint{finish.x, start.y};
    return {start, finish, centre, std::abs(finish.x - start.x), std::abs(finish.y - start.y)};
}

// ---- Drawing ----

void draw(data::PageObject &arc, PaintRecord *paint) {
    const bool isPie = classOf(&arc) == objectClass::Pie;
    const ArcFigure figure = arcInPixels(arc);
    const auto &[start, finish, centre, radiusX, radiusY] = figure;
    const platform::DeviceContext hdc = paint->hdc();
    // GDI would take two equal points for the whole ellipse, so an arc without length becomes one
    // pixel and a Pie a single line from its centre.
    if (start == finish && !isPie) {
        platform::SetPixel(hdc, start.x, start.y, colorOf(arc.strokeColor));
        return;
    }
    if (start == finish) {
        platform::MoveTo(hdc, centre.x, centre.y);
        platform::LineTo(hdc, start.x, start.y);
        return;
    }
    const platform::Rect box = ellipseInPixels(arc);
    // One negative radius means one mirroring, and the ends are exchanged for GDI. With two
    // negative radii the arc is turned by half and keeps its direction. The path for the line ends
    // needs no exchange, as the signs of the radii already turn its tangents.
    const bool isMirrored = (radiusX < 0) != (radiusY < 0); // then it runs the other way round
    (isPie ? platform::Pie : platform::Arc)(hdc, box.left, box.top, box.right, box.bottom,
                                            isMirrored ? finish : start, isMirrored ? start : finish);
    drawLineEnds(*paint, arc, figure.path());
}

// ---- Making one ----

// From three points: where the mouse went down, where it went first, and where it went up.
int64_t initialise(ObjectRequest arc, const DrawingStyle *, const PagePoint *drawn) {
    // Without points from the mouse, the three points fall together in the top left corner of the
    // bounds, and the arc starts with radii of 0.
    ArcPath &path = *arcPathOf(*arc);
    const PagePoint corner{arc->bounds.left, arc->bounds.top};
    const PagePoint from = drawn ? drawn[0] : corner, first = drawn ? drawn[1] : corner,
                    to = drawn ? drawn[2] : corner;
    const int dx = to.x - from.x, dy = to.y - from.y;
    ArcCourse course{.sideways = std::abs(first.y - from.y) <= std::abs(first.x - from.x)};
    // Keeps the arc counter-clockwise. Down to the right and sideways first, the signs agree and
    // the course is swapped, so the quarter runs from where the mouse went up to where it went
    // down.
    course.swapped = ((dx < 0) != (dy < 0)) != course.sideways;
    setCourse(path, course);
    storeArc(path, course.swapped ? quarter(to, from, course) : quarter(from, to, course));
    UpdateOrientation(*arc);
    RefitBounds(*arc, false);
    return arc.passOn();
}

// Step by step, while it is drawn: one end follows the mouse.
void ArcDrag(ObjectRequest arc, PagePoint by, bool isFirst, bool centred) {
    // Comes before the path changes, while the object still has its old shape.
    leaveOldPlace(*arc);
    ArcPath &path = *arcPathOf(*arc);
    ArcFigure figure = storedArc(path);
    ArcCourse course = courseOf(path);
    // The first step fixes the course from the direction of the mouse, and both ends begin in the
    // top left corner of the bounds. Later steps read the course back from the flags and add their
    // movement to the stored ends.
    if (isFirst) {
        const bool sameSign = (by.x < 0) == (by.y < 0);
        course.sideways = std::abs(by.y) < std::abs(by.x);
        course.swapped =
            centred ? (sameSign ? !course.sideways : course.sideways) : course.sideways == sameSign;
        figure.start = figure.finish = {arc->bounds.left, arc->bounds.top};
    }
    if (centred) {
        // Here both ends move, each along one axis: a step of (10, 6) that goes sideways puts the
        // start 6 down and the finish 10 to the right.
        const PagePoint across{by.x, 0}, down{0, by.y};
        figure.start = figure.start + (course.sideways ? down : across);
        figure.finish = figure.finish + (course.sideways ? across : down);
    } else {
        // The end under the mouse is the start if the course is swapped. The other end stays where
        // the mouse went down.
        PagePoint &end = course.swapped ? figure.start : figure.finish;
        end = end + by;
    }
    setCourse(path, course);
    storeArc(path, quarter(figure.start, figure.finish, course));
    if (!isFirst) {
        // When the mouse crosses the place where it began, the arc would turn into the three other quarters.
        const ArcFigure now = storedArc(path);
        const bool centreToTheRight = (now.centre.y == now.start.y && now.centre.x > now.start.x) ||
                                      (now.centre.y == now.finish.y && now.centre.x > now.finish.x);
        // Counter-clockwise, the finish lies below the start just when the centre is to the right
        // of the end at its height. Take start (100, 50), finish (0, 0), centre (0, 50), and move
        // the mouse up by 80: the start is now (100, -30), above the finish, with the centre (0,
        // -30) on the left. So the ends are exchanged.
        if ((now.finish.y > now.start.y) != centreToTheRight) {
            SwapArcEnds(*arc);
            // Changes along with the ends: the next step then finds the same centre and still
            // moves the end under the mouse.
            course.swapped = !course.swapped;
            setCourse(path, course);
        }
    }
    UpdateOrientation(*arc, !isFirst);
    RefitBounds(*arc, false);
}
// One function for each of the four drag messages in the table below.
template<bool isFirst, bool centred>
void drag(ObjectRequest arc, PagePoint by) {
    ArcDrag(arc, by, isFirst, centred);
}

// ---- Changing one ----

// A handle that is pulled across the opposite side mirrors the arc.
MessageValue dragHandle(ObjectRequest arc, MessageValue, MessageValue held) {
    // The inherited answer comes first, because it tells which handle is held now. If that is the
    // same one, the pull failed, or a number is outside the table of handles, there is nothing to
    // mirror.
    const MessageValue now = arc.passOn();
    if (arc.call.status || now.lo() == held.lo() || std::max(held.lo(), now.lo()) >= handles.size())
        return now;
    const Handle from = handles[held.lo()], to = handles[now.lo()];
    const bool across = from.column != to.column, down = from.row != to.row;
    ArcPath &path = *arcPathOf(*arc);
    ArcFigure figure = storedArc(path);
    for (PagePoint *end : {&figure.start, &figure.finish}) {
        // Mirrored at the centre in the frame of the record: with the centre at 50, an end at 80
        // goes to 20. Centre and radii stay as they are.
        if (across) end->x = 2 * figure.centre.x - end->x;
        if (down) end->y = 2 * figure.centre.y - end->y;
    }
    storeArc(path, figure);
    // One mirroring reverses the direction, which must remain counter-clockwise from start to
    // finish. Mirroring both ways is half a turn and keeps it.
    if (across != down) SwapArcEnds(*arc);
    return now;
}

int transform(ObjectRequest arc, uint16_t how) {
    // Checked before the cast, so that TransformArc gets no number beyond the known transforms.
    if (how >= transforms) return arc.fail(status::valueNotAllowed);
    return TransformArc(*arc, static_cast<Transform>(how));
}

int handleCode(data::PageObject &arc) {
    return arcPathOf(arc)->flags >> 2;
}
// The corner goes above the two course bits, and swapped is kept: corner 3, sideways and not
// swapped, gives 3 * 4 + 1 = 13, from which handleCode reads 3 again. The flags are one byte, so
// the corner has room for six bits.
bool setHandleCode(data::PageObject &arc, uint8_t corner, bool sideways) {
    ArcPath &path = *arcPathOf(arc);
    path.flags = static_cast<uint8_t>(corner << 2 | (path.flags & 2) | sideways);
    return true;
}
// The angles count as in AngleOfPoint, so 11520 is the top. They refer to the ellipse in the
// record, before it is mapped into the bounds; its centre and radii do not change.
bool setAngles(data::PageObject &arc, int start, int finish) {
    ArcPath &path = *arcPathOf(arc);
    ArcFigure figure = storedArc(path);
    const auto at = [&](int angle) {
        return utilities::GDIELLIPSEPOINTFROMANGLE(figure.centre, figure.radiusX, figure.radiusY, angle);
    };
    figure.start = at(start);
    figure.finish = at(finish);
    storeArc(path, figure);
    return true;
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::initialise, initialise>,
    answer<objectMessage::draw, draw>,
    answer<objectMessage::dragStart, drag<true, false>>,
    answer<objectMessage::dragStep, drag<false, false>>,
    answer<objectMessage::dragStartCentred, drag<true, true>>,
    answer<objectMessage::dragStepCentred, drag<false, true>>,
    answer<objectMessage::dragHandle, dragHandle>,
    answer<objectMessage::transform, transform>,
};
// The angles can only be set here, while the handle code can be read as well.
constexpr PropertyAccess properties[] = {
    has<property::handleCode, handleCode, setHandleCode>,
    setting<property::arcAngles, setAngles>,
};

} // namespace

// Serves both Arc and Pie. The line end properties come from lineShapeClass.
constinit const ClassProcedures arcClass{&lineShapeClass, messages, properties};

} // namespace engine
