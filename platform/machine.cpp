/*
 * Ties a thread to its task, and so to a machine, through the thread-local currentRecord. TaskHere
 * sets that record for its own lifetime; machine(), taskData() and farSpace() go through it and
 * need it set. What a DataSet has made is dropped newest first.
 */
#include "platform/machine.h"

#include "platform/machine_inside.h"

#include <atomic>
#include <cassert>

namespace platform {

thread_local TaskRecord *currentRecord = nullptr;

unsigned DataSet::newSlot() {
    static std::atomic<unsigned> slots = 0;
    return slots++;
}

void DataSet::clear() {
    // An object that goes may still use older ones.
    while (!order_.empty()) {
        // Copied and popped before the drop, because a destructor may ask get() for a type that is
        // already gone and so have it made again; the loop then drops that one too.
        const Owned last = order_.back();
        order_.pop_back();
        last.drop(last.object);
        entries_[last.slot] = nullptr;
    }
}

Machine::Machine(MachineOptions options) : inside_(std::make_unique<Inside>(std::move(options))) {}

Machine::~Machine() = default;

const MachineOptions &Machine::options() const {
    return inside_->options;
}

DataSet &Machine::data() {
    return inside_->data;
}

TaskHere::TaskHere(Machine &machine) : machine_(machine) {
    assert(!currentRecord && "this thread is a task already");
    auto &tasks = Machine::Inside::of(machine).tasks;
    const uint16_t number = tasks.add(std::make_unique<TaskRecord>(machine));
    currentRecord = tasks.find(number);
    currentRecord->handle = Task(number);
}

TaskHere::~TaskHere() {
    // Must come while currentRecord is still set, since the destructors may call machine() or
    // taskData().
    currentRecord->data.clear();
    Machine::Inside::of(machine_).tasks.remove(currentRecord->handle.number());
    currentRecord = nullptr;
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

Task GetCurrentTask() {
    return currentRecord ? currentRecord->handle : Task();
}

} // namespace platform
