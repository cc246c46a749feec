// The wheel of the mouse. Its message goes to the window below the mouse; whoever does nothing with it has
// the nearest scroll bar moved, as if somebody clicked on the arrows.
#pragma once

#include "platform/geometry.h"

namespace platform {

struct WindowRecord;

constexpr unsigned WM_MOUSEWHEEL = 0x020A; // lines towards the user, lo x hi y on the screen

// For the default window procedure.
void scrollByWheel(const WindowRecord &window, int lines, Point screen);

} // namespace platform
