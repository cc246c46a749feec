#include "platform/desktop/x11_desktop.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/extensions/Xrandr.h>

namespace platform {
namespace {

Display *displayOf(SDL_Window *window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11 ? info.info.x11.display
                                                                                 : nullptr;
}

// The bytes of a property in 8 or 32 bits a unit; the latter are longs.
std::string propertyOf(Display *display, ::Window window, const char *name) {
    Atom type;
    int format;
    unsigned long count = 0, left;
    unsigned char *data = nullptr;
    constexpr long most = 1024;
    XGetWindowProperty(display, window, XInternAtom(display, name, False), 0, most, False, AnyPropertyType,
                       &type, &format, &count, &left, &data);
    if (!data) return "";
    const std::string bytes(reinterpret_cast<const char *>(data),
                            count * (format == 32 ? sizeof(long) : static_cast<size_t>(format) / 8));
    XFree(data);
    return bytes;
}

// Of the program that manages the windows; empty when there is none.
std::string managerOf(Display *display) {
    const std::string manager = propertyOf(display, DefaultRootWindow(display), "_NET_SUPPORTING_WM_CHECK");
    if (manager.size() != sizeof(::Window)) return "";
    return propertyOf(display, *reinterpret_cast<const ::Window *>(manager.data()), "_NET_WM_NAME");
}

// X11 as a guest of Wayland names its monitors so.
bool isGuest(Display *display) {
    int count = 0;
    XRRMonitorInfo *const monitors = XRRGetMonitors(display, DefaultRootWindow(display), True, &count);
    char *const name = count > 0 ? XGetAtomName(display, monitors[0].name) : nullptr;
    const bool isGuest = name && std::string_view(name).starts_with("XWAYLAND");
    if (name) XFree(name);
    if (monitors) XRRFreeMonitors(monitors);
    return isGuest;
}

} // namespace

void outliveErrorsOfX11() {
    XSetErrorHandler([](Display *, XErrorEvent *) { return 0; });
}

bool leavesWindowsAlone(SDL_Window *window) {
    Display *const display = displayOf(window);
    if (!display || !isGuest(display)) return display;
    const std::string manager = managerOf(display);
    constexpr std::string_view good[] = {"GNOME Shell", "Mutter", "KWin"};
    return std::ranges::any_of(good, [&](std::string_view name) { return manager.starts_with(name); });
}

int magnificationOf(SDL_Window *window) {
    Display *const display = displayOf(window);
    const char *const density = display ? XGetDefault(display, "Xft", "dpi") : nullptr;
    constexpr int usual = 96, most = 8;
    return density ? std::clamp(std::atoi(density) / usual, 1, most) : 1;
}

} // namespace platform
