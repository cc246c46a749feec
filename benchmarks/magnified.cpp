// Small changes on a page of 600 shapes that is shown larger, beside what a user doesn't notice: from the
// change to the screen.
#include "benchmarks/measure.h"
#include "benchmarks/program.h"

#include "engine/display/paint_pass.h"

namespace {

// The ellipses stand 300 apart in 30 columns and 400 apart in rows, but measure 450 by 600, so
// neighbours overlap: number 31 goes from 300,400 to 750,1000. The target is drawn last and lies
// above them.
constexpr const char *scenario = R"(size 800 600
script step i from 1 to 600; draw ellipse from 300 * (i mod 30),400 * (i div 30) to 300 * (i mod 30) + 450,400 * (i div 30) + 600; end
script draw rectangle from 1500,1500 to 1800,1800; name of selection = "target"; clear selection
script measure
)";

void measure(app::Program &program) {
    app::Viewer &viewer = program.viewers.main();
    engine::CallRecord own;
    // The middle of the target, which is also the point that is magnified.
    const engine::Reference target = app::objectAt(viewer, {1650, 1650});
    for (const int factor : {1, 4, 16}) {
        magnify(viewer, factor, {1650, 1650});
        // Counts on through both measurements, so each change sets a value other than the one
        // before.
        int step = 0;
        const double recolored = benchmarks::timeOf(200, [&] {
            CDBSETVALUE(own, target, engine::property::fillColor, ++step);
            CDBSYNCSCREENS(own, viewer.instance);
        });
        const double moved = benchmarks::timeOf(200, [&] {
            // Moves through 20 places from 1500 to 1785: step 21 gives 1515. Seven tries of 200
            // rounds end on a multiple of 20, so the target is back at 1500 for the next factor.
            CDBSETVALUE(own, target, engine::property::position,
                        platform::pack(1500 + ++step % 20 * 15, 1500));
            CDBSYNCSCREENS(own, viewer.instance);
        });
        const std::string times = " at " + std::to_string(factor) + " times";
        benchmarks::report(("A small shape gets another colour" + times).c_str(), recolored, "aim", 1);
        benchmarks::report(("A small shape moves" + times).c_str(), moved, "aim", 1);
    }
}

} // namespace

int main() {
    return benchmarks::playProgram(scenario, measure);
}
