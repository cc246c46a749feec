/*
 * Starting, stopping and sampling share one record: while it runs, its count is where the
 * countdown began, and once stopped it is the frozen reading.
 */
#include "engine/stopwatch.h"

#include "platform/clock.h"
#include "platform/machine.h"

#include <algorithm>

namespace engine {
namespace {

struct Stopwatch {
    uint32_t count = 0; // when it was started or stopped
    uint64_t started = 0;
    bool running = false;
};

} // namespace

void STARTTIMER() {
    platform::shared<Stopwatch>() = {.count = UINT32_MAX, .started = platform::ticksNow(), .running = true};
}

void STOPTIMER() {
    platform::shared<Stopwatch>() = {.count = SAMPLETIMER()};
}

uint32_t SAMPLETIMER() {
    const Stopwatch &watch = platform::shared<Stopwatch>();
    if (!watch.running) return watch.count;
    const uint64_t passed = (platform::ticksNow() - watch.started) * 1000;
    // Stays at 0 after 0xFFFFFFFF microseconds, about 71.6 minutes, instead of wrapping round.
    return watch.count - static_cast<uint32_t>(std::min<uint64_t>(passed, watch.count));
}

} // namespace engine
