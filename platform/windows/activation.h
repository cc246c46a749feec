// Which window is active and which has the keys.
#pragma once

#include "platform/windows/tree.h"

namespace platform {

bool canBeActive(Window window);
// Makes a top-level window the active one, with all its messages. False: a hook refuses, or a handler of one
// of the messages has decided otherwise.
bool activate(Window window, int how); // WA_ACTIVE, WA_CLICKACTIVE
// Whoever follows the mouse hears that it is over, and lets it go. With a window: only if that is inside.
void cancelCapture(Window within = {});
// A window has been hidden or is about to go: activation, focus and capture leave it.
void leaveWindow(Window window);
// The user has gone to another program of the host, where menus and the like close, and comes back.
void leaveAllWindows();
void comeBackToWindows();

} // namespace platform
