// What lies behind a window, drawn from the list of windows, so that the window itself may cover it all.
#pragma once

#include "platform/handles.h"

namespace support {

// As large as the window; the caller deletes it. 0: it can't be made.
platform::Bitmap ZORVQVNFXBEHINDBMP(platform::Window window);

} // namespace support
