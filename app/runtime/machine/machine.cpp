// How handlers are entered and left, and what becomes of a statement that fails.
#include "app/runtime/builtins.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/machine_inside.h"

#include "app/runtime/shell.h"
#include "data/builtins.h"
#include "data/lookup.h"
#include "engine/clients/object_texts.h"
#include "engine/scripts/breakpoints.h"
#include "platform/input.h"
#include "platform/tasks.h"

#include <algorithm>
#include <ranges>

namespace app {

namespace builtin = data::builtin;

using data::Opcode;
using engine::Value;

namespace {

// Runs that nest also use the host's stack: routines, the engine, dialogs.
constexpr size_t leastHostStack = 256 << 10;

// The decoded handlers of one compiled script.
struct DecodedScript : engine::CodeImage::Decoded {
    explicit DecodedScript(const engine::Reference &holder) : holder(holder) {}

    const engine::Reference holder; // the object whose script it is
    // By their offsets, the newest last: with breakpoints a handler is made anew, and the old one may still
    // run.
    std::vector<std::pair<uint16_t, std::unique_ptr<DecodedHandler>>> handlers;
};

} // namespace

Machine::Machine(Runtime &runtime)
    : routines(routineTable(runtime.features)), quickRoutines(routinesThatOnlyChange()), runtime_(runtime),
      activations_(std::make_unique<Activation[]>(engine::mostFrames + 1)), top_(activations_.get()),
      eventsBegin_(top_) {
    std::ranges::fill(systemValues, engine::nullValue);
    platform::noticeInterruptions(interruptScripts);
}
Machine::~Machine() = default;

// As breakpoints name it.
static uint16_t hashOf(const DecodedHandler &handler) {
    return static_cast<uint16_t>(data::nameHash(handler.name) + handler.kind);
}

uint32_t reachBreakpoint(Runtime &runtime, const std::byte *, unsigned) {
    const Activation &running = *runtime.machine->running();
    const DecodedHandler &handler = *running.code;
    const uint16_t position = handler.stored().steps[handler.stepOfCell(running.at)].offset;
    engine::tellBreakpoint(runtime.machine->holderOf(handler), hashOf(handler), position);
    return 0;
}

const DecodedHandler *Machine::decoded(const FoundHandler &found) {
    engine::CodeImage &script = *found.script;
    if (!script.decoded) script.decoded = std::make_unique<DecodedScript>(found.holder);
    auto &handlers = static_cast<DecodedScript &>(*script.decoded).handlers;
    const auto known = std::ranges::find(handlers | std::views::reverse, found.offset,
                                         [](const auto &entry) { return entry.first; });
    std::vector<uint16_t> breakpoints;
    if (known != handlers.rend()) {
        breakpoints = armedBreakpoints(found.holder, hashOf(*known->second));
        if (known->second->breakpoints == breakpoints) return known->second.get();
    }

    const std::span<const std::byte> bytes = script.bytes();
    try {
        if (found.offset + sizeof(data::HandlerImage) > bytes.size())
            throw DecodingFailure{"no such handler", 0};
        const auto *image = reinterpret_cast<const data::HandlerImage *>(&bytes[found.offset]);
        auto handler = decode(*this, script, *image, bytes.size() - found.offset - sizeof *image, nullptr,
                              std::move(breakpoints));
        const bool isNew = known == handlers.rend();
        handlers.emplace_back(found.offset, std::move(handler));
        return isNew ? decoded(found)
                     : handlers.back().second.get(); // now its name is known, and so are they
    } catch (const DecodingFailure &) {
        engine::CDBSETPLERR(runtime_.call, errorNumber::damagedScript);
        return nullptr;
    }
}

engine::Reference Machine::holderOf(const DecodedHandler &handler) const {
    return static_cast<const DecodedScript &>(*handler.image->decoded).holder;
}

// ---- Runs ----

// Leaves the handlers of a run, however it ends.
class Machine::Unwinding {
public:
    explicit Unwinding(Machine &machine)
        : machine(machine), top(machine.top_), frame(machine.runtime_.call.frame) {}
    ~Unwinding() {
        engine::CallRecord &call = machine.runtime_.call;
        while (machine.top_ != top) machine.top_--->texts.reset();
        while (newestFrame(*call.heap) > frame) HEAPRELEASEFRAME(*call.heap);
        call.frame = frame;
    }
    Unwinding(const Unwinding &) = delete;
    Unwinding &operator=(const Unwinding &) = delete;

private:
    Machine &machine;
    Activation *const top;
    const uint16_t frame;
};

Value Machine::run(const DecodedHandler &handler, std::span<const Value> arguments, Origin origin) {
    const Activation *const before = running();
    // Behind everything that the running handler may use.
    std::byte *at = runtime_.stack + 0x10000;
    if (before) at = before->frame - before->code->room;
    at -= arguments.size_bytes();
    if (at - runtime_.stack < DecodedHandler::leastRoom || platform::hostStackLeft() < leastHostStack) {
        refuseCall(errorNumber::tooDeeplyNested);
        return engine::nullValue;
    }
    std::ranges::copy(std::as_bytes(arguments), at);

    const engine::Reference viewer(CDBREFVALUE(systemValueAt(systemValue::context)));
    Value answer = engine::nullValue;
    using RunEnd = ScriptErrors::RunEnd;
    RunEnd end = RunEnd::regular;
    try {
        const Unwinding unwinding(*this);
        if (enter(handler, at, static_cast<unsigned>(arguments.size_bytes()), nullptr)) {
            top_->origin = origin;
            answer = interpret();
        }
    } catch (const ScriptAbort &) {
        end = runtime_.errors.breaksToSystem ? RunEnd::breakToSystem : RunEnd::error;
        // It may have been at work in another viewer. Who has sent the message goes on where it was.
        if (viewer && isInScript()) changeSystemValue(systemValue::context, viewer);
    }
    if (!isInScript()) endEvent();
    runtime_.errors.lastRun = end;
    return answer;
}

// The outermost handler of an event has ended.
void Machine::endEvent() {
    runtime_.errors.leavesAll = runtime_.errors.breaksToSystem = false;
    runtime_.hasSelectedObjects = runtime_.switches.suspendsMessages = false;
    runtime_.offeredPassword.clear();
    if (runtime_.call.error.kind == engine::ScriptError::Kind::silent) ResetScriptError(runtime_);
    showChanges();
    runtime_.shell.scriptsHaveEnded(runtime_);
}

Value Machine::run(const FoundHandler &found, const Message &message, std::span<const Value> arguments) {
    const DecodedHandler *const handler = decoded(found);
    if (!handler) return engine::nullValue;
    setSystemValue(systemValue::self, found.self());
    setSystemValue(systemValue::target, message.target);
    return run(*handler, arguments, message.origin);
}

// Scripts that call each other without end would try again on each level, so all of them end.
bool Machine::refuseCall(uint16_t error) {
    runtime_.errors.leavesAll = isInScript();
    engine::CDBSETPLERR(runtime_.call, error);
    return false;
}

std::vector<Value> Machine::arguments() const {
    std::vector<Value> values;
    const Activation *const handler = running();
    if (!handler) return values;
    constexpr unsigned setHandler = 2;
    for (unsigned at = handler->handler->kind == setHandler ? valueBytes : 0; at < handler->argumentBytes;
         at += valueBytes)
        values.push_back(sound(runtime_, get<Value>(handler->frame + linkBytes + at)));
    return values;
}

// ---- Calls out of the loop ----

uint32_t Machine::callOut(Adapter *routine, const std::byte *arguments, int size) {
    if (wantsCollection(*runtime_.call.heap)) [[unlikely]]
        collect();
    if (screenWaits && !std::ranges::binary_search(quickRoutines, routine)) [[unlikely]]
        showChanges();
    return routine(runtime_, arguments, static_cast<unsigned>(size));
}

bool Machine::mayScreenWait() const {
    if (isShowingChanges_ || !isInScript() || !top_->at) return false;
    const Cell &cell = *top_->at;
    switch (cell.operation) {
    case Operation::callRoutine:
    case Operation::callRoutineWord:
    case Operation::callRoutineLong:
        if (!std::ranges::binary_search(quickRoutines, cell.adapter)) return false;
        break;
    case Operation::callNamed:
        if (cell.message->kind != static_cast<uint8_t>(MessageKind::set)) return false;
        break;
    default: return false;
    }
    return !platform::isHostsTurn();
}

void Machine::showChanges() {
    if (!std::exchange(screenWaits, false)) return;
    isShowingChanges_ = true;
    runtime_.shell.showChanges();
    isShowingChanges_ = false;
}

void Machine::heedUser() {
    showChanges();
    const platform::Interruption wish =
        runtime_.shell.scriptWorksOn(runtime_) ? platform::takeInterruption() : platform::Interruption::close;
    if (wish == platform::Interruption::none || !runtime_.shell.askToStopScript(runtime_, wish)) return;
    runtime_.errors.leavesAll = true;
    engine::setSilentError(runtime_.call);
    throw ScriptAbort();
}

// ---- Statements that fail ----

// `isObject(button "x")` wants to know whether there is such a button, so it is no error that there is none:
// the call gets null in place of the reference that can't be made. Null: no such call waits for it.
const Cell *Machine::answerThatObjectIsMissing() {
    if (!engine::saysThatObjectIsMissing(runtime_.call.error.number)) return nullptr;
    const Activation &top = *top_;
    const data::CheckedCode &stored = top.code->stored();
    int32_t least = INT32_MAX; // the depth to which the stack has fallen behind the reference
    for (size_t step = top.code->stepOfCell(top.at) + 1; step < stored.steps.size(); ++step) {
        const int32_t depth = stored.depths[step];
        least = std::min(least, depth);
        if (least <= 0) return nullptr;
        const data::CodeStep &code = stored.steps[step];
        if (code.opcode() != Opcode::OP_CALL_BUILTIN_B_WORD || code.operands[0] != builtin::isObject)
            continue;
        if (least < depth) return nullptr; // it asks about something else
        engine::CDBRESETPLERR(runtime_.call);
        put(top.frame - top.code->frameBytes - depth, engine::nullValue);
        return &top.code->cells[top.code->cellOfStep[step]];
    }
    return nullptr;
}

const Cell *Machine::recover() {
    if (const Cell *const call = answerThatObjectIsMissing()) return call;
    if (wantsCollection(*runtime_.call.heap)) collect(); // the error needs some memory, too
    HandlePendingScriptError(runtime_);
    for (;;) {
        Activation &top = *top_;
        const DecodedHandler &code = *top.code;
        const data::CheckedCode &stored = code.stored();
        const size_t next = stored.nextStatement(code.stepOfCell(top.at));
        if (next < stored.steps.size()) {
            const int32_t depth = stored.depths[next];
            if (depth > 0 && stored.steps[next].opcode() != Opcode::OP_POP_SYSVALUE)
                put(top.frame - code.frameBytes - depth, engine::nullValue); // what the handler answers
            return &code.cells[code.cellOfStep[next]];
        }
        // An expression that was evaluated for a statement: that one has failed.
        if (!top.texts || top.texts->running.empty()) return nullptr;
        top.at = top.texts->running.back().host;
        leaveText(top);
    }
}

// ---- Texts that run in the frame of a handler ----

void Machine::leaveText(Activation &top) {
    auto &running = top.texts->running;
    running.pop_back();
    top.code = running.empty() ? top.handler : running.back().code.get();
}

const Cell *Machine::jumpTo(const Cell *from, platform::FarAddress target) {
    Activation &top = *top_;
    const int32_t taken = top.code->frameBytes + from->c;
    const auto cellAt = [&](const DecodedHandler &code) -> const Cell * {
        if (target < code.start || target >= code.end()) return nullptr;
        const data::CheckedCode &stored = code.stored();
        const size_t step = stored.find(target.value - code.start.value);
        if (step == stored.steps.size() || code.frameBytes + stored.depths[step] != taken) return nullptr;
        return &code.cells[code.cellOfStep[step]];
    };
    if (const Cell *const cell = cellAt(*top.code)) return cell;
    if (top.texts && !top.texts->running.empty()) {
        auto &running = top.texts->running;
        // Into a text that has just been brought, or back to what surrounds this one.
        if (running.back().code.get() != top.code) {
            running.back().host = from;
            top.code = running.back().code.get();
            if (const Cell *const cell = cellAt(*top.code)) return cell;
        }
        leaveText(top);
        if (const Cell *const cell = cellAt(*top.code)) return cell;
    }
    engine::CDBSETPLERR(runtime_.call, errorNumber::damagedScript);
    return nullptr;
}

// ---- System values and variables ----

SystemVariable *Machine::variableAt(VariableSite &site) {
    if (!site.variable || site.generation != runtime_.variables.generation()) {
        site.variable = runtime_.variables.find(runtime_, site.name, site.initial);
        site.generation = runtime_.variables.generation();
    }
    return site.variable;
}

Value Machine::currentObject() const {
    const Value page = runtime_.call.editsBackground ? runtime_.call.background : runtime_.call.page;
    return page ? page : engine::nullValue;
}

void Machine::changeSystemValue(int index, Value value) {
    // Scripts go on in another viewer, and later back in the one that was current, unless it has been closed.
    if (index == systemValue::window || index == systemValue::context) {
        const bool isBack = index == systemValue::context, hadError = static_cast<bool>(runtime_.call.error);
        if (!runtime_.shell.selectViewer(runtime_, value) && isBack && !hadError)
            CDBRESETPLERR(runtime_.call);
        return;
    }
    if (value.isEngineReference()) value = engine::CDBREFVALUE(value);
    engine::CDBDEREFVALUE(std::exchange(systemValues[index], value));
}

} // namespace app
