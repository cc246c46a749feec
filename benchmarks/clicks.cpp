// The way of the mouse through the program: from a message of the window to the handler of an object, beside
// what the script alone takes; and a move over an object that has been entered already, beside the one search
// for what lies there.
#include "benchmarks/measure.h"
#include "benchmarks/program.h"

#include "app/runtime/machine/machine.h"
#include "engine/display/hit_testing.h"
#include "platform/messages.h"
#include "platform/windows.h"

namespace {

// Objects in rows, and one before them all that counts clicks.
constexpr const char *scenario = R"(size 800 600
script step i from 1 to 200; draw rectangle from 300 * (i mod 20),500 * (i div 20) to 300 * (i mod 20) + 250,500 * (i div 20) + 450; end
script draw rectangle from 1500,1500 to 3000,3000; name of selection = "target"
script script of rectangle "target" = "to handle ButtonDown" & CRLF & "system LONG n" & CRLF & "n = n + 1" & CRLF & "end"
script script of this page = "to get presses" & CRLF & "system LONG n" & CRLF & "return n" & CRLF & "end"
script measure
expect "true" presses() > 1000
)";

void measure(app::Program &program) {
    const app::Viewer &viewer = program.viewers.main();
    constexpr platform::Point inside{150, 150}, beside{151, 150};
    const auto send = [&](unsigned message, platform::Point at) {
        SendMessage(viewer.client, message, 0, platform::pack(at));
    };
    constexpr int rounds = 1000;
    send(platform::WM_MOUSEMOVE, inside);
    double press = 1e9;
    for (int i = 0; i < rounds; ++i) {
        const benchmarks::StopWatch watch;
        send(platform::WM_LBUTTONDOWN, inside);
        press = std::min(press, watch.milliseconds());
        send(platform::WM_LBUTTONUP, inside);
    }
    const engine::Reference target = app::objectAt(viewer, {2250, 2250});
    const double alone = benchmarks::timeOf(rounds, [&] {
        program.runtime.machine->send({.kind = app::MessageKind::send, .number = 4, .receiver = target}, {});
    });
    benchmarks::report("1,000 presses, each to the end of its handler", press * 1000, "the handler alone",
                       alone * 1000);

    const double search = benchmarks::timeOf(rounds, [&] {
        engine::CallRecord own;
        engine::ObjectHit hit;
        CDBSENDVALUE(own, viewer.page, engine::objectMessage::hitTest, platform::pack(2250, 2250), &hit);
    });
    const double move = benchmarks::timeOf(rounds, [&] {
        send(platform::WM_MOUSEMOVE, inside);
        send(platform::WM_MOUSEMOVE, beside);
    });
    benchmarks::report("1,000 moves over the same object", move / 2 * 1000, "one search each", search * 1000);
}

} // namespace

int main() {
    return benchmarks::playProgram(scenario, measure);
}
