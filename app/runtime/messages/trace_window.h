// Reporting messages to a window that somebody else has opened to watch them. Only tasks of the same machine
// can ask for it.
#pragma once

#include "platform/handles.h"
#include "platform/messages.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace app {

struct Message;
struct FoundHandler;
struct Runtime;

// What the window gets: lParam is the address of this, as long as the message is being answered.
struct TraceReport {
    struct Names {
        std::string full, brief; // with and without the book; empty where there is no object
    };

    uint16_t argumentCount = 0;
    uint16_t number = 0;
    std::string_view name;
    std::string_view kind; // "Send", "Get", "Set", "NotifyBefore", "NotifyAfter"
    Names target, holder, book, receiver;
};

class TraceWindow {
public:
    // Operations of the registered message "QVM_OSPY": 0 sets window (low word) and message (high word), 1
    // answers the window; 2 and 3 read and set which messages are reported, 4 and 5 of which targets, 6 and 7
    // of which kinds.
    int64_t configure(uint16_t operation, platform::MessageValue value);

    bool isOn() const { return message_ != 0; }
    void report(Runtime &runtime, const Message &message, const FoundHandler &found, size_t argumentCount);

private:
    bool wants(const Message &message) const;

    platform::Window window_;
    uint16_t message_ = 0; // 0 while a report is on its way, so that its own messages are not reported
    uint8_t messages_ = 0; // 1 the idle ones, 2 other standard messages, 4 those without a number
    uint8_t targets_ = 0;  // 1: also objects that are no viewers
    uint8_t kinds_ = 0;    // by MessageKind
};

} // namespace app
