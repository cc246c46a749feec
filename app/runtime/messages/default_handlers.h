// What a standard message does that no script has taken. Menu commands are such messages.
#pragma once

#include "app/runtime/runtime.h"

namespace app {

// The null value, unless the message asks for something. A command that the user has chosen from a menu
// brings the label of its item; that is for scripts.
engine::Value runDefaultHandler(Runtime &runtime, uint16_t message, engine::Value receiver,
                                std::span<const engine::Value> arguments, bool isFromMenu);

} // namespace app
