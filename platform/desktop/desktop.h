// The window on the user's desktop, which shows the machine's screen. It is a module of its own, the only one
// that uses SDL, and is loaded only when a window is wanted.
#pragma once

#include "platform/host.h"

#include <string>

namespace platform {

// Opens a window for a screen of this size, or a smaller one if the desktop has no room, and says which.
// Throws std::runtime_error with one clear sentence when there is no desktop. The caller owns the host, which
// belongs to the calling thread.
using OpenDesktop = Host *(const std::string &title, Size &screen);

} // namespace platform
