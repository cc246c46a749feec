// The slowest step of each effect over a screen of 1920 x 1080, beside the time that there is for it.
#include "benchmarks/measure.h"

#include "platform/bitmaps.h"
#include "platform/clock.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "support/effects/play.h"
#include "support/effects/words.h"

#include <ctime>

using namespace platform;
using support::Effect;

int main() {
    constexpr Size screen{1920, 1080};
    MachineOptions options;
    options.screen = screen;
    Machine machine(options);
    const TaskHere here(machine);
    setClockJumps(true); // the effects don't wait for the next step
    const DeviceContext to = GetDC({}), from = CreateCompatibleDC(to);
    SelectObject(from, CreateCompatibleBitmap(to, screen.width, screen.height));
    PatBlt(from, 0, 0, screen.width, screen.height, WHITENESS);

    support::ZORVQVNFXENUMFX([&](std::string_view keyword, std::string_view name, uint16_t) {
        if (name.empty()) return;
        double slowest = 1e9, interval = 0;
        for (int round = 0; round < 5; ++round) {
            const Effect effect = support::ZORVQVNFXPARSESTRING(std::string(keyword) + " notify");
            support::EffectInfo &info = *support::infoOf(effect);
            info.callbackMask = support::effectNews::drawn;
            PatBlt(to, 0, 0, screen.width, screen.height, BLACKNESS);
            int steps = 0;
            double slowestHere = 0;
            std::clock_t before = 0; // of the processor: among thousands of steps some always wait for it
            info.notify = [&](uint32_t, uint16_t, Effect) {
                constexpr double perMillisecond = CLOCKS_PER_SEC / 1000.0;
                // The pictures in memory are made before the first one.
                if (steps++ > 0)
                    slowestHere =
                        std::max(slowestHere, static_cast<double>(std::clock() - before) / perMillisecond);
                before = std::clock();
            };
            const uint64_t start = ticksNow();
            ZORVQVNFXBITBLT({to, {}, screen, from, {}, SRCCOPY}, effect);
            interval = static_cast<double>(ticksNow() - start) / steps;
            slowest = std::min(slowest, slowestHere);
            support::ZORVQVNFXDESTROYINFO(effect);
        }
        benchmarks::report(std::string(name).c_str(), slowest, "there is", interval);
    });
}
