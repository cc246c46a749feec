#include "app/runtime/run_text.h"

#include "app/runtime/compiler_binding.h"
#include "app/runtime/machine/inspection.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/runtime.h"
#include "data/records.h"

#include <algorithm>

namespace app {

using engine::Value;

namespace {

constexpr uint16_t statements = compiler::COMPILE_STATEMENTS | compiler::COMPILE_COMMAND |
                                compiler::COMPILE_BLOCK | compiler::COMPILE_WRAP;

engine::CodePointer compile(Runtime &runtime, std::string_view text, uint16_t flags) {
    compiler::CompileRequest request;
    if (!compileText(runtime, request, text, flags)) {
        refuseText(runtime, request, text);
        return {};
    }
    return engine::CodeImage::make(std::as_bytes(std::span(request.block)));
}

// The text has become the first handler.
Value runFirst(Runtime &runtime, const engine::CodePointer &script) {
    const auto *block = reinterpret_cast<const data::CompiledScript *>(script->bytes().data());
    const auto *first = reinterpret_cast<const data::HandlerEntry *>(block->handlerCount(1).data() + 1);
    const FoundHandler found{script, static_cast<uint16_t>(block->codeOffset + first->offset),
                             engine::Reference(CDBREFVALUE(runtime.machine->currentObject()))};
    return runtime.machine->run(found, {.target = found.self()}, {});
}

} // namespace

engine::CodePointer CompileExpressionText(Runtime &runtime, std::string_view text) {
    return compile(runtime, text,
                   compiler::COMPILE_EXPRESSION | compiler::COMPILE_BLOCK | compiler::COMPILE_WRAP);
}

Value EvaluateCompiledExpression(Runtime &runtime, const engine::CodePointer &expression) {
    return runFirst(runtime, expression);
}

bool hasRunToItsEnd(const Runtime &runtime) {
    return !runtime.call.error && runtime.errors.lastRun == ScriptErrors::RunEnd::regular;
}

bool ExecuteScriptText(Runtime &runtime, std::string_view text, Value it) {
    const engine::CodePointer script = compile(runtime, text, statements);
    if (script) {
        Value &given = runtime.machine->systemValues[systemValue::commandIt];
        const Value before = std::exchange(given, it);
        const std::string_view around = std::exchange(runtime.errors.runningText, text);
        runFirst(runtime, script);
        runtime.errors.runningText = around;
        given = before;
    }
    return hasRunToItsEnd(runtime);
}

std::string placeInRunningText(Runtime &runtime) {
    const std::string_view text = runtime.errors.runningText;
    const Activation *const running = runtime.machine->running();
    compiler::CompileRequest request;
    if (!running || text.find('\n') == text.npos ||
        !compileText(runtime, request, text, statements | compiler::COMPILE_DEBUG_ENTRIES))
        return {};
    const compiler::Span statement = statementAt(runtime, request.debugEntries, codeOffsetOf(*running));
    return "line " + std::to_string(std::ranges::count(text.substr(0, statement.start), '\n') + 1);
}

} // namespace app
