#include "app/shell/viewers/windows.h"

#include "app/shell/dialogs/boxes.h"
#include "app/shell/viewers/client_window.h"
#include "app/shell/viewers/frame_window.h"
#include "app/shell/viewers/viewer_settings.h"
#include "platform/controls.h"
#include "platform/images.h"
#include "platform/windows.h"

namespace app {
namespace {

constexpr const char *mainClass = "QVNMain", *viewerClass = "QVNChildWindow", *clientClass = "QVNClient";
constexpr int clientId = 56;
struct BarIds {
    int vertical, horizontal;
};
constexpr BarIds barsOfMain{52, 54}, barsOfOthers{1777, 2777};

} // namespace

bool createParts(Program &program, Viewer &viewer) {
    using namespace platform;
    const auto create = [&](const char *name, uint32_t style, int id) {
        return CreateWindow(name, "", WS_CHILD | WS_CLIPSIBLINGS | style, 0, 0, 0, 0, viewer.frame, id,
                            program.start.instance);
    };
    const BarIds ids = &viewer == &program.viewers.main() ? barsOfMain : barsOfOthers;
    viewer.layout.verticalBar = create("SCROLLBAR", SBS_VERT, ids.vertical);
    viewer.layout.horizontalBar = create("SCROLLBAR", SBS_HORZ, ids.horizontal);
    viewer.client = create(clientClass, WS_VISIBLE | WS_CLIPCHILDREN, clientId);
    const bool isComplete = viewer.layout.verticalBar && viewer.layout.horizontalBar && viewer.client;
    constexpr uint16_t noMemory = 4015;
    if (!isComplete) showMessage(noMemory, MB_OK | MB_ICONEXCLAMATION);
    return isComplete;
}

void registerWindowClasses(platform::Module module) {
    registerStatusBar(module);
    using namespace platform;
    struct Kind {
        const char *name;
        uint32_t style;
        WindowProcedure procedure;
    };
    constexpr int programIcon = 43;
    constexpr uint32_t alignedStyle = CS_DBLCLKS | CS_BYTEALIGNCLIENT;
    constexpr Kind kinds[] = {{mainClass, alignedStyle, frameProcedure},
                              {viewerClass, CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, frameProcedure},
                              {clientClass, alignedStyle, clientProcedure}};
    for (const Kind &kind : kinds)
        RegisterClass({.name = kind.name,
                       .procedure = kind.procedure,
                       .style = kind.style,
                       .module = module,
                       .icon = LoadIcon(module, programIcon),
                       .cursor = LoadCursor({}, IDC_ARROW)});
}

bool createWindows(Program &program, Viewer &viewer, const engine::WindowDescription *description,
                   platform::Window parent) {
    using namespace platform;
    FrameStyle style{WS_OVERLAPPEDWINDOW, 0};
    if (description) style = frameStyle(*description), viewer.frameKind = frameKind(*description);
    const int place = description ? 0 : CW_USEDEFAULT;
    return static_cast<bool>(CreateWindowEx(style.extended, description ? viewerClass : mainClass, "",
                                            style.style | WS_CLIPCHILDREN, place, place, place, 0, parent, 0,
                                            program.start.instance, &viewer));
}

} // namespace app
