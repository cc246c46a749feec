// The message queue of a task. Posted messages lie in it; mouse, keys, paintings and timers are only noted
// here and become messages when the task looks.
#pragma once

#include "platform/messages.h"

#include <deque>
#include <map>
#include <optional>

namespace platform {

// What a retrieval asks for.
struct MessageFilter {
    Window window;
    unsigned first = 0, last = 0;

    bool takesAll() const { return !window && !first && !last; }
    bool takes(unsigned number) const { return (!first && !last) || (number >= first && number <= last); }
    bool takes(Window candidate) const;
    bool takes(const Message &message) const { return takes(message.number) && takes(message.window); }
};

struct Timer {
    Window window;
    unsigned id;
    uint32_t period;
    TimerProcedure procedure;
    uint32_t serial; // how its WM_TIMER names the procedure
};

struct MessageQueue {
    Task task;
    std::deque<Message> posted;
    std::optional<int> exitCode;           // PostQuitMessage was called
    std::multimap<uint64_t, Timer> timers; // by the time when they are due
    unsigned lastTimerId = 0;              // of those without a window
    uint32_t lastSerial = 0;
    bool damaged = false;  // some window of the task may have to be painted
    uint64_t arrivals = 0; // whatever came: a waiting task compares it
    uint64_t seen = 0;     // arrivals when the queue was last found empty
    unsigned looks = 0;    // at everything, in vain, since something was found

    // Something has come; the task looks again.
    void notify();
    // A loop that waits for a message gets an empty one, also when the window it ran for is gone.
    void wakeLoop();
};

MessageQueue *queueOf(Task task); // null when the task is gone or has never used messages
MessageQueue &ownQueue();

void paintNeeded(Task task);
void removePosted(Window window);
// The host asks all programs to end. Each top-level window may refuse.
void endSession();

// timers.cpp
std::optional<Message> dueTimer(MessageQueue &queue, const MessageFilter &filter, bool remove);
std::optional<uint64_t> nextDue(const MessageQueue &queue, const MessageFilter &filter);
void callTimer(const Message &message);
void removeTimers(Window window);

} // namespace platform
