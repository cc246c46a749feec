// What a machine consists of, for the files of the platform layer that run it: machine.cpp and tasks.cpp.
#pragma once

#include "platform/far_space.h"
#include "platform/handle_table.h"
#include "platform/machine.h"

namespace platform {

struct TaskRecord {
    Machine &machine;
    Task handle;
    DataSet data;
};

struct Machine::Inside {
    explicit Inside(MachineOptions given) : options(std::move(given)) {}

    static Inside &of(Machine &machine) { return *machine.inside_; }

    MachineOptions options;
    FarSpace farSpace; // before the libraries' data, which may refer to it until they go
    DataSet data;
    HandleTable<TaskRecord> tasks;
};

// The task, or the machine's own thread, that runs in this thread. Null outside any machine.
extern thread_local TaskRecord *currentRecord;

} // namespace platform
