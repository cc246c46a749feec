// Polygon, which is regular when it is drawn, and IrregularPolygon. Afterwards both are lists of points.
#include "engine/display/painting.h"
#include "engine/objects/object_points.h"
#include "engine/objects/page_object.h"
#include "engine/objects/shapes/shapes.h"
#include "platform/drawing.h"
#include "platform/machine.h"
#include "utilities/units.h"

namespace engine {
namespace {

void draw(data::PageObject &object, PaintRecord *paint) {
    VerticesToPage(object, paint->points);
    PageToDevicePoints(paint->points);
    if (!paint->points.empty()) platform::Polygon(paint->hdc(), paint->points);
}

// Around it a Polygon grows while it is drawn. Only one object is drawn at a time.
struct PolygonCentre : PagePoint {};

int64_t dragStep(ObjectRequest object) {
    if (classOf(object.record) != objectClass::Polygon) return object.passOn();
    std::vector<PagePoint> corners = VerticesToPage(*object);
    if (corners.empty()) return object.b;
    const int sides = static_cast<int>(corners.size());
    corners =
        utilities::COMPUTEPOLYPOINTS(platform::shared<PolygonCentre>(), corners[0] + object.a.point(), sides);
    storePoints(*object, corners);
    return object.b;
}

int64_t dragStart(ObjectRequest object) {
    if (classOf(object.record) != objectClass::Polygon) return object.passOn();
    const PagePoint centre{object->bounds.left, object->bounds.top};
    platform::shared<PolygonCentre>() = {centre};
    storePoints(*object, std::vector<PagePoint>(PointStoreOf(*object).size(), centre));
    return dragStep(object);
}

uint8_t setPolysides(ObjectRequest object, uint16_t count, const PagePoint *corners) {
    if (corners && count) ReplaceVertices(object.call, *object, {corners, count});
    return change::picture;
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::draw, draw>,
    answer<objectMessage::dragStart, dragStart>,
    answer<objectMessage::dragStep, dragStep>,
    answer<objectMessage::dragStartCentred, dragStart>,
    answer<objectMessage::dragStepCentred, dragStep>,
};
constexpr PropertyAccess properties[] = {
    {property::polysides, nullptr, setAndPaint<setPolysides>},
};

} // namespace

constinit const ClassProcedures polygonClass{&pageObjectClass, messages, properties};

} // namespace engine
