// The windows of viewers and their messages.
#pragma once

#include "app/shell/program.h"
#include "engine/core/viewers.h"

namespace app {

void registerWindowClasses(platform::Module module);
// Makes frame, client window and scroll bars of a viewer, all hidden. Without a description the frame is that
// of a main window. False: there is no room.
bool createWindows(Program &program, Viewer &viewer, const engine::WindowDescription *description = nullptr,
                   platform::Window parent = {});

// Sent to a client window by the timer that runs while a script wants to know that nothing happens.
inline constexpr unsigned idleTimer = 1;
// And by this one while the mouse selects text.
inline constexpr unsigned textTimer = 2;

} // namespace app
