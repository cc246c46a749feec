// What scripts print: the statements between `start spooler` and `end`.
#include "app/print/run.h"

#include "app/runtime/builtin.h"
#include "app/runtime/library/system_property_names.h"
#include "app/shell/books/books.h"
#include "app/shell/books/pages.h"
#include "app/shell/program.h"
#include "engine/books/navigation.h"
#include "platform/machine.h"
#include "platform/printing.h"

#include <memory>

namespace app {
namespace {

using engine::Reference;

constexpr uint16_t notInSpooler = 8120, alreadySpooling = 8166, cannotStart = 8068;

struct Spooler {
    std::unique_ptr<OpenPrinter> printer; // none: no spooler is open
    bool isOver = false; // the job has failed or was cancelled: what is still printed is dropped
    Reference page;      // was shown at the start, and is again at the end
};

Spooler &spooler() {
    return platform::own<Spooler>();
}

void startSpooler(Runtime &runtime) {
    if (spooler().printer) return CDBSETPLERR(runtime.call, alreadySpooling);
    const Viewer &main = programOf(runtime).viewers.main();
    auto printer = std::make_unique<OpenPrinter>(OpenPrinter::printing);
    if (!*printer) return CDBSETPLERR(runtime.call, notInSpooler);
    engine::CallRecord own;
    const std::string title = titleOf(CDBQUERYFILEPATH(own, main.book));
    const bool isStarted = StartDoc(printer->context, title) > 0;
    spooler() = {std::move(printer), !isStarted, main.page};
}

void endSpooler(Runtime &runtime) {
    if (!spooler().printer) return CDBSETPLERR(runtime.call, notInSpooler);
    Program &program = programOf(runtime);
    const Spooler ended = std::exchange(spooler(), {});
    if (ended.isOver) return;
    EndDoc(ended.printer->context);
    Viewer &main = program.viewers.main();
    if (main.page && !CDBSAMEVALUEP(main.page, ended.page, engine::Sameness::object))
        showPage(program, main, ended.page);
}

void printPages(Runtime &runtime, int first, int count) {
    if (!spooler().printer) return CDBSETPLERR(runtime.call, notInSpooler);
    if (spooler().isOver) return;
    const Viewer &main = programOf(runtime).viewers.main();
    PrintView view(main.instance);
    if (!view) return CDBSETPLERR(runtime.call, cannotStart);
    const Reference book = main.book;
    engine::CallRecord own;
    const int last =
        std::min(first + count, static_cast<int>(CDBGETVALUE(own, book, engine::property::pageCount)));
    const auto nextPage = [&, at = first]() mutable {
        return at < last ? Reference(CDBCREATEPAGEREF(own, book, engine::pageKind::position, at++))
                         : Reference();
    };
    const PrintEnd end = printSheets(*spooler().printer, view, printSettings().values, nextPage);
    if (end != PrintEnd::done) {
        AbortDoc(spooler().printer->context);
        spooler().isOver = true;
    }
}

void print(Runtime &runtime, uint16_t count) {
    engine::CallRecord own;
    printPages(runtime, CDBQUERYVALUE(own, programOf(runtime).viewers.main().page).position, count);
}
void printAll(Runtime &runtime) {
    printPages(runtime, 0, UINT16_MAX);
}

constexpr Binding routines[] = {
    bind<builtin::startSpooler, startSpooler>,
    bind<builtin::endSpooler, endSpooler>,
    bind<builtin::print, print>,
    bind<builtin::printAll, printAll>,
};

} // namespace

extern constinit const Feature spoolerFeature{routines, {}, {}};

} // namespace app
