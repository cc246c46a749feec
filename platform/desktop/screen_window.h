// The window of the host in which the machine's screen is seen.
//
// Where the desktop knows shaped windows, it lies over all the room that panels leave, and has the shape of
// the program's windows. Elsewhere it is a window like others: the program's main window fills it, without
// its own frame, and it grows while other windows need room.
#pragma once

#include "platform/boxes.h"
#include "platform/surface.h"

#include <memory>
#include <string>

#include <SDL.h>

namespace platform {

class ScreenWindow {
public:
    ScreenWindow(SDL_Window *window, int magnification) : window_(window), magnification_(magnification) {}
    virtual ~ScreenWindow() = default; // see openWindow
    ScreenWindow(const ScreenWindow &) = delete;
    ScreenWindow &operator=(const ScreenWindow &) = delete;

    operator SDL_Window *() const { return window_; }
    Size size() const; // in pixels of the screen, as all places here
    // Each pixel of the screen is a square of so many of the host's.
    int magnification() const { return magnification_; }
    Point toScreen(Point inWindow) const {
        return corner() + Point{inWindow.x / magnification_, inWindow.y / magnification_};
    }
    Point toWindow(Point screen) const {
        const Point inside = screen - corner();
        return {inside.x * magnification_, inside.y * magnification_};
    }

    virtual void show(const Surface &screen, const Boxes &changed) = 0;
    virtual Point corner() const { return {}; } // the screen's pixel at its top left corner
    virtual void follow(const SDL_Event &event) = 0;

protected:
    // Copies this part of the screen into the window, and shows it there.
    void put(const Surface &screen, const Boxes &part);
    // Another one after each change of size, in the display's format.
    SDL_Surface &surface() const;
    SDL_Rect toWindow(const Rect &screen) const {
        const Point corner = toWindow(screen.topLeft());
        return {corner.x, corner.y, screen.width() * magnification_, screen.height() * magnification_};
    }

private:
    SDL_Window *const window_;
    const int magnification_;
    bool isShown_ = false;
};

// Throws std::runtime_error when there is no desktop.
std::unique_ptr<ScreenWindow> openScreenWindow(const std::string &title, bool wantsShape);

} // namespace platform
