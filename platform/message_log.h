// The log of messages that window procedures receive, in their order.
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

// While one lives, the messages of the running machine are noted in it. Without one nothing is noted and
// nothing spent.
class MessageLog {
public:
    MessageLog();
    ~MessageLog();
    MessageLog(const MessageLog &) = delete;
    MessageLog &operator=(const MessageLog &) = delete;

    const std::vector<LoggedMessage> &messages() const { return messages_; }
    void clear() { messages_.clear(); }
    void add(const LoggedMessage &message) { messages_.push_back(message); }

private:
    MessageLog *outer_; // takes over again when this one ends
    std::vector<LoggedMessage> messages_;
};

// "WM_PAINT" and so on; "message 1234" for a number without a name.
std::string messageName(unsigned number);

} // namespace platform
