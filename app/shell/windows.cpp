#include "app/shell/windows.h"

#include "app/shell/layout.h"
#include "app/shell/messages.h"
#include "app/shell/painting.h"
#include "platform/colours.h"
#include "platform/controls.h"
#include "platform/images.h"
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

LResult frameProcedure(Window window, unsigned number, WParam wParam, LParam lParam) {
    Program &own = program();
    if (number == platform::WM_CREATE) {
        Viewer &viewer = own.viewers.main();
        viewer.frame = window;
        return createParts(own, viewer) ? 0 : -1;
    }
    Viewer *const viewer = own.viewers.of(window);
    if (!viewer) return DefWindowProc(window, number, wParam, lParam);
    switch (number) {
    case platform::WM_SIZE: layOut(*viewer); return 0;
    case platform::WM_PAINT:
        if (IsIconic(window)) break;
        paintMat(*viewer);
        return 0;
    case platform::WM_ERASEBKGND: return 1;
    case platform::WM_SETFOCUS: SetFocus(viewer->client); return 0;
    case platform::WM_HSCROLL:
    case platform::WM_VSCROLL:
        scrollByBar(own, *viewer, number == platform::WM_VSCROLL, static_cast<int>(wParam), lParam.lo());
        return 0;
    case platform::WM_SYSCOMMAND:
        // Scripts may have other plans.
        if ((wParam & 0xFFF0) != platform::SC_CLOSE) break;
        sendCommand(own, *viewer, message::exit);
        return 0;
    case platform::WM_CLOSE: own.wantsToLeave = true; return 0;
    case platform::WM_WININICHANGE: own.settings.readAgain(); return 0;
    case platform::WM_DESTROY: viewer->frame = viewer->client = {}; return 0;
    default: break;
    }
    return DefWindowProc(window, number, wParam, lParam);
}

// ---- Client windows ----

LResult clientProcedure(Window window, unsigned number, WParam wParam, LParam lParam) {
    Program &own = program();
    Viewer *const viewer = own.viewers.of(window);
    if (!viewer) return DefWindowProc(window, number, wParam, lParam);
    switch (number) {
    case platform::WM_PAINT: paintClientWindow(*viewer); return 0;
    case platform::WM_ERASEBKGND: return 1; // the page covers everything
    case platform::WM_LBUTTONDOWN:
    case platform::WM_RBUTTONDOWN:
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
    case platform::WM_TIMER: viewer->mouse.idle(own, *viewer); return 0;
    default: return DefWindowProc(window, number, wParam, lParam);
    }
}

} // namespace

void registerWindowClasses(platform::Module module) {
    using namespace platform;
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

bool createMainWindow(Program &program) {
    using namespace platform;
    return static_cast<bool>(CreateWindow(mainClass, "", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, CW_USEDEFAULT,
                                          CW_USEDEFAULT, CW_USEDEFAULT, 0, {}, 0, program.start.instance));
}

} // namespace app
