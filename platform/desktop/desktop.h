// The window on the user's desktop, which shows the machine's screen. It is a module of its own, the only one
// that uses SDL, and is loaded only when a window is wanted.
#pragma once

#include "platform/host.h"

#include <string>

namespace platform {

// Opens a window and says how large the machine's screen is to be. Without a shape of its own (see
// screen_window.h) it looks like the windows of other programs. Throws std::runtime_error with one clear
// sentence when there is no desktop. The caller owns the host, which belongs to the calling thread.
using OpenDesktop = Host *(const std::string &title, bool wantsShape, Size &screen);

} // namespace platform
