/*
 * Brings messages to handlers and turns the way a run has ended into an answer. tell and ask check
 * that the viewer has a book and the receiver exists, then go through deliver, which makes the
 * viewer current, runs the machine and reports a pending error. The end of a run is kept in
 * runtime.errors.lastRun, so callers who judge by it set it to regular first. ScriptPause puts the
 * flags of a waiting script aside while other events run, and gives them back at its end.
 */
#include "app/shell/messages.h"

#include "app/runtime/script_errors.h"
#include "app/shell/input/focus.h"
#include "app/shell/viewers/painting.h"
#include "engine/clients/after_call.h"
#include "engine/status.h"
#include "engine/values/conversion.h"

namespace app {

using engine::Value;

// Uses a call record of its own, so the query leaves the status of a running script alone. Just
// the two "not found" answers count as gone; after another failure the object is taken to be
// there.
bool isThere(Value object) {
    engine::CallRecord own;
    if (object.isEngineReference()) CDBQUERYVALUE(own, object);
    return object.isEngineReference() && own.status != engine::status::objectNotFound &&
           own.status != engine::status::pageNotFound;
}

namespace {

// Nobody is told of a window whose book has just been closed.
bool mayHear(const Program &program, const Viewer &viewer, Value receiver) {
    return !program.leaving.isByForce && viewer.book && isThere(receiver);
}

struct Outcome {
    Value answer;
    bool hasFailed, endsAll;
};

Outcome deliver(Program &program, Viewer &viewer, MessageKind kind, uint16_t message, Value receiver,
                std::span<const Value> arguments) {
    Runtime &runtime = program.runtime;
    const engine::Reference kept(engine::CDBREFVALUE(receiver)); // a handler may go elsewhere
    const CurrentViewer current(program.viewers, viewer);
    const EndingPutOff others(runtime);
    const Value answer =
        runtime.machine->send({.kind = kind, .number = message, .receiver = kept}, arguments);
    // Read before the error is reported and written back after it, so that callers see how the
    // handler ended and not what the reporting left.
    const ScriptErrors::RunEnd end = runtime.errors.lastRun;
    const bool endsAll = runtime.call.error.kind == engine::ScriptError::Kind::silent;
    const bool hasFailed = runtime.call.error || end != ScriptErrors::RunEnd::regular;
    if (runtime.call.error) ReportPendingScriptError(runtime);
    runtime.errors.lastRun = end;
    return {answer, hasFailed, endsAll};
}

} // namespace

bool tell(Program &program, Viewer &viewer, uint16_t message, Value receiver,
          std::span<const Value> arguments) {
    if (engine::isCallRunning()) {
        // The engine is not entered again while a call runs. Receiver and arguments are copied,
        // because the caller's span may be gone by then; program and viewer are held by reference
        // and must outlive the call. Whether the receiver still exists is checked when the message
        // is really sent.
        engine::afterCall([&program, &viewer, message,
                           object = engine::Reference(engine::CDBREFVALUE(receiver)),
                           given = std::vector(arguments.begin(), arguments.end())] {
            tell(program, viewer, message, object, given);
        });
        // Nothing has run yet, so this says no more than that nothing has been ended so far.
        return true;
    }
    // What was under the mouse, or had the focus, may have been deleted since.
    return !mayHear(program, viewer, receiver) ||
           !deliver(program, viewer, MessageKind::send, message, receiver, arguments).endsAll;
}

bool isTrue(engine::CallRecord &call, Value answer) {
    const engine::TryOnly attempt(call);
    return VALUEAS(call, engine::keywordType::bool_, answer) == Value::boolean(true);
}

std::optional<bool> ask(Program &program, Viewer &viewer, uint16_t message, Value receiver,
                        std::span<const Value> arguments) {
    if (!mayHear(program, viewer, receiver)) return std::nullopt;
    // Left from an earlier run, another value could pass for a failure of this one. Unlike tell,
    // the question isn't put off during an engine call, as the caller needs the answer now.
    program.runtime.errors.lastRun = ScriptErrors::RunEnd::regular;
    const Outcome outcome = deliver(program, viewer, MessageKind::get, message, receiver, arguments);
    if (outcome.hasFailed) return std::nullopt;
    return isTrue(program.runtime.call, outcome.answer);
}

bool tellLeft(Program &program, Viewer &viewer, uint16_t message, Value receiver) {
    // Works as a stack of what is being told. If a handler for leaving a page goes elsewhere, the
    // nested call finds the same message and object here and returns true at once. Nested calls
    // remove their own entries, so pop_back takes the one pushed here.
    std::vector<Viewer::LeftObject> &left = viewer.leftObjects;
    const auto isTold = [&](const Viewer::LeftObject &other) {
        return other.message == message && isSame(other.object, receiver);
    };
    if (std::ranges::any_of(left, isTold)) return true;
    left.push_back({message, engine::Reference(engine::CDBREFVALUE(receiver))});
    program.runtime.errors.lastRun = ScriptErrors::RunEnd::regular;
    const bool goesOn = tell(program, viewer, message, receiver);
    left.pop_back();
    return goesOn && program.runtime.errors.lastRun != ScriptErrors::RunEnd::breakToSystem;
}

// Most flags are exchanged for their neutral value, so events during the pause start without them;
// the screen lock is merely noted. isScript_ is read before waiting_ exists, while the machine
// still tells of the script that is about to wait.
ScriptPause::ScriptPause(Program &program)
    : program_(program), current_(program.viewers.current()),
      isScript_(program.runtime.machine->isInScript()),
      hasSelectedObjects_(std::exchange(program.runtime.hasSelectedObjects, false)),
      suspendsMessages_(std::exchange(program.runtime.switches.suspendsMessages, false)),
      locksScreen_(program.locksScreen), leavesAll_(std::exchange(program.runtime.errors.leavesAll, false)),
      breaksToSystem_(std::exchange(program.runtime.errors.breaksToSystem, false)),
      endsLater_(std::exchange(program.runtime.errors.endsLater, false)),
      errorInstead_(std::exchange(program.errorInstead, nullptr)) {
    waiting_.emplace(*program.runtime.machine);
    program.showChanges(); // also what a command has only begun to change
}

ScriptPause::~ScriptPause() {
    // The script stops waiting before its flags return, so they are restored to a machine that is
    // back in its old state.
    waiting_.reset();
    program_.runtime.errors.leavesAll = leavesAll_;
    program_.runtime.errors.breaksToSystem = breaksToSystem_;
    program_.runtime.errors.endsLater = endsLater_;
    program_.errorInstead = errorInstead_;
    program_.leaving.goneSince.reset(); // there was a window meanwhile
    // The error flags go back in either case; viewer, selection and lock matter to a waiting
    // script alone.
    if (!isScript_) return;
    // A viewer closed during the pause is not made current again.
    if (current_.isOpen()) program_.viewers.makeCurrent(current_);
    program_.runtime.hasSelectedObjects = hasSelectedObjects_;
    program_.runtime.switches.suspendsMessages = suspendsMessages_;
    // Locks again only what was unlocked meanwhile. A lock that was set during the pause stays.
    if (locksScreen_ && !program_.locksScreen) lockAllScreens(program_, true);
}

} // namespace app
