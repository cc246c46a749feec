// QV40NET, the file server. The engine starts it with the first book and sends it a message for each request;
// it ends by itself when no other program uses the engine.
#include "data/lookup.h"
#include "engine/store/file_server.h"
#include "platform/images.h"
#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/modules.h"
#include "platform/text.h"
#include "platform/windows.h"

namespace netserver {
namespace {

using namespace platform;

constexpr unsigned testTimer = 100, testPeriod = 1000;

struct Server {
    Module engine;
    unsigned message = 0;
};

LResult QVNNET3WNDPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    const Server &server = own<Server>();
    if (message == server.message && message != 0) {
        const int64_t code = wParam;
        if (code > engine::existsRequest) return DefWindowProc(window, message, wParam, lParam);
        return engine::serveFileRequest(static_cast<unsigned>(code), *lParam.to<engine::FileServerRequest>());
    }
    switch (message) {
    case WM_TIMER:
        if (GetModuleUsage(server.engine) <= 1) DestroyWindow(window);
        return 0;
    case WM_DESTROY:
        KillTimer(window, testTimer);
        PostQuitMessage(0);
        return 0;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

int main(const ProgramStart &start) {
    if (start.previous) return 0;
    const std::string name(*data::findText(data::TextBlock::net, 30));
    if (!RegisterClass({.name = name,
                        .procedure = QVNNET3WNDPROC,
                        .style = CS_HREDRAW | CS_VREDRAW,
                        .module = start.instance,
                        .cursor = LoadCursor({}, IDC_ARROW)}))
        return 0;
    if (lstrcmpi(start.commandLine, "Quorvane") != 0) return 0;
    const Window window = CreateWindow(name, name, WS_OVERLAPPED, CW_USEDEFAULT, start.show, CW_USEDEFAULT, 0,
                                       {}, {}, start.instance);
    if (!window) return 0;
    const engine::FileServerLink link = engine::CDBNETCOMINIT(window);
    own<Server>() = {link.engine, link.message};
    if (!link.engine || !link.message || !SetTimer(window, testTimer, testPeriod)) {
        DestroyWindow(window);
        return 0;
    }
    // Asking once a second alone would keep the machine for that long after its last program.
    whenModuleGoes([window](Module) { PostMessage(window, WM_TIMER, testTimer); });
    ShowWindow(window, SW_HIDE);

    Message message;
    while (GetMessage(message)) {
        TranslateMessage(message);
        DispatchMessage(message);
    }
    return static_cast<int>(message.wParam);
}

const ModuleRegistration registration{
    {.name = "QV40NET", .fileName = "QV40NET.EXE", .libraries = {"QV40BAS"}, .main = main}};

} // namespace
} // namespace netserver
