// The log of messages that window procedures receive, in their order. It is off unless asked for and then
// costs one test a message.
#pragma once

#include "platform/messages.h"

#include <string>
#include <vector>

namespace platform {

struct LoggedMessage {
    Window window;
    unsigned number;
    WParam wParam;
    LParam lParam;
};

void logMessages(bool on); // on: begins anew
std::vector<LoggedMessage> takeMessageLog();

// "WM_PAINT" and so on; the hexadecimal number for one without a name here.
std::string messageName(unsigned number);

} // namespace platform
