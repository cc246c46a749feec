// The title below a minimised window.
#pragma once

#include "platform/handles.h"

namespace platform {

// Brings the title in line with the window: there while the icon shows, below it, in its colours.
void arrangeIconTitle(Window icon);

} // namespace platform
