// What is selected in the current viewer: objects of its page, or the page itself.
#pragma once

#include "app/runtime/runtime.h"

#include <cstdint>

namespace app {

// A list, from the back to the front; null when nothing is selected.
engine::Value getSelection(Runtime &runtime);
// An object or a list of them, in place of what was selected; null selects nothing.
void setSelection(Runtime &runtime, engine::Value objects);

// A command of the engine for the selection. False, with the script error recorded, when it fails.
bool sendToSelection(Runtime &runtime, uint16_t command, engine::MessageValue argument = {});
// Tells the scripts of everything that is selected, until one of them fails.
void tellSelection(Runtime &runtime, uint16_t message);
// Command `clear` or `cut` for the selected objects. They learn of it while they are still there, and
// `unselect` saves them; whatever else their scripts select or remove, these go.
bool removeSelectedObjects(Runtime &runtime, uint16_t command);

} // namespace app
