/*
 * Shows script errors in modal boxes and turns the button that closed them into an answer. The
 * dialog procedures get their data once, as a pointer in the lParam of WM_INITDIALOG, fill in the
 * texts, and leave other messages to endWithButton. The number it ends the dialog with comes back
 * from DialogBoxParam and is compared with the button numbers.
 */
#include "app/runtime/error_box.h"

#include "platform/dialogs.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/windows.h"
#include "utilities/texts.h"

namespace app {
namespace {

using platform::LParam;
using platform::LResult;
using platform::Window;
using platform::WParam;

constexpr int expandedError = 900, whyText = 5000, whereText = 5001;
constexpr int deadScript = 903, removeButton = 5006, errorText = 5008;

// Any button ends these dialogs with its number.
LResult endWithButton(Window dialog, unsigned message, WParam wParam) {
    // Answering 0 leaves the message to the dialog's default handling.
    if (message != platform::WM_COMMAND) return 0;
    EndDialog(dialog, wParam.lo());
    return 1;
}

LResult expandedErrorProcedure(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message != platform::WM_INITDIALOG) return endWithButton(dialog, message, wParam);
    // The pointer is the last argument of DialogBoxParam, which returns only after the dialog has
    // ended, so the report outlives its use.
    const auto &error = *lParam.to<const ErrorReport>();
    // Readers have no command window, and what belongs to no handler has neither variables nor a way there.
    EnableWindow(GetDlgItem(dialog, static_cast<int>(AfterError::commandWindow)), false);
    for (const AfterError button : {AfterError::variables, AfterError::trace})
        EnableWindow(GetDlgItem(dialog, static_cast<int>(button)), !error.place.empty());
    SetDlgItemText(dialog, whyText, error.message);
    SetDlgItemText(dialog, whereText, error.place);
    return 1;
}

LResult removeScriptProcedure(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message != platform::WM_INITDIALOG) return endWithButton(dialog, message, wParam);
    SetDlgItemText(dialog, errorText, *lParam.to<const std::string>());
    return 1;
}

struct DeadScriptDialog {
    bool isOpen = false;
};

} // namespace

AfterError showErrorBox(Window owner, platform::Module program, const ErrorReport &error) {
    const auto caption = utilities::LOADRESSTR(errorCaption);
    if (caption) {
        const std::string text = error.message + (error.line.empty() ? "" : "\n\n" + error.line);
        MessageBox(owner, text, *caption, platform::MB_TASKMODAL | platform::MB_ICONINFORMATION);
        // GetKeyState is negative while the key is down. Without a caption the plain box is
        // skipped and the dialog comes at once, whatever the key.
        if (platform::GetKeyState(platform::VK_CONTROL) >= 0) return AfterError::cancel;
    }
    const int64_t button =
        DialogBoxParam(program, platform::systemDialog(expandedError), owner, expandedErrorProcedure, &error);
    for (const AfterError next : {AfterError::commandWindow, AfterError::variables, AfterError::trace})
        if (button == static_cast<int64_t>(next)) return next;
    // Any other result, also that of a dialog that could not be opened, counts as cancel.
    return AfterError::cancel;
}

bool askToRemoveScript(Window owner, platform::Module program, const std::string &error) {
    // Held by reference: the open dialog still dispatches messages, so this function can be
    // entered again and must then see the flag set.
    bool &isOpen = platform::own<DeadScriptDialog>().isOpen;
    if (isOpen) return false;
    isOpen = true;
    const int64_t button =
        DialogBoxParam(program, platform::systemDialog(deadScript), owner, removeScriptProcedure, &error);
    isOpen = false;
    return button == removeButton;
}

} // namespace app
