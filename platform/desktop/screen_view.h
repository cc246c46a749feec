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
    explicit ScreenView(SDL_Window *first) : first_(first) {}
    virtual ~ScreenView() = default;
    ScreenView(const ScreenView &) = delete;
    ScreenView &operator=(const ScreenView &) = delete;

    virtual std::vector<Monitor> monitors() const = 0;
    // Each pixel of the screen is a square of so many of the host's.
    virtual int magnification() const = 0;

    // Brings all that is seen up to date: windows, their titles and states, and the changed part of the
    // screen.
    virtual void show(const Surface &screen, const Boxes &changed) = 0;
    virtual void activate(Window) {} // it is to have the keyboard
    virtual bool movesWindows() const { return false; }
    virtual void drag(const WindowDrag &) {}

    virtual void follow(const SDL_Event &event) = 0;
    // Tells programs what the desktop has done to their windows. Answers when to look again.
    virtual std::optional<uint64_t> tellPrograms() { return std::nullopt; }

    virtual Window windowOf(uint32_t) const { return {}; } // 0: it holds them all
    virtual Point toScreen(const PointerPlace &place) const = 0;
    virtual void movePointer(Point screen) = 0;

    // Opened with the view, maybe never shown. It stays until the process ends, and SDL with it.
    SDL_Window *first() const { return first_; }

private:
    SDL_Window *const first_;
};

// Throws std::runtime_error when there is no desktop.
std::unique_ptr<ScreenView> openScreenView(const std::string &title, bool inOneWindow);

void giveTitle(SDL_Window *window, const std::string &title); // UTF-8

} // namespace platform
