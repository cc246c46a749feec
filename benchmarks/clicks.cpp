// The way of the mouse through the program: from a message of the window to the handler of an object, beside
// what the script alone takes; and a move over an object that has been entered already, beside the one search
// for what lies there. And a step of an object that is dragged with a large picture.
#include "benchmarks/measure.h"
#include "benchmarks/program.h"

#include "app/runtime/machine/machine.h"
#include "engine/display/hit_testing.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "platform/bitmaps.h"
#include "platform/drawing_log.h"
#include "platform/messages.h"
#include "platform/windows.h"

#include <cstring>

namespace {

// Objects in rows, and one before them all that counts clicks.
constexpr const char *scenario = R"(size 800 600
script step i from 1 to 600; draw rectangle from 300 * (i mod 20),170 * (i div 20) to 300 * (i mod 20) + 250,170 * (i div 20) + 150; end
script draw rectangle from 1500,1500 to 3000,3000; name of selection = "target"
script script of rectangle "target" = "to handle ButtonDown" & CRLF & "system LONG n" & CRLF & "n = n + 1" & CRLF & "end"
script script of this page = "to get presses" & CRLF & "system LONG n" & CRLF & "return n" & CRLF & "end"
script measure
expect "true" presses() > 1000
)";

// A picture of 100 x 100 pixels that goes along with the object.
void measureDrag(app::Program &program, app::Viewer &viewer, const engine::Reference &object) {
    constexpr int side = 100, rounds = 1000;
    const platform::BITMAPINFOHEADER header{.biWidth = side, .biHeight = side, .biBitCount = 24};
    std::vector<std::byte> picture(sizeof header + side * side * 3, std::byte{0x80});
    std::memcpy(picture.data(), &header, sizeof header);
    engine::CallRecord &call = program.runtime.call;
    const engine::Value image = resourceValue(call, importPicture(call, viewer.book, picture));
    for (const uint16_t property : {engine::property::dragImage, engine::property::noDropImage})
        CDBSETVALUE(call, object, property, image.word);
    program.dragging.begin(viewer, object, {});
    const double step = benchmarks::timeOf(rounds, [&, x = 0]() mutable {
        program.dragging.take(platform::WM_MOUSEMOVE, {200 + ++x % 300, 200});
    });
    const platform::DrawingLog log;
    program.dragging.take(platform::WM_MOUSEMOVE, {300, 250});
    std::printf("One step of a dragged object %31.3f ms   %zu calls draw\n", step, log.calls().size());
    program.dragging.take(platform::WM_LBUTTONUP, {300, 250});
}

void measure(app::Program &program) {
    app::Viewer &viewer = program.viewers.main();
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
    measureDrag(program, viewer, target);
}

} // namespace

int main() {
    return benchmarks::playProgram(scenario, measure);
}
