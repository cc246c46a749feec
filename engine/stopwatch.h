// A stopwatch for scripts that measure short times: one for the whole machine. It counts microseconds down
// from 0xFFFFFFFF, in steps of the machine's clock.
#pragma once

#include <cstdint>

namespace engine {

void STARTTIMER();
void STOPTIMER();
uint32_t SAMPLETIMER(); // while stopped, the last count

} // namespace engine
