// What the script runtime of one program keeps: everything that scripts share, whoever runs them.
#pragma once

#include "engine/call_record.h"
#include "platform/far_space.h"

#include <cstddef>

namespace app {

// The numbers behind `random` and `any`: always the same ones after a start with the same seed.
struct RandomNumbers {
    uint32_t state = 1;

    uint16_t next() { // 0 to 32767
        state = state * 214013 + 2531011;
        return state >> 16 & 0x7FFF;
    }
};

struct Runtime {
    // Passed to every call into the engine. Its frame is that of the running handler.
    engine::CallRecord call;

    platform::FarSpace *space = nullptr;
    // The evaluation stack: 64 KB that begin a selector, so that a near address is an offset into them, and
    // room for one more item behind them.
    std::byte *stack = nullptr;
    // Where results lie that have no place of their own.
    static constexpr uint16_t resultPlace = 16;

    RandomNumbers random;
};

} // namespace app
