/*
 * Runs script text that belongs to no book. Scenario steps use two functions that run text through
 * runFromOutside, where a script error becomes an exception. Other programs send window messages,
 * whose numbers OutsideMessages registers by name and answerOtherProgram compares with each
 * message it is given. Both ways put the viewer that was current back afterwards if the text has
 * made another one current.
 */
#include "app/shell/scripts_from_outside.h"

#include "app/runtime/messages/outside_requests.h"
#include "app/runtime/run_text.h"
#include "app/runtime/script_errors.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/program.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/windows.h"
#include "utilities/help_context.h"

namespace app {
namespace {

// Texts: the names of the messages.
constexpr uint16_t executeMessage = 5032, evaluateMessage = 5033;

// Runs some work with the current viewer's page. Script errors are thrown instead of shown.
template<class Work>
std::string runFromOutside(Work work) {
    Program &own = program();
    const engine::TemporaryValues values(own.runtime.call);
    // This viewer is current already, so the guard changes nothing yet. It matters at the end: if
    // the text has closed this viewer and made another current, the main one follows.
    const CurrentViewer current(own.viewers, own.viewers.current());
    std::string error;
    std::string *const before = std::exchange(own.errorInstead, &error);
    std::string answer = work(own.runtime);
    // An error still pending must be reported while errorInstead points to `error`; later it would
    // not be thrown from here.
    ReportPendingScriptError(own.runtime);
    own.errorInstead = before;
    if (!error.empty()) throw platform::ScriptFailure{error};
    return answer;
}

} // namespace

platform::ScenarioScripts scenarioScripts() {
    return {.run =
                [](const std::string &statements) {
                    runFromOutside([&](Runtime &runtime) {
                        ExecuteScriptText(runtime, statements);
                        return std::string();
                    });
                },
            .evaluate =
                [](const std::string &expression) {
                    return runFromOutside([&](Runtime &runtime) {
                        const engine::CodePointer compiled = CompileExpressionText(runtime, expression);
                        // The empty string reaches the caller only if no error was reported;
                        // otherwise runFromOutside throws.
                        if (!compiled) return std::string();
                        const engine::Value value = EvaluateCompiledExpression(runtime, compiled);
                        const engine::Value text = VALUETOSTRING(runtime.call, value);
                        return text ? std::string(textOf(runtime.call, text)) : std::string();
                    });
                }};
}

// Windows gives the same number to all programs that register the same name, so sender and
// receiver need to agree on the name only.
OutsideMessages::OutsideMessages()
    : execute(platform::RegisterWindowMessage(textOrNumber(executeMessage))),
      evaluate(platform::RegisterWindowMessage(textOrNumber(evaluateMessage))),
      watch(platform::RegisterWindowMessage("QVM_OSPY")), help(utilities::CXTHELPGETGLOBALHELPMSG()) {}

std::optional<platform::LResult> answerOtherProgram(Program &program, unsigned message,
                                                    platform::WParam wParam, platform::LParam lParam) {
    const OutsideMessages &known = program.outsideMessages;
    // Comes before the checks below, so reporting can be set up even while messages are suspended
    // or a dialog has disabled the frame.
    if (message == known.watch) return program.runtime.trace.configure(wParam.lo(), lParam);
    const bool executes = message == known.execute;
    if (!executes && message != known.evaluate) return std::nullopt;
    // A request that is refused gets 0 and counts as answered, whereas nullopt lets the caller
    // treat the message as unknown.
    if (program.runtime.switches.suspendsMessages || program.phase != Program::Phase::running ||
        !IsWindowEnabled(program.viewers.current().frame))
        return 0;
    const CurrentViewer current(program.viewers, program.viewers.current());
    const platform::FarAddress request(static_cast<uint32_t>(lParam));
    return (executes ? ExecuteRequest : EvaluateRequest)(program.runtime, wParam != 0, request);
}

} // namespace app
