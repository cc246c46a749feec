// Scripts run without a window or a book.
#include "tools/velaxis/command.h"

#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/inspection.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/messages/single_script.h"
#include "app/runtime/run_text.h"
#include "app/runtime/runtime.h"
#include "app/runtime/shell.h"
#include "compiler/failure.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <iostream>

namespace velaxis {
namespace {

using engine::Value;

// Instead of showing a script error, the command ends with it. Nobody could answer a question.
class Console : public app::Shell {
public:
    // Only keeps the reference, because the runtime is not yet constructed when Session makes its
    // console.
    explicit Console(app::Runtime &runtime) : runtime(runtime) {}

    // Keeps the error for Session::finish to throw. Its place becomes a line and column of the
    // script if a statement is found running, and otherwise the place that the report itself
    // names, if any.
    void showScriptError(app::Runtime &, const app::ErrorReport &error) override {
        shown = error;
        if (const compiler::Span place = runningStatement(runtime, script); place.length > 0)
            shown.place = placeIn(script, place);
        else if (!error.place.empty())
            shown.place = " (" + error.place + ")";
    }
    int64_t runDialog(const platform::DialogTemplate &, platform::DialogProcedure,
                      platform::LParam) override {
        // No dialog is run; the caller gets -1 at once instead of waiting for input.
        notAvailable(runtime);
        return -1;
    }

    std::string_view script; // from which handlers run
    app::ErrorReport shown;

private:
    app::Runtime &runtime;
};

// The console and the handlers must be declared before the runtime, which is constructed with them
// and destroyed before them. Console and runtime refer to each other, so a Session must stay where
// it was made.
struct Session {
    Console console{runtime};
    app::SingleScript handlers;
    app::Runtime runtime{console, handlers};

    void finish(Value answer) {
        // Converted before the report, so that an error in the conversion is reported too. After
        // an earlier error the answer is not converted at all.
        const Value text = runtime.call.error ? answer : VALUETOSTRING(runtime.call, answer);
        ReportPendingScriptError(runtime);
        const app::ErrorReport &error = console.shown;
        if (error.number) throw CommandFailure{error.number, error.message, error.place};
        std::cout << platform::toUtf8(textOf(runtime.call, text)) << "\n";
    }
};

} // namespace

void eval(const Arguments &arguments) {
    Session session;
    const engine::CodePointer expression =
        CompileExpressionText(session.runtime, platform::fromUtf8(arguments[0]));
    // Without code nothing is evaluated, but finish still runs and reports whatever error is
    // pending.
    session.finish(expression ? EvaluateCompiledExpression(session.runtime, expression) : engine::nullValue);
}

// Whether nothing stands before a place but empty lines and remarks.
bool isFirstWord(std::string_view script, compiler::Span place) {
    // Takes off blanks and remarks in turn. For a line "-- a" and a place at the start of the next
    // line, the remark goes first; then only a line break is left, which gives true. Any other
    // word gives false.
    for (std::string_view before = script.substr(0, place.start); !before.empty();) {
        const size_t word = before.find_first_not_of(" \t\r\n");
        if (word == before.npos) return true;
        before.remove_prefix(word);
        if (!before.starts_with("--")) return false;
        // A remark that no line break ends takes all the rest.
        before.remove_prefix(std::min(before.find('\n'), before.size()));
    }
    return true;
}

bool isSyntaxError(const compiler::CompileRequest &request) {
    return request.error == static_cast<uint8_t>(compiler::Error::SYNTAX);
}

// Calls the handler `to get main` of a script with the arguments as texts and prints what it returns.
void run(const Arguments &arguments) {
    const std::string script = readScript(arguments[0]);
    compiler::CompileRequest request;
    // A syntax error at the first word gets a message that explains what a file must contain; the
    // others keep that of the compiler.
    if (!COMPILERCOMPILETEXT(request, script, compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK))
        throw CommandFailure{app::errorNumber::doesNotCompile,
                             isSyntaxError(request) && isFirstWord(script, request.place)
                                 ? "A file consists of handlers and begins to run at \"to get main\"."
                                 : "Error when compiling script: " + request.message,
                             placeIn(script, request.place)};
    // Declared after script and request, so that the text and the block it works with outlive it.
    Session session;
    session.handlers.load(std::as_bytes(std::span(request.block)));
    session.console.script = script;
    std::vector<Value> given;
    // Starts at 1, since the first argument is the file.
    for (size_t i = 1; i < arguments.size(); ++i)
        given.push_back(VALUENEWSTRING(session.runtime.call, platform::fromUtf8(arguments[i])));
    const Value answer = session.runtime.machine->send(
        {.kind = app::MessageKind::get, .name = "main", .receiver = engine::nullValue}, given);
    // Tested before finish, so that the message can speak of the missing main.
    if (session.runtime.call.error.number == app::errorNumber::noHandler)
        throw CommandFailure{app::errorNumber::noHandler,
                             "A file begins to run at \"to get main\", and this one has no such handler."};
    session.finish(answer);
}

} // namespace velaxis
