// The commands of the File menu that print.
#include "app/print/dialogs.h"
#include "app/print/job.h"
#include "app/print/preview.h"
#include "app/print/run.h"
#include "app/shell/program.h"
#include "data/default-handlers.h"

namespace app {

// Needs no cleanup on its early returns, because the destructor of the job aborts only one that is
// running. After a failure in take() the call of end() does nothing, since fail() has already
// ended the job and told the user.
void printNow(Program &program, const PageRange &range) {
    PrintJob job(program);
    if (!job.printer || !job.start()) return;
    job.take(printPages(program, job.printer, job.texts, range));
    job.end();
}

namespace {

engine::Value PrintDialog(Runtime &runtime, const DefaultCall &call) {
    constexpr int pages = 1;
    Program &program = programOf(runtime);
    constexpr uint16_t alreadyPrinting = 8166;
    if (isPrinting()) return engine::Value::boolean(refuse(program, alreadyPrinting));
    Viewer &viewer = program.viewers.current();
    // Dialogs and the preview may end with the keyboard, and so the current viewer, elsewhere.
    const auto comeBack = [&] {
        if (viewer.isOpen()) program.viewers.makeCurrent(viewer);
    };
    // The preview leads back to the dialog.
    for (bool comesBack = false;; comesBack = true) {
        // Needed in each round, as runPreview() may have ended with another viewer in front, and
        // the dialog is about the current one.
        comeBack();
        const PagesAnswer answer = call.handler.code == pages ? runPrintPages(program, comesBack)
                                                              : runPrintReport(program, comesBack);
        comeBack();
        // Print and Cancel both leave the loop in the next step. Only Preview goes round again,
        // and then the dialog opens with comesBack set.
        if (answer.button == PrintAnswer::print) printNow(program, answer.range);
        if (answer.button != PrintAnswer::preview) break;
        runPreview(program, answer.range);
    }
    // True after Cancel as well: the answer doesn't tell whether anything was printed.
    return engine::Value::boolean(true);
}

bool printSetup(Program &program) {
    runPrinterSetup(program);
    return true;
}

constexpr Command commands[] = {
    {data::DefaultRoutine::PrintSetup, doing<printSetup>},
    {data::DefaultRoutine::PrintDialog, PrintDialog},
};

} // namespace

extern constinit const Feature printCommandFeature{{}, commands};

} // namespace app
