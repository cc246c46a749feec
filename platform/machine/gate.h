// Where a thread waits for the baton: one waits, one other opens. Spins for a moment, since most answers come
// within a microsecond, and then sleeps. (std::binary_semaphore would give whole time slices away on a busy
// machine.)
#pragma once

#include <atomic>
#include <cstdint>

namespace platform {

class Gate {
public:
    void open();
    void pass(); // waits until it is open, and closes it behind

private:
    enum State : uint32_t { closed, opened, asleep };
    std::atomic<uint32_t> state_ = closed;
};

} // namespace platform
