// The frame windows of viewers: what happens to them is told to scripts, and what users and other programs
// want of them becomes a command that scripts may answer.
#pragma once

#include "platform/messages.h"

namespace app {

platform::LResult frameProcedure(platform::Window window, unsigned number, platform::WParam wParam,
                                 platform::LParam lParam);

} // namespace app
