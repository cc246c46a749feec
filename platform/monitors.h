// The monitors on which the machine's screen lies.
//
// Places of windows count from the free corner of the main monitor: books store them. Other monitors lie
// around it, also below 0, as may the panels of a desktop. The screen's surface has room for all of them.
#pragma once

#include "platform/boxes.h"
#include "platform/handles.h"

#include <vector>

namespace platform {

struct Monitor {
    Rect whole, room; // room: what panels leave
    friend bool operator==(const Monitor &, const Monitor &) = default;
};
const std::vector<Monitor> &monitors();     // the main one first
void setMonitors(std::vector<Monitor> all); // before anything is drawn; later changes are input (host.h)
const Rect &screenBounds();                 // of all that the screen's surface shows

// The room of the monitor on which most of a place lies. What belongs to a window stays within its monitor.
Rect roomAround(const Rect &place, const std::vector<Monitor> &among = monitors());
Rect roomAround(Window window); // 0: that of the main monitor

// From points of the screen to pixels of its surface, and back.
Point onSurface(Point screen);
Rect onSurface(Rect screen);
Boxes onSurface(Boxes screen);
Rect onScreen(Rect surface);

} // namespace platform
