/*
 * Runs a machine: starts a program as a task and then, from the thread that is no task, decides
 * again and again who goes on. Ready tasks come first. When all of them wait, the host gets a turn
 * or time moves on, and when nothing more can come, the tasks are ended. The thread-local
 * currentRecord says which task and machine a thread belongs to, and the free functions at the end
 * find their data through it, so it must be set before they are used.
 */
#include "platform/machine.h"

#include "platform/clock.h"
#include "platform/files/leftovers.h"
#include "platform/host.h"
#include "platform/input.h"
#include "platform/machine/machine_inside.h"
#include "platform/modules.h"

#include <atomic>
#include <cassert>
#include <utility>

namespace platform {

[[gnu::tls_model("initial-exec")]] constinit thread_local TaskRecord *currentRecord = nullptr;

// One count for the whole process, so a slot means the same in each DataSet. It is atomic because
// machines in different threads may ask at once.
unsigned DataSet::newSlot() {
    static std::atomic<unsigned> slots = 0;
    return slots++;
}

void DataSet::clear() {
    // An object that goes may still use older ones.
    while (!order_.empty()) {
        // Taken off the list before it is dropped. If its end creates another object, that one is
        // appended and the same loop drops it. The entry is cleared only afterwards, so the object
        // can still be found while it goes.
        const Owned last = order_.back();
        order_.pop_back();
        last.drop(last.object);
        entries_[last.slot] = nullptr;
    }
}

Machine::Inside::Inside(Machine &owner, MachineOptions given) : options(std::move(given)), outside(owner) {
    // A headless machine has manual time, which starts at tick 0 and at noon on 1 January 2000,
    // whatever the host's clock says.
    clock.manual = options.headless;
    clock.begin = MachineClock::hostNow();
    clock.dateAtZero = toHostTime({2000, 1, 1, 12}) * 1000;
}

Machine::Inside &Machine::Inside::here() {
    return of(machine());
}

Machine::Machine(MachineOptions options) : inside_(std::make_unique<Inside>(*this, std::move(options))) {}

Machine::~Machine() {
    // The thread that destroys the machine acts as its outside thread, so that objects calling
    // machine() as they go get an answer.
    TaskRecord *const before = std::exchange(currentRecord, &inside_->outside);
    // Tasks go first, then the data of the outside thread, then the machine's own, which the
    // others may still use.
    inside_->endAllTasks();
    inside_->outside.data.clear(); // while machine() still answers
    inside_->data.clear();
    currentRecord = before;
}

// The host shows the screen at most once in 16 ms. Answers when it must do so again.
std::optional<uint64_t> Machine::Inside::showChanges() {
    unshown |= takeScreenChanges();
    if (unshown.empty()) return std::nullopt;
    const uint64_t now = clock.now(), next = lastShown + hostPeriod;
    // Too early: the changes stay in unshown. With the last picture at 100 and now at 110, the
    // answer is 116. Manual time does not hold pictures back.
    if (!clock.manual && now < next) return next;
    lastShown = now;
    host->show(screenSurface(), std::exchange(unshown, {}));
    return std::nullopt;
}

void Machine::Inside::serveHost() {
    if (hostIsFinished) return;
    lastHostTurn = MachineClock::hostNow();
    const std::optional<uint64_t> nextShow = showChanges();
    // With tasks ready the host may only look, so it is told to be back at once. Otherwise it may
    // wait until the next task is due, or without limit if there is none.
    std::optional<uint64_t> until = ready.empty() ? nextDue() : clock.now();
    // A picture held back by showChanges may be due before any task.
    if (nextShow && (!until || *nextShow < *until)) until = nextShow;
    hostIsFinished = !host->serve(until);
    if (hostIsFinished) // run() may still be waiting for one that works on since its start
        for (TaskRecord *const task : running) task->mustEnd = true;
    constexpr uint64_t period = 500; // a program at work may have something else to look after
    const uint64_t now = MachineClock::hostNow();
    // Read once, so that the function tested is also the one called, even if interrupt changes
    // meanwhile.
    if (const Notice notice = interrupt; notice && (wantsToInterrupt() || now - lastNotice >= period)) {
        lastNotice = now;
        notice();
    }
    // Time has passed while the host waited, so tasks may be due now.
    wakeDue();
}

int Machine::run(const std::string &program, const std::string &commandLine, int show, Host *host) {
    Inside &inside = *inside_;
    // Puts the machine back when run is left by any way, including the exceptions of a failed
    // start or a failing host. The thread's earlier record is remembered for the same reason.
    const struct Running {
        ~Running() { // also when the host fails, which nobody may call then
            inside.host = nullptr;
            inside.whenIdle = nullptr;
            currentRecord = before;
        }
        Inside &inside;
        TaskRecord *const before;
    } running{inside, std::exchange(currentRecord, &inside.outside)};
    inside.whenIdle = &inside.outside;
    inside.host = host;
    inside.hostIsFinished = false;
    inside.lastHostTurn = MachineClock::hostNow();
    // Remains the answer if no task sets another.
    inside.exitCode = -1;
    if (WinExec(program + ' ' + commandLine, show) < lowestModule)
        throw std::runtime_error(program + " cannot be started.");
    // The order of the cases counts: a finished host ends everything even if tasks are ready, and
    // the host or the clock gets a turn only when none is.
    while (!inside.running.empty()) {
        if (inside.hostIsFinished)
            inside.endAllTasks();
        else if (!inside.ready.empty())
            inside.block(inside.outside, std::nullopt);
        else if (host)
            inside.serveHost(); // all tasks wait
        else if (inside.nextDue() && inside.timeMoves())
            inside.idle();
        else
            inside.endAllTasks(); // nothing can ever come
    }
    // Reached only when no exception has left the loop, so a host that failed is not told to
    // leave.
    if (host) host->leave();
    return inside.exitCode;
}

const MachineOptions &Machine::options() const {
    return inside_->options;
}

DataSet &Machine::data() {
    return inside_->data;
}

// Makes the current thread a task of the machine until this object goes. A machine can have only
// one such thread at a time.
TaskHere::TaskHere(Machine &machine) : machine_(machine) {
    auto &inside = Machine::Inside::of(machine);
    assert(!inside.testing && "another thread is this machine's first task");
    inside.testing = &inside.enter(std::make_unique<TaskRecord>(machine));
    inside.testing->name = "main";
    before_ = std::exchange(currentRecord, inside.testing);
}

TaskHere::~TaskHere() {
    auto &inside = Machine::Inside::of(machine_);
    // Held until the end of this destructor, so currentRecord is changed before the record is
    // freed.
    const auto record = inside.finish(*currentRecord);
    inside.testing = nullptr;
    currentRecord = before_;
}

void endWithoutDesktop() {
    if (currentRecord) {
        auto &inside = Machine::Inside::here();
        inside.hostIsFinished = true;
        inside.endAllTasks();
    }
    removeLeftovers();
    // Leaves without running destructors of statics or exit handlers, so tasks and leftovers must
    // be dealt with before.
    std::_Exit(1);
}

// A host is set only while run() is at work, so a machine is also unseen before and after it.
bool isUnseen() {
    return machine().options().headless || !Machine::Inside::here().host;
}

bool movesWindows() {
    // isUnseen comes first because there may be no host to ask.
    return !isUnseen() && Machine::Inside::here().host->movesWindows();
}

bool showsIcons() {
    return !isUnseen() && Machine::Inside::here().host->showsIcons();
}

Machine &machine() {
    assert(currentRecord && "only tasks use the machine");
    return currentRecord->machine;
}

DataSet &taskData() {
    assert(currentRecord && "only tasks use the machine");
    return currentRecord->data;
}

FarSpace &farSpace() {
    return Machine::Inside::of(machine()).farSpace;
}

// Unlike its neighbours, this may be called outside any machine, and answers a null task there.
Task GetCurrentTask() {
    return currentRecord ? currentRecord->handle : Task();
}

} // namespace platform
