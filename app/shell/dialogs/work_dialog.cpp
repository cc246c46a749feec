/*
 * Shows a modeless dialog while long work goes on, and keeps the program's other windows disabled
 * until the destructor. CreateDialogParam passes this object to the dialog's procedure, which only
 * notes a cancel. The work calls takeMessages between its steps and stops when that returns false.
 * At the end the others are enabled before the focus goes back, as a disabled window cannot take
 * it.
 */
#include "app/shell/dialogs/work_dialog.h"

#include "app/shell/messages.h"
#include "platform/system.h"
#include "platform/windows.h"

namespace app {

// The members start in the order of their declaration, so the focus is read before other windows
// are disabled.
WorkDialog::WorkDialog(Program &program)
    : program_(program), focus_(platform::GetFocus()), others_(usableWindows({})) {}

WorkDialog::~WorkDialog() {
    platform::untilTaskEnds([this] {
        others_.enable();
        returnKeyboard(focus_); // before the dialog goes: else its owner would have it for a moment
        if (window_) DestroyWindow(window_);
    });
}

void WorkDialog::show(int dialog) {
    window_ = CreateDialogParam(program_.start.instance, platform::systemDialog(dialog),
                                program_.viewers.main().frame, procedure, this);
    ShowWindow(window_, platform::SW_SHOW);
}

platform::LResult WorkDialog::procedure(platform::Window window, unsigned message, platform::WParam wParam,
                                        platform::LParam lParam) {
    if (message == platform::WM_INITDIALOG) {
        SetWindowLong(window, platform::DWL_USER, lParam);
        return 1;
    }
    if (message != platform::WM_COMMAND || wParam.lo() != platform::IDCANCEL) return 0;
    platform::dialogRecord<WorkDialog>(window)->isCancelled_ = true;
    return 1;
}

bool WorkDialog::takeMessages() {
    const ScriptPause pause(program_);
    platform::Message message;
    constexpr unsigned any = 0xFFFF; // a range: whoever looks for just everything seems to have nothing to do
    while (!isCancelled_ && PeekMessage(message, {}, 1, any, platform::PM_REMOVE)) {
        if (message.number == platform::WM_QUIT) {
            // Put back for the outer loop, which would otherwise never hear that the program has
            // to end.
            platform::PostQuitMessage(static_cast<int>(message.wParam));
            isCancelled_ = true;
        } else if (!IsDialogMessage(window_, message)) {
            TranslateMessage(message);
            DispatchMessage(message);
        }
    }
    return !isCancelled_;
}

} // namespace app
