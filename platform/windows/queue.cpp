/*
 * Keeps one message queue per task and lets tasks take from it, wait on it and post to each other.
 * Posting appends a message and calls `notify`, which counts the arrival and wakes the task;
 * retrieval goes through `lookAndNote`, which searches the sources in a fixed order and marks how
 * far the task has seen. Waiting compares `arrivals` with a value read before the look, so that
 * nothing that comes in between is missed. A queue is made when its task first needs one and goes
 * when the task ends.
 */
#include "platform/windows/queue.h"

#include "platform/atoms.h"
#include "platform/host.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/tasks.h"
#include "platform/windows/caret.h"
#include "platform/windows/input_queue.h"
#include "platform/windows/painter.h"
#include "platform/windows/tree.h"

#include <memory>
#include <vector>

namespace platform {
namespace {

struct Queues {
    // Indexed by task number, with null for a task that has no queue. The pointers let the vector
    // grow while references to queues are held.
    std::vector<std::unique_ptr<MessageQueue>> byTask;
    // Counts the posted messages of one queue, not of all together.
    size_t limit = 10'000;
    AtomTable messageNames;
};

Queues &queues() {
    return shared<Queues>();
}

// The next message for the task, in the order that messages.h gives. `waiting`: WM_QUIT comes with any
// filter.
bool look(MessageQueue &queue, Message &message, const MessageFilter &filter, bool remove, bool waiting) {
    for (auto posted = queue.posted.begin(); posted != queue.posted.end(); ++posted) {
        if (!filter.takes(*posted)) continue;
        message = *posted;
        // Erasing ends the use of the iterator, so the search must return here. Messages that were
        // passed over keep their order.
        if (remove) queue.posted.erase(posted);
        return true;
    }
    // Looked at after the posted messages, so those still come first, even ones posted after
    // PostQuitMessage. The window of the filter plays no part.
    if (queue.exitCode && (waiting || filter.takes(WM_QUIT))) {
        message = Message{{}, WM_QUIT, *queue.exitCode, 0, messageTime(), GetCursorPos()};
        if (remove) queue.exitCode.reset();
        return true;
    }
    std::optional<Message> found = nextInput(queue, filter, remove);
    // Takes no `remove`: a WM_PAINT comes again until its window has nothing left to paint.
    if (!found) found = nextPainting(queue, filter);
    if (!found) found = dueTimer(queue, filter, remove);
    if (found) message = *found;
    return found.has_value();
}

bool lookAndNote(MessageQueue &queue, Message &message, const MessageFilter &filter, bool remove,
                 bool waiting) {
    // Read before the look, so that whatever arrives during it still counts as new. With 5
    // arrivals, a find sets `seen` to 4 and WaitMessage returns at once; a vain look for
    // everything sets it to 5, and WaitMessage waits for the sixth. A vain look with a filter
    // leaves the mark alone, since other messages may lie there.
    const uint64_t before = queue.arrivals;
    const bool found = look(queue, message, filter, remove, waiting);
    // WaitMessage must not wait while there may be something that nobody has looked at.
    if (found)
        queue.seen = before - 1;
    else if (filter.takesAll())
        queue.seen = before;
    return found;
}

} // namespace

bool MessageFilter::takes(Window candidate) const {
    return !window || candidate == window || IsChild(window, candidate);
}

void MessageQueue::notify() {
    // Counted before the task is woken, because the conditions of waiting tasks compare this
    // number.
    ++arrivals;
    wake(task);
}

void MessageQueue::wakeLoop() {
    // Added directly and not through PostMessage, so a full queue can't turn it away.
    posted.emplace_back();
    notify();
}

MessageQueue *queueOf(Task task) {
    auto &all = queues().byTask;
    return task.number() < all.size() ? all[task.number()].get() : nullptr;
}

MessageQueue &ownQueue() {
    const Task task = GetCurrentTask();
    if (MessageQueue *queue = queueOf(task)) return *queue;
    auto &all = queues().byTask;
    if (task.number() >= all.size()) all.resize(task.number() + 1);
    all[task.number()] = std::make_unique<MessageQueue>();
    all[task.number()]->task = task;
    // The windows end while the queue still exists, as `removePosted` and messages sent on the way
    // may need it. Only then is the slot emptied.
    atTaskEnd([task] {
        endWindowsOfTask(task);
        queues().byTask[task.number()].reset();
    });
    return *all[task.number()];
}

void paintNeeded(Task task) {
    MessageQueue *queue = queueOf(task);
    // While the flag is set the task has been told already, so a series of damages wakes it once.
    if (!queue || queue->damaged) return;
    queue->damaged = true;
    queue->notify();
}

void removePosted(Window window) {
    // The queue is found through the window's record, so this must be called before the record
    // goes.
    const WindowRecord *record = findWindow(window);
    if (MessageQueue *queue = record ? queueOf(record->task) : nullptr)
        std::erase_if(queue->posted, [&](const Message &message) { return message.window == window; });
}

void endSession() {
    std::vector<Window> asked;
    bool agreed = true;
    for (const Window top : childrenOf(tree().screen)) {
        // The answer of an earlier window may have destroyed this one.
        if (!IsWindow(top)) continue;
        asked.push_back(top);
        if (!(agreed = SendMessage(top, WM_QUERYENDSESSION))) break;
    }
    // Only windows that were asked hear the result. If the second of three refuses, the first two
    // get WM_ENDSESSION with 0 and the third gets nothing.
    for (const Window top : asked) SendMessage(top, WM_ENDSESSION, agreed);
    shared<HostWork>().staysOpen = !agreed;
    if (!agreed) return;
    for (const auto &queue : queues().byTask) {
        if (!queue) continue;
        queue->exitCode = 0;
        queue->notify();
    }
}

namespace {

// Waits for a condition, a time or a new timer, which may come earlier; the caret blinks meanwhile.
void waitAndBlink(MessageQueue &queue, const std::function<bool()> &condition,
                  std::optional<uint64_t> until) {
    // `timers` is a copy from the start of the wait: a timer set meanwhile makes the caller work
    // out its due time anew.
    const auto ready = [&, timers = queue.lastSerial] { return condition() || queue.lastSerial != timers; };
    for (;;) {
        blinkCaret();
        const std::optional<uint64_t> blink = nextBlink(queue.task);
        // With `until` at 1000 and a blink at 600, the wait ends at 600, the caret blinks and the
        // loop goes on; once no blink comes before 1000, reaching that time returns. At equal
        // times `until` wins.
        const bool blinksFirst = blink && (!until || *blink < *until);
        if (waitUntil(ready, blinksFirst ? blink : until) || !blinksFirst) return;
    }
}

} // namespace

bool GetMessage(Message &message, Window window, unsigned first, unsigned last) {
    MessageQueue &queue = ownQueue();
    const MessageFilter filter{window, first, last};
    for (;;) {
        Yield();
        endIfAsked(); // messages may come without end
        // Must be read before the look: a message that comes between the look and the wait then
        // ends the wait at once.
        const uint64_t before = queue.arrivals;
        // Goes by the number, so a WM_QUIT sent with PostMessage ends a loop too.
        if (lookAndNote(queue, message, filter, true, true)) return message.number != WM_QUIT;
        waitAndBlink(
            queue, [&] { return queue.arrivals != before; }, nextDue(queue, filter));
    }
}

bool PeekMessage(Message &message, Window window, unsigned first, unsigned last, unsigned how) {
    if (!(how & PM_NOYIELD)) {
        Yield();
        endIfAsked();
    }
    MessageQueue &queue = ownQueue();
    const MessageFilter filter{window, first, last};
    const uint64_t before = queue.arrivals;
    if (lookAndNote(queue, message, filter, how & PM_REMOVE, false)) {
        queue.looks = 0;
        return true;
    }
    // A program that has work while nothing comes may never wait, and would keep a processor busy and others
    // from seeing that it has reached its message loop.
    constexpr unsigned patience = 100;
    // Only looks for everything count. The first 100 vain ones return at once, and from the next
    // one on each rests until something is found. A look with a filter proves nothing about the
    // rest of the queue.
    if (!filter.takesAll() || how & PM_NOYIELD)
        lookedInVain();
    else if (++queue.looks > patience)
        restBetweenLooks([&] { return queue.arrivals != before; }, nextDue(queue, filter));
    return false;
}

void WaitMessage() {
    MessageQueue &queue = ownQueue();
    // Compares with the mark of the last look and not with the present count, or whatever came
    // since that look would be slept through.
    waitAndBlink(
        queue, [&] { return queue.arrivals != queue.seen; }, nextDue(queue, {}));
}

bool PostMessage(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (window == HWND_BROADCAST) {
        // Full queues among the receivers don't change the result.
        for (const Window top : childrenOf(tree().screen)) PostMessage(top, message, wParam, lParam);
        return true;
    }
    const WindowRecord *record = findWindow(window);
    MessageQueue *queue = record ? queueOf(record->task) : nullptr;
    if (!queue || queue->posted.size() >= queues().limit) return false;
    queue->posted.push_back({window, message, wParam, lParam, messageTime(), GetCursorPos()});
    queue->notify();
    return true;
}

void PostQuitMessage(int exitCode) {
    MessageQueue &queue = ownQueue();
    // Kept apart from the posted messages, so the limit doesn't apply, and a second call replaces
    // the code.
    queue.exitCode = exitCode;
    queue.notify();
}

void setQueueLimit(size_t messages) {
    queues().limit = messages;
}

unsigned RegisterWindowMessage(std::string_view name) {
    return queues().messageNames.add(name);
}

} // namespace platform
