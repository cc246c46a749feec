/*
 * Takes one document from StartDoc to EndDoc and turns the results of printing into messages for
 * the user. The order is start(), then take() for the answers of printPages, then end(). Failures
 * go through fail(), which aborts a running document and closes the small dialog, so that a later
 * end() does nothing.
 */
#include "app/print/job.h"

#include "app/print/run.h"
#include "app/shell/books/books.h"
#include "app/shell/dialogs/boxes.h"
#include "platform/printing.h"

namespace app {
namespace {

constexpr uint16_t diskFull = 8392, notPrinted = 64;

void tellUser(uint16_t text) {
    showError(text, platform::MB_OK | platform::MB_ICONEXCLAMATION);
}

} // namespace

PrintJob::PrintJob(Program &program) : printer(OpenPrinter::printing), texts(program), program_(program) {}

PrintJob::~PrintJob() {
    if (isRunning_) AbortDoc(printer.context);
}

bool PrintJob::start() {
    engine::CallRecord own;
    const std::string title = titleOf(CDBQUERYFILEPATH(own, program_.viewers.main().book));
    dialog_.emplace(program_);
    if (const int result = StartDoc(printer.context, title); result <= 0) {
        fail(result);
        return false;
    }
    constexpr int abortDialog = 701;
    dialog_->show(abortDialog);
    whenPaperFails(printer.context, [] { tellUser(notPrinted); });
    SetAbortProc(printer.context, [this] { return dialog_->takeMessages(); });
    isRunning_ = true;
    return true;
}

void PrintJob::end() {
    if (!isRunning_) return;
    // Cleared before the result is looked at, so that fail() doesn't abort a document that has
    // already ended.
    isRunning_ = false;
    const int result = EndDoc(printer.context);
    dialog_.reset();
    if (result <= 0)
        fail(result);
    else if (!hasSheets_)
        tellUser(textFor(noSheet_));
}

void PrintJob::take(int result) {
    if (result <= 0) return fail(result);
    // Any other positive answer is the reason why there was no sheet. The user hears of it in
    // end(), and only if no call has brought a sheet.
    if (result == 1)
        hasSheets_ = true;
    else
        noSheet_ = result;
}

void PrintJob::fail(int result) {
    if (std::exchange(isRunning_, false)) AbortDoc(printer.context);
    dialog_.reset();
    if (result == platform::SP_APPABORT || result == platform::SP_USERABORT) {
        isCancelled_ = true;
        return;
    }
    tellUser(result == platform::SP_OUTOFMEMORY ? engine::errorNumber::noMemory
             : result == platform::SP_OUTOFDISK ? diskFull
             : result == noRoomOnSheet          ? textFor(result)
                                                : notPrinted);
}

} // namespace app
