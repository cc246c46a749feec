// The user's desktop, where the machine's screen is seen. It is a module of its own, the only one that uses
// SDL, and is loaded only when a window is wanted.
#pragma once

#include "platform/host.h"

#include <string>

namespace platform {

// Each top window of ours is one of the desktop's; or an ordinary one holds them all, also where the desktop
// places windows itself. Says which monitors the machine's screen is to have. Throws std::runtime_error with
// one clear sentence when there is no desktop. The caller owns the host, which belongs to the calling thread.
using OpenDesktop = Host *(const std::string &title, bool inOneWindow, std::vector<Monitor> &monitors);

} // namespace platform
