// The window of the host in which the machine's screen is seen.
//
// Where the desktop knows shaped windows, it lies over all the room that panels leave, and has the shape of
// the program's windows. Elsewhere it is a window like others, and the program's main window fills it.
#pragma once

#include "platform/desktop/x11_window.h"
#include "platform/host.h"

#include <memory>
#include <optional>
#include <string>

#include <SDL.h>

namespace platform {

class ScreenWindow {
public:
    // Throws std::runtime_error when there is no desktop.
    ScreenWindow(const std::string &title, bool wantsShape);

    Size size() const;
    bool isShaped() const { return x11_ != nullptr; }
    operator SDL_Window *() const { return window_; }

    void show(const Surface &screen, const Boxes &changed);
    void showAll(); // it has lost its picture
    // Follows the desktop when that has got another size or another panel.
    void followRoom(const SDL_Event &event);

private:
    SDL_Window *const window_;
    std::unique_ptr<X11Window> x11_;
    Boxes shape_;
    bool isShown_ = false;
};

} // namespace platform
