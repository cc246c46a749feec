// Files that the user drags from another program onto a window of ours. A window that accepts them gets
// WM_DROPFILES with a block, which it asks with these functions and gives back.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"

#include <string>
#include <vector>

namespace platform {

void DragAcceptFiles(Window window, bool accept);
std::vector<std::string> DragQueryFile(Block drop); // canonical names
Point DragQueryPoint(Block drop);                   // in the client area of the window that got the message
void DragFinish(Block drop);

} // namespace platform
