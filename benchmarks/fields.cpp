// Typing at the start of a field with 30,000 characters in 1,000 paragraphs, 1,000 keys, each of them painted
// into a window, beside the time that a user doesn't notice; and with hotwords among the words.
#include "benchmarks/measure.h"
#include "benchmarks/shown_page.h"

#include "engine/clients/references.h"
#include "engine/display/hit_testing.h"
#include "engine/objects/page_object.h"

#include <string>

int main() {
    using namespace engine;
    using benchmarks::pixel;
    constexpr int width = 640, height = 480, keys = 1000;
    benchmarks::ShownPage shown(width, height);
    CallRecord &call = shown.call;
    const Client client = shown.client;
    Layer &page = shown.page();
    data::PageObject &made = *NewPageObjectRecord(call, page.record, objectClass::Field);
    made.id = static_cast<uint32_t>(DispatchSend(call, page.record, objectMessage::nextId));
    made.fillColor = {255, 255, 255, 0};
    // In units of the page, of which one pixel has benchmarks::pixel. The field fills the whole
    // window.
    const PageRect bounds{0, 0, width * pixel, height * pixel};
    DispatchSend(call, &made, objectMessage::initialise, nullptr, &bounds);
    DispatchSend(call, page.record, objectMessage::insertObject, UINT16_MAX, placeOf(made));
    // The changes below go through this reference, as a client's would, and no longer through the
    // record.
    const Reference field(ReferenceFromObject(call, &made));
    std::string words;
    for (int paragraph = 0; paragraph < 1000; ++paragraph) words += "These words fill a line, all.\r\n";
    // A paragraph has 29 characters and two for the end of the line, 31 in all. The cut at 30,000
    // leaves 967 whole ones and 23 characters of the next.
    words.resize(30000);

    // Returns the milliseconds for all 1,000 keys together, from the fastest of seven rounds.
    const auto type = [&](int hotwords) {
        double least = 1e9;
        for (int round = 0; round < 7; ++round) {
            const std::string_view text = words;
            // Puts the first text back in each round, so that what the last one typed and its
            // hotwords are gone. The counts below would show if they weren't.
            CDBSETVALUEEX(call, client, field, property::text, &text);
            for (int i = 0; i < hotwords; ++i) // one in each paragraph
                CDBSETVALUEEX(call, client, field, property::makeHotword, pack(i * 31 + 6, 5));
            CDBSENDVALUEEX(call, client, field, objectMessage::focus, 1, 2);
            // Paints the new text before the watch starts, so that the first key doesn't pay for
            // it.
            CDBSYNCSCREENS(call, client);
            const benchmarks::StopWatch watch;
            for (int key = 0; key < keys; ++key) {
                CDBSENDVALUEEX(call, client, field, objectMessage::character, key % 6 == 5 ? ' ' : 'a');
                // Paints after each key; without it, many keys could share one painting.
                CDBSYNCSCREENS(call, client);
            }
            least = std::min(least, watch.milliseconds());
            const auto length = CDBGETVALUEEX(call, client, field, property::textLength),
                       count = CDBGETVALUEEX(call, client, field, property::objects);
            // Keys that got lost would make the typing look fast. A round counts only with 31,000
            // characters and all its hotwords.
            if (length == static_cast<int64_t>(words.size()) + keys && count == hotwords) continue;
            std::cerr << "Only " << length << " characters and " << count << " hotwords are there: status "
                      << int{call.status} << ".\n";
            std::exit(1);
        }
        return least;
    };
    // Tests the field as the last call of type() left it, at 300 places along one line. One round
    // holds all 1,000 tests, so the result is for all of them.
    const auto point = [&] {
        const Reference shownPage(ReferenceFromObject(call, page.record));
        return benchmarks::timeOf(1, [&] {
            ObjectHit hit;
            for (int i = 0; i < keys; ++i)
                CDBSENDVALUE(call, shownPage, objectMessage::hitTest, pack(i % 300 * pixel, 100 * pixel),
                             &hit);
        });
    };
    // The order matters: point() measures here without hotwords, and below only after type(255)
    // has put them in.
    const double plain = type(0), pointed = point();
    benchmarks::report("1,000 keys at the start of a long field", plain, "aim", 1000);
    benchmarks::report("the same with 255 hotwords in it", type(255), "without", plain);
    benchmarks::report("1,000 moves of the mouse above these", point(), "without", pointed);
}
