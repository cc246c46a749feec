// From the wish for help to the painted page of the handbook: when it isn't open yet, and when it is. Beside
// it, the tenth of a second that nobody notices.
#include "benchmarks/measure.h"
#include "benchmarks/program.h"

#include "app/shell/help.h"
#include "platform/help.h"
#include "platform/painting.h"
#include "platform/tasks.h"
#include "platform/windows.h"
#include "utilities/help_context.h"

namespace {

constexpr uint16_t files = 9, opening = 1100, running = 1112;
constexpr double unnoticed = 100;

double timeToPage(platform::Window window, uint16_t dialog) {
    const benchmarks::StopWatch watch;
    if (!utilities::CXTHELPSHOWCONTEXTHELP(window, files, dialog)) std::exit(1); // it has said why
    const platform::Window handbook = platform::GetActiveWindow();
    if (handbook == window) std::exit(1);
    UpdateWindow(GetWindow(handbook, platform::GW_CHILD));
    return watch.milliseconds();
}

void measure(app::Program &program) {
    const platform::Window window = program.viewers.main().frame;
    double closed = 1e9, open = 1e9;
    for (int i = 0; i < 7; ++i) {
        closed = std::min(closed, timeToPage(window, opening));
        open = std::min(open, timeToPage(window, running));
        platform::WinHelp({.command = platform::HELP_QUIT});
        for (int turns = 0; turns < 5; ++turns) platform::Yield(); // it closes
    }
    const double added = benchmarks::timeOf(100, [&] { app::HelpService again(program); });
    benchmarks::report("What help adds to the start", added, "unnoticed", unnoticed);
    benchmarks::report("F1 while the handbook is closed", closed, "unnoticed", unnoticed);
    benchmarks::report("F1 while it is open", open, "unnoticed", unnoticed);
}

} // namespace

int main() {
    return benchmarks::playProgram("size 1024 768\nscript measure\n", measure);
}
