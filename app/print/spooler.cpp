#include "app/print/spooler.h"

#include "app/print/job.h"
#include "app/print/pages.h"
#include "app/print/run.h"
#include "app/runtime/builtin.h"
#include "app/shell/books/pages.h"
#include "engine/books/navigation.h"
#include "platform/machine.h"

#include <memory>

namespace app {
namespace {

using engine::Reference;

constexpr uint16_t notInSpooler = 8120, alreadySpooling = 8166;

// From `start spooler` to its end. A job that has failed or was cancelled prints nothing more.
struct Spooler {
    std::unique_ptr<PrintJob> job; // null: there is none
    Viewer *viewer = nullptr;      // where the script works
    Reference page;                // was shown there at the start, and is again at the end
};

Spooler &spooler() {
    return platform::own<Spooler>();
}

// One that this script can use.
bool requireJob(Runtime &runtime) {
    if (spooler().job && !isPrinting()) return true;
    CDBSETPLERR(runtime.call, isPrinting() ? alreadySpooling : notInSpooler);
    return false;
}

void startSpooler(Runtime &runtime) {
    if (spooler().job || isPrinting()) return CDBSETPLERR(runtime.call, alreadySpooling);
    Program &program = programOf(runtime);
    auto job = std::make_unique<PrintJob>(program);
    if (!job->printer) return CDBSETPLERR(runtime.call, notInSpooler);
    job->start();
    Viewer &viewer = program.viewers.current();
    spooler() = {std::move(job), &viewer, viewer.page};
}

void endSpooler(Runtime &runtime) {
    if (!requireJob(runtime)) return;
    Program &program = programOf(runtime);
    const Spooler ended = std::exchange(spooler(), {});
    ended.job->end();
    // A script may have turned the page, opened another book or closed the window.
    Viewer &viewer = *ended.viewer;
    engine::CallRecord own;
    CDBQUERYVALUE(own, ended.page);
    if (!own.status && viewer.page && viewer.shows(ended.page) &&
        !CDBSAMEVALUEP(viewer.page, ended.page, engine::Sameness::layer))
        showPage(program, viewer, ended.page);
}

// `first` and `last` are positions in the book of the current viewer.
void printFrom(Runtime &runtime, int first, int last) {
    if (!requireJob(runtime)) return;
    PrintJob &job = *spooler().job;
    if (!job.isRunning() || last < first) return;
    Program &program = programOf(runtime);
    PageRange range{first, last, {}, printSettings(program).conditions};
    if (printSettings(program).values.style != printStyle::pages)
        range.withBackgroundOf = program.viewers.current().page;
    const int result = printPages(program, job.printer, job.texts, range);
    job.take(result == noPageMatches ? 1 : result); // scripts may ask in vain, and go on without a message
}

void print(Runtime &runtime, uint16_t count) {
    engine::CallRecord own;
    const Viewer &shown = programOf(runtime).viewers.current();
    const int first = CDBQUERYVALUE(own, shown.page).position,
              pages = static_cast<int>(CDBGETVALUE(own, shown.book, engine::property::pageCount));
    printFrom(runtime, first, std::min(first + count, pages) - 1);
}
void printAll(Runtime &runtime) {
    engine::CallRecord own;
    const Viewer &shown = programOf(runtime).viewers.current();
    printFrom(runtime, 0, static_cast<int>(CDBGETVALUE(own, shown.book, engine::property::pageCount)) - 1);
}
// Each statement that prints ends its last sheet, so there is none to be ejected.
void printEject(Runtime &runtime) {
    requireJob(runtime);
}

constexpr Binding routines[] = {
    {"startSpooler", bind<startSpooler>}, {"endSpooler", bind<endSpooler>}, {"print", bind<print>},
    {"printAll", bind<printAll>},         {"printEject", bind<printEject>},
};

} // namespace

extern constinit const Feature spoolerFeature{routines, {}, {}};

void endLeftSpooler(Program &program) {
    if (spooler().job && !isPrinting()) endSpooler(program.runtime);
}

} // namespace app
