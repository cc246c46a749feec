// The client windows of viewers, in which the page is seen: mouse, keys, focus and the clipboard.
#pragma once

#include "platform/messages.h"

namespace app {

platform::LResult clientProcedure(platform::Window window, unsigned number, platform::WParam wParam,
                                  platform::LParam lParam);

} // namespace app
