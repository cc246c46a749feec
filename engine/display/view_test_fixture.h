// A window that shows a book, as a program with an instance of the engine has one, and the fixture of tests
// that look at it. The window answers the engine's events, and passes its own damage on.
#pragma once

#include "engine/display/page_test_fixture.h"
#include "engine/display/paint_pass.h"
#include "engine/display/view.h"
#include "platform/drawing.h"
#include "platform/drawing_log.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "utilities/units.h"

#include <string>

namespace engine {

class ViewWindow {
public:
    explicit ViewWindow(platform::Size size, platform::Point place = {}) {
        platform::RegisterClass({.name = "View", .procedure = procedure});
        window_ = platform::CreateWindow("View", "", platform::WS_POPUP | platform::WS_VISIBLE, place.x,
                                         place.y, size.width, size.height, {}, 0, {}, this);
    }
    ~ViewWindow() { platform::DestroyWindow(window_); }
    ViewWindow(const ViewWindow &) = delete;
    ViewWindow &operator=(const ViewWindow &) = delete;

    // The window shows what the instance shows from now on.
    void show(Client client) {
        client_ = client;
        CallRecord call;
        CDBREGISTERINSTWINDOW(call, client, window_, 0);
        instanceOf(client)->notify = [this](const Event &event) { return answer(event); };
        refresh();
    }
    void refresh() {
        platform::InvalidateRect(window_, std::nullopt, false);
        platform::UpdateWindow(window_);
    }

    platform::Window window() const { return window_; }
    platform::Point scrolled; // the pixel of the page in the window's corner
    int paints = 0;           // that the engine has asked for
    platform::Size pageSize;  // as it was last told

private:
    int64_t answer(const Event &event) {
        if (event.number == event::pageSize)
            pageSize = {static_cast<int>(event.argument), static_cast<int>(event.value)};
        if (event.number == event::paint) paint(*event.argument.to<PaintRequest>());
        return event.number == event::mayChangeTool;
    }

    void paint(PaintRequest &request) {
        ++paints;
        const platform::DeviceContext given = request.context;
        if (!given) request.context = platform::GetDC(window_);
        platform::SetWindowOrg(request.context, scrolled.x, scrolled.y);
        request.paint(request, nullptr, platform::SRCCOPY);
        if (!given) platform::ReleaseDC(window_, request.context);
        request.context = given;
    }

    void paintWindow() {
        platform::PaintData damage;
        const platform::DeviceContext context = platform::BeginPaint(window_, damage);
        const auto toPage = [&](platform::Point point) {
            return utilities::CLIENTTOPAGE(point, scrolled, 1);
        };
        const platform::Point topLeft = toPage(damage.rect.topLeft()),
                              bottomRight = toPage({damage.rect.right, damage.rect.bottom});
        CallRecord call;
        if (client_)
            CDBPAINTCLIENT(call, client_, {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y}, context);
        platform::EndPaint(window_, damage);
    }

    static platform::LResult procedure(platform::Window window, unsigned message, platform::WParam wParam,
                                       platform::LParam lParam) {
        if (message == platform::WM_CREATE)
            platform::SetProp(window, "View", lParam.to<platform::CreateData>()->parameter);
        auto *const self = platform::GetProp(window, "View").to<ViewWindow>();
        if (self && message == platform::WM_PAINT) return self->paintWindow(), 0;
        return platform::DefWindowProc(window, message, wParam, lParam);
    }

    platform::Window window_;
    Client client_;
};

} // namespace engine
