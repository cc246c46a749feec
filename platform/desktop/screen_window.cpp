#include "platform/desktop/screen_window.h"

#include "platform/desktop/pictures.h"
#include "platform/desktop/x11_desktop.h"
#include "platform/desktop/x11_window.h"
#include "platform/images.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

namespace platform {
namespace {

class ScreenWindow : public ScreenView {
public:
    ScreenWindow(SDL_Window *window, int magnification) : ScreenView(window), magnification_(magnification) {}

    int magnification() const override { return magnification_; }
    std::vector<Monitor> monitors() const override {
        const Rect room{0, 0, size().width, size().height};
        return {{room, room}};
    }

    void show(const Surface &screen, const Boxes &changed) override {
        const std::vector<TopWindow> tops = topWindows();
        if (tops.empty()) return;
        const TopWindow *const main = mainOf(tops);
        if (main) standFor(*main, tops);
        const bool isSpoilt = std::exchange(isSpoilt_, false);
        show(screen, isSpoilt ? Boxes(screenBounds()) : changed, tops, main);
        // Only once: a minimised window would come back.
        if (!std::exchange(isShown_, true)) SDL_ShowWindow(*this);
    }

    void follow(const SDL_Event &event) override {
        if (event.type != SDL_WINDOWEVENT) return;
        isSpoilt_ = true; // Wayland brings each change of the frame with the next picture
        switch (event.window.event) {
        case SDL_WINDOWEVENT_SIZE_CHANGED: sizeChanged(); break;
        case SDL_WINDOWEVENT_RESTORED:
            if (std::exchange(isMinimised_, false))
                takeInput(
                    {.kind = InputEvent::windowChange, .change = InputEvent::restored, .window = main_});
            break;
        default: break;
        }
    }

    Point toScreen(const PointerPlace &place) const override {
        return corner() + Point{place.inWindow.x / magnification_, place.inWindow.y / magnification_};
    }
    void movePointer(Point screen) override {
        const SDL_Rect place = toWindow({screen.x, screen.y, screen.x + 1, screen.y + 1});
        SDL_WarpMouseInWindow(*this, place.x, place.y);
    }

protected:
    operator SDL_Window *() const { return first(); }
    Size size() const { // in pixels of the screen
        Size size;
        SDL_GetWindowSize(*this, &size.width, &size.height);
        return {size.width / magnification_, size.height / magnification_};
    }
    SDL_Rect toWindow(const Rect &screen) const {
        const Point from = screen.topLeft() - corner();
        return {from.x * magnification_, from.y * magnification_, screen.width() * magnification_,
                screen.height() * magnification_};
    }

    virtual Point corner() const { return {}; } // the screen's point at its top left corner
    virtual void show(const Surface &screen, const Boxes &changed, const std::vector<TopWindow> &tops,
                      const TopWindow *main) = 0;
    virtual void sizeChanged() = 0;

    // Another one after each change of size, in the display's format.
    SDL_Surface &surface() const {
        if (SDL_Surface *const surface = SDL_GetWindowSurface(*this)) return *surface;
        throw std::runtime_error("The desktop can't show a window with pictures.");
    }

    // Copies this part of the screen into the window, and shows it there.
    void put(const Surface &screen, const Boxes &part) {
        const OwnedSdl<SDL_Surface> source = asSdl(screen);
        if (!source || part.empty()) return;
        std::vector<SDL_Rect> boxes;
        for (const Rect &box : part.list()) {
            const SDL_Rect from = {box.left, box.top, box.width(), box.height()};
            SDL_Rect shown = toWindow(box);
            SDL_BlitScaled(source.get(), &from, &surface(), &shown);
            if (shown.w > 0 && shown.h > 0) boxes.push_back(shown);
        }
        SDL_UpdateWindowSurfaceRects(*this, boxes.data(), static_cast<int>(boxes.size()));
    }

private:
    // It stays the same for as long as it is there.
    const TopWindow *mainOf(const std::vector<TopWindow> &tops) {
        auto main = std::ranges::find(tops, main_, &TopWindow::window);
        if (main == tops.end()) main = std::ranges::find(tops, TopWindow::main, &TopWindow::kind);
        main_ = main == tops.end() ? Window() : main->window;
        return main == tops.end() ? nullptr : &*main;
    }

