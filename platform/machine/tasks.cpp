#include "platform/tasks.h"

#include "platform/counters.h"
#include "platform/host.h"
#include "platform/machine/machine_inside.h"
#include "platform/painting.h"
#include "platform/system.h"

#include <algorithm>
#include <cassert>
#include <cerrno>
#include <stdexcept>

#include <linux/futex.h>
#include <sys/syscall.h>
#include <time.h>
#include <unistd.h>

namespace platform {

// ---- The gate ----

// For a moment in which somebody asks the same thing again and again.
static void rest() {
#if defined(__x86_64__)
    __builtin_ia32_pause();
#elif defined(__aarch64__)
    asm volatile("yield");
#endif
}

void Gate::open() {
    if (state_.exchange(opened, std::memory_order_release) == asleep)
        syscall(SYS_futex, &state_, FUTEX_WAKE_PRIVATE, 1, nullptr, nullptr, 0);
}

void Gate::pass(const std::atomic<Notice> *whenLate) {
    constexpr timespec long_ = {0, 100'000'000};
    for (int i = 0; i < 300 && state_.load(std::memory_order_acquire) != opened; ++i) rest();
    while (state_.load(std::memory_order_acquire) != opened) {
        uint32_t expected = closed;
        state_.compare_exchange_strong(expected, asleep);
        if (expected == opened) break;
        if (syscall(SYS_futex, &state_, FUTEX_WAIT_PRIVATE, asleep, whenLate ? &long_ : nullptr, nullptr,
                    0) &&
            errno == ETIMEDOUT) {
            if (const Notice notice = *whenLate) notice();
        }
    }
    state_.store(closed, std::memory_order_relaxed);
}

// ---- Who runs next ----

void Machine::Inside::queue(TaskRecord &task, bool first) {
    if (task.ready) {
        if (!first) return;
        std::erase(ready, &task);
    }
    task.ready = true;
    first ? ready.push_front(&task) : ready.push_back(&task);
}

std::optional<uint64_t> Machine::Inside::nextDue() const {
    std::optional<uint64_t> due;
    for (const TaskRecord *task : running)
        if (task->until && (!due || *task->until < *due)) due = task->until;
    return due;
}

void Machine::Inside::wakeDue() {
    const std::optional<uint64_t> due = nextDue();
    if (!due) return;
    const uint64_t now = clock.now();
    if (*due > now) return;
    for (TaskRecord *task : running)
        if (task->until && *task->until <= now) queue(*task, false);
}

bool Machine::Inside::timeMoves() const {
    return !clock.manual || clock.jumps ||
           std::any_of(running.begin(), running.end(), [](const TaskRecord *task) { return task->restless; });
}

void Machine::Inside::idle() {
    const std::optional<uint64_t> due = nextDue();
    if (due && clock.manual && timeMoves()) {
        clock.ticks = std::max(clock.ticks, *due);
    } else if (due && !clock.manual) {
        const uint64_t now = clock.now(), wait = *due - std::min(*due, now);
        const timespec pause = {static_cast<time_t>(wait / 1000), static_cast<long>(wait % 1000 * 1'000'000)};
        nanosleep(&pause, nullptr);
    } else {
        // Nothing will ever come. A test should fail at the place that waits, not hang.
        assert(testing && "nobody is left to run");
        TaskRecord *waiting = testing;
        while (waiting->asked) waiting = waiting->asked;
        waiting->stuck = true;
        queue(*waiting, true);
    }
    wakeDue();
}

TaskRecord &Machine::Inside::next() {
    clock.looks = 0;
    wakeDue();
    while (ready.empty()) {
        if (whenIdle) return *whenIdle;
        idle();
    }
    TaskRecord &task = *ready.front();
    ready.pop_front();
    task.ready = false;
    return task;
}

void Machine::Inside::take() {
    // The thread that gave us the baton for good may still run destructors of its thread_local objects.
    if (!ended) return;
    pthread_join(ended->thread, nullptr);
    ended.reset();
}

void Machine::Inside::block(TaskRecord &me, std::optional<uint64_t> until) {
    me.until = until;
    TaskRecord &task = next();
    if (&task != &me) {
        ++data.get<Counters>().handOvers;
        // A script in a loop doesn't wait, and must be told when it is to end.
        const bool mayBeLate = &me == &outside && (host || task.mustEnd);
        task.gate.open();
        me.gate.pass(mayBeLate ? &interrupt : nullptr);
        take();
        if (std::exchange(hostsTurn, false)) serveHost();
    }
    me.until.reset();
}

// ---- Waiting ----

namespace {

using Condition = std::function<bool()>;

void runOne(Machine::Inside &inside, TaskRecord &me) {
    SentWork &item = *me.sent.front();
    me.sent.pop_front();
    TaskRecord *const asked = std::exchange(me.asked, nullptr);
    const auto answer = [&] {
        me.asked = asked;
        item.done = true;
        inside.queue(item.sender, true);
    };
    try {
        item.work();
    } catch (...) {
        answer(); // whoever sent it goes on; the failure is this task's own
        throw;
    }
    item.ran = true;
    answer();
}

// The only loop in which a task waits. `forMessage`: not merely for another task's answer.
bool wait(const Condition &ready, std::optional<uint64_t> until, bool forMessage) {
    TaskRecord &me = *currentRecord;
    auto &inside = Machine::Inside::of(me.machine);
    ++inside.turns;
    me.stuck = false;
    for (;;) {
        if (!me.sent.empty()) {
            runOne(inside, me);
            // The sender goes on at once; this task comes back by itself only when it has something to do.
            if (!me.sent.empty() || ready()) inside.queue(me, false);
            inside.block(me, until);
            continue;
        }
        if (forMessage) endIfAsked();
        if (ready()) return true;
        if (until && inside.clock.now() >= *until) return false;
        if (forMessage) {
            if (std::exchange(me.stuck, false))
                throw std::logic_error("All tasks wait for something that cannot come.");
            if (!std::exchange(me.waited, true)) wake(me.startedBy);
        }
        inside.block(me, until);
    }
}

} // namespace

bool waitUntil(const Condition &ready, std::optional<uint64_t> until) {
    return wait(ready, until, true);
}

void restBetweenLooks(const Condition &ready, std::optional<uint64_t> until) {
    struct Rest {
        bool &restless = currentRecord->restless;
        Rest() { restless = true; }
        ~Rest() { restless = false; }
    } rest;
    const uint64_t longest = ticksNow() + 5;
    waitUntil(ready, std::min(until.value_or(longest), longest));
}

void standStill(uint64_t milliseconds) {
    MachineClock &clock = Machine::Inside::here().clock;
    const uint64_t end = clock.now() + milliseconds;
    if (clock.manual) clock.ticks = end;
    for (uint64_t now; (now = clock.now()) < end;) {
        giveHostItsTurn();
        constexpr uint64_t step = 5;
        usleep(static_cast<useconds_t>(std::min(end - now, step) * 1000));
    }
}

void wake(Task task) {
    auto &inside = Machine::Inside::here();
    TaskRecord *record = inside.tasks.find(task.number());
    if (record && record != currentRecord) inside.queue(*record, false);
}

bool Yield() {
    TaskRecord &me = *currentRecord;
    auto &inside = Machine::Inside::of(me.machine);
    giveHostItsTurn();
    inside.wakeDue();
    if (!inside.ready.empty()) {
        inside.queue(me, false);
        inside.block(me, std::nullopt);
    }
    return wait([] { return true; }, std::nullopt, false); // does what others have sent
}

bool runInTask(Task task, const std::function<void()> &work) {
    TaskRecord &me = *currentRecord;
    if (task == me.handle) {
        work();
        return true;
    }
    auto &inside = Machine::Inside::of(me.machine);
    TaskRecord *receiver = inside.tasks.find(task.number());
    if (!receiver) return false;

    SentWork item{work, me};
    receiver->sent.push_back(&item);
    inside.queue(*receiver, true);
    TaskRecord *const before = std::exchange(me.asked, receiver);
    std::exception_ptr failure;
    while (!item.done) {
        try {
            wait([&] { return item.done; }, std::nullopt, false);
        } catch (...) {
            // Something that this task ran for another one has failed. The item must not stay behind alone.
            failure = std::current_exception();
        }
    }
    me.asked = before;
    if (failure) std::rethrow_exception(failure);
    return item.ran;
}

// ---- Beginning and end ----

namespace {

constexpr size_t stackSize = 64 << 20; // costs nothing until it is used

} // namespace

size_t hostStackLeft() {
    thread_local const char *const end = [] {
        pthread_attr_t attributes;
        void *start = nullptr;
        size_t size = 0;
        if (pthread_getattr_np(pthread_self(), &attributes) == 0) {
            pthread_attr_getstack(&attributes, &start, &size);
            pthread_attr_destroy(&attributes);
        }
        return static_cast<const char *>(start);
    }();
    return static_cast<size_t>(static_cast<const char *>(__builtin_frame_address(0)) - end);
}

TaskRecord &Machine::Inside::enter(std::unique_ptr<TaskRecord> record) {
    TaskRecord &task = *record;
    task.handle = Task(tasks.add(std::move(record)));
    running.push_back(&task);
    return task;
}

std::unique_ptr<TaskRecord> Machine::Inside::finish(TaskRecord &me) {
    while (!me.atEnd.empty()) {
        const auto work = std::move(me.atEnd.back());
        me.atEnd.pop_back();
        try {
            work();
        } catch (const std::exception &failure) {
            OutputDebugString(me.name + ": " + failure.what());
        } catch (...) { // nothing may keep the rest from being given back
        }
    }
    me.data.clear();
    for (SentWork *item : me.sent) {
        item->done = true; // without having run
        queue(item->sender, true);
    }
    wake(me.startedBy);
    std::erase(running, &me);
    if (me.ready) std::erase(ready, &me);
    return tasks.remove(me.handle.number());
}

void *Machine::Inside::threadMain(void *record) {
    TaskRecord &me = *static_cast<TaskRecord *>(record);
    auto &inside = of(me.machine);
    me.gate.pass();
    inside.take();
    currentRecord = &me;
    const auto fail = [&](const std::string &reason) {
        me.exitCode = -1;
        ++counters().faults;
        OutputDebugString(me.name + " has ended by a failure" + reason);
    };
    try {
        me.exitCode = me.main();
    } catch (const TaskEnds &end) {
        me.exitCode = end.exitCode;
    } catch (const std::exception &failure) {
        fail(std::string(": ") + failure.what());
    } catch (...) {
        fail(" of unknown kind.");
    }
    if (!me.startedBy) inside.exitCode = me.exitCode;
    std::unique_ptr<TaskRecord> own = inside.finish(me);
    currentRecord = nullptr;
    TaskRecord &heir = inside.next();
    inside.ended = std::move(own);
    heir.gate.open();
    return nullptr;
}

Task startTask(const std::string &name, std::function<int()> main) {
    TaskRecord &me = *currentRecord;
    auto &inside = Machine::Inside::of(me.machine);
    auto record = std::make_unique<TaskRecord>(me.machine);
    record->name = name;
    record->main = std::move(main);
    record->startedBy = me.handle;

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, stackSize);
    const int failure =
        pthread_create(&record->thread, &attributes, Machine::Inside::threadMain, record.get());
    pthread_attr_destroy(&attributes);
    if (failure) return Task();
    pthread_setname_np(record->thread, name.substr(0, 15).c_str());

