// Typing at the start of a field with 30,000 characters in 1,000 paragraphs, 1,000 keys, each of them painted
// into a window, beside the time that a user doesn't notice.
#include "benchmarks/measure.h"

#include "engine/core/books.h"
#include "engine/core/clients.h"
#include "engine/core/engine_start.h"
#include "engine/core/navigation.h"
#include "engine/core/references.h"
#include "engine/display/page_object.h"
#include "engine/display/paint_pass.h"
#include "engine/values/script_heap.h"
#include "platform/drawing.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <iostream>
#include <string>

int main() {
    using namespace engine;
    constexpr int width = 640, height = 480, pixel = 15, keys = 1000;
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
    data::PageObject &made = *NewPageObjectRecord(call, page.record, objectClass::Field);
    made.id = static_cast<uint32_t>(DispatchSend(call, page.record, objectMessage::nextId));
    made.fillColor = {255, 255, 255, 0};
    const PageRect bounds{0, 0, width * pixel, height * pixel};
    DispatchSend(call, &made, objectMessage::initialise, nullptr, &bounds);
    DispatchSend(call, page.record, objectMessage::insertObject, UINT16_MAX, placeOf(made));
    const Reference field(ReferenceFromObject(call, &made));
    std::string words;
    for (int paragraph = 0; paragraph < 1000; ++paragraph) words += "These words fill a line, all.\r\n";
    words.resize(30000);

    double typing = 1e9;
    for (int round = 0; round < 7; ++round) {
        const std::string_view text = words;
        CDBSETVALUEEX(call, client, field, property::text, &text);
        CDBSENDVALUEEX(call, client, field, objectMessage::focus, 1, 2);
        CDBSYNCSCREENS(call, client);
        const benchmarks::StopWatch watch;
        for (int key = 0; key < keys; ++key) {
            CDBSENDVALUEEX(call, client, field, objectMessage::character, key % 6 == 5 ? ' ' : 'a');
            CDBSYNCSCREENS(call, client);
        }
        typing = std::min(typing, watch.milliseconds());
        const auto length = CDBGETVALUEEX(call, client, field, property::textLength);
        if (length != static_cast<int64_t>(words.size()) + keys) {
            std::cerr << "Only " << length << " characters are there: status " << int{call.status} << ".\n";
            return 1;
        }
    }
    benchmarks::report("1,000 keys at the start of a long field", typing, "aim", 1000);
}
