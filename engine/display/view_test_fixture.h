// A window that shows a book, as a program with an instance of the engine has one, and the fixture of tests
// that look at it. The window answers the engine's events, and passes on its own damage, the mouse and the
// keys. Objects that can have the focus get them: a click moves it, Tab too.
#pragma once

#include "engine/display/display_state.h"
#include "engine/display/hit_testing.h"
#include "engine/display/paint_pass.h"
#include "engine/display/view.h"
#include "engine/editing/focus.h"
#include "engine/objects/page_test_fixture.h"
#include "platform/drawing.h"
#include "platform/drawing_log.h"
#include "platform/input.h"
#include "platform/painting.h"
#include "platform/surface.h"
#include "platform/windows.h"
#include "utilities/units.h"

#include <cstring>
#include <optional>
#include <string>
#include <vector>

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
    int magnification = 1;
    int newContents = 0;  // how often the page has been shown or changed
    platform::Rect caret; // on the page; empty: there is none

private:
    static constexpr uint16_t edited = 2; // a mode of the focus

    int64_t answer(const Event &event) {
        switch (event.number) {
        case event::contentsChanged: ++newContents; break;
        case event::caret: showCaret(event.argument.to<const CaretState>()->box); break;
        case event::pageSize:
            pageSize = {static_cast<int>(event.argument), static_cast<int>(event.value)};
            break;
        case event::paint: paint(*event.argument.to<PaintRequest>()); break;
        default: break;
        }
        return event.number == event::mayChangeTool;
    }

    void showCaret(const platform::Rect &box) {
        caret = box;
        if (IsRectEmpty(box)) return platform::DestroyCaret();
        platform::CreateCaret(window_, {}, std::max(1, utilities::PXTTOCXT(box.width()) * magnification),
                              utilities::PYTTOCYT(box.height()) * magnification);
        const platform::Point corner = utilities::PAGETOCLIENT(box.topLeft(), scrolled, magnification);
        platform::SetCaretPos(corner);
        platform::ShowCaret(window_);
    }

    void paint(PaintRequest &request) {
        ++paints;
        const platform::DeviceContext given = request.context;
        if (!given) request.context = platform::GetDC(window_);
        platform::SetMapMode(request.context, platform::MM_ANISOTROPIC);
        platform::SetWindowExt(request.context, 1, 1);
        platform::SetViewportExt(request.context, magnification, magnification);
        platform::SetWindowOrg(request.context, scrolled.x, scrolled.y);
        request.paint(request, nullptr, platform::SRCCOPY);
        if (!given) platform::ReleaseDC(window_, request.context);
        request.context = given;
    }

    PagePoint toPage(platform::Point point) const {
        return utilities::CLIENTTOPAGE(point, scrolled, magnification);
    }

    // The object under the mouse gets the focus, if it takes it; else nothing has it.
    void focusAt(PagePoint point) {
        CallRecord call;
        ObjectHit hit;
        const LayerPointer layer(threadOf(client_)->layer());
        if (!layer || !DispatchSend(call, layer->record, objectMessage::hitTest, pack(point), &hit) ||
            !CDBSETFOCUS(call, client_, hit.onBackground ? focusKind::onBackground : focusKind::onPage,
                         hit.object.id, edited))
            CDBSETFOCUS(call, client_, focusKind::none);
    }

    void passOn(unsigned message, platform::WParam wParam, platform::LParam lParam) {
        CallRecord call;
        const auto send = [&](uint16_t command, MessageValue what) {
            CDBSENDFOCUS(call, client_, command, what);
        };
        switch (message) {
        case platform::WM_LBUTTONDOWN:
            platform::SetCapture(window_);
            focusAt(toPage(lParam.point()));
            return send(focusCommand::buttonDown, pack(toPage(lParam.point())));
        case platform::WM_MOUSEMOVE:
            if (platform::GetCapture() == window_)
                send(focusCommand::mouseMove, pack(toPage(lParam.point())));
            return;
        case platform::WM_LBUTTONUP:
            platform::ReleaseCapture();
            return send(focusCommand::buttonUp, pack(toPage(lParam.point())));
        case platform::WM_KEYDOWN:
            if (wParam == platform::VK_TAB)
                CDBSETFOCUS(call, client_, focusKind::next, {}, edited);
            else
                send(focusCommand::keyDown, wParam);
            return;
        case platform::WM_CHAR: // the others have come as keys
            if (wParam != '\t' && wParam != '\b') send(focusCommand::character, wParam);
            return;
        default: return;
        }
    }

    void paintWindow() {
        platform::PaintData damage;
        const platform::DeviceContext context = platform::BeginPaint(window_, damage);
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
        if (self && self->client_) self->passOn(message, wParam, lParam);
        return platform::DefWindowProc(window, message, wParam, lParam);
    }

    platform::Window window_;
    Client client_;
};

// Whatever happens on a page, painting the damage must leave on the screen what painting all leaves.
class PaintCheck {
public:
    explicit PaintCheck(platform::Size size) : size_(size) {}

    // The first pixel that is wrong, if any.
    std::optional<platform::Point> wrongPixel(Client client) {
        CallRecord call;
        CDBSYNCSCREENS(call, client);
        copyScreen(shown_);
        IMDRAW();
        copyScreen(wanted_);
        if (shown_ == wanted_) return std::nullopt;
        const auto at = static_cast<int>(std::ranges::mismatch(shown_, wanted_).in1 - shown_.begin());
        return platform::Point{at % size_.width, at / size_.width};
    }

private:
    void copyScreen(std::vector<uint32_t> &into) const {
        const auto width = static_cast<size_t>(size_.width);
        into.resize(width * static_cast<size_t>(size_.height));
        for (int y = 0; y < size_.height; ++y)
            std::memcpy(&into[static_cast<size_t>(y) * width], platform::screenSurface().row(y),
                        width * sizeof into[0]);
    }

    platform::Size size_;
    std::vector<uint32_t> shown_, wanted_;
};

} // namespace engine
