// Tells windows that the mouse comes to them and leaves them, by two registered messages with the other
// window in wParam. Each program that asks has a hook of its own, since hooks end with their task; all share
// the window that the mouse was over last, so each change is told once.
//
// Answers follow the habit of these calls: 0 is success.
#pragma once

#include "platform/handles.h"
#include "platform/modules.h"

#include <cstdint>
#include <vector>

namespace support {

struct TrackingMessages {
    unsigned enter = 0, leave = 0;
};
TrackingMessages trackingMessages(); // also for whoever tracks nothing yet

int ZORVMTRKHOOK(platform::Window window);
// The other window is told as well; lParam is the tracked one when the mouse comes.
int ZORVMTRKHOOKONBEHALFOF(platform::Window window, platform::Window notified);
int ZORVMTRKUNHOOK(platform::Window window);
int ZORVMTRKISHOOKED(platform::Window window);
int ZORVMTRKUNINIT(); // forgets all windows

std::vector<platform::Entry> trackingEntries();

} // namespace support
