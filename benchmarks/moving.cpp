// A script that moves 300 objects, which lie over each other, one after the other: from the event to the last
// pixel, beside the time that a game has for a picture.
#include "benchmarks/measure.h"
#include "benchmarks/program.h"

namespace {

constexpr const char *scenario = R"(size 1024 768
script step i from 1 to 300; draw ellipse from 30 * i,15 * i to 30 * i + 1500,15 * i + 1200; name of selection = "b" & i; end; clear selection
script script of this page = "to handle shift distance" & CRLF & "step i from 1 to 300" & CRLF & "move ellipse (""b"" & i) by distance,distance" & CRLF & "end" & CRLF & "end"
script measure
)";

void measure(app::Program &program) {
    int distance = 150;
    const double time = benchmarks::timeOf(2, [&] {
        const engine::Value arguments[] = {engine::Value::integer(distance = -distance)};
        SendNamedProtected(program.runtime, "shift", app::MessageKind::send, arguments,
                           program.viewers.main().page);
    });
    benchmarks::report("300 objects moved by a script", time, "a picture", 1000.0 / 60);
}

} // namespace

int main() {
    return benchmarks::playProgram(scenario, measure);
}
