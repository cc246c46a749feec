// Which procedures serve which built-in class. Whoever writes a class adds its line here.
#include "engine/core/book_class.h"
#include "engine/core/class_table.h"
#include "engine/core/pages.h"
#include "engine/core/viewers.h"

namespace engine {

const ClassProcedures *builtInProcedures(uint16_t classId) {
    switch (classId) {
    case objectClass::Book: return &bookClass;
    case objectClass::Background: return &backgroundClass;
    case objectClass::Page: return &pageClass;
    case objectClass::Viewer: return &viewerClass;
    default: return nullptr;
    }
}

} // namespace engine