    // Its title, icon and state are those of the main window.
    void standFor(const TopWindow &main, const std::vector<TopWindow> &tops) {
        if (std::exchange(title_, main.title) != main.title) giveTitle(*this, main.title);
        if (std::exchange(icon_, main.icon) != main.icon)
            if (const Image *const image = findImage(main.icon))
                SDL_SetWindowIcon(*this, makeIcon(*image).get());
        const bool isMinimised = std::ranges::none_of(
            tops, [](const TopWindow &top) { return top.kind == TopWindow::main && !top.isIcon; });
        if (std::exchange(isMinimised_, isMinimised) != isMinimised)
            isMinimised ? SDL_MinimizeWindow(*this) : SDL_RestoreWindow(*this);
    }

    const int magnification_;
    bool isShown_ = false;
    bool isSpoilt_ = false; // the desktop has lost its picture
    Window main_;
    Icon icon_;
    std::string title_;
    bool isMinimised_ = false; // by a program
};

// ---- Without a shape ----

class FramedScreen : public ScreenWindow {
public:
    FramedScreen(SDL_Window *window, int magnification) : ScreenWindow(window, magnification) {
        SDL_SetWindowBordered(window, SDL_TRUE);
        SDL_SetWindowResizable(window, SDL_TRUE);
    }

protected:
    Point corner() const override { return view_.topLeft(); }

    void show(const Surface &screen, const Boxes &changed, const std::vector<TopWindow> &tops,
              const TopWindow *main) override {
        main_ = main && !main->isIcon ? *main : TopWindow();
        Boxes shown(main_.inside);
        for (const TopWindow &top : tops)
            if (&top != main) shown |= Boxes(top.place);
        shown &= Boxes(screenBounds());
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
    void sizeChanged() override {
        const Size now = size();
        if (!main_.window || now == view_.size() || view_ != main_.inside) return;
        Rect place = main_.place;
        place.right += now.width - view_.width();
        place.bottom += now.height - view_.height();
        takeInput({.kind = InputEvent::windowChange,
                   .change = InputEvent::placed,
                   .window = main_.window,
                   .place = place});
    }

private:
    // Programs don't see that their window grows on the left: what is shown stays where it is.
    void moveTo(const Rect &view) {
        const bool isFirst = IsRectEmpty(view_);
        const SDL_Rect shown = toWindow(view);
        Point place;
        SDL_GetWindowPosition(*this, &place.x, &place.y);
        view_ = view;
        SDL_SetWindowSize(*this, shown.w, shown.h);
        if (isFirst)
            SDL_SetWindowPosition(*this, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
        else if (shown.x || shown.y)
            SDL_SetWindowPosition(*this, place.x + shown.x, place.y + shown.y);
    }
    uint32_t between() const { return SDL_MapRGB(surface().format, 192, 192, 192); }

    Rect view_; // the part of the screen that the window shows
    Boxes shown_;
    TopWindow main_; // as it was shown last
};

// ---- With a shape ----

class ShapedScreen : public ScreenWindow {
public:
    ShapedScreen(SDL_Window *window, std::unique_ptr<X11Desktop> desktop)
        : ScreenWindow(window, desktop->magnification()), desktop_(std::move(desktop)), x11_(window) {}

    void follow(const SDL_Event &event) override {
        ScreenWindow::follow(event);
        if (!desktop_->changesMonitors(event)) return;
        const Rect room = desktop_->monitors().front().room;
        SDL_SetWindowSize(*this, room.width(), room.height());
        SDL_SetWindowPosition(*this, room.left, room.top);
    }

protected:
    void show(const Surface &screen, const Boxes &changed, const std::vector<TopWindow> &tops,
              const TopWindow *) override {
        Boxes shape;
        for (const TopWindow &top : tops) shape |= Boxes(top.place);
        shape &= Boxes(screenBounds());
        const Boxes cameToLight = shape - shape_;
        if (shape != shape_) {
            shape_ = shape;
            std::vector<SDL_Rect> boxes;
            for (const Rect &box : shape.list()) boxes.push_back(toWindow(box));
            x11_.setShape(boxes);
        }
        put(screen, (changed | cameToLight) & shape);
    }
    void sizeChanged() override { takeInput({.kind = InputEvent::newMonitors, .monitors = monitors()}); }

private:
    const std::unique_ptr<X11Desktop> desktop_;
    const X11Window x11_;
    Boxes shape_;
};

} // namespace

std::unique_ptr<ScreenView> framedScreen(SDL_Window *window, int magnification) {
    return std::make_unique<FramedScreen>(window, magnification);
}

std::unique_ptr<ScreenView> shapedScreen(SDL_Window *window, std::unique_ptr<X11Desktop> desktop) {
    return std::make_unique<ShapedScreen>(window, std::move(desktop));
}

} // namespace platform
