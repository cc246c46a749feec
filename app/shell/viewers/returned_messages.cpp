/*
 * Finds the control that a message to its parent concerns and, if its class name has the right
 * beginning, sends the message back to it under a shifted number and returns its answer.
 */
#include "app/shell/viewers/returned_messages.h"

#include "platform/dialogs.h"
#include "platform/text.h"
#include "platform/windows.h"

namespace app {
namespace {

using namespace platform;

// The control that a message to its parent is about.
Window controlOf(Window parent, unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_CTLCOLOR:
    case WM_VKEYTOITEM:
    case WM_CHARTOITEM:
    case WM_COMMAND: return Window(lParam.lo());
    case WM_HSCROLL:
    case WM_VSCROLL: return Window(lParam.hi());
    case WM_DRAWITEM: return lParam.to<const DrawItem>()->window;
    case WM_DELETEITEM: return lParam.to<const DeleteItem>()->window;
    case WM_COMPAREITEM: return lParam.to<const CompareItem>()->window;
    case WM_MEASUREITEM: return GetDlgItem(parent, wParam.lo());
    // For mouse clicks lParam holds a position instead of a window, so other events name no
    // control.
    case WM_PARENTNOTIFY: return wParam == WM_CREATE || wParam == WM_DESTROY ? Window(lParam.lo()) : Window();
    default: return {};
    }
}

} // namespace

std::optional<LResult> returnToControl(Window parent, unsigned message, WParam wParam, LParam lParam) {
    constexpr std::string_view kind = "Nimbra";
    const Window control = controlOf(parent, message, wParam, lParam);
    if (!control || lstrcmpi(GetClassName(control).substr(0, kind.size()), kind) != 0) return std::nullopt;
    // The class is compared without regard to case. WM_COMMAND, 0x0111, arrives at the control as
    // 0x2111.
    return SendMessage(control, message + returnedMessage, wParam, lParam);
}

} // namespace app
