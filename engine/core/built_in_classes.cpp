// Which procedures serve which built-in class. Whoever writes a class adds its line here.
#include "engine/core/book_class.h"
#include "engine/core/class_table.h"
#include "engine/core/pages.h"
#include "engine/core/viewers.h"
#include "engine/display/classes/buttons.h"
#include "engine/display/classes/fields.h"
#include "engine/display/classes/shapes.h"

namespace engine {

// Finds the procedures of a class by its id alone, without looking at a record. The pointers lead
// to objects that all records of a class share, so there is nothing to free.
const ClassProcedures *builtInProcedures(uint16_t classId) {
    switch (classId) {
    case objectClass::Book: return &bookClass;
    case objectClass::Background: return &backgroundClass;
    case objectClass::Page: return &pageClass;
    case objectClass::Viewer: return &viewerClass;
    case objectClass::Button: return &buttonClass;
    case objectClass::Field: return &fieldClass;
    case objectClass::RecordField: return &recordFieldClass;
    case objectClass::Rectangle: return &rectangleClass;
    case objectClass::Ellipse: return &ellipseClass;
    case objectClass::RoundedRectangle: return &roundedRectangleClass;
    case objectClass::Line: return &lineClass;
    case objectClass::AngledLine: return &angledLineClass;
    // Both kinds of polygon get the same procedures, as arcs and pies do below, so equal pointers
    // don't prove equal class ids.
    case objectClass::Polygon:
    case objectClass::IrregularPolygon: return &polygonClass;
    case objectClass::Arc:
    case objectClass::Pie: return &arcClass;
    case objectClass::Curve: return &curveClass;
    // Ids without a case, objectClass::Hotword among them, end here, so whoever asks must be ready
    // for null.
    default: return nullptr;
    }
}

} // namespace engine
