#include "engine/core/undo.h"

namespace engine {

bool RecordPropertyUndo(const AnyRequest &) {
    return true; // nothing is kept yet
}

bool RecordUndoStep(CallRecord &, const void *, UndoStep) {
    return true;
}

} // namespace engine
