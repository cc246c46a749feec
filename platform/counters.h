// What the machine has done so far. Tests and benchmarks read these to prove that work follows need.
#pragma once

#include "platform/machine.h"

#include <cstdint>

namespace platform {

struct Counters {
    uint64_t messages = 0;    // window procedures called
    uint64_t handOvers = 0;   // times that the baton passed to another task
    uint64_t allocations = 0; // global blocks made or grown
    uint64_t glyphs = 0;      // glyph pictures made
    uint64_t beeps = 0;
    uint64_t sheets = 0; // printed
    uint64_t faults = 0; // tasks that an exception has ended
};

inline Counters &counters() {
    return shared<Counters>();
}

} // namespace platform
