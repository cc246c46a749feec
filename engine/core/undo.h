// The undo log.
#pragma once

#include "engine/core/class_procedures.h"

namespace engine {

// Called before a property is set, so that the old value can be kept. False, with the status set: the change
// can't be undone, and must not happen.
bool RecordPropertyUndo(const AnyRequest &set);

} // namespace engine