    TaskRecord &child = inside.enter(std::move(record));
    const Task task = child.handle;
    inside.queue(child, true);
    TaskRecord *const before = std::exchange(me.asked, &child);
    wait(
        [&] {
            const TaskRecord *started = inside.tasks.find(task.number());
            return !started || started->waited;
        },
        std::nullopt, false);
    me.asked = before;
    return task;
}

bool IsTask(Task task) {
    return Machine::Inside::here().tasks.find(task.number());
}

bool waitsForAnswer(Task task) {
    const TaskRecord *record = Machine::Inside::here().tasks.find(task.number());
    return record && record->asked && record->asked->waited; // one that still starts owes no answer
}

void atTaskEnd(std::function<void()> work) {
    currentRecord->atEnd.push_back(std::move(work));
}

void endTask(int exitCode) {
    currentRecord->exitCode = exitCode;
    currentRecord->mustEnd = currentRecord->isEnding = true;
    throw TaskEnds{exitCode};
}

void endIfAsked() {
    // A destructor on the way out may still ask something; it cannot be left by an exception.
    if (currentRecord->mustEnd && !std::uncaught_exceptions()) endTask(currentRecord->exitCode);
}

bool isTaskEnding() {
    return currentRecord->isEnding;
}

void Machine::Inside::endAllTasks() {
    while (!running.empty()) {
        std::vector<Task> asked; // each may still start others
        for (TaskRecord *task : running) {
            asked.push_back(task->handle);
            task->mustEnd = true;
            queue(*task, false);
        }
        runOthers();
        if (std::ranges::all_of(asked, IsTask)) {
            OutputDebugString("A task waits inside a destructor and cannot be ended: " + running[0]->name);
            std::abort();
        }
    }
}

