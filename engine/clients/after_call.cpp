/*
 * Holds back work until the outermost call of a task is over. One pointer for each task names that
 * call; calls made within it leave the pointer alone, and afterCall adds to its queue or, when
 * there is none, works at once.
 */
#include "engine/clients/after_call.h"

#include "platform/machine.h"

#include <utility>

namespace engine {
namespace {

// The outermost call; null outside of all.
RunningCall *&running() {
    struct Running {
        RunningCall *call = nullptr;
    };
    return platform::own<Running>().call;
}

} // namespace

bool isCallRunning() {
    return running() != nullptr;
}

void afterCall(std::function<void()> work) {
    running() ? running()->waiting_.push_back(std::move(work)) : work();
}

RunningCall::RunningCall() : outer_(running()) {
    if (!outer_) running() = this;
}
RunningCall::~RunningCall() {
    if (!outer_) running() = nullptr;
}

void RunningCall::end() {
    if (outer_) return;
    // Cleared before the work starts: whatever the work itself hands to afterCall then runs at
    // once and doesn't grow the queue being walked.
    running() = nullptr;
    for (const auto &work : waiting_) work();
}

OutsideOfCalls::OutsideOfCalls() : before_(std::exchange(running(), nullptr)) {}
OutsideOfCalls::~OutsideOfCalls() {
    running() = before_;
}

} // namespace engine
