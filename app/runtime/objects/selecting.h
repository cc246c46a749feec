// What is selected in the current viewer: objects of its page, or the page itself.
#pragma once

#include "app/runtime/runtime.h"

#include <cstdint>

namespace app {

// A list, from the back to the front; null when nothing is selected.
engine::Value getSelection(Runtime &runtime);
// Whether that is still selected, now that the user has answered a question about it.
bool isStillSelected(Runtime &runtime, engine::Value objects);
// An object or a list of them, in place of what was selected; null selects nothing.
void setSelection(Runtime &runtime, engine::Value objects);

// A command of the engine for the selection. False, with the script error recorded, when it fails.
bool sendToSelection(Runtime &runtime, uint16_t command, engine::MessageValue argument = {});
// Tells the scripts of everything that is selected, until one of them fails.
void tellSelection(Runtime &runtime, uint16_t message);
// Tells the selected objects that they go. Whatever their scripts select or remove meanwhile, these are
// answered, but for those that `unselect` has saved. None, with the error recorded: a script has failed.
std::vector<engine::Reference> tellLeaving(Runtime &runtime);
// Command `clear` or `cut` for the selected objects, which learn of it while they are still there.
bool removeSelectedObjects(Runtime &runtime, uint16_t command);

} // namespace app
