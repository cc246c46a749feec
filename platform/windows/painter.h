// Contexts of windows, and the order in which damage becomes WM_PAINT.
#pragma once

#include "platform/painting.h"
#include "platform/windows/queue.h"

namespace platform {

// The WM_PAINT of the first damaged window of the task, in painting order. Frames and icons that need no
// procedure are painted on the way.
std::optional<Message> nextPainting(MessageQueue &queue, const MessageFilter &filter);

// Contexts that are held learn that their windows have been moved or covered.
void refreshContexts();
void closeContexts(Window window);
void closeContexts(Task task);

} // namespace platform
