/*
 * Answers questions about the desktop around our windows: who manages them, which monitors there
 * are and in what order windows lie. The answers come from the X server at each call, mostly from
 * properties of the root window, and aren't kept. Changes arrive as X events wrapped in those of
 * SDL; the functions that take such an event only say what kind of change it tells, and the caller
 * then asks anew. This depends on the constructor of Root, which has the server report changes of
 * the root window and SDL pass on the wrapped events. All of it uses SDL's connection, so it must
 * not outlive SDL's video part.
 */
#include "platform/desktop/x11_desktop.h"

#include "platform/desktop/x11_window.h"

#include <algorithm>
#include <cstdlib>

#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/extensions/Xrandr.h>

namespace platform {
namespace {

// Null for events that don't come from X11. The pointer leads into the message of the SDL event,
// so it is good only while that event is being handled.
const XEvent *toldByX11(const SDL_Event &event) {
    return event.type == SDL_SYSWMEVENT && event.syswm.msg->subsystem == SDL_SYSWM_X11
               ? &event.syswm.msg->msg.x11.event
               : nullptr;
}

class Root : public X11Desktop {
public:
    explicit Root(Display *display)
        : display_(display), root_(DefaultRootWindow(display)),
          workArea_(XInternAtom(display, "_NET_WORKAREA", False)),
          order_(XInternAtom(display, "_NET_CLIENT_LIST_STACKING", False)) {
        // SDL listens there, too.
        XWindowAttributes now;
        XGetWindowAttributes(display_, root_, &now);
        // A new mask replaces the old one of the same connection, which is shared with SDL.
        // Without the present mask in it SDL would no longer hear what it listens for.
        XSelectInput(display_, root_, now.your_event_mask | PropertyChangeMask | StructureNotifyMask);
        SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
    }

    // On a plain X server any manager with a name will do. As a guest only the listed ones count,
    // compared by the beginning of the name and with regard to case, so that a name with a version
    // after it still fits.
    bool leavesWindowsAlone() const override {
        const std::string manager = nameOfManager();
        if (!isGuest()) return !manager.empty();
        constexpr std::string_view good[] = {"GNOME Shell", "Mutter", "KWin"};
        return std::ranges::any_of(good, [&](std::string_view name) { return manager.starts_with(name); });
    }

    // Waits two seconds at most, and not at all if a manager is there at the start. One that is
    // found in the third round has cost three delays, 600 ms.
    void awaitManager() const override {
        constexpr int moment = 200, most = 10;
        bool isManaged = !nameOfManager().empty();
        for (int i = 0; i < most && !isManaged; ++i) {
            isManaged = !nameOfManager().empty();
            SDL_Delay(moment); // also when it has come: first it looks for those that are there
        }
    }

    int magnification() const override {
        const char *const density = XGetDefault(display_, "Xft", "dpi");
        // Rounds to whole steps, the next one beginning at three quarters: 167 gives (167 + 24) /
        // 96 = 1, and 168 gives 2. Text that is no number counts as 0 and is raised to 1.
        constexpr int usual = 96, most = 8;
        // From 175 % on everything is twice as large.
        return density ? std::clamp((std::atoi(density) + usual / 4) / usual, 1, most) : 1;
    }

    std::vector<Monitor> monitors() const override {
        std::vector<Monitor> all;
        int count = 0;
        XRRMonitorInfo *const found = XRRGetMonitors(display_, root_, True, &count);
        const Rect free = workArea();
        for (int i = 0; i < count; ++i) {
            const Rect whole{found[i].x, found[i].y, found[i].x + found[i].width,
                             found[i].y + found[i].height};
            Rect room;
            // The work area spans all monitors, so each gets its own part of it. A monitor that
            // lies wholly outside is taken as free, rather than left without room.
            if (!IntersectRect(room, whole, free)) room = whole;
            // The primary monitor goes to the front; the others keep the order of the server.
            all.insert(found[i].primary ? all.begin() : all.end(), {whole, room});
        }
        if (found) XRRFreeMonitors(found);
        // The server names no monitors: the whole root window stands for a single one.
        if (all.empty()) {
            XWindowAttributes now;
            XGetWindowAttributes(display_, root_, &now);
            all.push_back({{0, 0, now.width, now.height}, free});
        }
        return all;
    }

    // Windows of ours send ConfigureNotify the same way, so the root is checked: its size changes
    // with the monitors. The work area changes when panels come, go or move.
    bool changesMonitors(const SDL_Event &event) const override {
        const XEvent *const told = toldByX11(event);
        return told && ((told->type == ConfigureNotify && told->xconfigure.window == root_) ||
                        (told->type == PropertyNotify && told->xproperty.atom == workArea_));
    }

    // The manager lists there what it supports. Without a manager the list is empty, and the
    // answer is no.
    bool movesWindows() const override {
        const std::vector<unsigned long> known = numbersOf(display_, root_, "_NET_SUPPORTED");
        const Atom wanted = XInternAtom(display_, "_NET_WM_MOVERESIZE", False);
        return std::ranges::find(known, wanted) != known.end();
    }

    std::vector<unsigned long> order() const override {
        std::vector<unsigned long> windows = numbersOf(display_, root_, "_NET_CLIENT_LIST_STACKING");
        // The property lists the lowest window first; callers get the topmost first.
        std::ranges::reverse(windows);
        return windows;
    }

