/*
 * Handles the messages of the client windows in which viewers show their pages. clientProcedure
 * looks up the viewer and passes its messages on to painting, keyboard, mouse and commands, and
 * what nobody takes goes to the default procedure of Windows. takeKeyboard and loseKeyboard follow
 * the keyboard as it moves between viewers, dialogs and other programs. A viewer that does not
 * keep it posts giveFocusBack, on which returnKeyboard acts later.
 */
#include "app/shell/viewers/client_window.h"

#include "app/runtime/machine/machine.h"
#include "app/shell/input/cursors.h"
#include "app/shell/input/focus.h"
#include "app/shell/menus/menu_commands.h"
#include "app/shell/messages.h"
#include "app/shell/scripts_from_outside.h"
#include "app/shell/viewers/auto_close.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/returned_messages.h"
#include "app/shell/viewers/windows.h"
#include "data/default-handlers.h"
#include "engine/values/objects.h"
#include "platform/wheel.h"
#include "platform/windows.h"

namespace app {
namespace {

using engine::Value;
using platform::LParam;
using platform::Window;
using platform::WParam;

// Compares tasks instead of looking for a viewer, because dialogs of this program are ours too.
// The page is thus told only when the keyboard comes from another program or goes to one.
bool isOurs(Window window) {
    return window && GetWindowTask(window) == platform::GetCurrentTask();
}

// Objects of libraries want to know whether the program has the keyboard.
void tellPageOfKeyboard(Viewer &viewer, bool has) {
    engine::CallRecord own;
    if (viewer.page) CDBSENDVALUE(own, viewer.page, engine::objectMessage::viewerFocus, has);
}

// The viewers learn who has the keyboard now, and who had it before.
void tellEntering(Program &own, Viewer &viewer, Viewer *left, Window before) {
    engine::CallRecord &call = own.runtime.call;
    const auto tellOf = [&](Viewer &receiver, uint16_t number, const Viewer *other, Window window) {
        // The first argument is null when the other window belongs to no viewer, or to one without
        // an object in a book; the window number is passed in either case.
        const Value arguments[] = {other && other->object ? VALUEFROMCDBVALUE(call, other->object)
                                                          : engine::nullValue,
                                   Value::integer(window.number())};
        tell(own, receiver, number, receiver.object, arguments);
    };
    // The handler of LeaveWindow runs first and may close the viewer being entered, which is why
    // that one is checked only afterwards.
    if (left && left->isOpen()) tellOf(*left, message::LeaveWindow, &viewer, viewer.client);
    if (viewer.isOpen()) tellOf(viewer, message::EnterWindow, own.viewers.of(before), before);
}

void takeKeyboard(Program &own, Viewer &viewer, Window before) {
    // A running script keeps the viewer it works with; `this page` must not change under it
    // because the keyboard moves.
    if (!own.runtime.machine->isInScript()) own.viewers.makeCurrent(viewer);
    if (viewer.isChild()) BringWindowToTop(viewer.frame);
    if (!isOurs(before)) tellPageOfKeyboard(viewer, true);
    // The viewer that was active is kept in `left`, as the steps below still need it once `active`
    // has changed.
    Viewer *const left = std::exchange(own.viewers.active, &viewer);
    own.viewers.hadKeyboard = true;
    // A window that becomes active has the keyboard first in its frame.
    if (own.viewers.of(before) == &viewer) before = left && left->isOpen() ? left->client : Window();
    if (viewer.focus) moveFocus(own, viewer, engine::focusKind::same);
    own.dragging.goOn();
    // Coming back to the same viewer, say from a dialog, is no change for scripts, so they hear of
    // neither leaving nor entering.
    if (left == &viewer || own.phase != Program::Phase::running) return;
    tellEntering(own, viewer, left, before);
    // Posted instead of done at once, so that the press which brought the keyboard here is dealt
    // with before the keyboard moves on.
    if (viewer.isOpen() && viewer.givesFocusBack)
        PostMessage(own.viewers.main().client, giveFocusBack, viewer.client,
                    left && left->isOpen() ? left->client : Window());
}

void loseKeyboard(Program &own, Viewer &viewer, Window after) {
    // Moving between the frame and the client window of one viewer does not count as losing the
    // keyboard.
    if (after == viewer.client || after == viewer.frame || own.phase != Program::Phase::running) return;
    // A palette that gives the keyboard back still has the click.
    if (!viewer.givesFocusBack || !own.viewers.of(after)) viewer.mouse.cancel(viewer);
    // takeKeyboard lets the dragging go on when a viewer gets the keyboard again.
    own.dragging.pause();
    if (!isOurs(after)) tellPageOfKeyboard(viewer, false);
    if (viewer.focus) moveFocus(own, viewer, engine::focusKind::same); // the caret goes
}

// Palettes and the like take a click, but not the keyboard: it goes back to the viewer that had it.
void returnKeyboard(Program &own, Window taker, Window before) {
    // The message was posted, so the keyboard may have moved on since; then there is nothing to
    // give back.
    if (platform::GetFocus() != taker) return;
    const Viewer *const viewer = own.viewers.of(before);
    // A viewer that gives the keyboard back itself is no fit receiver, as it would only pass it
    // on. If the keyboard came from one palette to another, the main viewer gets it.
    const bool isFit =
        viewer && !viewer->givesFocusBack && IsWindowVisible(before) && IsWindowEnabled(before);
    SetFocus(isFit ? before : own.viewers.main().client);
}

// What other programs want done with the selection, as if it had been chosen in a menu.
struct ClipboardCommand {
    unsigned windowMessage;
    uint16_t command;
};
// The default branch of clientProcedure searches this table, so another command needs just a row
// here.
constexpr ClipboardCommand clipboardCommands[] = {{platform::WM_CUT, message::Cut},
                                                  {platform::WM_COPY, message::Copy},
                                                  {platform::WM_PASTE, message::Paste},
                                                  {platform::WM_CLEAR, message::Clear}};

} // namespace

platform::LResult clientProcedure(Window window, unsigned number, WParam wParam, LParam lParam) {
    Program &own = program();
    Viewer *const viewer = own.viewers.of(window);
    if (!viewer) return DefWindowProc(window, number, wParam, lParam);
    switch (number) {
    case platform::WM_PAINT: paintClientWindow(*viewer); return 0;
    case platform::WM_ERASEBKGND: return 1; // the page covers everything
    case platform::WM_SETCURSOR:
        // The low word tells which part of the window the mouse is over; outside the client area
        // Windows chooses the cursor.
        if (lParam.lo() != platform::HTCLIENT) break;
        showCursor(own, *viewer);
        return 1;

    case platform::WM_SETFOCUS: takeKeyboard(own, *viewer, Window(wParam.lo())); return 0;
    case platform::WM_KILLFOCUS: loseKeyboard(own, *viewer, Window(wParam.lo())); return 0;
    case giveFocusBack: returnKeyboard(own, Window(wParam.lo()), Window(lParam.lo())); return 0;

    case platform::WM_LBUTTONDOWN:
    case platform::WM_RBUTTONDOWN:
        // SetFocus sends WM_SETFOCUS before it returns, so takeKeyboard has done its work before
        // the press itself is handled.
        if (platform::GetFocus() != window) SetFocus(window);
        [[fallthrough]];
    case platform::WM_LBUTTONDBLCLK:
    case platform::WM_RBUTTONDBLCLK:
    case platform::WM_LBUTTONUP:
    case platform::WM_RBUTTONUP:
    case platform::WM_MOUSEMOVE:
    case platform::WM_NCMOUSEMOVE:
        // The first to take the message ends the chain: a click that closes viewers, then a drag,
        // then the viewer's own mouse handling. Dragging gets screen coordinates, which mean the
        // same in whichever window the mouse is.
        if (!takesClick(own, *viewer, number, lParam.point()) &&
            !own.dragging.take(number, ClientToScreen(window, lParam.point())))
            viewer->mouse.take(own, *viewer, number, lParam.point());
        // Waiting viewers can get the capture only while no button is held, so each release is a
        // chance. With both buttons down, the first release changes nothing and the second one
        // does it.
        if (number == platform::WM_LBUTTONUP || number == platform::WM_RBUTTONUP) catchNextClick(own);
        // There may be something else below the mouse now.
        if (number == platform::WM_MOUSEMOVE && viewer->isOpen()) showCursor(own, *viewer);
        return 0;
    case platform::WM_MOUSEWHEEL: {
        // The wheel message carries screen coordinates, unlike the button messages above.
        const platform::Point page = viewer->toPage(ScreenToClient(window, lParam.point()));
        const bool isPressed = platform::GetCapture() == window;
        // While this window has the capture, the wheel is swallowed. Otherwise, if no text
        // scrolls, the default procedure passes the message on to the parent window.
        if (isPressed || scrollTextAt(own, *viewer, page, static_cast<int>(wParam))) return 0;
        break;
    }
    case platform::WM_TIMER:
        if (wParam == textTimer) viewer->mouse.scrollText(own, *viewer);
        if (wParam == dragTimer) own.dragging.stay();
        return 0;

    case platform::WM_KEYDOWN:
    case platform::WM_KEYUP:
    case platform::WM_CHAR: sendKeyMessage(own, *viewer, number, wParam.lo()); return 0;
    case mnemonicTyped: pressMnemonic(own, *viewer, static_cast<char>(wParam.lo())); return 0;

    default:
        if (const auto *const chosen =
                std::ranges::find(clipboardCommands, number, &ClipboardCommand::windowMessage);
            chosen != std::end(clipboardCommands)) {
            sendCommand(own, *viewer, chosen->command);
            return 0;
        }
        // Numbers of registered messages are known only at run time and cannot be cases of the
        // switch. An empty answer means that the message is not theirs, while an answer of 0 is
        // returned as it is.
        if (const auto answer = returnToControl(window, number, wParam, lParam)) return *answer;
        if (const auto answer = answerOtherProgram(own, number, wParam, lParam)) return *answer;
        break;
    }
    return DefWindowProc(window, number, wParam, lParam);
}

} // namespace app
