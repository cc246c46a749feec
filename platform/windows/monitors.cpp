/*
 * Keeps the layout of the monitors and converts between the screen's coordinates, which may be
 * negative, and those of the surface, which begin at the corner of the bounds around all monitors.
 * setMonitors sets these bounds, and the conversions shift by their corner.
 */
#include "platform/monitors.h"

#include "platform/machine.h"
#include "platform/windows/positions.h"

#include <cstdint>

namespace platform {
namespace {

struct Monitors {
    std::vector<Monitor> all;
    Rect bounds;
    Monitors() {
        const Size size = machine().options().screen;
        bounds = {0, 0, size.width, size.height};
        all = {{bounds, bounds}};
    }
};

// Multiplied in 64 bits, so that a large rectangle does not overflow an int.
int64_t pixelsOf(const Rect &rect) {
    return int64_t{rect.width()} * rect.height();
}

} // namespace

const std::vector<Monitor> &monitors() {
    return shared<Monitors>().all;
}

// The main monitor comes first, and there must be at least one: front() is read without a check.
void setMonitors(std::vector<Monitor> all) {
    Rect bounds;
    for (const Monitor &monitor : all) UnionRect(bounds, bounds, monitor.whole);
    // Patterns repeat from the surface's corner on, and shall meet on all monitors.
    constexpr int pattern = 8;
    // Rounds down to a multiple of 8, also below zero: -600 stays, -30 becomes -32.
    bounds.left &= -pattern;
    bounds.top &= -pattern;
    shared<Monitors>().bounds = bounds;
    shared<Monitors>().all = std::move(all);
}

const Rect &screenBounds() {
    return shared<Monitors>().bounds;
}

// An equal share keeps the earlier monitor, and a place that lies on none gets the first.
Rect roomAround(const Rect &place, const std::vector<Monitor> &among) {
    const Monitor *best = &among.front();
    int64_t most = 0;
    for (const Monitor &monitor : among)
        if (Rect common; IntersectRect(common, monitor.whole, place) && pixelsOf(common) > most) {
            best = &monitor;
            most = pixelsOf(common);
        }
    return best->room;
}

Rect roomAround(Window window) {
    WindowRecord *const record = findWindow(window);
    if (!record) return monitors().front().room;
    const WindowRecord &top = topLevelOf(*record);
    return roomAround(top.style & sizeStates ? top.normalPlace : top.rect);
}

Point onSurface(Point screen) {
    return screen - screenBounds().topLeft();
}

Rect onSurface(Rect screen) {
    OffsetRect(screen, -screenBounds().left, -screenBounds().top);
    return screen;
}

Boxes onSurface(Boxes screen) {
    if (screenBounds().topLeft() != Point()) screen.move(-screenBounds().left, -screenBounds().top);
    return screen;
}

Rect onScreen(Rect surface) {
    OffsetRect(surface, screenBounds().left, screenBounds().top);
    return surface;
}

} // namespace platform
