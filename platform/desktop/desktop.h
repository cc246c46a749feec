// The user's desktop, where the machine's screen is seen. It is a module of its own, the only one that uses
// SDL, and is loaded only when a window is wanted.
#pragma once

#include "platform/host.h"

#include <string>

namespace platform {

enum class DesktopLook {
    windows, // each top window of ours is one of the desktop
    shape,   // one window as large as the screen has the shape of all of ours
    window   // an ordinary one holds them all; also where the desktop knows nothing else
};

// Says which monitors the machine's screen is to have. Throws std::runtime_error with one clear sentence when
// there is no desktop. The caller owns the host, which belongs to the calling thread.
using OpenDesktop = Host *(const std::string &title, DesktopLook look, std::vector<Monitor> &monitors);

} // namespace platform
