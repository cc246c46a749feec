// The commands of the File menu that print.
#include "app/print/dialogs.h"
#include "app/print/job.h"
#include "app/print/run.h"
#include "app/shell/program.h"

namespace app {
namespace {

void printPages(Program &program, const PageRange &range) {
    PrintJob job(program);
    if (!job.printer) return;
    PrintView view(program.viewers.main().instance);
    PageChoice pages(program, range);
    if (!view || pages.hasFailed() || !job.start()) return;
    const int result =
        printSheets(job.printer, view, printSettings(program).values, [&] { return pages.next(); });
    result > 0 ? job.end() : job.fail(result);
}

bool printDialog(Program &program) {
    const PagesAnswer answer = runPrintPages(program);
    if (answer.button == PrintAnswer::print) printPages(program, answer.range);
    return true;
}

engine::Value PrintDialog(Runtime &runtime, const DefaultCall &call) {
    constexpr int pages = 1;
    if (call.handler.code == pages) return engine::Value::boolean(printDialog(programOf(runtime)));
    CDBSETPLERR(runtime.call, errorNumber::notInRuntimeVersion);
    return engine::nullValue;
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
