// What the script runtime of one program keeps: everything that scripts share, whoever runs them.
#pragma once

#include "engine/call_record.h"
#include "platform/far_space.h"

#include <cstddef>

namespace app {

struct Runtime {
    // Passed to every call into the engine. Its frame is that of the running handler.
    engine::CallRecord call;

    platform::FarSpace *space = nullptr;
    // The evaluation stack: 64 KB that begin a selector, so that a near address is an offset into them, and
    // room for one more item behind them.
    std::byte *stack = nullptr;
    // Where results lie that have no place of their own.
    static constexpr uint16_t resultPlace = 16;
};

} // namespace app
