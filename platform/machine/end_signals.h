// Ctrl+C in the terminal, `kill`, and the end of the user's session: SIGINT, SIGTERM and SIGHUP.
#pragma once

#include <atomic>
#include <functional>
#include <thread>

namespace platform {

// While one lives, these signals don't end the process at once. Make it before the first task starts: threads
// inherit that they leave the signals to this one.
class EndSignals {
public:
    // Each signal calls `ask` in a thread of its own. When that answers false, or there is none, temporary
    // files are removed and the process ends.
    explicit EndSignals(std::function<bool()> ask = {});
    ~EndSignals();
    EndSignals(const EndSignals &) = delete;
    EndSignals &operator=(const EndSignals &) = delete;

private:
    void watch();

    const std::function<bool()> ask_;
    std::atomic<bool> stops_ = false;
    std::thread thread_;
};

} // namespace platform
