// Opening the dialog with the most controls, until it is painted and waits, with the three-dimensional look
// beside the plain one.
#include "benchmarks/measure.h"

#include "platform/dialogs.h"
#include "platform/machine.h"
#include "platform/windows.h"
#include "support/look/registration.h"

using namespace platform;

int main() {
    Machine machine;
    const TaskHere here(machine);
    constexpr int printReport = 726;
    const DialogTemplate dialog = systemDialog(printReport);
    const auto open = [&] {
        const Window window = CreateDialog({}, dialog, {}, nullptr);
        ShowWindow(window, SW_SHOW);
        for (Message message; PeekMessage(message, {}, 0, 0, PM_REMOVE);) DispatchMessage(message);
        DestroyWindow(window);
    };
    constexpr int rounds = 20;
    const double plain = benchmarks::timeOf(rounds, open);
    support::ZORVCTLREGISTERNUIAPP(Module(1), nullptr);
    benchmarks::report("Print Report, opened with its look", benchmarks::timeOf(rounds, open), "plain",
                       plain);
}
