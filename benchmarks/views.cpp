// Views of a page with 1,000 shapes, 1024 by 768 pixels large, beside the time that a user doesn't notice:
// the whole page anew, and one small shape moved over it.
#include "benchmarks/measure.h"
#include "benchmarks/shown_page.h"

#include "engine/display/record_styles.h"
#include "engine/objects/page_object.h"

#include <random>

namespace {

using namespace engine;

constexpr int width = 1024, height = 768, shapes = 1000;
using benchmarks::pixel;

// Takes the generator by reference, so each shape continues the sequence that the seed in main
// started, and the page is the same in each run.
data::PageObject &add(CallRecord &call, Layer &page, std::mt19937 &random) {
    constexpr uint16_t classes[] = {objectClass::Rectangle, objectClass::Ellipse,
                                    objectClass::RoundedRectangle, objectClass::Line};
    data::PageObject &shape = *NewPageObjectRecord(call, page.record, classes[random() % std::size(classes)]);
    shape.id = static_cast<uint32_t>(DispatchSend(call, page.record, objectMessage::nextId));
    const auto color = [&] { return storedColor(random() & 0xFFFFFF); };
    shape.strokeColor = color();
    shape.fillColor = color();
    const RecordStyles styles(&shape);
    // Either pointer can be null for a shape without that style, so both are tested before
    // anything is written.
    if (styles.penIndex) *styles.penIndex = static_cast<uint8_t>(1 + random() % 6);
    // About three of four shapes are solid.
    if (styles.pattern) *styles.pattern = random() % 4 ? fillPattern::solidFill : 20;
    // The left edge is at most 963 and the width at most 59, so the right edge is at most 1022 of
    // 1024. Downwards it is 707 + 59 = 766 of 768.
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
    benchmarks::ShownPage shown(width, height);
    CallRecord &call = shown.call;
    const Client client = shown.client;
    Layer &page = shown.page();
    std::mt19937 random(1);
    // Starts at 1, because the shape to be moved is the thousandth. It is inserted last.
    for (int i = 1; i < shapes; ++i) add(call, page, random);
    data::PageObject &moved = add(call, page, random);
    // Brings the window up to date, so that the first timed round doesn't pay for the set-up.
    CDBSYNCSCREENS(call, client);

    benchmarks::report("Paint a page with 1,000 shapes", benchmarks::timeOf(20, [] { IMDRAW(); }), "aim", 5);
    int step = 0;
    const double move = benchmarks::timeOf(200, [&] {
        // Walks along a slanting line: step 7 is x = 7 and y = 4 pixels, and 896 is followed by 3.
        // With x up to 899 and y up to 599, the shape stays on the page.
        step = (step + 7) % 900;
        DispatchSet(call, &moved, property::position, pack(step * pixel, step * 2 / 3 * pixel));
        // Within the timed step, so that the time includes showing the change, not just setting
        // the position.
        CDBSYNCSCREENS(call, client);
    });
    benchmarks::report("Move a small shape over it", move, "aim", 0.3);
}
