/*
 * Receives the signals in a thread of its own with sigwait, so ask_ runs as ordinary code and not
 * inside a signal handler. The constructor blocks them and starts watch(); the destructor ends
 * that thread before it unblocks them.
 */
#include "platform/machine/end_signals.h"

#include "platform/files/leftovers.h"

#include <chrono>
#include <csignal>
#include <optional>

namespace platform {
namespace {

sigset_t endSignals() {
    sigset_t signals;
    sigemptyset(&signals);
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) sigaddset(&signals, signal);
    return signals;
}

} // namespace

EndSignals::EndSignals(std::function<bool()> ask) : ask_(std::move(ask)) {
    const sigset_t signals = endSignals();
    // Comes before the thread starts, which inherits the mask: sigwait needs the signals blocked.
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    thread_ = std::thread([this] { watch(); });
}

EndSignals::~EndSignals() {
    stops_ = true;
    // Wakes sigwait; stops_ is set by then, so the loop ends without asking.
    pthread_kill(thread_.native_handle(), SIGTERM);
    thread_.join();
    const sigset_t signals = endSignals();
    pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
}

void EndSignals::watch() {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::seconds together(1); // some sessions say by several that they end
    std::optional<Clock::time_point> last;
    const sigset_t signals = endSignals();
    for (int signal = 0; sigwait(&signals, &signal) == 0 && !stops_;) {
        const Clock::time_point now = Clock::now();
        // Of signals at 0, 0.4 and 1.2 s the second is dropped; it doesn't move last, so the third
        // counts.
        if (last && now - *last < together) continue;
        last = now;
        if (ask_ && ask_()) continue;
        removeLeftovers();
        // With the default action back and the signal unblocked, raise ends the process by that
        // same signal, as its parent can see.
        std::signal(signal, SIG_DFL);
        pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
        std::raise(signal);
    }
}

} // namespace platform
