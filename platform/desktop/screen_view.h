// How the machine's screen is seen on the user's desktop: in windows of their own for all top windows, or in
// one window that holds them all.
#pragma once

#include "platform/host.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include <SDL.h>

namespace platform {

// Where the screen lies on the desktop, or in a window of it.
struct ScreenPlace {
    Point corner;          // of its point 0, 0, in pixels of the host
    int magnification = 1; // each pixel of the screen is a square of so many

    Point toHost(Point screen) const;
    Rect toHost(const Rect &screen) const;
    Point toScreen(Point host) const;
    Rect toScreen(const Rect &host) const;
};

struct PointerPlace {
    uint32_t window = 0; // as SDL numbers them
    Point inWindow;
    std::optional<Point> onDesktop; // where X11 says it
};

// Of two times, each of which may never come.
inline std::optional<uint64_t> earlier(std::optional<uint64_t> a, std::optional<uint64_t> b) {
    return a && b ? std::min(*a, *b) : a ? a : b;
}

class ScreenView {
public:
    ScreenView(SDL_Window *first, const ScreenPlace &screen) : screen_(screen), first_(first) {}
    virtual ~ScreenView() = default;
    ScreenView(const ScreenView &) = delete;
    ScreenView &operator=(const ScreenView &) = delete;

    virtual std::vector<Monitor> monitors() const = 0;
    int magnification() const { return screen_.magnification; }

    // Brings all that is seen up to date: windows, their titles and states, and the changed part of the
    // screen.
    virtual void show(const Surface &screen, const Boxes &changed) = 0;
    virtual void hasHeard(Window, const Rect & /*place*/) {} // as in HostWork
    virtual void activate(Window) {}                         // it is to have the keyboard
    virtual bool hasActivated(Window) { return false; }      // it has got the keyboard by that
    virtual bool movesWindows() const { return false; }
    virtual bool showsIcons() const { return false; }
    virtual void drag(const WindowDrag &) {}

    virtual void follow(const SDL_Event &event) = 0;
    // Tells programs what the desktop has done to their windows. Answers when to look again.
    virtual std::optional<uint64_t> tellPrograms() { return std::nullopt; }

    virtual Window windowOf(uint32_t) const { return {}; } // 0: it holds them all
    virtual Point toScreen(const PointerPlace &place) const = 0;
    virtual void movePointer(Point screen) = 0;
    virtual void holdMouse(bool) {} // as X11Desktop

    // Opened with the view, maybe never shown. It stays until the process ends, and SDL with it.
    SDL_Window *first() const { return first_; }

protected:
    ScreenPlace screen_;

private:
    SDL_Window *const first_;
};

// Throws std::runtime_error when there is no desktop.
std::unique_ptr<ScreenView> openScreenView(const std::string &title, bool inOneWindow);

// A hidden window without a frame. These two throw std::runtime_error when the desktop can't.
SDL_Window *openWindow(const std::string &title, const Rect &place, uint32_t flags = 0);
SDL_Surface &surfaceOf(SDL_Window *window); // another one after each change of size

void giveTitle(SDL_Window *window, const std::string &title); // UTF-8
// Shows a part of a picture, whose corner is the screen's in this place.
void drawIn(SDL_Window *window, SDL_Surface &picture, const Boxes &part, const ScreenPlace &place);

} // namespace platform
