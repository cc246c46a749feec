// The commands Clear, Copy and Cut, and those for the looks of letters. They work on the text that has the
// focus or on objects: what a script has selected last, or brings along.
#pragma once

#include "app/runtime/messages/default_handlers.h"
#include "app/runtime/shell.h"

namespace app {

// The text on which commands work instead of objects; without an object when there is none.
TextSelection editedText(Runtime &runtime);
// The same characters of the same text.
bool isSame(const TextSelection &a, const TextSelection &b);

engine::Value editSelection(Runtime &runtime, const DefaultCall &call); // Clear, Copy or Cut
// Turns one attribute of the letters on, or off where all of them have it. Where nothing is selected, the
// next object that is drawn gets it.
engine::Value setTextStyle(Runtime &runtime, const DefaultCall &call);
engine::Value clearTextStyle(Runtime &runtime, const DefaultCall &call);

} // namespace app
