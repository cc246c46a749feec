// What the parts of the machine share. Only machine*.cpp and interpreter.cpp include it.
#pragma once

#include "app/runtime/machine.h"
#include "app/runtime/runtime.h"
#include "compiler/compiler.h"

namespace app {

// The texts that `execute` and `evaluate` have run in one frame. Their variables stay for the next text.
struct TextsInFrame {
    struct Running {
        engine::CodePointer script;
        std::unique_ptr<DecodedHandler> code;
        const Cell *host; // the jump by which the run came here, in the code around it
    };

    compiler::SuspendedHandler handler;
    std::vector<std::byte> storage; // the block beside the frame
    std::vector<Running> running;   // the innermost last
};

} // namespace app
