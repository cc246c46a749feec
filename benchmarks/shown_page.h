// A client with a window that shows the first page of a new book, as the benchmarks of what is painted need
// it.
#pragma once

#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/display/paint_pass.h"
#include "engine/engine_start.h"
#include "engine/values/script_heap.h"
#include "platform/drawing.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <cstdlib>
#include <iostream>

namespace benchmarks {

inline constexpr int pixel = 15; // page units

struct ShownPage {
    // The machine and its task are members with their own initialisers, so they exist before this
    // body starts the engine.
    ShownPage(int width, int height) {
        CDBINIT(call);
        platform::RegisterClass({.name = "View", .procedure = platform::DefWindowProc});
        // Made before the client, so that the client's paint events find a window.
        window = platform::CreateWindow("View", "", platform::WS_POPUP | platform::WS_VISIBLE, 0, 0, width,
                                        height, {}, 0, {});
        // Captures this and reads window at each event, so the object must stay at its address
        // while the client lives.
        const auto paint = [this](const engine::Event &event) -> int64_t {
            if (event.number != engine::event::paint) return 0;
            auto &request = *event.argument.to<engine::PaintRequest>();
            // The context is lent for the one call of request.paint and given back right after it.
            request.context = platform::GetDC(window);
            request.paint(request, nullptr, platform::SRCCOPY);
            platform::ReleaseDC(window, request.context);
            return 0;
        };
        client = CDBCREATEINSTANCE(call, paint, true, 2);
        if (!CDBFILENEW(call, client, {width * pixel, height * pixel}) ||
            !CDBVIEWPAGE(call, client, engine::pageKind::first)) {
            std::cerr << "No book can be made: status " << int{call.status} << ".\n";
            std::exit(1);
        }
    }

    // Refers to the page that the client shows at the time of the call.
    engine::Layer &page() const { return *engine::threadOf(client)->page; }

    // The order of the members matters: the machine is built first and destroyed last, after the
    // client and the window.
    platform::Machine machine;
    const platform::TaskHere here{machine};
    engine::CallRecord call;
    platform::Window window;
    engine::Client client;
};

} // namespace benchmarks
