// The undo log: the steps of the last thing that the author did, for each thread.
#pragma once

#include "engine/core/class_procedures.h"

#include <memory>

namespace engine {

// Called before a property is set, so that the old value can be kept. False, with the status set: the change
// can't be undone, and must not happen.
bool RecordPropertyUndo(const AnyRequest &set);

// What an object keeps of itself before it changes in a way of its own. To undo that, it gets message
// `applyUndoStep` with the address of the step; it then records its present state as the next step.
struct UndoStep {
    uint16_t kind = 0;
    std::shared_ptr<const void> state; // null again as soon as the step can't be undone any more
};
// Calls the client, so anything may have happened afterwards. Answers as above.
bool RecordUndoStep(CallRecord &call, const void *object, UndoStep step);

} // namespace engine
