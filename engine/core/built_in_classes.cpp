// Which procedures serve which built-in class. Whoever writes a class adds its line here.
#include "engine/core/class_table.h"

namespace engine {

const ClassProcedures *builtInProcedures(uint16_t classId) {
    switch (classId) {
    default: return nullptr;
    }
}

} // namespace engine