void Machine::Inside::runOthers() {
    TaskRecord &me = *currentRecord;
    // The baton comes back when all others wait, or earlier to do what one of them has sent.
    while (!ready.empty()) {
        TaskRecord *const before = std::exchange(whenIdle, &me);
        block(me, std::nullopt);
        whenIdle = before;
        wait([] { return true; }, std::nullopt, false);
    }
}

void giveHostItsTurn() {
    TaskRecord &me = *currentRecord;
    auto &inside = Machine::Inside::of(me.machine);
    if (!inside.host || inside.hostIsFinished || &me == &inside.outside) return;
    const uint64_t now = inside.clock.hostNow();
    constexpr uint64_t patience = 160;
    if (now - inside.lastHostTurn < hostPeriod || (inside.pictures && now - inside.pictureBegan < patience))
        return;
    inside.queue(me, true);
    inside.hostsTurn = true;
    inside.outside.gate.open();
    me.gate.pass();
    inside.take();
}

WholePicture::WholePicture() {
    auto &inside = Machine::Inside::here();
    if (!inside.pictures++) inside.pictureBegan = inside.clock.hostNow();
}

WholePicture::~WholePicture() {
    if (!--Machine::Inside::here().pictures) giveHostItsTurn();
}

bool isHostsTurn() {
    const auto &inside = Machine::Inside::here();
    return inside.host && !inside.options.headless &&
           inside.clock.hostNow() - inside.lastHostTurn >= hostPeriod;
}

} // namespace platform
