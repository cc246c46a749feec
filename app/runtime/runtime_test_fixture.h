// The fixture of tests that run scripts: a runtime without a window, and the handlers of one script.
#pragma once

#include "app/runtime/compiler_binding.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/messages/single_script.h"
#include "app/runtime/run_text.h"
#include "app/runtime/runtime.h"
#include "app/runtime/shell.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/machine_test_fixture.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace app {

class RuntimeTest : public platform::MachineTest, protected Shell {
protected:
    // What an expression shows; its error in its place.
    std::string evaluate(std::string_view expression) {
        const engine::CodePointer compiled = CompileExpressionText(runtime, expression);
        return shown(compiled ? EvaluateCompiledExpression(runtime, compiled) : engine::nullValue);
    }

    // Lines are separated by line feeds, as it reads best in tests.
    void load(std::string_view script) {
        compiler::CompileRequest request;
        ASSERT_TRUE(compileText(runtime, request, script, compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK))
            << request.message << " at " << request.place.start;
        handlers.load(std::as_bytes(std::span(request.block)));
    }
    // What a get handler of that script answers.
    std::string call(std::string_view name, const std::vector<engine::Value> &arguments = {}) {
        return shown(runtime.machine->send(
            {.kind = MessageKind::get, .name = name, .receiver = engine::nullValue}, arguments));
    }
    // A script that has only the body of one get handler.
    std::string run(std::string_view body) {
        load("to get test\n" + std::string(body) + "\nend");
        return call("test");
    }

    std::string shown(engine::Value value) {
        const engine::Value text =
            runtime.call.error ? engine::nullValue : VALUETOSTRING(runtime.call, value);
        std::string result(textOf(runtime.call, text));
        ReportPendingScriptError(runtime);
        if (!errors.empty()) result = std::exchange(errors, {});
        return result;
    }
    void showScriptError(Runtime &, const ErrorReport &error) override {
        errors += "error " + std::to_string(error.number) + ": " + error.message;
    }

    SingleScript handlers;
    Runtime runtime{*this, handlers};
    std::string errors; // shown since the last answer
};

} // namespace app
