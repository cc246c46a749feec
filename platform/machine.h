// The machine: one screen, one clock, one file system view, one set of tasks. Nothing of ours is a global
// variable; everything hangs on a Machine, so a test can make one, use it and drop it.
//
// Tasks are threads that hand on a baton: exactly one runs at a time, and it hands over only inside message
// calls, waits, yields and sends to other tasks. So no caller needs a lock.
#pragma once

#include "platform/geometry.h"
#include "platform/handles.h"

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace platform {

// Objects of any type, one of each, made on first use and dropped in reverse order.
class DataSet {
public:
    DataSet() = default;
    ~DataSet() { clear(); }
    DataSet(const DataSet &) = delete;
    DataSet &operator=(const DataSet &) = delete;

    template<class T>
    T &get() {
        const unsigned slot = slotOf<T>;
        if (slot < entries_.size() && entries_[slot]) return *static_cast<T *>(entries_[slot]);
        return make<T>(slot);
    }
    void clear();

private:
    struct Owned {
        unsigned slot;
        void *object;
        void (*drop)(void *);
    };
    static unsigned newSlot();
    template<class T>
    inline static const unsigned slotOf = newSlot();

    template<class T>
    T &make(unsigned slot) {
        auto object = std::make_unique<T>(); // may itself ask for other types
        if (slot >= entries_.size()) entries_.resize(slot + 1);
        order_.push_back({slot, object.get(), [](void *made) { delete static_cast<T *>(made); }});
        entries_[slot] = object.get();
        return *object.release();
    }

    std::vector<void *> entries_;
    std::vector<Owned> order_;
};

enum class ScreenFormat { trueColour, palette, monochrome };

struct MachineOptions {
    bool headless = true; // no host window; the clock is set and moved by hand
    Size screen = {1024, 768};
    ScreenFormat format = ScreenFormat::trueColour;
    bool testFont = false;       // every font is the built-in one of 8 x 16 pixels
    bool testFontScales = false; // and follows the height that is asked for
    std::string root = "/";      // host folder that is drive C:
    std::string settings; // host folder of the ini files; empty: the user's own, or a fresh one when headless
    std::string temporary; // host folder of temporary files; empty: a fresh one
};

class Host; // platform/host.h

class Machine {
public:
    explicit Machine(MachineOptions options = {});
    ~Machine(); // ends all tasks first
    Machine(const Machine &) = delete;
    Machine &operator=(const Machine &) = delete;

    const MachineOptions &options() const;
    DataSet &data();

    // Runs a program of ours (see platform/modules.h) and all that it starts, until no task is left. The
    // calling thread is no task; it serves the host meanwhile, if there is one. Answers the exit code of the
    // first program, and throws when that could not be started.
    int run(const std::string &program, const std::string &commandLine, int show = 1, Host *host = nullptr);

    struct Inside;

private:
    friend struct Inside;
    std::unique_ptr<Inside> inside_;
};

// Makes the calling thread a task of the machine for as long as the object lives: tests and console programs
// use the whole system from their own main function in this way.
class TaskHere {
public:
    explicit TaskHere(Machine &machine);
    ~TaskHere();
    TaskHere(const TaskHere &) = delete;
    TaskHere &operator=(const TaskHere &) = delete;

private:
    Machine &machine_;
    struct TaskRecord *before_; // the thread may be a task of another machine already
};

// The machine of the running task. There must be one.
Machine &machine();
// Data of the running task.
DataSet &taskData();

// A library's data: one T for each machine.
template<class T>
T &shared() {
    return machine().data().get<T>();
}
// A program's data: one T for each task.
template<class T>
T &own() {
    return taskData().get<T>();
}

} // namespace platform
