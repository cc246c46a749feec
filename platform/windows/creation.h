#pragma once

#include "platform/messages.h"

namespace platform {

// WM_PARENTNOTIFY to the parent of a window and to its parents: WM_CREATE or WM_DESTROY with the window and
// its id, or a press of a button with the point on the screen.
void tellParents(Window window, unsigned event, MessageValue detail);

} // namespace platform
