/*
 * Decides what becomes of the error in the call record: it is kept for scripts to read, shown to
 * the user, or made to end what runs. HandlePendingScriptError does this between statements and
 * ends a script by throwing, while ReportPendingScriptError serves callers outside of scripts and
 * returns. Both copy the error and empty the record first, since showing an error may run further
 * scripts. The flags in runtime.errors tie these calls together.
 */
#include "app/runtime/script_errors.h"

#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/run_text.h"
#include "app/runtime/runtime.h"
#include "app/runtime/shell.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/format.h"
#include "utilities/texts.h"

namespace app {

using engine::ScriptError;
using engine::Value;

namespace {

// The handler and its object, or the line of a text. Nothing where nobody would learn from it. Statements and
// expressions that belong to no handler have names that no handler can have, but for the first one.
std::string placeOf(Runtime &runtime) {
    const Activation *const running = runtime.machine->running();
    if (!running || running->handler->name.starts_with('<')) return {};
    if (running->handler->name == "CmdWindow") return placeInRunningText(runtime);
    const engine::Reference object = runtime.machine->holderOf(*running->handler);
    if (!object) return {};
    const engine::TryOnly attempt(runtime.call);
    const Value name = VALUETOSTRING(runtime.call, VALUEFROMCDBVALUE(runtime.call, object));
    constexpr uint16_t placeText = 8080; // "%d - %.60s in %.100s.", the number left out
    constexpr size_t numberLength = 5;
    const auto format = utilities::LOADRESSTR(placeText);
    if (!name || !format) return {};
    return platform::wsprintf(format->substr(numberLength), running->handler->name,
                              textOf(runtime.call, name));
}

void keep(Runtime &runtime, const ScriptError &error) {
    const engine::TryOnly attempt(runtime.call);
    keepScriptError(runtime, error.number, VALUENEWSTRING(runtime.call, error.message));
}

void show(Runtime &runtime, const ScriptError &error) {
    ScriptErrors &errors = runtime.errors;
    // Set before the report begins, so that an error from a script that runs meanwhile is kept
    // instead of being shown on top of this one.
    const bool before = std::exchange(errors.busy, true);
    std::string place = placeOf(runtime);
    std::string line;
    if (error.number == errorNumber::doesNotCompile) {
        // With the faulty text "A" and the place "B" this gives "A of a text in B"; without a
        // place it is just "A".
        place = errors.faultyText + (place.empty() ? "" : " of a text in ") + place;
        line = errors.faultyLine;
    }
    runtime.shell.showScriptError(runtime, {error.number, error.message, std::move(place), std::move(line)});
    errors.busy = before;
}

} // namespace

void keepScriptError(Runtime &runtime, uint16_t number, Value text) {
    const engine::TryOnly attempt(runtime.call); // where memory is full, the number must do
    // The number needs no memory and goes first. If the text can't be kept it becomes null, so
    // that the text of an earlier error doesn't stand beside the new number.
    runtime.errors.number = number;
    if (!runtime.keepGlobal(runtime.errors.text, text ? text : engine::nullValue))
        runtime.errors.text = engine::nullValue;
}

void keepOutcome(Runtime &runtime, uint16_t word) {
    keepScriptError(runtime, word, word ? Value(engine::valueType::name, word) : engine::nullValue);
}

// The mark endsLater keeps a second one, made while the first lives, from doing anything: its
// isEnding_ is false, so its destructor leaves the error and the mark to the first.
EndingPutOff::EndingPutOff(Runtime &runtime)
    : runtime_(runtime),
      isEnding_(runtime.call.error.kind == ScriptError::Kind::silent && runtime.machine->isInScript() &&
                !runtime.errors.leavesAll && !runtime.errors.endsLater) {
    if (!isEnding_) return;
    engine::CDBRESETPLERR(runtime.call);
    runtime.errors.endsLater = true;
}
EndingPutOff::~EndingPutOff() {
    if (!isEnding_) return;
    engine::setSilentError(runtime_.call);
    runtime_.errors.endsLater = false;
}

void HandlePendingScriptError(Runtime &runtime) {
    const ScriptError error = runtime.call.error;
    ScriptErrors &errors = runtime.errors;
    engine::CDBRESETPLERR(runtime.call);
    if (!error) return;
    // With both flags off the script goes on: an ordinary error is kept and a silent one dropped.
    // An ordinary error during a report is kept too, even with suspend set, and ends nothing here.
    const bool ends = errors.suspend || errors.leavesAll;
    if (error.kind != ScriptError::Kind::silent) {
        if (errors.busy || !ends) return keep(runtime, error);
        errors.number = error.number;
        show(runtime, error);
    }
    if (!ends) return;
    // Whatever else runs ends without another word.
    engine::setSilentError(runtime.call);
    throw ScriptAbort();
}

void ReportPendingScriptError(Runtime &runtime) {
    const ScriptError error = runtime.call.error;
    engine::CDBRESETPLERR(runtime.call);
    // Unlike HandlePendingScriptError this doesn't look at suspend: an ordinary error that is
    // still in the record here is shown even when suspend is off.
    if (error && error.kind != ScriptError::Kind::silent) {
        if (runtime.errors.busy) {
            keep(runtime, error);
        } else {
            runtime.errors.number = error.number;
            show(runtime, error);
        }
    }
    runtime.errors.busy = false;
    // What has ended a script ends the one for which it ran as well.
    const bool ends = error.kind == ScriptError::Kind::silent || runtime.errors.leavesAll;
    if (ends && runtime.machine->isInScript()) engine::setSilentError(runtime.call);
}

void ResetScriptError(Runtime &runtime) {
    engine::CDBRESETPLERR(runtime.call);
    runtime.errors.busy = false;
}

} // namespace app
