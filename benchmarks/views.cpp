// Views of a page with 1,000 shapes, 1024 by 768 pixels large, beside the time that a user doesn't notice:
// the whole page anew, and one small shape moved over it.
#include "benchmarks/measure.h"

#include "engine/core/books.h"
#include "engine/core/clients.h"
#include "engine/core/engine_start.h"
#include "engine/core/navigation.h"
#include "engine/display/page_object.h"
#include "engine/display/paint_pass.h"
#include "engine/display/record_styles.h"
#include "engine/values/script_heap.h"
#include "platform/drawing.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <iostream>
#include <random>

namespace {

using namespace engine;

constexpr int width = 1024, height = 768, shapes = 1000;
constexpr int pixel = 15; // page units

data::PageObject &add(CallRecord &call, Layer &page, std::mt19937 &random) {
    constexpr uint16_t classes[] = {objectClass::Rectangle, objectClass::Ellipse,
                                    objectClass::RoundedRectangle, objectClass::Line};
    data::PageObject &shape = *NewPageObjectRecord(call, page.record, classes[random() % std::size(classes)]);
    shape.id = static_cast<uint32_t>(DispatchSend(call, page.record, objectMessage::nextId));
    const auto color = [&] { return storedColor(random() & 0xFFFFFF); };
    shape.strokeColor = color();
    shape.fillColor = color();
    const RecordStyles styles(&shape);
    if (styles.penIndex) *styles.penIndex = static_cast<uint8_t>(1 + random() % 6);
    if (styles.pattern) *styles.pattern = random() % 4 ? fillPattern::solidFill : 20;
    const int left = static_cast<int>(random() % (width - 60)),
              top = static_cast<int>(random() % (height - 60));
    const int right = left + 10 + static_cast<int>(random() % 50),
              bottom = top + 10 + static_cast<int>(random() % 50);
    placeObject(shape, {left * pixel, top * pixel, right * pixel, bottom * pixel});
    DispatchSend(call, page.record, objectMessage::insertObject, UINT16_MAX, placeOf(shape));
    return shape;
}

} // namespace

int main() {
    platform::Machine machine;
    const platform::TaskHere here(machine);
    CallRecord call;
    CDBINIT(call);
    platform::RegisterClass({.name = "View", .procedure = platform::DefWindowProc});
    const platform::Window window = platform::CreateWindow(
        "View", "", platform::WS_POPUP | platform::WS_VISIBLE, 0, 0, width, height, {}, 0, {});
    const Client client = CDBCREATEINSTANCE(
        call,
        [&](const Event &event) -> int64_t {
            if (event.number != event::paint) return 0;
            auto &request = *event.argument.to<PaintRequest>();
            request.context = platform::GetDC(window);
            request.paint(request, nullptr, platform::SRCCOPY);
            platform::ReleaseDC(window, request.context);
            return 0;
        },
        true, 2);
    if (!CDBFILENEW(call, client, {width * pixel, height * pixel}) ||
        !CDBVIEWPAGE(call, client, pageKind::first)) {
        std::cerr << "No book can be made: status " << int{call.status} << ".\n";
        return 1;
    }
    Layer &page = *threadOf(client)->page;
    std::mt19937 random(1);
    for (int i = 1; i < shapes; ++i) add(call, page, random);
    data::PageObject &moved = add(call, page, random);
    CDBSYNCSCREENS(call, client);

    benchmarks::report("Paint a page with 1,000 shapes", benchmarks::timeOf(20, [] { IMDRAW(); }), "aim", 5);
    int step = 0;
    const double move = benchmarks::timeOf(200, [&] {
        step = (step + 7) % 900;
        DispatchSet(call, &moved, property::position, pack(step * pixel, step * 2 / 3 * pixel));
        CDBSYNCSCREENS(call, client);
    });
    benchmarks::report("Move a small shape over it", move, "aim", 0.3);
}
