// What the program does for extensions.
#pragma once

#include "app/shell/program.h"
#include "engine/extensions/libraries.h"
#include "engine/extensions/script_call.h"

#include <string>
#include <string_view>
#include <vector>

namespace app {

// The extensions and system books of a book, and what is known of one of them. Status 2: the book doesn't
// have it.
std::vector<std::string> extensionsOf(engine::Value book);
engine::LibraryDetails extensionDetails(engine::CallRecord &call, engine::Value book, std::string_view name);

// Sends the message of an extension to a script, with the viewer as the current one. False: nothing was
// answered. A message that no handler takes is no error.
bool sendForExtension(Program &program, Viewer &viewer, engine::ScriptCall &call);

} // namespace app