    bool changesOrder(const SDL_Event &event) const override {
        const XEvent *const told = toldByX11(event);
        return told && told->type == PropertyNotify && told->xproperty.atom == order_;
    }

    void movePointer(Point to) override { XWarpPointer(display_, None, root_, 0, 0, 0, 0, to.x, to.y); }

    // SDL can't do it: it gives up the mouse as soon as that comes into another window.
    void holdMouse(bool on) override {
        // With owner_events False all events of the grab are reported for the root window, even
        // over our own windows. By that pointerEvent knows a held button.
        if (on)
            XGrabPointer(display_, root_, False, ButtonPressMask | ButtonReleaseMask | PointerMotionMask,
                         GrabModeAsync, GrabModeAsync, None, None, CurrentTime);
        else
            XUngrabPointer(display_, CurrentTime);
        // The release has no reply to wait for, so it could lie in Xlib's buffer while the mouse
        // stays held.
        XFlush(display_);
    }

private:
    // Of the program that manages the windows; empty when there is none.
    std::string nameOfManager() const {
        // The root names a small window of the manager, and that window carries the name.
        const std::vector<unsigned long> manager = numbersOf(display_, root_, "_NET_SUPPORTING_WM_CHECK");
        return manager.empty() ? "" : propertyOf(display_, manager[0], "_NET_WM_NAME");
    }

    // X11 as a guest of Wayland names its monitors so.
    bool isGuest() const {
        int count = 0;
        XRRMonitorInfo *const monitors = XRRGetMonitors(display_, root_, True, &count);
        char *const name = count > 0 ? XGetAtomName(display_, monitors[0].name) : nullptr;
        const bool isGuest = name && std::string_view(name).starts_with("XWAYLAND");
        if (name) XFree(name);
        if (monitors) XRRFreeMonitors(monitors);
        return isGuest;
    }

    // What panels leave of all monitors together.
    Rect workArea() const {
        const std::vector<unsigned long> area =
            numbersOf(display_, root_, "_NET_WORKAREA"); // one for each desktop
        // Each desktop has four numbers: left, top, width and height. If they are missing, this
        // rectangle covers all coordinates of X11, so that cutting a monitor with it leaves the
        // monitor whole.
        if (area.size() < 4) return {-32768, -32768, 32767, 32767};
        // Only the first desktop is used. Width and height become right and bottom: 0, 30, 3840,
        // 1050 gives 0, 30, 3840, 1080.
        return {static_cast<int>(area[0]), static_cast<int>(area[1]), static_cast<int>(area[0] + area[2]),
                static_cast<int>(area[1] + area[3])};
    }

    Display *const display_;
    const ::Window root_;
    const Atom workArea_, order_;
};

} // namespace

// Xlib's own handler ends the program on any error, and a window of another program may vanish
// between two requests. The handler for a lost connection must not return, since Xlib would then
// end the process itself.
void outliveErrorsOfX11() {
    XSetErrorHandler([](Display *, XErrorEvent *) { return 0; });
    // The server goes first when some sessions end. It can't be asked for anything then, not even by SDL.
    XSetIOErrorHandler([](Display *) -> int { endWithoutDesktop(); });
}

std::unique_ptr<X11Desktop> findX11Desktop(SDL_Window *window) {
    SDL_SysWMinfo info;
    // SDL reads the version before it fills in the rest, and refuses the call without it.
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return nullptr;
    return std::make_unique<Root>(info.info.x11.display);
}

std::optional<PointerEvent> pointerEvent(const SDL_Event &event) {
    const XEvent *const told = toldByX11(event);
    if (!told) return std::nullopt;
    switch (told->type) {
    case ButtonPress:
    case ButtonRelease:
        return PointerEvent{.inWindow = {told->xbutton.x, told->xbutton.y},
                            .onDesktop = {told->xbutton.x_root, told->xbutton.y_root},
                            .heldButton = told->xbutton.window == told->xbutton.root
                                              ? static_cast<int>(told->xbutton.button)
                                              : 0,
                            .isPress = told->type == ButtonPress};
    case MotionNotify:
        return PointerEvent{
            {told->xmotion.x, told->xmotion.y}, {told->xmotion.x_root, told->xmotion.y_root}, true};
    // A pointer that comes into a window has a new position there, so this is passed on just like
    // a motion.
    case EnterNotify:
        return PointerEvent{
            {told->xcrossing.x, told->xcrossing.y}, {told->xcrossing.x_root, told->xcrossing.y_root}, true};
    default: return std::nullopt;
    }
}

bool pressesKey(const SDL_Event &event) {
    const XEvent *const told = toldByX11(event);
    return told && told->type == KeyPress;
}

// The window whose place, size or state has changed, by its X number. Changes of other properties
// give nothing.
std::optional<unsigned long> changedWindow(const SDL_Event &event) {
    const XEvent *const told = toldByX11(event);
    if (told && told->type == ConfigureNotify) return told->xconfigure.window;
    if (told && told->type == PropertyNotify &&
        told->xproperty.atom == XInternAtom(told->xproperty.display, "_NET_WM_STATE", False))
        return told->xproperty.window;
    return std::nullopt;
}

} // namespace platform
