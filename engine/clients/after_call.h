// What waits until a call of the engine is over.
//
// An object that has been clicked lets scripts know. They may leave the book then, or save it under another
// name, but no book closes while a call works in it. So they hear of the click when the call has ended.
#pragma once

#include "engine/call_record.h"

#include <functional>
#include <vector>

namespace engine {

bool isCallRunning(); // in this task
// At once when no call runs.
void afterCall(std::function<void()> work);

// A call that runs, for the task that makes it. Those that it makes itself belong to it.
class RunningCall {
public:
    RunningCall();
    ~RunningCall();
    RunningCall(const RunningCall &) = delete;
    RunningCall &operator=(const RunningCall &) = delete;

    void end(); // and does what has waited

private:
    RunningCall *const outer_;
    std::vector<std::function<void()>> waiting_;
    friend void afterCall(std::function<void()> work);
};

// Makes a call as one that runs. Its status stays, whatever is done afterwards.
template<class Call>
auto runCall(CallRecord &record, const Call &call) {
    RunningCall running;
    const auto answer = call();
    const uint8_t status = record.status;
    running.end();
    record.status = status;
    return answer;
}

// While a client hears of an event, its calls are calls of their own.
class OutsideOfCalls {
public:
    OutsideOfCalls();
    ~OutsideOfCalls();
    OutsideOfCalls(const OutsideOfCalls &) = delete;
    OutsideOfCalls &operator=(const OutsideOfCalls &) = delete;

private:
    RunningCall *const before_;
};

} // namespace engine
