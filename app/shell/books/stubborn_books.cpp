#include "app/shell/books/stubborn_books.h"

#include "app/runtime/machine/machine.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/program.h"
#include "platform/clock.h"
#include "platform/windows.h"

namespace app {
namespace {

constexpr int fewQuestions = 2;
constexpr uint32_t soon = 5000;

bool wantsToLeaveByForce(Program &program) {
    constexpr uint16_t leaveAllTheSame = 7102;
    const unsigned style = platform::MB_YESNO | platform::MB_DEFBUTTON2 | platform::MB_ICONQUESTION;
    return program.leaving.isByForce = showMessage(leaveAllTheSame, style) == platform::IDYES;
}

// Whatever script wants to go on, it ends.
bool endScripts(Program &program) {
    program.runtime.errors.leavesAll = true;
    engine::setSilentError(program.runtime.call);
    return false;
}

} // namespace

bool leaveIfScriptsAgree(Program &program, const std::function<bool()> &tell) {
    Leaving &leaving = program.leaving;
    if (leaving.isByForce) return true;
    if (leaving.isCertain) {
        std::string unseen; // errors: nobody may have the time to read them
        std::string *const before = std::exchange(program.errorInstead, &unseen);
        tell();
        program.errorInstead = before;
        return true;
    }
    const bool isAgain = leaving.refusedAt && platform::GetTickCount() - *leaving.refusedAt <= soon;
    const auto before = std::exchange(leaving.acceptsQuestions, isAgain ? 0 : fewQuestions);
    const bool agrees = tell();
    leaving.acceptsQuestions = before;
    if (agrees || leaving.isByForce || (isAgain && wantsToLeaveByForce(program))) return true;
    leaving.refusedAt = platform::GetTickCount();
    return false;
}

bool mayScriptAsk(Program &program) {
    if (!program.runtime.machine->isInScript()) return true;
    Leaving &leaving = program.leaving;
    if (leaving.isCertain) return endScripts(program);
    const bool isLeaving = leaving.acceptsQuestions.has_value();
    if (isLeaving ? --*leaving.acceptsQuestions >= 0 : leaving.closedQuestions <= fewQuestions) return true;
    leaving.closedQuestions = 0;
    if (isLeaving) leaving.acceptsQuestions = fewQuestions - 1; // with this one
    if (!wantsToLeaveByForce(program)) return true;
    if (!isLeaving) leaving.isWanted = true;
    return endScripts(program);
}

void questionHasGone(Program &program, bool isAnswered) {
    Leaving &leaving = program.leaving;
    const uint32_t now = platform::GetTickCount();
    const bool isNext = now - std::exchange(leaving.closedAt, now) <= soon;
    leaving.closedQuestions = isAnswered ? 0 : isNext ? leaving.closedQuestions + 1 : 1;
}

} // namespace app
