/*
 * Each turn takes one message from the queue or, when there is none, does the idle work and sleeps
 * until the next. A quit message ends the loop, the loop's own timer becomes an Idle message, and
 * what remains goes past the key and accelerator checks before it is dispatched. The mouse is
 * watched from two sides: followMouse sets hovered_ when a client window gets a mouse message, and
 * noticeLeaving compares it with what is under the cursor once the queue is empty. The idle work
 * also looks for an Idle handler and starts or stops the timer by that, so tellIdle relies on the
 * script found last.
 */
#include "app/shell/message_loop.h"

#include "app/runtime/machine/machine.h"
#include "app/runtime/script_errors.h"
#include "app/shell/books/closing.h"
#include "app/shell/input/focus.h"
#include "app/shell/menus/menu_commands.h"
#include "app/shell/messages.h"
#include "app/shell/program.h"
#include "app/shell/viewers/auto_close.h"
#include "app/shell/viewers/viewer_windows.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "platform/input.h"
#include "platform/windows.h"

#include <array>

namespace app {

using platform::Window;

namespace {

// A window, if it is the client window of a viewer.
Window clientOrNone(Program &program, Window window) {
    // Finding a viewer is not enough: the window must be its client itself, so a frame or a
    // control gives an empty window.
    const Viewer *const viewer = program.viewers.of(window);
    return viewer && viewer->client == window ? window : Window();
}

// Sent and not posted, so the window has dealt with it before the loop goes on. The position is in
// screen coordinates, as this message has them.
void tellLeft(Window client) {
    SendMessage(client, platform::WM_NCMOUSEMOVE, 0, platform::pack(platform::GetCursorPos()));
}

// Controls that libraries put on pages belong to the page: over them the mouse has not left it.
bool isControlOfLibrary(Window window) {
    constexpr std::array<std::string_view, 2> prefixes = {"Nimbra", "Tarvek"};
    const std::string name = GetClassName(window);
    return std::ranges::any_of(prefixes, [&](std::string_view prefix) { return name.starts_with(prefix); });
}

} // namespace

bool MessageLoop::turn() {
    // The wish is taken back before the books are closed, so one that arises meanwhile counts for
    // a later turn. If they don't all close and nothing is in sight, the main window is shown, or
    // the user could not reach the program.
    if (std::exchange(program_.leaving.isWanted, false) && !closeAllBooks(program_) && !isInSight(program_))
        show(program_, program_.viewers.main(), Showing::active);
    if (program_.phase == Program::Phase::closing) return false;
    const engine::TemporaryValues values(program_.runtime.call);
    platform::Message message;
    if (!PeekMessage(message, {}, 0, 0, platform::PM_REMOVE)) {
        noticeLeaving();
        workWhileIdle();
        // The idle work may just have asked to leave. Waiting then would put that off until some
        // message happens to come.
        if (!program_.leaving.isWanted) platform::WaitMessage();
    } else if (message.number == platform::WM_QUIT) {
        exitCode = static_cast<int>(message.wParam);
        program_.phase = Program::Phase::closing;
    } else if (message.number == platform::WM_TIMER && !message.window && message.wParam == idleTimer_) {
        // The timer has neither a window nor a callback, so dispatching its message would reach
        // nobody.
        tellIdle();
    } else if (noticeWork(message); !takesKey(program_, message)) {
        // Before the dispatch, so the window that was left hears of it before the new one handles
        // the move.
        followMouse(message);
        if (!takesAccelerator(program_, message)) {
            TranslateMessage(message);
            DispatchMessage(message);
        }
        // What has failed for the user and not for a script has been told, or is to be passed over.
        if (!program_.runtime.machine->isInScript()) ResetScriptError(program_.runtime);
    }
    return program_.phase != Program::Phase::closing;
}

// Who can work on a page isn't kept by questions.
void MessageLoop::noticeWork(const platform::Message &message) {
    const bool isPress = message.number == platform::WM_LBUTTONDOWN || message.number == platform::WM_KEYDOWN;
    // Only a press in the client itself counts here; the clicks below count in whatever window
    // they come.
    if (isPress && clientOrNone(program_, message.window)) program_.leaving.closedQuestions = 0;
    // Who comes back to the program by a click wants the keyboard there.
    constexpr unsigned clicks[] = {platform::WM_LBUTTONDOWN, platform::WM_RBUTTONDOWN,
                                   platform::WM_NCLBUTTONDOWN};
    if (std::ranges::find(clicks, message.number) != std::end(clicks)) program_.keyboardWasIn = {};
}

void MessageLoop::followMouse(const platform::Message &message) {
    if (message.number < platform::WM_MOUSEFIRST || message.number > platform::WM_MOUSELAST ||
        message.window == hovered_ || !clientOrNone(program_, message.window))
        return;
    // hovered_ has the new window before the old one is told. The old one may have been destroyed
    // since, hence IsWindow.
    const Window left = std::exchange(hovered_, message.window);
    if (IsWindow(left)) tellLeft(left);
}

void MessageLoop::noticeLeaving() {
    if (!hovered_) return;
    const Window under = platform::WindowFromPoint(platform::GetCursorPos());
    if (under == hovered_) return;
    const Window left = std::exchange(hovered_, clientOrNone(program_, under));
    if (IsWindow(left) && !isControlOfLibrary(under)) tellLeft(left);
}

void MessageLoop::workWhileIdle() {
    bringBackWindow(program_);
    // Both wait until no script runs, since one that does could still use old values or a closed
    // viewer.
    if (!program_.runtime.machine->running()) {
        program_.runtime.machine->collectWhenIdle();
        program_.viewers.forgetClosed();
        // When the user has closed the last window, nobody would find the program again.
        if (std::exchange(hasClosedWindow, false) && !isInSight(program_)) program_.leaving.isWanted = true;
    }
    // The order matters: hasBeenIdle_ stays false until the main window is active and has a page,
    // so FirstIdle isn't used up before.
    if (isUntouched() && !std::exchange(hasBeenIdle_, true))
        tell(program_, program_.viewers.main(), message::FirstIdle, program_.viewers.main().page);
    // Comes last because a FirstIdle handler may show another page, where another script, or none,
    // takes Idle.
    watchForIdleHandlers();
}

// ---- Idle messages ----

bool MessageLoop::isUntouched() const {
    const Viewer &main = program_.viewers.main();
    const Window active = platform::GetActiveWindow();
    return main.page && active && (active == main.frame || IsChild(active, main.frame));
}

// They come by a timer, so that a handler for them doesn't keep the processor busy.
void MessageLoop::watchForIdleHandlers() {
    constexpr unsigned idleMilliseconds = 10;
    static const std::string_view name = data::findSymbol(data::SymbolTable::messages, message::Idle)->name;
    // Stays empty when the main window isn't the active one, and so stops the timer below.
    idleScript_ = {};
    if (isUntouched())
        idleScript_ = program_.handlers
                          .find(program_.runtime, {.hash = data::nameHash(name),
                                                   .number = message::Idle,
                                                   .name = name,
                                                   .receiver = program_.viewers.main().page})
                          .script;
    ResetScriptError(program_.runtime);
    const bool isWanted = static_cast<bool>(idleScript_);
    // Acts on a change only. SetTimer without a window makes a new timer at each call, and the
    // number of the earlier one would be lost.
    if (isWanted == (idleTimer_ != 0)) return;
    if (isWanted)
        idleTimer_ = platform::SetTimer({}, 0, idleMilliseconds);
    else
        platform::KillTimer({}, std::exchange(idleTimer_, 0));
}

void MessageLoop::tellIdle() {
    // Asked again, since the user may have gone elsewhere after the timer was last looked at.
    if (!isUntouched()) return;
    using RunEnd = ScriptErrors::RunEnd;
    Viewer &main = program_.viewers.main();
    const engine::Reference page = main.page;
    const engine::CodePointer script = idleScript_;
    // Script and page must both match: the same script failing on another page is told once more.
    // A regular run leaves the remembered pair alone; the next failure replaces it.
    const bool isKnownToFail =
        failedScript_ && script.get() == failedScript_.get() && isSame(page, failedPage_);
    std::string knownError = "known"; // so nobody looks for its place each time
    std::string *const before = program_.errorInstead;
    if (isKnownToFail) program_.errorInstead = &knownError;
    // Set beforehand, so that another value afterwards can only come from this run, also when
    // nobody was told.
    program_.runtime.errors.lastRun = RunEnd::regular;
    tell(program_, main, message::Idle, page);
    // Put back before returning, since it may point to a local string.
    program_.errorInstead = before;
    if (program_.runtime.errors.lastRun == RunEnd::regular) return;
    failedScript_ = script;
    failedPage_ = page;
}

} // namespace app
