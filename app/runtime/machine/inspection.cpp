/*
 * Tells what the running handlers are doing: the statement each has reached, its variables, and
 * both as plain text. A code offset comes from the cell where a handler stands, and compiling the
 * handler's text again yields the debug entries and variable names that turn this offset into a
 * statement and the frame into rows. Both are used only if the new code equals the code that runs.
 * A depth counts from 1 to runningHandlers, and the text functions go through inspectHandler for
 * each handler they show.
 */
#include "app/runtime/machine/inspection.h"

#include "app/runtime/compiler_binding.h"
#include "app/runtime/machine/machine_inside.h"
#include "app/runtime/script_texts.h"
#include "engine/clients/object_texts.h"
#include "engine/scripts/compiled_script.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"

#include <algorithm>

namespace app {

using engine::Value;

namespace {

// Lets the listing of variables reach the runtime's system variables by name. An unknown name
// reads as null and a write to it does nothing; other writes go through keepGlobal instead of
// assigning the value directly.
class VariablesOfSystem : public compiler::SystemVariables {
public:
    explicit VariablesOfSystem(Runtime &runtime) : runtime_(runtime) {}
    Value read(std::string_view name) override {
        const SystemVariable *const variable = runtime_.variables.find(runtime_, name, 0);
        return variable ? variable->value : engine::nullValue;
    }
    void write(std::string_view name, Value value) override {
        if (SystemVariable *const variable = runtime_.variables.find(runtime_, name, 0))
            runtime_.keepGlobal(variable->value, value);
    }

private:
    Runtime &runtime_;
};

// Compiles a handler of a script once more, for all that a book doesn't keep. Its text; empty when the script
// is another one by now.
std::string_view compileAgain(Runtime &runtime, const DecodedHandler &handler, std::string_view script,
                              compiler::CompileRequest &request) {
    const data::HandlerImage &image = handler.header();
    // A script that is now shorter than the handler's stretch can't be the same one, and substr
    // would throw for a start behind its end. Adding as size_t keeps the sum from wrapping in a
    // narrower type.
    if (size_t{image.textStart} + image.textLength > script.size()) return {};
    const std::string_view text = script.substr(image.textStart, image.textLength);
    constexpr uint16_t wanted = compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK |
                                compiler::COMPILE_VARIABLES | compiler::COMPILE_DEBUG_ENTRIES;
    if (!compileText(runtime, request, text, wanted)) return {};
    const auto block = std::as_bytes(std::span(request.block));
    // Only this handler's text was compiled, so the first handler of the block is the one to
    // compare.
    if (engine::handlerCount(block) == 0) return {};
    const auto *const made =
        reinterpret_cast<const data::HandlerImage *>(&block[engine::handlerAt(block, 0).offset]);
    // The stretch from behind the header up to the name, so the name itself doesn't take part in
    // the comparison.
    const auto codeOf = [](const data::HandlerImage &image) {
        return image.code(image.nameOffset - sizeof image);
    };
    return std::ranges::equal(codeOf(*made), codeOf(image)) ? text : std::string_view();
}

// Expects found.codeOffset to be set already. If the text no longer fits, the statement and
// variables stay as they were.
void inspect(Runtime &runtime, const Activation &running, std::string_view script, RunningHandler &found) {
    compiler::CompileRequest request;
    const std::string_view text = compileAgain(runtime, *running.handler, script, request);
    if (text.empty()) return;
    const compiler::Span place = statementAt(runtime, request.debugEntries, found.codeOffset);
    // Clamping the start keeps substr from throwing; a length that reaches too far is cut by
    // substr itself.
    found.statement = text.substr(std::min<size_t>(place.start, text.size()), place.length);

    VariablesOfSystem ofSystem(runtime);
    TextsInFrame *const texts = running.texts.get();
    compiler::InspectedHandler inspected{runtime.call,
                                         running.handler->header(),
                                         request.variables,
                                         running.frame,
                                         texts ? std::span<const uint8_t>(texts->handler.addedVariables)
                                               : std::span<const uint8_t>(),
                                         texts ? texts->storage.data() : nullptr,
                                         ofSystem,
                                         VALUEFROMCDBVALUE(runtime.call, runtime.machine->targetOf(running)),
                                         VALUEFROMCDBVALUE(runtime.call, runtime.shell.currentViewer()),
                                         runtime.errors.text};
    listVariables(runtime, inspected, found.variables);
}

} // namespace

// While a text runs in the handler's frame, the handler's own place is the host cell of the first
// such text, since the offset must belong to the handler's code. Without a cell the offset is 0.
uint16_t codeOffsetOf(const Activation &running) {
    const bool runsText = running.texts && !running.texts->running.empty() && running.texts->running[0].host;
    const Cell *const at = runsText ? running.texts->running[0].host : running.at;
    const DecodedHandler &handler = *running.handler;
    return at ? handler.stored().steps[handler.stepOfCell(at)].offset : uint16_t{0};
}

compiler::Span runningStatement(Runtime &runtime, std::string_view script) {
    const Activation *const running = runtime.machine->running();
    compiler::CompileRequest request;
    if (!running || compileAgain(runtime, *running->handler, script, request).empty()) return {};
    compiler::Span place = statementAt(runtime, request.debugEntries, codeOffsetOf(*running));
    // The place counts from the handler's text, the caller's script from its own beginning: with
    // textStart 200, a statement at 15 lies at 215.
    place.start += running->handler->header().textStart;
    return place;
}

size_t runningHandlers(const Runtime &runtime) {
    return runtime.machine->handlers().size();
}

// The depth must lie between 1 and runningHandlers, as 1 is subtracted without a check. Without a
// known script, only name, object and offset are filled in.
RunningHandler inspectHandler(Runtime &runtime, size_t depth) {
    const Activation &running = runtime.machine->handlers()[depth - 1];
    RunningHandler found{.name = running.handler->name,
                         .object = runtime.machine->holderOf(*running.handler),
                         .codeOffset = codeOffsetOf(running)};
    // Whoever looks changes nothing, not even the error that is being shown.
    const engine::ScriptError error = runtime.call.error;
    CDBRESETPLERR(runtime.call);
    if (const auto script = KnownScriptText(runtime, found.object)) inspect(runtime, running, *script, found);
    runtime.call.error = error;
    return found;
}

namespace {

// Enough to recognize it.
std::string beginning(std::string_view text) {
    constexpr size_t longest = 80;
    const std::string_view line = text.substr(0, text.find_first_of("\r\n"));
    // Dots mark whatever was left out, be it the rest of a long line or further lines: "a\r\nb"
    // becomes "a...", and 100 characters on one line become 80 with dots.
    return std::string(line.substr(0, longest)) +
           (line.size() > longest || line.size() < text.size() ? "..." : "");
}

} // namespace

std::string variablesText(Runtime &runtime) {
    std::string text;
    const size_t depth = runningHandlers(runtime);
    if (depth == 0) return text;
    for (const compiler::VariableRow &row : inspectHandler(runtime, depth).variables)
        text += row.name.substr(row.name.find_last_of(' ') + 1) + " = " + beginning(row.text) + "\r\n";
    return text;
}

std::string traceText(Runtime &runtime) {
    std::string text;
    // Counts down, so the handler that variablesText shows comes first.
    for (size_t depth = runningHandlers(runtime); depth > 0; --depth) {
        const RunningHandler handler = inspectHandler(runtime, depth);
        const Value name = handler.object ? OBJECTNAME(runtime.call, handler.object, engine::textOption::name)
                                          : engine::nullValue;
        text += std::string(handler.name) + " (" + std::string(textOf(runtime.call, name)) +
                "): " + beginning(handler.statement) + "\r\n";
    }
    return text;
}

} // namespace app
