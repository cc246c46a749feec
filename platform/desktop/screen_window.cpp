#include "platform/desktop/screen_window.h"

#include "platform/desktop/pictures.h"
#include "platform/desktop/quiet_errors.h"

#include <algorithm>
#include <stdexcept>
#include <utility>
#include <vector>

namespace platform {
namespace {

bool startVideo() {
    const QuietErrors quiet;
    return SDL_Init(SDL_INIT_VIDEO) == 0;
}

// The window stays until the process ends, and SDL with it: events that SDL sends to its own window may be on
// the way, and would end the program with an error of X when they find the window gone.
SDL_Window *openWindow(const std::string &title) {
    // Without a display SDL would take a driver that shows nothing.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11,wayland", SDL_HINT_OVERRIDE);
    // Pictures go out as they are; drawing them with OpenGL takes many times as long.
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    // The program is no game: the desktop keeps its effects and its screen saver, and the click that
    // activates the window also counts in it.
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    if (!startVideo())
        throw std::runtime_error("There is no desktop to open a window on: neither X11 nor Wayland answers.");
    SDL_Rect room = {0, 0, 1024, 768};
    SDL_GetDisplayUsableBounds(0, &room);
    SDL_Window *const window = SDL_CreateWindow(title.c_str(), room.x, room.y, room.w, room.h,
                                                SDL_WINDOW_HIDDEN | SDL_WINDOW_BORDERLESS);
    if (!window) throw std::runtime_error(std::string("No window can be opened: ") + SDL_GetError());
    return window;
}

} // namespace

ScreenWindow::ScreenWindow(const std::string &title, bool wantsShape)
    : window_(openWindow(title)), x11_(wantsShape ? findX11Window(window_) : nullptr) {
    if (x11_) return;
    SDL_SetWindowBordered(window_, SDL_TRUE);
    SDL_SetWindowResizable(window_, SDL_TRUE);
    SDL_SetWindowMinimumSize(window_, 200, 150);
    constexpr Size frame = {16, 48}; // what desktops put around a window, roughly
    const Size room = size();
    SDL_SetWindowSize(window_, std::min(1024, room.width - frame.width),
                      std::min(768, room.height - frame.height));
    SDL_SetWindowPosition(window_, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
}

Size ScreenWindow::size() const {
    Size size;
    SDL_GetWindowSize(window_, &size.width, &size.height);
    return size;
}

void ScreenWindow::show(const Surface &screen, const Boxes &changed) {
    Boxes wanted = changed;
    if (x11_) {
        const Boxes shape = shownWindows().all;
        if (shape.empty()) return;
        // What comes to light has no picture yet.
        wanted |= shape - shape_;
        if (shape != shape_) x11_->setShape(shape_ = shape);
        wanted &= shape;
    }
    // The host's surface is another one after each change of size, and its format is the display's.
    SDL_Surface *const target = SDL_GetWindowSurface(window_);
    const OwnedSdl<SDL_Surface> source(SDL_CreateRGBSurfaceWithFormatFrom(
        const_cast<std::byte *>(screen.row(0)), screen.size().width, screen.size().height, 32,
        screen.stride(), SDL_PIXELFORMAT_RGB888));
    if (!target || !source) return;
    std::vector<SDL_Rect> boxes;
    for (const Rect &box : wanted.list()) {
        const SDL_Rect from = {box.left, box.top, box.width(), box.height()};
        SDL_Rect shown = from;
        SDL_BlitSurface(source.get(), &from, target, &shown);
        if (shown.w > 0 && shown.h > 0) boxes.push_back(shown);
    }
    SDL_UpdateWindowSurfaceRects(window_, boxes.data(), static_cast<int>(boxes.size()));
    // Only once: a minimised window would come back.
    if (!std::exchange(isShown_, true)) SDL_ShowWindow(window_);
}

void ScreenWindow::showAll() {
    show(screenSurface(), Boxes(screenSurface().box()));
}

void ScreenWindow::followRoom(const SDL_Event &event) {
    if (!x11_ || !x11_->isNewRoom(event)) return;
    const Rect room = x11_->room();
    SDL_SetWindowSize(window_, room.width(), room.height());
    SDL_SetWindowPosition(window_, room.left, room.top);
}

} // namespace platform
