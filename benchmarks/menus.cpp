// What menus cost the user: opening one of 100 items that all follow the selection, beside one whose items
// are a script's own; and an ordinary key, beside what it costs to handle it.
#include "benchmarks/measure.h"
#include "benchmarks/program.h"

#include "app/shell/menus/menu_commands.h"
#include "platform/windows.h"

namespace {

constexpr const char *scenario = R"(size 800 600
script add menu "full"; step i from 1 to 100; add menuItem "Item" && i alias "bold" to menu "full"; end
script draw field from 300,300 to 5000,3000; name of selection = "words"; text of field "words" = "some words"; select text of field "words"
expect "some words" selectedText
script add menu "own"; step i from 1 to 100; add menuItem "Item" && i alias "mine" to menu "own"; end
script measure
)";

void measure(app::Program &program) {
    const app::Viewer &viewer = program.viewers.main();
    const auto open = [&](const char *name) {
        const platform::Menu popup = viewer.menu.bar->in(viewer.menu.bar->menu, name).popup();
        return benchmarks::timeOf(20, [&] { SendMessage(viewer.frame, platform::WM_INITMENUPOPUP, popup); });
    };
    benchmarks::report("Opening a menu of 100 commands", open("full"), "of a script's own", open("own"));

    constexpr int rounds = 1000;
    const platform::Message key{viewer.client, platform::WM_KEYDOWN, 'A'};
    const double looked = benchmarks::timeOf(rounds, [&] { takesAccelerator(program, key); });
    const double handled = benchmarks::timeOf(rounds, [&] { DispatchMessage(key); });
    benchmarks::report("A key that is in no menu", looked, "its handling", handled);
}

} // namespace

int main() {
    return benchmarks::playProgram(scenario, measure);
}
