// What a standard message does that no script has taken. Menu commands are such messages.
#pragma once

#include "app/runtime/runtime.h"
#include "data/default-handlers.h"

#include <span>

namespace app {

struct DefaultCall {
    const data::DefaultHandler &handler;
    engine::Value receiver;
    std::span<const engine::Value> arguments;
};

// The null value, unless the message asks for something.
engine::Value runDefaultHandler(Runtime &runtime, uint16_t message, engine::Value receiver,
                                std::span<const engine::Value> arguments);

} // namespace app
