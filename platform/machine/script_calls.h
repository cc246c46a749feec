// The calls of the system that scripts may link by name. Their arguments stand in the historic order and come
// as plain words: nothing here trusts them. An address is resolved with its bounds, a handle looked up, and a
// buffer is never written beyond its size.
#pragma once

#include "platform/modules.h"

#include <vector>

namespace platform {

std::vector<Entry> kernelCalls(); // memory, texts, ini files
std::vector<Entry> userCalls();   // windows, menus, dialogs, input, messages, clipboard
std::vector<Entry> gdiCalls();    // drawing
std::vector<Entry> drawingCallsOfUser();

// Puts a text with its NUL into a buffer, cut to its size. Answers the length without the NUL.
int storeText(FarAddress buffer, int size, std::string_view text);

} // namespace platform
