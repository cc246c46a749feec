/*
 * Keeps the hooks of all tasks and calls them for events, the newest first. callHooks starts the
 * chain with one hook; older ones run only if that hook calls CallNextHookEx, otherwise its own
 * answer stands. The table owns the records, order gives their sequence, and callers is a stack
 * that is filled while hooks run. As long as it is, removed hooks are only marked.
 */
#include "platform/handle_table.h"
#include "platform/machine.h"
#include "platform/windows/hook_list.h"

#include <algorithm>

namespace platform {
namespace {

struct HookRecord {
    int kind;
    HookProcedure procedure;
    Task task;            // whose events it sees; 0: all
    bool removed = false; // it may still run
};

struct Hooks {
    HandleTable<HookRecord> table;
    std::vector<uint16_t> order; // newest first
    std::vector<Task> callers;   // whose events the running hooks see
};

Hooks &hooks() {
    return shared<Hooks>();
}

// Removed hooks stay in the list while any hook runs, so that they can still ask the next one.
void removeIf(const std::function<bool(const HookRecord &)> &condition) {
    Hooks &all = hooks();
    all.table.forEach([&](uint16_t, HookRecord &hook) { hook.removed |= condition(hook); });
    if (!all.callers.empty()) return;
    std::erase_if(all.order, [&](uint16_t number) {
        // The number leaves the list only together with its record, so each number in order can be
        // looked up without a check.
        return all.table.find(number)->removed && all.table.remove(number);
    });
}

// Calls the first hook of the kind from a place in the list on.
LResult callFrom(size_t position, int kind, int code, WParam wParam, LParam lParam) {
    Hooks &all = hooks();
    // The innermost running call decides whose events these are, also for hooks reached through
    // CallNextHookEx.
    const Task caller = all.callers.back();
    for (; position < all.order.size(); ++position) {
        const HookRecord &hook = *all.table.find(all.order[position]);
        if (hook.kind != kind || hook.removed || (hook.task && hook.task != caller)) continue;
        // A copy is called, so the procedure may set or remove hooks, its own included, while it
        // runs.
        const HookProcedure procedure = hook.procedure;
        return procedure(code, wParam, lParam);
    }
    return 0;
}

} // namespace

Hook SetWindowsHookEx(int kind, HookProcedure procedure, Module, Task task) {
    if ((kind != WH_KEYBOARD && kind != WH_CBT && kind != WH_MOUSE) || !procedure) return {};
    Hooks &all = hooks();
    const uint16_t number =
        all.table.add(std::make_unique<HookRecord>(HookRecord{kind, std::move(procedure), task}));
    if (number) all.order.insert(all.order.begin(), number);
    return Hook(number);
}

bool UnhookWindowsHookEx(Hook hook) {
    const HookRecord *record = hooks().table.find(hook.number());
    // A hook that is marked but not yet swept counts as gone, so a second call gives false.
    if (!record || record->removed) return false;
    removeIf([&](const HookRecord &each) { return &each == record; });
    return true;
}

LResult CallNextHookEx(Hook hook, int code, WParam wParam, LParam lParam) {
    Hooks &all = hooks();
    const HookRecord *record = all.table.find(hook.number());
    // The place is searched by number each time, because a hook set meanwhile goes to the front
    // and shifts the others.
    const auto place = std::find(all.order.begin(), all.order.end(), hook.number());
    if (!record || place == all.order.end() || all.callers.empty()) return 0;
    return callFrom(static_cast<size_t>(place - all.order.begin()) + 1, record->kind, code, wParam, lParam);
}

LResult callHooks(int kind, int code, WParam wParam, LParam lParam) {
    Hooks &all = hooks();
    if (all.order.empty()) return 0;
    struct Running {
        Hooks &all;
        explicit Running(Hooks &given) : all(given) { all.callers.push_back(GetCurrentTask()); }
        // Runs also when a procedure throws. The condition marks nothing new; once the outermost
        // call has ended, this sweeps out what was marked meanwhile.
        ~Running() {
            all.callers.pop_back();
            removeIf([](const HookRecord &) { return false; });
        }
    } running(all);
    return callFrom(0, kind, code, wParam, lParam);
}

void removeHooks(Task task) {
    // What counts is the task that the procedure belongs to, not the one whose events it sees.
    removeIf([&](const HookRecord &hook) { return hook.procedure.owner() == task; });
}

} // namespace platform
