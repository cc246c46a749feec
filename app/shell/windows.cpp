/*
 * Registers two window classes, makes the frame, client window and scroll bars of a viewer, and
 * answers their messages. registerWindowClasses has to run before createWindows, which asks for
 * the frame's class by name. CreateWindowEx carries the Viewer into frameProcedure, where
 * WM_CREATE makes the parts inside; later messages find their viewer through own.viewers. The
 * frame deals with size, scrolling and closing and hands the keyboard on to the client window,
 * whose procedure passes on mouse, keys, timers and focus. What neither answers goes to
 * DefWindowProc.
 */
#include "app/shell/windows.h"

#include "app/runtime/machine.h"
#include "app/shell/cursors.h"
#include "app/shell/focus.h"
#include "app/shell/layout.h"
#include "app/shell/messages.h"
#include "app/shell/painting.h"
#include "app/shell/scripts_from_outside.h"
#include "app/shell/viewer_windows.h"
#include "engine/values/objects.h"
#include "platform/colours.h"
#include "platform/controls.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/metrics.h"
#include "platform/windows.h"

namespace app {
namespace {

using platform::LParam;
using platform::LResult;
using platform::Window;
using platform::WParam;

constexpr const char *mainClass = "QVNMain", *clientClass = "QVNClient";
constexpr int verticalBarId = 52, horizontalBarId = 54, clientId = 56;

// Needs viewer.frame to be set, since all three become children of it. They start with an empty
// rectangle, and if one of them cannot be made the whole frame is given up.
bool createParts(Program &program, Viewer &viewer) {
    using namespace platform;
    const auto create = [&](const char *name, uint32_t style, int id) {
        return CreateWindow(name, "", WS_CHILD | WS_CLIPSIBLINGS | style, 0, 0, 0, 0, viewer.frame, id,
                            program.start.instance);
    };
    viewer.verticalBar = create("SCROLLBAR", SBS_VERT, verticalBarId);
    viewer.horizontalBar = create("SCROLLBAR", SBS_HORZ, horizontalBarId);
    viewer.client = create(clientClass, WS_VISIBLE | WS_CLIPCHILDREN, clientId);
    return viewer.verticalBar && viewer.horizontalBar && viewer.client;
}

// ---- Frames ----

// The page learns what has happened to the window, and then the viewer itself.
void tellWindow(Program &own, Viewer &viewer, uint16_t toPage, uint16_t toViewer) {
    // Nothing is told before the viewer has been shown, so the sizes and moves that come with
    // making a window stay unheard.
    if (own.phase != Program::Phase::running || !viewer.page || !viewer.hasBeenShown) return;
    tell(own, viewer, toPage, viewer.page);
    // Asked only now, because a script that ran for the page may have closed the viewer.
    if (viewer.isOpen()) tell(own, viewer, toViewer, viewer.object);
}

LResult frameProcedure(Window window, unsigned number, WParam wParam, LParam lParam) {
    Program &own = program();
    if (number == platform::WM_CREATE) {
        // No viewer can be looked up by this window yet, so it comes as the last argument of
        // CreateWindowEx. The frame is stored before createParts needs it as parent.
        Viewer &viewer = *lParam.to<platform::CreateData>()->parameter.to<Viewer>();
        viewer.frame = window;
        // With -1 the system destroys the frame again and CreateWindowEx returns no window, which
        // createWindows reports as false.
        return createParts(own, viewer) ? 0 : -1;
    }
    Viewer *const viewer = own.viewers.of(window);
    // A window gets some messages before WM_CREATE, when no viewer holds its number.
    if (!viewer) return DefWindowProc(window, number, wParam, lParam);
    switch (number) {
    case platform::WM_SIZE:
        layOut(*viewer);
        // The layout follows every change of size, but scripts do not hear of the one that turns
        // the window into an icon.
        if (wParam != platform::SIZE_MINIMIZED)
            tellWindow(own, *viewer, message::windowSized, message::sized);
        return 0;
    case platform::WM_MOVE:
        if (!IsIconic(window)) tellWindow(own, *viewer, message::windowMoved, message::moved);
        return 0;
    case platform::WM_SHOWWINDOW:
        tellWindow(own, *viewer, message::windowShown, wParam ? message::shown : message::hidden);
        break;
    case platform::WM_PAINT:
        if (IsIconic(window)) break;
        paintMat(*viewer);
        return 0;
    // Says that the background is done, so the system does not paint one that WM_PAINT would
    // cover, which would flicker.
    case platform::WM_ERASEBKGND: return 1;
    case platform::WM_SETFOCUS: SetFocus(viewer->client); return 0;
    case platform::WM_HSCROLL:
    case platform::WM_VSCROLL:
        scrollByBar(own, *viewer, number == platform::WM_VSCROLL, static_cast<int>(wParam), lParam.lo());
        return 0;
    case platform::WM_SYSCOMMAND:
        // Scripts may have other plans.
        if ((wParam & 0xFFF0) != platform::SC_CLOSE) break;
        // Returning 0 below keeps DefWindowProc from turning the command into WM_CLOSE. For the
        // main viewer it becomes a command that a script can handle; other viewers are closed
        // directly.
        if (viewer == &own.viewers.main())
            sendCommand(own, *viewer, message::exit);
        else
            closeViewer(own, *viewer);
        return 0;
    case platform::WM_CLOSE: own.wantsToLeave = true; return 0;
    case platform::WM_WININICHANGE: own.settings.readAgain(); return 0;
    // The frame hears this before its children do, so from here on neither handle may be used.
    case platform::WM_DESTROY: viewer->frame = viewer->client = {}; return 0;
    default:
        if (const auto answer = answerOtherProgram(own, number, wParam, lParam)) return *answer;
        break;
    }
    return DefWindowProc(window, number, wParam, lParam);
}

// ---- Client windows ----

// The keyboard has come to a viewer.
void enterWindow(Program &own, Viewer &viewer, Window before) {
    // While a script runs, its current viewer stays as it is, even if the script itself moves the
    // keyboard.
    if (!own.runtime.machine->isInScript()) own.viewers.makeCurrent(viewer);
    Viewer *const left = std::exchange(own.viewers.active, &viewer);
    if (viewer.focus) moveFocus(own, viewer, engine::focusKind::same);
    // WM_KILLFOCUS leaves `active` alone, so a viewer that gets the keyboard back from elsewhere
    // finds itself here and sends no messages.
    if (left == &viewer || own.phase != Program::Phase::running) return;
    engine::CallRecord &call = own.runtime.call;
    const engine::ProtectedSection section(*call.heap);
    const auto tellOf = [&](Viewer &receiver, uint16_t number, const Viewer *other, Window window) {
        // Each message names the viewer at the other end, or null where there is none, and then
        // the number of a window, which may belong to no viewer.
        const engine::Value arguments[] = {other && other->object ? VALUEFROMCDBVALUE(call, other->object)
                                                                  : engine::nullValue,
                                           engine::Value::integer(window.number())};
        tell(own, receiver, number, receiver.object, arguments);
    };
    // The viewer left behind is told first. Its handler can close either viewer, hence the
    // separate question before the second message.
    if (left && left->isOpen()) tellOf(*left, message::leaveWindow, &viewer, viewer.client);
    if (viewer.isOpen()) tellOf(viewer, message::enterWindow, own.viewers.of(before), before);
}

LResult clientProcedure(Window window, unsigned number, WParam wParam, LParam lParam) {
    Program &own = program();
    Viewer *const viewer = own.viewers.of(window);
    if (!viewer) return DefWindowProc(window, number, wParam, lParam);
    switch (number) {
    case platform::WM_PAINT: paintClientWindow(*viewer); return 0;
    case platform::WM_ERASEBKGND: return 1; // the page covers everything
    case platform::WM_SETCURSOR:
        // The low word says what part of the window the mouse is over; outside the client area the
        // system chooses the cursor.
        if (lParam.lo() != platform::HTCLIENT) break;
        if (!showChosenCursor(own))
            platform::SetCursor(platform::LoadCursor({}, viewer->mouse.isOverText() ? platform::IDC_IBEAM
                                                                                    : platform::IDC_ARROW));
        return 1;
    case platform::WM_SETFOCUS: enterWindow(own, *viewer, Window(wParam.lo())); return 0;
    case platform::WM_LBUTTONDOWN:
    case platform::WM_RBUTTONDOWN:
        // SetFocus sends WM_SETFOCUS at once, so enterWindow has finished before the mouse takes
        // the press.
        if (platform::GetFocus() != window) SetFocus(window);
        [[fallthrough]];
    case platform::WM_LBUTTONDBLCLK:
    case platform::WM_RBUTTONDBLCLK:
    case platform::WM_LBUTTONUP:
    case platform::WM_RBUTTONUP:
    case platform::WM_MOUSEMOVE: viewer->mouse.take(own, *viewer, number, lParam.point()); return 0;
    case platform::WM_KEYDOWN:
    case platform::WM_KEYUP:
    case platform::WM_CHAR: sendKeyMessage(own, *viewer, number, wParam.lo()); return 0;
    case platform::WM_SYSCHAR:
        // A key that is no mnemonic of the page goes on to DefWindowProc, which may open a menu
        // with it.
        if (pressMnemonic(own, *viewer, static_cast<char>(wParam.lo()))) return 0;
        break;
    case platform::WM_TIMER:
        wParam == textTimer ? viewer->mouse.scrollText(own, *viewer) : viewer->mouse.idle(own, *viewer);
        return 0;
    case platform::WM_KILLFOCUS:
        if (own.phase == Program::Phase::running && viewer->focus)
            moveFocus(own, *viewer, engine::focusKind::same); // the caret goes
        return 0;
    default:
        if (const auto answer = answerOtherProgram(own, number, wParam, lParam)) return *answer;
        break;
    }
    return DefWindowProc(window, number, wParam, lParam);
}

} // namespace

void registerWindowClasses(platform::Module module) {
    using namespace platform;
    // Without CS_DBLCLKS the second press of a double click would arrive as another
    // WM_LBUTTONDOWN.
    constexpr uint32_t style = CS_DBLCLKS | CS_BYTEALIGNCLIENT;
    const Cursor arrow = LoadCursor({}, IDC_ARROW);
    RegisterClass({.name = mainClass,
                   .procedure = frameProcedure,
                   .style = style,
                   .module = module,
                   .icon = LoadIcon({}, IDI_APPLICATION),
                   .cursor = arrow});
    RegisterClass({.name = clientClass,
                   .procedure = clientProcedure,
                   .style = style,
                   .module = module,
                   .cursor = arrow});
}

bool createWindows(Program &program, Viewer &viewer, const engine::WindowDescription *description,
                   Window parent) {
    using namespace platform;
    FrameStyle style{WS_OVERLAPPEDWINDOW, 0};
    if (description) style = frameStyle(*description);
    // Used for position and size alike: a main window leaves both to the system, a described one
    // starts at 0, 0 with no size.
    const int place = description ? 0 : CW_USEDEFAULT;
    return static_cast<bool>(CreateWindowEx(style.extended, mainClass, "", style.style | WS_CLIPCHILDREN,
                                            place, place, place, 0, parent, 0, program.start.instance,
                                            &viewer));
}

} // namespace app
