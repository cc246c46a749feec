// Rectangle, Ellipse and RoundedRectangle: shapes that fill their bounds.
#include "engine/display/painting.h"
#include "engine/objects/drawing_style.h"
#include "engine/objects/object_geometry.h"
#include "engine/objects/page_object.h"
#include "engine/objects/shapes/shapes.h"
#include "platform/drawing.h"
#include "utilities/units.h"

namespace engine {
namespace {

// Works for GDI functions that take just a device and four edges; the shape is chosen when the
// template is instantiated.
template<auto shape>
void draw(const data::PageObject &object, PaintRecord *paint) {
    const platform::Rect box = BoundsToPixels(onPage(object.bounds));
    shape(paint->hdc(), box.left, box.top, box.right, box.bottom);
}

// The corners are kept in page units and become pixels here, width and height separately, as the
// two directions have their own scales.
void drawRounded(const data::RoundedRectangle &object, PaintRecord *paint) {
    const platform::Rect box = BoundsToPixels(onPage(object.bounds));
    platform::RoundRect(paint->hdc(), box.left, box.top, box.right, box.bottom,
                        utilities::FMPXTTOCXT(object.cornerWidth),
                        utilities::FMPYTTOCYT(object.cornerHeight));
}

// Without a rectangle from the mouse, the object is placed again in the bounds it has, so that its
// corners are worked out in this case too.
int64_t initialiseRounded(ObjectRequest object, const DrawingStyle *, const PageRect *drawn) {
    placeObject(*object, drawn ? *drawn : onPage(object->bounds)); // its corners follow
    return object.passOn();
}

// Rectangle and Ellipse differ in drawing alone; RoundedRectangle also needs its own start because
// of the corners.
constexpr MessageAnswer rectangleMessages[] = {answer<objectMessage::draw, draw<platform::Rectangle>>};
constexpr MessageAnswer ellipseMessages[] = {answer<objectMessage::draw, draw<platform::Ellipse>>};
constexpr MessageAnswer roundedMessages[] = {answer<objectMessage::initialise, initialiseRounded>,
                                             answer<objectMessage::draw, drawRounded>};

} // namespace

// These descend from pageObjectClass directly and not from lineShapeClass, so they get no line end
// properties.
constinit const ClassProcedures rectangleClass{&pageObjectClass, rectangleMessages, {}};
constinit const ClassProcedures ellipseClass{&pageObjectClass, ellipseMessages, {}};
constinit const ClassProcedures roundedRectangleClass{&pageObjectClass, roundedMessages, {}};

} // namespace engine
