// What a machine consists of, for the files of the platform layer that run it: machine.cpp, tasks.cpp and
// clock.cpp. Only the thread that holds the baton touches any of it.
#pragma once

#include "platform/boxes.h"
#include "platform/far_space.h"
#include "platform/handle_table.h"
#include "platform/machine.h"
#include "platform/machine/gate.h"

#include <deque>
#include <exception>
#include <functional>
#include <optional>
#include <string>

#include <pthread.h>

namespace platform {

// Work that one task runs for another. It lives on the sender's stack, so the sender stays until it is done.
struct SentWork {
    const std::function<void()> &work;
    struct TaskRecord &sender;
    bool done = false, ran = false;
};

constexpr uint64_t hostPeriod = 16; // milliseconds between two turns of the host, and two pictures

// A thread of the machine: a task, or, without a handle, the thread that made or runs the machine.
struct TaskRecord {
    explicit TaskRecord(Machine &owner) : machine(owner) {}

    Machine &machine;
    Task handle;
    DataSet data;
    std::vector<std::function<void()>> atEnd;
    std::deque<SentWork *> sent;

    Gate gate;                     // opens when the baton is given to this thread
    bool ready = false;            // stands in the machine's queue of tasks that have work
    std::optional<uint64_t> until; // while it waits: when it wants the baton in any case
    TaskRecord *asked = nullptr;   // the task whose answer it waits for
    bool waited = false;           // has reached its first wait for a message
    bool restless = false;         // waits only between two looks
    bool mustEnd = false;          // its next wait throws TaskEnds
    bool isEnding = false;         // which has been thrown
    bool stuck = false;            // its next wait throws, since nothing can end it

    std::string name;
    std::function<int()> main;
    Task startedBy;
    int exitCode = 0;
    pthread_t thread{};
};

// Host time, or time that only tests and scenarios move.
struct MachineClock {
    bool manual = false, jumps = false;
    uint64_t ticks = 0;     // manual
    int64_t dateAtZero = 0; // manual: milliseconds since 1970 at tick 0
    uint64_t begin = 0;     // host: its own milliseconds at tick 0
    unsigned looks = 0;     // manual: in vain, since a task last waited

    uint64_t now() const { return manual ? ticks : hostNow() - begin; }
    static uint64_t hostNow();
};

struct Machine::Inside {
    Inside(Machine &owner, MachineOptions given);

    static Inside &of(Machine &machine) { return *machine.inside_; }
    static Inside &here();

    MachineOptions options;
    MachineClock clock;
    FarSpace farSpace; // before the libraries' data, which may refer to it until they go
    DataSet data;

    TaskRecord outside; // the thread that made the machine, while it is no task
    HandleTable<TaskRecord> tasks;
    std::vector<TaskRecord *> running; // the same tasks, close together
    std::deque<TaskRecord *> ready;
    TaskRecord *whenIdle = nullptr;    // gets the baton when all others wait
    TaskRecord *testing = nullptr;     // the thread of a TaskHere
    std::unique_ptr<TaskRecord> ended; // its thread is about to finish, and whoever runs next joins it
    Host *host = nullptr;
    bool hostsTurn = false; // a task has handed over only for the host's sake
    bool hostIsFinished = false;
    std::atomic<Notice> interrupt = nullptr; // see input.h
    int exitCode = 0;                        // of the program that run() started
    uint64_t lastHostTurn = 0;               // host time
    uint64_t lastNotice = 0;
    uint64_t lastShown = 0;
    unsigned pictures = 0;     // that are being painted and shall be seen whole
    uint64_t pictureBegan = 0; // the outermost: host time
    Boxes unshown;
    uint64_t turns = 1; // of message loops: whenever a task looks for something new

    TaskRecord &enter(std::unique_ptr<TaskRecord> record);
    std::unique_ptr<TaskRecord> finish(TaskRecord &me); // in its own thread
    void endAllTasks();                                 // in the thread that is no task
    static void *threadMain(void *record);

    void queue(TaskRecord &task, bool first);
    void block(TaskRecord &me, std::optional<uint64_t> until);
    void runOthers();       // until all of them wait
    void idle();            // all tasks wait, and only time can bring something
    bool timeMoves() const; // by itself, while all tasks wait
    void serveHost();       // in the thread that is no task
    std::optional<uint64_t> showChanges();
    std::optional<uint64_t> nextDue() const; // the first time that a waiting task waits for
    void wakeDue();
    TaskRecord &next(); // who gets the baton now
    void take();        // the baton has come
};

// The task, or the machine's own thread, that runs in this thread. Null outside any machine.
// Nearly every call asks for it. The platform is loaded with the program, so its place in the thread is
// fixed.
[[gnu::tls_model("initial-exec")]] extern constinit thread_local TaskRecord *currentRecord;

} // namespace platform
