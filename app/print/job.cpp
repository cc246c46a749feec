#include "app/print/job.h"

#include "app/shell/books/books.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/messages.h"
#include "platform/input.h"
#include "platform/printing.h"
#include "platform/windows.h"

namespace app {

namespace {

constexpr int abortDialog = 701;

platform::LResult ABORTDIALOGPROC(platform::Window window, unsigned message, platform::WParam wParam,
                                  platform::LParam lParam) {
    if (message == platform::WM_INITDIALOG) {
        SetWindowLong(window, platform::DWL_USER, lParam);
        return 1;
    }
    if (message != platform::WM_COMMAND || wParam.lo() != platform::IDCANCEL) return 0;
    *platform::MessageValue(GetWindowLong(window, platform::DWL_USER)).to<bool>() = true;
    return 1;
}

} // namespace

PrintJob::PrintJob(Program &program) : printer(OpenPrinter::printing), texts(program), program_(program) {}

PrintJob::~PrintJob() {
    if (isRunning_) AbortDoc(printer.context);
    close();
}

bool PrintJob::start() {
    engine::CallRecord own;
    const std::string title = titleOf(CDBQUERYFILEPATH(own, program_.viewers.main().book));
    focus_ = platform::GetFocus();
    others_ = std::make_unique<DisabledWindows>(usableWindows({}));
    if (const int result = StartDoc(printer.context, title); result <= 0) {
        close();
        fail(result);
        return false;
    }
    dialog_ = CreateDialogParam(program_.start.instance, platform::systemDialog(abortDialog),
                                program_.viewers.main().frame, ABORTDIALOGPROC, &isCancelled_);
    ShowWindow(dialog_, platform::SW_SHOW);
    SetAbortProc(printer.context, [this] { return takeMessages(); });
    isRunning_ = true;
    return true;
}

// What waits in the queue is done between two sheets, so that windows are painted and Cancel works.
bool PrintJob::takeMessages() {
    const ScriptPause pause(program_);
    platform::Message message;
    constexpr unsigned any = 0xFFFF; // a range: whoever looks for just everything seems to have nothing to do
    while (!isCancelled_ && PeekMessage(message, {}, 1, any, platform::PM_REMOVE)) {
        if (message.number == platform::WM_QUIT) {
            platform::PostQuitMessage(static_cast<int>(message.wParam));
            isCancelled_ = true;
        } else if (!IsDialogMessage(dialog_, message)) {
            TranslateMessage(message);
            DispatchMessage(message);
        }
    }
    return !isCancelled_;
}

void PrintJob::close() {
    others_.reset();
    if (dialog_) DestroyWindow(std::exchange(dialog_, {}));
    if (IsWindow(focus_) && IsWindowVisible(focus_)) SetFocus(focus_);
    focus_ = {};
}

void PrintJob::end() {
    if (!isRunning_) return;
    isRunning_ = false;
    const int result = EndDoc(printer.context);
    close();
    if (result <= 0) fail(result);
}

void PrintJob::fail(int result) {
    constexpr uint16_t noMemory = 8058, diskFull = 8392, other = 64;
    if (std::exchange(isRunning_, false)) AbortDoc(printer.context);
    close();
    if (result == platform::SP_APPABORT || result == platform::SP_USERABORT) {
        isCancelled_ = true;
        return;
    }
    showError(result == platform::SP_OUTOFMEMORY ? noMemory
              : result == platform::SP_OUTOFDISK ? diskFull
                                                 : other,
              platform::MB_OK | platform::MB_ICONEXCLAMATION);
}

} // namespace app
