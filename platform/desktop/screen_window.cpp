#include "platform/desktop/screen_window.h"

#include "platform/desktop/pictures.h"
#include "platform/desktop/quiet_errors.h"
#include "platform/desktop/x11_desktop.h"
#include "platform/desktop/x11_window.h"
#include "platform/host.h"

#include <algorithm>
#include <stdexcept>
#include <string_view>
#include <utility>
#include <vector>

namespace platform {

Size ScreenWindow::size() const {
    Size size;
    SDL_GetWindowSize(window_, &size.width, &size.height);
    return {size.width / magnification_, size.height / magnification_};
}

SDL_Surface &ScreenWindow::surface() const {
    if (SDL_Surface *const surface = SDL_GetWindowSurface(window_)) return *surface;
    throw std::runtime_error("The desktop can't show a window with pictures.");
}

void ScreenWindow::put(const Surface &screen, const Boxes &part) {
    const OwnedSdl<SDL_Surface> source(SDL_CreateRGBSurfaceWithFormatFrom(
        const_cast<std::byte *>(screen.row(0)), screen.size().width, screen.size().height, 32,
        screen.stride(), SDL_PIXELFORMAT_RGB888));
    if (!source) return;
    std::vector<SDL_Rect> boxes;
    for (const Rect &box : part.list()) {
        const SDL_Rect from = {box.left, box.top, box.width(), box.height()};
        SDL_Rect shown = toWindow(box);
        SDL_BlitScaled(source.get(), &from, &surface(), &shown);
        if (shown.w > 0 && shown.h > 0) boxes.push_back(shown);
    }
    SDL_UpdateWindowSurfaceRects(window_, boxes.data(), static_cast<int>(boxes.size()));
    // Only once: a minimised window would come back.
    if (!std::exchange(isShown_, true)) SDL_ShowWindow(window_);
}

namespace {

bool isNewSize(const SDL_Event &event) {
    return event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED;
}

// ---- With a shape ----

class ShapedScreen : public ScreenWindow {
public:
    ShapedScreen(SDL_Window *window, int magnification, std::unique_ptr<X11Window> x11)
        : ScreenWindow(window, magnification), x11_(std::move(x11)) {}

    void show(const Surface &screen, const Boxes &changed) override {
        const Boxes shape = shownWindows().all;
        if (shape.empty()) return;
        const Boxes cameToLight = shape - shape_;
        if (shape != shape_) {
            shape_ = shape;
            std::vector<SDL_Rect> boxes;
            for (const Rect &box : shape.list()) boxes.push_back(toWindow(box));
            x11_->setShape(boxes);
        }
        put(screen, (changed | cameToLight) & shape);
    }

    void follow(const SDL_Event &event) override {
        if (isNewSize(event))
            return takeInput({.kind = InputEvent::screenSize, .point = {size().width, size().height}});
        if (!x11_->isNewRoom(event)) return;
        const Rect room = x11_->room();
        SDL_SetWindowSize(*this, room.width(), room.height());
        SDL_SetWindowPosition(*this, room.left, room.top);
    }

private:
    const std::unique_ptr<X11Window> x11_;
    Boxes shape_;
};

// ---- Without one ----

class FramedScreen : public ScreenWindow {
public:
    FramedScreen(SDL_Window *window, int magnification) : ScreenWindow(window, magnification) {
        SDL_SetWindowBordered(window, SDL_TRUE);
        SDL_SetWindowResizable(window, SDL_TRUE);
    }

    Point corner() const override { return view_.topLeft(); }

    void show(const Surface &screen, const Boxes &changed) override {
        const ShownWindows windows = shownWindows();
        const Boxes shown = (windows.others | Boxes(windows.main)) & Boxes(screen.box());
        if (shown.empty()) return;
        const Boxes before = std::exchange(shown_, shown);
        if (shown.bounds() != view_) {
            moveTo(shown.bounds());
            SDL_FillRect(&surface(), nullptr, between());
            SDL_UpdateWindowSurface(*this);
            return put(screen, shown);
        }
        const Boxes left = before - shown;
        for (const Rect &box : left.list()) {
            const SDL_Rect gone = toWindow(box);
            SDL_FillRect(&surface(), &gone, between());
            SDL_UpdateWindowSurfaceRects(*this, &gone, 1);
        }
        put(screen, (changed | (shown - before)) & shown);
    }

    // The user gives the window another size, and the main window follows.
    void follow(const SDL_Event &event) override {
        if (isNewSize(event) && size() != view_.size() && view_ == shownWindows().main)
            takeInput({.kind = InputEvent::mainSize, .point = {size().width, size().height}});
    }

private:
    // Programs don't see that their window grows on the left: what is shown stays where it is.
    void moveTo(const Rect &view) {
        const bool isFirst = IsRectEmpty(view_);
        const Point way = toWindow(view.topLeft());
        Point place;
        SDL_GetWindowPosition(*this, &place.x, &place.y);
        view_ = view;
        const SDL_Rect shown = toWindow(view);
        SDL_SetWindowSize(*this, shown.w, shown.h);
        if (isFirst)
            SDL_SetWindowPosition(*this, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
        else if (way != Point())
            SDL_SetWindowPosition(*this, place.x + way.x, place.y + way.y);
    }
    uint32_t between() const { return SDL_MapRGB(surface().format, 192, 192, 192); }

    Rect view_; // the part of the screen that the window shows
    Boxes shown_;
};

bool startVideo() {
    const QuietErrors quiet;
    return SDL_Init(SDL_INIT_VIDEO) == 0;
}

// The window stays until the process ends, and SDL with it: events that SDL sends to its own window may be on
// the way, and would end the program with an error of X when they find the window gone.
SDL_Window *openWindow(const std::string &title) {
    // Without a display SDL would take a driver that shows nothing.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11,wayland", SDL_HINT_OVERRIDE);
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    // The program is no game: the desktop keeps its effects and its screen saver, and the click that
    // activates the window also counts in it.
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    // Task bars know programs by this name.
    SDL_setenv("SDL_VIDEO_X11_WMCLASS", "Quorvane", true);
    SDL_setenv("SDL_VIDEO_WAYLAND_WMCLASS", "Quorvane", true);
    if (!startVideo())
        throw std::runtime_error("There is no desktop to open a window on: neither X11 nor Wayland answers.");
    // Pictures go out as they are; drawing them with OpenGL takes many times as long. Wayland has no other way.
    if (std::string_view(SDL_GetCurrentVideoDriver()) == "x11") {
        SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
        outliveErrorsOfX11();
    }
    SDL_Rect room = {0, 0, 1024, 768};
    SDL_GetDisplayUsableBounds(0, &room);
    SDL_Window *const window = SDL_CreateWindow(title.c_str(), room.x, room.y, room.w, room.h,
                                                SDL_WINDOW_HIDDEN | SDL_WINDOW_BORDERLESS);
    if (!window)
        throw std::runtime_error(std::string("No window can be opened: ") + SDL_GetError());
    return window;
}

} // namespace

std::unique_ptr<ScreenWindow> openScreenWindow(const std::string &title, bool wantsShape) {
    SDL_Window *const window = openWindow(title);
    const int magnification = magnificationOf(window);
    if (std::unique_ptr<X11Window> x11 =
            wantsShape && leavesWindowsAlone(window) ? findX11Window(window) : nullptr)
        return std::make_unique<ShapedScreen>(window, magnification, std::move(x11));
    return std::make_unique<FramedScreen>(window, magnification);
}

} // namespace platform
