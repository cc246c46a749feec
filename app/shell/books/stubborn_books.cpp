#include "app/shell/books/stubborn_books.h"

#include "app/shell/dialogs/boxes.h"
#include "app/shell/program.h"
#include "platform/clock.h"
#include "platform/windows.h"

namespace app {
namespace {

constexpr int fewQuestions = 2;

bool wantsToLeaveByForce(Program &program) {
    constexpr uint16_t leaveAllTheSame = 7102;
    const unsigned style = platform::MB_YESNO | platform::MB_DEFBUTTON2 | platform::MB_ICONQUESTION;
    return program.leaving.isByForce = showMessage(leaveAllTheSame, style) == platform::IDYES;
}

} // namespace

bool leaveIfScriptsAgree(Program &program, const std::function<bool()> &tell) {
    constexpr uint32_t soon = 5000;
    Leaving &leaving = program.leaving;
    if (leaving.isByForce) return true;
    const bool isAgain = leaving.refusedAt && platform::GetTickCount() - *leaving.refusedAt <= soon;
    const auto before = std::exchange(leaving.acceptsQuestions, isAgain ? 0 : fewQuestions);
    const bool agrees = tell();
    leaving.acceptsQuestions = before;
    if (agrees || leaving.isByForce || (isAgain && wantsToLeaveByForce(program))) return true;
    leaving.refusedAt = platform::GetTickCount();
    return false;
}

bool mayScriptAsk(Program &program) {
    Leaving &leaving = program.leaving;
    if (!leaving.acceptsQuestions || --*leaving.acceptsQuestions >= 0) return true;
    leaving.acceptsQuestions = fewQuestions - 1; // with this one
    if (!wantsToLeaveByForce(program)) return true;
    program.runtime.errors.leavesAll = true;
    engine::setSilentError(program.runtime.call);
    return false;
}

} // namespace app
