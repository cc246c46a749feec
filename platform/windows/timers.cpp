// Timers of a task, kept by the time when they are due. A WM_TIMER is made when the task looks for messages,
// so there is never more than one of a timer, and missed periods are not made up.

#include "platform/input.h"
#include "platform/tasks.h"
#include "platform/windows/queue.h"
#include "platform/windows/tree.h"

#include <algorithm>

namespace platform {
namespace {

Message messageOf(const Timer &timer) {
    return {timer.window, WM_TIMER, timer.id, timer.procedure ? timer.serial : 0};
}

auto find(MessageQueue &queue, Window window, unsigned id) {
    return std::find_if(queue.timers.begin(), queue.timers.end(), [&](const auto &entry) {
        return entry.second.window == window && entry.second.id == id;
    });
}

// Where the timers of a window are kept; those without one belong to the running task.
MessageQueue *queueFor(Window window) {
    if (!window) return &ownQueue();
    const WindowRecord *record = findWindow(window);
    return record ? queueOf(record->task) : nullptr;
}

} // namespace

unsigned SetTimer(Window window, unsigned id, unsigned milliseconds, TimerProcedure procedure) {
    MessageQueue *queue = queueFor(window);
    if (!queue) return 0;
    if (!window) do
            id = ++queue->lastTimerId & 0x7FFF;
        while (!id || find(*queue, window, id) != queue->timers.end());
    else
        KillTimer(window, id);
    const uint32_t period = std::max(milliseconds, 1u);
    queue->timers.emplace(ticksNow() + period,
                          Timer{window, id, period, std::move(procedure), ++queue->lastSerial});
    // Its task may be waiting for a later one, also while it does what others have sent.
    queue->task == GetCurrentTask() ? wake(queue->task) : queue->notify();
    return id;
}

bool KillTimer(Window window, unsigned id) {
    MessageQueue *queue = queueFor(window);
    if (!queue) return false;
    // Somebody may have taken its message out and posted it again.
    std::erase_if(queue->posted, [&](const Message &message) {
        return message.number == WM_TIMER && message.window == window && message.wParam == id;
    });
    const auto timer = find(*queue, window, id);
    if (timer == queue->timers.end()) return false;
    queue->timers.erase(timer);
    return true;
}

void removeTimers(Window window) {
    if (MessageQueue *queue = queueFor(window))
        std::erase_if(queue->timers, [&](const auto &entry) { return entry.second.window == window; });
}

std::optional<Message> dueTimer(MessageQueue &queue, const MessageFilter &filter, bool remove) {
    if (queue.timers.empty()) return std::nullopt;
    const uint64_t now = ticksNow();
    for (auto entry = queue.timers.begin(); entry != queue.timers.end() && entry->first <= now; ++entry) {
        Message message = messageOf(entry->second);
        if (!filter.takes(message)) continue;
        message.time = static_cast<uint32_t>(now);
        message.point = GetCursorPos();
        if (remove) {
            const uint64_t next = entry->first + entry->second.period;
            auto node = queue.timers.extract(entry);
            node.key() = next > now ? next : now + node.mapped().period;
            queue.timers.insert(std::move(node));
        }
        return message;
    }
    return std::nullopt;
}

std::optional<uint64_t> nextDue(const MessageQueue &queue, const MessageFilter &filter) {
    for (const auto &[due, timer] : queue.timers)
        if (filter.takes(messageOf(timer))) return due;
    return std::nullopt;
}

void callTimer(const Message &message) {
    const auto &timers = ownQueue().timers;
    const auto timer = std::find_if(timers.begin(), timers.end(), [&](const auto &entry) {
        return entry.second.procedure && message.lParam == entry.second.serial;
    });
    if (timer == timers.end()) return;
    const TimerProcedure procedure = timer->second.procedure; // it may kill its own timer
    procedure(message.window, WM_TIMER, static_cast<unsigned>(message.wParam), messageTime());
}

} // namespace platform
