/*
 * Receives the messages of viewers' frame windows and turns them into notices for scripts,
 * commands, or work on the viewer. frameProcedure finds the viewer of a window and offers the
 * message to handleFrame first, then to its own switch; what is left goes to DefWindowProc. What
 * scripts have learnt is kept in viewer.told, where sizes and moves before the first showing are
 * noted as owed and made good by tellShowing. Each notice may run a script that closes the viewer,
 * so isOpen is asked again between notices.
 */
#include "app/shell/viewers/frame_window.h"

#include "app/runtime/machine/machine.h"
#include "app/shell/books/closing.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/menus/menu_commands.h"
#include "app/shell/menus/menu_states.h"
#include "app/shell/messages.h"
#include "app/shell/scripts_from_outside.h"
#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/tiling.h"
#include "app/shell/viewers/viewer_settings.h"
#include "app/shell/viewers/viewer_windows.h"
#include "app/shell/viewers/windows.h"
#include "data/default-handlers.h"
#include "engine/display/display_state.h"
#include "engine/ole/server_notices.h"
#include "platform/menus.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "utilities/help_context.h"

namespace app {
namespace {

using engine::Value;
using platform::LParam;
using platform::Window;
using platform::WParam;

// ---- What scripts learn ----

struct WindowNotice {
    // Message numbers of one event: the first goes to the viewer's page, the second to the viewer
    // itself.
    uint16_t toPage, toViewer;
};
constexpr WindowNotice hasSize{message::WindowSized, message::Sized},
    hasMoved{message::WindowMoved, message::Moved};

// Scripts can be told something only while the program is in its running phase and the viewer has
// a page to receive it.
bool mayTell(const Program &own, const Viewer &viewer) {
    return own.phase == Program::Phase::running && viewer.page;
}

// The page learns what has happened to a window that can be seen, and then the viewer itself. Before the
// window is first shown it is put off.
void notice(Program &own, Viewer &viewer, WindowNotice what, bool WindowNews::*isPutOff) {
    // Assigned each time, not only set: when tellShowing calls later with hasBeenShown already
    // true, this same line clears the debt.
    viewer.told.*isPutOff = !viewer.told.hasBeenShown; // a new window has no page yet when it gets its size
    if (!viewer.told.hasBeenShown || !mayTell(own, viewer)) return;
    if (viewer.told.isShown) tell(own, viewer, what.toPage, viewer.page);
    // The page's handler has just run and may have closed the viewer.
    if (viewer.isOpen()) tell(own, viewer, what.toViewer, viewer.object);
}

void tellShown(Program &own, Viewer &viewer, bool isShown) {
    const Value arguments[] = {Value::boolean(isShown)};
    tell(own, viewer, message::WindowShown, viewer.page, arguments);
}

void noticeFrameSize(Program &own, Viewer &viewer) {
    const platform::Size size = GetWindowRect(viewer.frame).size();
    // Parts and tiles are arranged first, so that a handler finds the window laid out in its new
    // size.
    layOut(viewer);
    noticeTileSize(own, viewer);
    // Stores the new size and compares it with the old one, so a WM_SIZE that leaves the frame's
    // size as it was tells scripts nothing.
    if (std::exchange(viewer.told.frameSize, size) != size)
        notice(own, viewer, hasSize, &WindowNews::owesSize);
}

// ---- What users and the system want ----

// False: it is the system's own business.
bool obeySystemMenu(Program &own, Viewer &viewer, WParam command) {
    const bool isIcon = IsIconic(viewer.frame);
    // The system uses the lowest four bits of the command for itself, so they are cut off: 0xF012
    // counts as 0xF010.
    switch (command & 0xFFF0) {
    case platform::SC_CLOSE:
        // Scripts may have other plans.
        if (&viewer == &own.viewers.main())
            own.leaving.isWanted = leaveIfScriptsAgree(own, [&] {
                // Exit passes through the scripts like a chosen command. Whether they let it
                // through shows only afterwards, in the wish to leave or in the phase.
                sendCommand(own, viewer, message::Exit);
                return own.leaving.isWanted || own.phase == Program::Phase::closing;
            });
        else if ((own.loop.hasClosedWindow = closeViewer(own, viewer)) && own.modal)
            questionHasGone(own, false);
        // Keeps the command from DefWindowProc, which would send a WM_CLOSE and so go past what
        // the scripts decided.
        return true;
    case platform::SC_MINIMIZE:
        // Told before the system acts; false then lets it minimise the window. A window that is
        // already an icon tells nothing.
        if (!isIcon && mayTell(own, viewer)) tellShown(own, viewer, false);
        return false;
    case platform::SC_MAXIMIZE:
    case platform::SC_RESTORE:
        // Only the way back from an icon counts as being shown. Changing between normal and
        // maximised is silent here.
        if (isIcon && mayTell(own, viewer)) tellShown(own, viewer, true);
        return false;
    default: return false;
    }
}

// The status bar says what the item of a menu does that is being passed.
void showHelpFor(Viewer &viewer, uint16_t item, unsigned flags, unsigned menu) {
    constexpr unsigned closed = 0xFFFF;
    // A menu that closes reports all flags set and no menu. Only both together end the help; a
    // separator merely empties the line.
    if (flags == closed && !menu) return showMenuHelp(viewer, std::nullopt);
    if (flags & platform::MF_SEPARATOR) return showMenuHelp(viewer, "");
    showMenuHelp(viewer, flags & platform::MF_POPUP ? menuHelp(viewer, platform::Menu(item))
                                                    : menuHelp(viewer, int{item}));
}

// The keyboard comes back to where it was in this window.
void rememberFocus(Viewer &viewer) {
    const Window focus = platform::GetFocus();
    // If the keyboard is in some other window, nothing is remembered, and restoreFocus will answer
    // false.
    viewer.focusBefore = focus == viewer.frame || IsChild(viewer.frame, focus) ? focus : Window();
}
bool restoreFocus(const Viewer &viewer) {
    // The remembered window may have been destroyed or disabled in the meantime, so it is examined
    // only now.
    if (!IsWindow(viewer.focusBefore) || !IsWindowEnabled(viewer.focusBefore) || IsIconic(viewer.frame))
        return false;
    SetFocus(viewer.focusBefore);
    return true;
}

void limitSize(const Viewer &viewer, platform::SizeLimits &limits) {
    // The system proposes the size of the screen, but a child fills its parent. A parent with a
    // client area of 640 by 400 gives 641 by 401, placed at its corner.
    if (const Window parent = viewer.isChild() ? GetParent(viewer.frame) : Window()) {
        const platform::Size room = GetClientRect(parent).size();
        limits.maximised = {room.width + 1, room.height + 1};
        limits.maximisedPlace = {};
    }
    const ViewerLimits wanted = sizeLimitsOf(viewer);
    // Limits that the viewer doesn't set stay as the system proposed them.
    limits.least = wanted.least.value_or(limits.least);
    limits.greatest = wanted.greatest.value_or(limits.greatest);
}

// Whoever ends the whole session must not lose what the user hasn't given up.
bool maySessionEnd(Program &own) {
    constexpr uint16_t boxIsOpen = 5089;
    // Asking about books is possible only when no box, dialog or script is in progress. Otherwise
    // the user gets a message, and false holds up the end of the session.
    if (!own.hasBoxOpen && !own.hasDialogOpen && !own.runtime.machine->isInScript())
        return askAboutAllBooks(own);
    platform::MessageBox({}, textOrNumber(boxIsOpen), "Quorvane",
                         platform::MB_OK | platform::MB_ICONEXCLAMATION | platform::MB_SYSTEMMODAL);
    return false;
}

void takeNewColours(Program &own) {
    for (Viewer *const viewer : own.viewers.open()) {
        // The settings are read again before the display state is set, so that the repainting uses
        // the new colours.
        readSettings(own, *viewer);
        engine::CallRecord call;
        CDBDISPLAYSTATE(call, viewer->instance, engine::displayState::set | engine::displayState::repaint);
    }
}

// On displays with 256 colours: this window is active now, or another one has taken places for its colours.
// All colours of the page may have other numbers.
platform::LResult takePalette(const Viewer &viewer) {
    using namespace engine::displayState;
    engine::CallRecord call;
    // If the palette brings no change, nothing is repainted, and 0 tells the system so.
    if (!CDBDISPLAYSTATE(call, viewer.instance, palette)) return 0;
    CDBDISPLAYSTATE(call, viewer.instance, set | repaint);
    platform::InvalidateRect(viewer.client, std::nullopt, false);
    return 1;
}

} // namespace

void tellShowing(Program &own, Viewer &viewer, bool isShown) {
    // A handler that shows the window itself learns nothing new.
    if (std::exchange(viewer.told.isShown, isShown) == isShown) return;
    // Must come before the notices below, because notice puts everything off while this is false.
    if (isShown) viewer.told.hasBeenShown = true;
    // If scripts can't be told yet, the debts remain and are paid at a later change of visibility.
    if (!mayTell(own, viewer)) return;
    // Size and place come before the news of the showing, so that scripts know them by then.
    if (viewer.told.owesSize) notice(own, viewer, hasSize, &WindowNews::owesSize);
    if (viewer.told.owesMove) notice(own, viewer, hasMoved, &WindowNews::owesMove);
    if (viewer.isOpen()) tellShown(own, viewer, isShown);
    if (viewer.isOpen()) tell(own, viewer, isShown ? message::Shown : message::Hidden, viewer.object);
}

platform::LResult frameProcedure(Window window, unsigned number, WParam wParam, LParam lParam) {
    Program &own = program();
    // The viewer travels in the creation data, and its frame is entered here, before createParts
    // runs. An answer of -1 makes the system give up the window.
    if (number == platform::WM_CREATE) {
        Viewer &viewer = *lParam.to<platform::CreateData>()->parameter.to<Viewer>();
        viewer.frame = window;
        return createParts(own, viewer) ? 0 : -1;
    }
    Viewer *const viewer = own.viewers.of(window);
    // Also reached by messages that the system sends before WM_CREATE, when the viewer doesn't
    // have this frame yet.
    if (!viewer) return DefWindowProc(window, number, wParam, lParam);
    // Comes before the switch, so a frame that the program draws has the first say. WM_NCACTIVATE
    // below is thus reached only by system frames and icons.
    if (const auto answer = handleFrame(*viewer, number, wParam, lParam)) return *answer;
    const bool isMain = viewer == &own.viewers.main();
    switch (number) {
    case platform::WM_SIZE:
        // Nothing is laid out for an icon, but its state is still noted below.
        if (wParam == platform::SIZE_RESTORED || wParam == platform::SIZE_MAXIMIZED)
            noticeFrameSize(own, *viewer);
        noticeState(own, *viewer);
        return 0;
    case platform::WM_DDE_INITIATE:
        // Other programs send this to all top-level windows at once; only the main one answers, so
        // that there is a single conversation.
        if (isMain) own.conversations.accept(Window(wParam.lo()), lParam.lo(), lParam.hi());
        return 0;
    case engine::oleNoticesWait: {
        engine::CallRecord call;
        CDBOLENOTICES(call);
        if (call.status) showError(call.status, platform::MB_OK);
        return 0;
    }
    // Zero keeps an icon from being opened.
    case platform::WM_QUERYOPEN: return viewer->placement.state != WindowState::lockMinimized;
    case platform::WM_MOVE:
        if (!IsIconic(window)) notice(own, *viewer, hasMoved, &WindowNews::owesMove);
        return 0;
    case platform::WM_SHOWWINDOW: tellShowing(own, *viewer, wParam); break;
    case platform::WM_GETMINMAXINFO: limitSize(*viewer, *lParam.to<platform::SizeLimits>()); return 0;
    case platform::WM_PAINT:
        if (IsIconic(window)) break;
        paintMat(*viewer);
        return 0;
    // Says that the background is done, so the system doesn't fill it before WM_PAINT.
    case platform::WM_ERASEBKGND: return 1;

    case platform::WM_NCACTIVATE:
        // Floating palettes of libraries leave the look of their viewer alone.
        if (!wParam && GetProp(Window(lParam.lo()), "ZORVACTOVERRIDE")) return 1;
        break;
    case platform::WM_ACTIVATE:
        if (!wParam) rememberFocus(*viewer);
        // Answered here if the keyboard is back in its old place, because DefWindowProc would move
        // it to the frame. When it does, WM_SETFOCUS hands it on to the client window.
        if (wParam && restoreFocus(*viewer)) return 0;
        break;
    case platform::WM_ENABLE: // by which it had lost the keyboard
        // Only a window that has just been enabled, is active and finds the keyboard nowhere takes
        // it back.
        if (!wParam || platform::GetActiveWindow() != window || platform::GetFocus()) return 0;
        [[fallthrough]];
    case platform::WM_SETFOCUS:
    case platform::WM_LBUTTONDOWN: SetFocus(viewer->client); return 0;
    case platform::WM_ENTERIDLE:
        if (!bringBackWindow(own)) PostMessage(Window(lParam.lo()), platform::WM_CLOSE);
        return 0;
    case platform::WM_ACTIVATEAPP:
        if (!isMain) return 0;
        own.isActive = static_cast<bool>(wParam);
        // Later, when the windows are as the user will see them.
        PostMessage(window, programActivated, wParam);
        return 0;
    // wParam is the state at the time of posting, isActive the latest. If the program is left and
    // entered again at once, the message with 0 meets a true isActive and is dropped; the one with
    // 1 then does the work.
    case programActivated:
        // A script that hides one window and shows another leaves the program only for a moment.
        if (own.isActive != static_cast<bool>(wParam)) return 0;
        own.isActive ? showWithProgram(own) : hideWithProgram(own);
        if (own.isActive && mayTell(own, *viewer))
            tell(own, *viewer, message::ActivateInstance, viewer->page);
        return 0;

    case helpWanted: utilities::PROCESSVALIDF1(); return 0;

    case platform::WM_HSCROLL:
    case platform::WM_VSCROLL:
        scrollByBar(own, *viewer, number == platform::WM_VSCROLL, static_cast<int>(wParam), lParam.lo());
        return 0;
    case platform::WM_COMMAND:
        if (!lParam.lo()) sendCommand(own, *viewer, wParam.lo()); // else a control tells of itself
        return 0;
    case platform::WM_INITMENUPOPUP: openMenu(own, *viewer, platform::Menu(wParam.lo())); return 0;
    case platform::WM_MENUSELECT: showHelpFor(*viewer, wParam.lo(), lParam.lo(), lParam.hi()); return 0;
    case updateStatus: updatePageNumber(*viewer); return 0;
    case platform::WM_MENUCHAR: {
        // What the bar doesn't have may belong to the page. Scripts run when the menu is no longer in use.
        constexpr int closesMenu = 1;
        // The window with the keyboard decides, which may belong to another viewer than this
        // frame.
        const Viewer *const receiver = own.viewers.of(platform::GetFocus());
        if (lParam.lo() & platform::MF_POPUP || !receiver) break;
        PostMessage(receiver->client, mnemonicTyped, wParam);
        // The high half tells the system what to do with the menu: 1 closes it.
        return platform::pack(0, closesMenu);
    }
    case platform::WM_SYSCOMMAND:
        // False leaves the command to DefWindowProc, which then moves, sizes or minimises the
        // window.
        if (obeySystemMenu(own, *viewer, wParam)) return 0;
        break;

    case platform::WM_CLOSE:
        if (isMain)
            own.leaving.isWanted = true;
        else
            closeViewer(own, *viewer);
        return 0;
    // Other windows agree without asking, so that the user is asked once, by the main one.
    case platform::WM_QUERYENDSESSION: return !isMain || maySessionEnd(own);
    case platform::WM_ENDSESSION:
        // wParam is passed on because this message also comes when the session isn't ending after
        // all.
        if (isMain) endSession(own, wParam);
        return 0;
    case platform::WM_WININICHANGE: own.settings.readAgain(own.runtime.switches); return 0;
    case platform::WM_SYSCOLORCHANGE:
        if (isMain) takeNewColours(own);
        return 0;
    case platform::WM_QUERYNEWPALETTE: return takePalette(*viewer);
    case platform::WM_PALETTECHANGED:
        // The window whose colours caused the message receives it too. Answering it by taking
        // colours again would cause the next one, without end.
        return platform::Window(wParam.lo()) == viewer->client ? 0 : takePalette(*viewer);
    case platform::WM_DESTROY:
        // Saves while the viewer still belongs to its window; forgetWindow comes last.
        saveBeforeWindowGoes(own, *viewer);
        forgetWindow(*viewer);
        return 0;
    default:
        // These numbers are known only at run time, so they can't be cases of the switch.
        if (number == own.outsideMessages.help) return utilities::CXTHELPSHOWHELP(window);
        if (const auto answer = answerOtherProgram(own, number, wParam, lParam)) return *answer;
        break;
    }
    return DefWindowProc(window, number, wParam, lParam);
}

} // namespace app
