// What the program does for extensions.
#pragma once

#include "app/shell/program.h"
#include "engine/extensions/script_call.h"

namespace app {

// Sends the message of an extension to a script, with the viewer as the current one. False: nothing was
// answered. A message that no handler takes is no error.
bool sendForExtension(Program &program, Viewer &viewer, engine::ScriptCall &call);

} // namespace app
