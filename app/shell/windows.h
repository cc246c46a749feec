// The windows of viewers and their messages.
#pragma once

#include "app/shell/program.h"

namespace app {

void registerWindowClasses(platform::Module module);
// Makes frame, client window and scroll bars of the main viewer, all hidden. False: there is no room.
bool createMainWindow(Program &program);

// Sent to a client window by the timer that runs while a script wants to know that nothing happens.
inline constexpr unsigned idleTimer = 1;

} // namespace app
