#include "app/shell/books/stubborn_books.h"

#include "app/runtime/machine/machine.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/program.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "platform/clock.h"
#include "platform/windows.h"

namespace app {
namespace {

constexpr uint32_t soon = 5000;

// Whether the user can go on in a window of this task, or of any. Icons count, also of disabled windows:
// their dialogs come back with them.
bool canReachWindow(platform::Task task = {}) {
    platform::Window top = platform::GetWindow({}, platform::GW_CHILD);
    for (; top; top = GetWindow(top, platform::GW_HWNDNEXT))
        if ((!task || task == GetWindowTask(top)) && IsWindowVisible(top) &&
            (IsWindowEnabled(top) || IsIconic(top)))
            return true;
    return false;
}

bool offerLeavingByForce(Program &program) {
    constexpr uint16_t leaveAllTheSame = 7102;
    const unsigned style = platform::MB_YESNO | platform::MB_DEFBUTTON2 | platform::MB_ICONQUESTION;
    program.leaving.closedQuestions = 0;
    return program.leaving.isByForce = showMessage(leaveAllTheSame, style) == platform::IDYES;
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
    leaving.closedQuestions = 0; // what a book wants to know first is always shown
    const bool agrees = tell();
    if (agrees || leaving.isByForce || (isAgain && offerLeavingByForce(program))) return true;
    leaving.refusedAt = platform::GetTickCount();
    return false;
}

bool letScriptAsk(Program &program) {
    if (!program.runtime.machine->isInScript()) return true;
    Leaving &leaving = program.leaving;
    if (!leaving.isCertain) {
        constexpr int few = 3;
        leaving.askedAt = platform::GetTickCount();
        // Time to do something else. While the same script goes on there is hardly any.
        if (leaving.askedAt - leaving.closedAt > (leaving.isSameScript ? 1000 : 250))
            leaving.closedQuestions = 0;
        if (leaving.closedQuestions < few) return true;
        // While the program itself asks something, the user can't be asked this, too.
        if (!program.hasBoxOpen && !(leaving.isWanted = offerLeavingByForce(program))) return true;
    }
    program.runtime.errors.leavesAll = true; // whatever script wants to go on, it ends
    engine::setSilentError(program.runtime.call);
    return false;
}

void questionHasGone(Program &program, bool isAnswered) {
    Leaving &leaving = program.leaving;
    leaving.closedAt = platform::GetTickCount();
    leaving.isSameScript = true;
    const bool isRead = isAnswered || leaving.closedAt - leaving.askedAt > soon;
    leaving.closedQuestions = isRead ? 0 : leaving.closedQuestions + 1;
}

bool bringBackWindow(Program &program) {
    Leaving &leaving = program.leaving;
    if (program.phase != Program::Phase::running) return true;
    if (canReachWindow(platform::GetCurrentTask())) {
        leaving.goneSince.reset();
        if (leaving.clock) platform::KillTimer({}, std::exchange(leaving.clock, 0));
        return true;
    }
    if (!leaving.clock) leaving.clock = platform::SetTimer({}, 0, soon);
    const uint32_t now = platform::GetTickCount();
    Viewer &main = program.viewers.main();
    // A book may be hidden while Help is open, and Help until it has found its page.
    if (!leaving.goneSince || (!IsWindowVisible(main.frame) && canReachWindow())) leaving.goneSince = now;
    if (now - *leaving.goneSince < soon) return true;
    // Scripts had taken it away at once.
    const bool isAgain = leaving.broughtAt && *leaving.goneSince - *leaving.broughtAt <= soon;
    leaving.goneSince = leaving.broughtAt = now;
    lockScreen(program, main, false);
    show(program, main, Showing::active);
    if (!canReachWindow(platform::GetCurrentTask()))
        EnableWindow(main.frame, true); // else a dialog has come back with it
    // Whoever reads Help, or answers a question to all programs, goes on.
    if (!IsWindowEnabled(platform::GetActiveWindow())) SetActiveWindow(main.frame);
    return !isAgain || !(leaving.isWanted = offerLeavingByForce(program));
}

} // namespace app
