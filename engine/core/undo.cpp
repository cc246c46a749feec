#include "engine/core/undo.h"

namespace engine {

bool RecordPropertyUndo(const AnyRequest &) {
    return true; // nothing is kept yet
}

} // namespace engine
