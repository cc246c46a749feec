// Line, and AngledLine with any number of points.
#include "engine/display/hit_testing.h"
#include "engine/display/painting.h"
#include "engine/objects/drawing_style.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"
#include "engine/objects/shapes/shapes.h"
#include "platform/drawing.h"

namespace engine {
namespace {

using data::Line;

void draw(data::PageObject &object, PaintRecord *paint) {
    VerticesToPage(object, paint->points);
    PageToDevicePoints(paint->points);
    platform::Polyline(paint->hdc(), paint->points);
    drawLineEnds(*paint, object, paint->points);
}

// ---- Line ----

int64_t initialise(Request<Line> line, const DrawingStyle *, const PageRect *drawn) {
    const PageRect corners = drawn ? *drawn : onPage(line->bounds);
    line->orientation = 0;
    storePoints(*line,
                std::array<PagePoint, 2>{{{corners.left, corners.top}, {corners.right, corners.bottom}}});
    return line.passOn();
}

// A line has two handles, at its ends. They are called by the corners of the bounds at which they lie.
constexpr int opposite(int corner) {
    switch (corner) {
    case 0: return 7;
    case 2: return 5;
    case 5: return 2;
    default: return 0;
    }
}
int finishCorner(const Line &line) {
    return line.orientation >> 1 & 0x3F;
}

int64_t handleHit(Request<Line> line) {
    const int64_t vertex = DispatchSend(line.call, line.record, objectMessage::vertexHit, line.a, line.b);
    if (!vertex) return 0;
    const int corner = finishCorner(*line);
    return pack(MessageValue(vertex).lo() == 1 ? corner : opposite(corner), MessageValue(vertex).hi());
}

int64_t handleRects(Request<Line> line, MessageValue into) {
    return DispatchSend(line.call, line.record, objectMessage::vertexRects, into);
}

// Answers how the handle is called afterwards.
MessageValue dragHandle(Request<Line> line, PagePoint by, MessageValue held) {
    const int corner = finishCorner(*line);
    const bool isFinish = held.lo() == corner;
    const data::StoredPoint end = isFinish ? line->finish : line->start;
    SetVertex(line.call, *line, isFinish, {end.x + by.x, end.y + by.y});
    const int now = finishCorner(*line);
    return now == corner ? held : pack(isFinish ? now : opposite(now), held.hi());
}

// While it is drawn with the mouse: first from the corners of the bounds, where the mouse went down.
template<bool centred>
void drag(Request<Line> line, PagePoint start, PagePoint finish) {
    const PagePoint by{line.a.point()};
    storePoints(*line, std::array{centred ? start - by : start, finish + by});
}
template<bool centred>
void dragStart(Request<Line> line) {
    const PageRect bounds = onPage(line->bounds);
    drag<centred>(line, {bounds.left, bounds.top}, {bounds.right, bounds.bottom});
}
template<bool centred>
void dragStep(Request<Line> line) {
    drag<centred>(line, onPage(line->start), onPage(line->finish));
}

bool setHandleCode(Line &line, uint8_t corner) {
    line.orientation = static_cast<uint8_t>((line.orientation & ~0x7E) | (corner & 0x3F) << 1);
    return true;
}
int handleCode(const Line &line) {
    return finishCorner(line);
}

// A line has two points.
int refuseVertex(Request<Line> line) {
    return line.fail(status::unknownProperty);
}

constexpr MessageAnswer lineMessages[] = {
    answer<objectMessage::initialise, initialise>,
    answer<objectMessage::draw, draw>,
    answer<objectMessage::handleHit, handleHit>,
    answer<objectMessage::handleRects, handleRects>,
    answer<objectMessage::dragHandle, dragHandle>,
    answer<objectMessage::dragStart, dragStart<false>>,
    answer<objectMessage::dragStep, dragStep<false>>,
    answer<objectMessage::dragStartCentred, dragStart<true>>,
    answer<objectMessage::dragStepCentred, dragStep<true>>,
    answer<objectMessage::deleteVertex, refuseVertex>,
    answer<objectMessage::insertVertex, refuseVertex>,
};
constexpr PropertyAccess lineProperties[] = {has<property::handleCode, handleCode, setHandleCode>};

constexpr MessageAnswer angledLineMessages[] = {answer<objectMessage::draw, draw>};

} // namespace

constinit const ClassProcedures lineClass{&lineShapeClass, lineMessages, lineProperties};
constinit const ClassProcedures angledLineClass{&lineShapeClass, angledLineMessages, {}};

} // namespace engine
