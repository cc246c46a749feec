/*
 * Gives keys their meaning in a dialog before its controls see them. IsDialogMessage takes the
 * messages of a loop such as the one in runDialog, has dialogKey turn Tab, arrows, Enter and
 * Escape into focus moves and commands, has followLetter look for access letters, and dispatches
 * what neither has used. Controls keep keys for themselves by the codes they answer to
 * WM_GETDLGCODE.
 */
#include "platform/controls.h"
#include "platform/dialogs/dialog_items.h"
#include "platform/frames/look.h"
#include "platform/input.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "platform/windows/input_queue.h"

namespace platform {

namespace {

void command(Window dialog, int id) {
    const Window button = GetDlgItem(dialog, id);
    // Only a disabled button refuses. An id without a button is sent all the same, so Escape also
    // works in a dialog without Cancel.
    if (button && !IsWindowEnabled(button))
        MessageBeep();
    else
        SendMessage(dialog, WM_COMMAND, id, pack(button.number(), BN_CLICKED));
}

void pressDefault(Window dialog, Window focus) {
    // A push button with the focus goes before the remembered default.
    if (focus && SendMessage(focus, WM_GETDLGCODE) & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON)) {
        command(dialog, GetDlgCtrlID(focus));
        return;
    }
    const MessageValue chosen = SendMessage(dialog, DM_GETDEFID);
    command(dialog, chosen.hi() == DC_HASDEFID ? static_cast<int16_t>(chosen.lo()) : IDOK);
}

void moveInGroup(Window dialog, Window focus, bool previous) {
    const Window next = GetNextDlgGroupItem(dialog, focus, previous);
    if (!next || next == focus) return;
    focusControl(next);
    // Moving onto a radio button with the arrows also chooses it.
    if (SendMessage(next, WM_GETDLGCODE) & DLGC_RADIOBUTTON) pressButton(next);
}

// The control that a letter names, after the one with the focus; of a label, the control that follows it.
bool followLetter(Window dialog, Window focus, unsigned char letter) {
    letter = AnsiLower(letter);
    const Window start = focus ? focus : GetWindow(dialog, GW_CHILD);
    Window control = start;
    // Starts after the focus and tries the focus last. In here, continue goes on to the condition
    // at the end, so the round still stops at start.
    do {
        control = GetWindow(control, GW_HWNDNEXT);
        if (!control) control = GetWindow(dialog, GW_CHILD);
        if (!canHaveFocus(control)) continue;
        const LResult code = SendMessage(control, WM_GETDLGCODE);
        // Such controls take letters as input or hold a text to edit, so an access key is not
        // looked for in them.
        if (code & (DLGC_WANTCHARS | DLGC_HASSETSEL) || accessKey(GetWindowText(control)) != letter) continue;
        if (code & DLGC_STATIC) {
            // The label itself comes back when no control can be reached; the letter is used up
            // even then.
            const Window named = GetNextDlgTabItem(dialog, control, false);
            if (named && named != control) focusControl(named);
        } else {
            focusControl(control);
            if (code & DLGC_BUTTON) pressButton(control);
        }
        return true;
    } while (control != start && IsWindow(control));
    return false;
}

// True: the key is used up.
bool dialogKey(Window dialog, Window focus, const Message &message) {
    // Asks the window that got the key, and passes the message along, so that a control can decide
    // key by key.
    const auto code = static_cast<int>(SendMessage(message.window, WM_GETDLGCODE, message.wParam, &message));
    if (code & DLGC_WANTALLKEYS) return false;
    const bool shift = GetKeyState(VK_SHIFT) < 0;
    switch (static_cast<int>(message.wParam)) {
    case VK_TAB:
        if (code & DLGC_WANTTAB || GetKeyState(VK_CONTROL) < 0) return false;
        // Shift becomes wParam, which means backwards to moveFocus.
        SendMessage(dialog, WM_NEXTDLGCTL, shift);
        return true;
    case VK_LEFT:
    case VK_UP:
    case VK_RIGHT:
    case VK_DOWN:
        if (code & DLGC_WANTARROWS) return false;
        moveInGroup(dialog, focus, message.wParam == VK_LEFT || message.wParam == VK_UP);
        return true;
    case VK_RETURN: pressDefault(dialog, focus); return true;
    case VK_ESCAPE:
    case VK_CANCEL: command(dialog, IDCANCEL); return true;
    default: return false;
    }
}

} // namespace

bool IsDialogMessage(Window dialog, const Message &message) {
    // False leaves the message to the caller; after true it must not be dispatched again.
    if (!IsWindow(dialog) || (message.window != dialog && !IsChild(dialog, message.window))) return false;
    const Window focus = controlHolding(dialog, GetFocus());
    bool used = false;
    // While nothing has the focus, all keys come as those of the system.
    if (message.number == WM_KEYDOWN || (message.number == WM_SYSKEYDOWN && !(message.lParam & KEY_ALT))) {
        used = dialogKey(dialog, focus, message);
    } else if (message.number == WM_SYSCHAR) {
        // With Alt held, the control is not asked whether it wants characters.
        used = followLetter(dialog, focus, letterOfKey(message.wParam, message.lParam));
    } else if (message.number == WM_CHAR) {
        // A letter alone works only if the control does not want characters. The blank is left to
        // the control, as buttons are pressed with it.
        const LResult code = SendMessage(message.window, WM_GETDLGCODE, message.wParam, &message);
        if (!(code & (DLGC_WANTCHARS | DLGC_WANTALLKEYS)) && message.wParam != VK_SPACE)
            used = followLetter(dialog, focus, letterOfKey(message.wParam, message.lParam));
    }
    // An unused key has to be translated here: only then does its WM_CHAR or WM_SYSCHAR arrive in
    // a later call, where followLetter sees it.
    if (!used) {
        TranslateMessage(message);
        DispatchMessage(message);
    }
    return true;
}

} // namespace platform
