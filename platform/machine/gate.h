// Where a thread waits for the baton: one waits, one other opens. Spins for a moment, since most answers come
// within a microsecond, and then sleeps. (std::binary_semaphore would give whole time slices away on a busy
// machine.)
#pragma once

#include <atomic>
#include <cstdint>

namespace platform {

using Notice = void (*)();

class Gate {
public:
    void open();
    // Waits until it is open, and closes it behind. Each time that this has taken long, `whenLate` is called,
    // if there is any by then.
    void pass(const std::atomic<Notice> *whenLate = nullptr);

private:
    enum State : uint32_t { closed, opened, asleep };
    std::atomic<uint32_t> state_ = closed;
};

} // namespace platform
