// Which procedures serve which built-in class. Whoever writes a class adds its line here.
#include "engine/books/book_class.h"
#include "engine/books/pages.h"
#include "engine/books/viewers.h"
#include "engine/classes/class_table.h"
#include "engine/extensions/extension.h"
#include "engine/objects/buttons.h"
#include "engine/objects/combo_boxes.h"
#include "engine/objects/fields.h"
#include "engine/objects/groups.h"
#include "engine/objects/hotword_class.h"
#include "engine/objects/pictures.h"
#include "engine/objects/shapes/shapes.h"
#include "engine/ole/ole_objects.h"

namespace engine {

// Turns a class id into the address of its procedures. They are constants that live as long as the
// program, so the caller has nothing to free.
const ClassProcedures *builtInProcedures(uint16_t classId) {
    switch (classId) {
    case objectClass::Book: return &bookClass;
    case objectClass::Background: return &backgroundClass;
    case objectClass::Page: return &pageClass;
    case objectClass::Viewer: return &viewerClass;
    case objectClass::Button: return &buttonClass;
    case objectClass::ComboBox: return &comboBoxClass;
    case objectClass::Field: return &fieldClass;
    case objectClass::RecordField: return &recordFieldClass;
    // Ids that share a return share every function. Where such a function must treat them
    // differently, it has to look at the class id, which stands in the word before the record.
    case objectClass::Hotword:
    case objectClass::RHOTWORD: return &hotwordClass;
    case objectClass::Group: return &groupClass;
    case objectClass::Rectangle: return &rectangleClass;
    case objectClass::Ellipse: return &ellipseClass;
    case objectClass::RoundedRectangle: return &roundedRectangleClass;
    case objectClass::Line: return &lineClass;
    case objectClass::AngledLine: return &angledLineClass;
    case objectClass::Polygon:
    case objectClass::IrregularPolygon: return &polygonClass;
    case objectClass::Arc:
    case objectClass::Pie: return &arcClass;
    case objectClass::Curve: return &curveClass;
    case objectClass::PaintObject:
    case objectClass::Picture: return &pictureClass;
    case objectClass::Stage: return &stageClass;
    // The built-in root on which classes from extension libraries stand: it is the default base in
    // their descriptions.
    case objectClass::QvxBase: return &extensionObjectClass;
    case objectClass::OLE: return &oleClass;
    // An id without a line here gives null, not a general class, so callers have to test the
    // answer before they use it.
    default: return nullptr;
    }
}

} // namespace engine
