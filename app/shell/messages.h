// Messages from the program to scripts.
#pragma once

#include "app/runtime/messages/messages.h"
#include "app/shell/program.h"

#include <cstdint>
#include <span>

namespace app {

// Sends a message to an object of the viewer, which is current meanwhile. Errors have been shown. False: one
// of them ends everything that runs.
bool tell(Program &program, Viewer &viewer, uint16_t message, engine::Value receiver,
          std::span<const engine::Value> arguments = {});
// The same for an object that is left. When its handler goes elsewhere by itself it is not told again.
bool tellLeft(Program &program, Viewer &viewer, uint16_t message, engine::Value receiver);

// A command of a menu, as scripts and the system's own handlers take it. Nothing happens for a number that is
// none.
void sendCommand(Program &program, Viewer &viewer, uint16_t command);

} // namespace app
