#include "platform/desktop/screen_view.h"

#include "platform/desktop/desktop_windows.h"
#include "platform/desktop/pictures.h"
#include "platform/desktop/quiet_errors.h"
#include "platform/desktop/screen_window.h"
#include "platform/desktop/x11_desktop.h"

#include <algorithm>
#include <clocale>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace platform {

Point ScreenPlace::toHost(Point screen) const {
    return corner + Point{screen.x * magnification, screen.y * magnification};
}

Rect ScreenPlace::toHost(const Rect &screen) const {
    const Point from = toHost(screen.topLeft()), to = toHost(Point{screen.right, screen.bottom});
    return {from.x, from.y, to.x, to.y};
}

Point ScreenPlace::toScreen(Point host) const {
    const auto down = [&](int way) { return (way - (way < 0 ? magnification - 1 : 0)) / magnification; };
    return {down(host.x - corner.x), down(host.y - corner.y)};
}

// Its size is the same wherever it lies.
Rect ScreenPlace::toScreen(const Rect &host) const {
    const Point from = toScreen(host.topLeft());
    return {from.x, from.y, from.x + host.width() / magnification, from.y + host.height() / magnification};
}

namespace {

bool startVideo() {
    const QuietErrors quiet;
    return SDL_Init(SDL_INIT_VIDEO) == 0;
}

void start() {
    // Without a display SDL would take a driver that shows nothing.
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11,wayland", SDL_HINT_OVERRIDE);
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    // The program is no game: the desktop keeps its effects and its screen saver, and the click that
    // activates the window also counts in it.
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    // SDL 2 above SDL 3 would hear of keys and the mouse by other events than those that we look at.
    SDL_SetHint("SDL_VIDEO_X11_XINPUT2", "0");
    // Task bars know programs by this name.
    SDL_setenv("SDL_VIDEO_X11_WMCLASS", "Quorvane", true);
    SDL_setenv("SDL_VIDEO_WAYLAND_WMCLASS", "Quorvane", true);
    if (!startVideo())
        throw std::runtime_error("There is no desktop to open a window on: neither X11 nor Wayland answers.");
    // Pictures go out as they are; drawing them with OpenGL takes many times as long. Wayland has no other
    // way.
    if (std::string_view(SDL_GetCurrentVideoDriver()) == "x11") {
        SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
        outliveErrorsOfX11();
    }
}

SDL_Window *openFirstWindow(const std::string &title) {
    SDL_Rect room = {0, 0, 1024, 768};
    SDL_GetDisplayUsableBounds(0, &room);
    return openWindow(title, {room.x, room.y, room.x + room.w, room.y + room.h});
}

} // namespace

std::unique_ptr<ScreenView> openScreenView(const std::string &title, bool inOneWindow) {
    start();
    SDL_Window *const window = openFirstWindow(title);
    std::unique_ptr<X11Desktop> desktop = findX11Desktop(window);
    if (!inOneWindow && desktop) desktop->awaitManager();
    if (!inOneWindow && desktop && desktop->leavesWindowsAlone())
        return std::make_unique<DesktopWindows>(window, std::move(desktop));
    return std::make_unique<ScreenWindow>(window, desktop ? desktop->magnification() : 1);
}

SDL_Window *openWindow(const std::string &title, const Rect &place, uint32_t flags) {
    SDL_Window *const window =
        SDL_CreateWindow(title.c_str(), place.left, place.top, place.width(), place.height(),
                         SDL_WINDOW_HIDDEN | SDL_WINDOW_BORDERLESS | flags);
    if (!window) throw std::runtime_error(std::string("No window can be opened: ") + SDL_GetError());
    return window;
}

SDL_Surface &surfaceOf(SDL_Window *window) {
    if (SDL_Surface *const surface = SDL_GetWindowSurface(window)) return *surface;
    throw std::runtime_error("The desktop can't show a window with pictures.");
}

void drawIn(SDL_Window *window, SDL_Surface &picture, const Boxes &part, const ScreenPlace &place) {
    if (part.empty()) return; // even that would wait for X11
    SDL_Surface &surface = surfaceOf(window);
    std::vector<SDL_Rect> drawn;
    for (const Rect &box : part.list()) {
        const SDL_Rect from = asSdl(box);
        SDL_Rect to = asSdl(place.toHost(box));
        SDL_BlitScaled(&picture, &from, &surface, &to);
        if (to.w > 0 && to.h > 0) drawn.push_back(to);
    }
    SDL_UpdateWindowSurfaceRects(window, drawn.data(), static_cast<int>(drawn.size()));
}

void giveTitle(SDL_Window *window, const std::string &title) {
    // X11 refuses letters that the locale doesn't know, and the plain one knows few.
    const bool isPlain = std::ranges::all_of(title, [](char c) { return c > 0; });
    if (!isPlain) std::setlocale(LC_CTYPE, "C.UTF-8");
    SDL_SetWindowTitle(window, title.c_str());
    std::setlocale(LC_CTYPE, "C");
}

} // namespace platform
