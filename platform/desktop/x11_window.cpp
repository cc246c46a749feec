/*
 * Talks to the X server and, through messages to the root window, to the window manager about a
 * window that SDL made. States such as maximised or modal live in a property of the window: it is
 * written here while the window is unmapped, and later the manager is asked to change it. Nothing
 * waits for the manager, so a question put right after a request may still get the old answer.
 * Hints, type and owner count from the moment the window is mapped, so they go before show.
 */
#include "platform/desktop/x11_window.h"

#include <algorithm>

#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace platform {
namespace {

SDL_SysWMinfo infoOf(SDL_Window *window) {
    SDL_SysWMinfo info;
    // SDL looks at this version first and fills in the rest only if it knows it.
    SDL_VERSION(&info.version);
    SDL_GetWindowWMInfo(window, &info);
    return info;
}

} // namespace

// Numbers of 32 bits come as longs.
std::string propertyOf(Display *display, unsigned long window, const char *name) {
    Atom type;
    int format;
    unsigned long count = 0, left;
    unsigned char *data = nullptr;
    // Counted in units of 32 bits: at most 4096 bytes of the property are read, and the rest is
    // left out.
    constexpr long most = 1024;
    XGetWindowProperty(display, window, XInternAtom(display, name, False), 0, most, False, AnyPropertyType,
                       &type, &format, &count, &left, &data);
    if (!data) return "";
    // Where a long has eight bytes, three items of format 32 take 24 bytes here, though the
    // property itself holds 12; three of format 8 take 3.
    const std::string bytes(reinterpret_cast<const char *>(data),
                            count * (format == 32 ? sizeof(long) : static_cast<size_t>(format) / 8));
    XFree(data);
    return bytes;
}

std::vector<unsigned long> numbersOf(Display *display, unsigned long window, const char *name) {
    const std::string bytes = propertyOf(display, window, name);
    // Right only for properties of format 32, whose items are longs already. A missing property
    // gives an empty list.
    const auto *const first = reinterpret_cast<const unsigned long *>(bytes.data());
    return {first, first + bytes.size() / sizeof(long)};
}

X11Window::X11Window(SDL_Window *window)
    : display_(infoOf(window).info.x11.display), window_(infoOf(window).info.x11.window) {}

Rect X11Window::place() const {
    XWindowAttributes now{};
    XGetWindowAttributes(display_, window_, &now);
    Point corner;
    ::Window child;
    // The attributes give a position within the parent, which may be the manager's frame, so the
    // corner is translated to the root window. The result is the client area without the frame.
    XTranslateCoordinates(display_, window_, DefaultRootWindow(display_), 0, 0, &corner.x, &corner.y, &child);
    return {corner.x, corner.y, corner.x + now.width, corner.y + now.height};
}

void X11Window::place(const Rect &onDesktop, bool hasFixedSize) const {
    XSizeHints hints{};
    hints.flags = USPosition | USSize | PWinGravity;
    hints.x = onDesktop.left, hints.y = onDesktop.top;
    hints.width = onDesktop.width(), hints.height = onDesktop.height();
    // The position means the client area itself and not the corner of the frame, which matches
    // what place() returns.
    hints.win_gravity = StaticGravity;
    if (hasFixedSize) {
        hints.flags |= PMinSize | PMaxSize;
        hints.min_width = hints.max_width = onDesktop.width();
        hints.min_height = hints.max_height = onDesktop.height();
    }
    // The hints go first, so that the manager knows the new limits when it gets the request for
    // the size.
    XSetWMNormalHints(display_, window_, &hints);
    XMoveResizeWindow(display_, window_, onDesktop.left, onDesktop.top,
                      static_cast<unsigned>(onDesktop.width()), static_cast<unsigned>(onDesktop.height()));
}

void X11Window::show(bool isIcon, bool hasKeyboard) const {
    // A user time of 0 asks the manager not to give the window the focus when it is mapped.
    if (!hasKeyboard) setProperty("_NET_WM_USER_TIME", XA_CARDINAL, 0);
    XWMHints hints{};
    hints.flags = InputHint | StateHint;
    hints.input = True;
    hints.initial_state = isIcon ? IconicState : NormalState;
    XSetWMHints(display_, window_, &hints);
    XMapWindow(display_, window_);
}

void X11Window::minimise() const {
    XIconifyWindow(display_, window_, DefaultScreen(display_));
}

void X11Window::raise() const {
    XRaiseWindow(display_, window_);
}

void X11Window::activate() const {
    constexpr long application = 1;
    tellManager("_NET_ACTIVE_WINDOW", application, CurrentTime);
}

void X11Window::beDialog() const {
    setProperty("_NET_WM_WINDOW_TYPE", XA_ATOM, XInternAtom(display_, "_NET_WM_WINDOW_TYPE_DIALOG", False));
}

// Format 32 makes Xlib read a whole long from the address, so the value must stay an unsigned
// long.
void X11Window::setProperty(const char *name, unsigned long type, unsigned long value) const {
    XChangeProperty(display_, window_, XInternAtom(display_, name, False), type, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char *>(&value), 1);
}

void X11Window::setOwner(SDL_Window *owner) const {
    if (owner)
        XSetTransientForHint(display_, window_, infoOf(owner).info.x11.window);
    else
        XDeleteProperty(display_, window_, XA_WM_TRANSIENT_FOR);
}

void X11Window::drag(Point press, int edge, Size least, Size greatest) const {
    if (edge) {
        // These replace all the hints that place() set, a fixed size included.
        XSizeHints hints{};
        hints.flags = PMinSize | PMaxSize | PWinGravity;
        hints.min_width = least.width, hints.min_height = least.height;
        hints.max_width = greatest.width, hints.max_height = greatest.height;
        hints.win_gravity = StaticGravity;
        XSetWMNormalHints(display_, window_, &hints);
    }
    // The manager takes the mouse, and nobody else hears that the button goes up.
    XEvent release{};
    XButtonEvent &button = release.xbutton;
    XQueryPointer(display_, window_, &button.root, &button.subwindow, &button.x_root, &button.y_root,
                  &button.x, &button.y, &button.state);
    // The pressed button has grabbed the pointer for this program. Until that ends the manager
    // cannot grab it, so this comes before the message.
    XUngrabPointer(display_, CurrentTime);
    // By edge, from 0 to 8, the direction the manager expects: edge 0 gives 8, which moves the
    // window, and edge 1 gives 7, its left side.
    constexpr long directions[] = {8, 7, 3, 1, 0, 2, 5, 6, 4};
    constexpr long application = 1;
    tellManager("_NET_WM_MOVERESIZE", press.x, press.y, directions[edge], Button1, application);
    release.type = ButtonRelease;
    button.window = window_;
    button.button = Button1;
    button.same_screen = True;
    // With an empty mask the event goes to the client that created the window, so SDL here learns
    // of the release.
    XSendEvent(display_, window_, False, 0, &release);
}

bool X11Window::hasState(const char *name) const {
    const std::vector<unsigned long> states = numbersOf(display_, window_, "_NET_WM_STATE");
    return std::ranges::find(states, XInternAtom(display_, name, False)) != states.end();
}

// The manager reads the states of a new window when it comes, and is told of later changes.
void X11Window::setState(const char *name, const char *second, bool on) const {
    const auto atom = [&](const char *text) { return text ? XInternAtom(display_, text, False) : None; };
    XWindowAttributes now;
    if (!XGetWindowAttributes(display_, window_, &now)) return;
    if (now.map_state != IsUnmapped) {
        // As a number, `on` is 1 to add the states and 0 to remove them.
        tellManager("_NET_WM_STATE", on, static_cast<long>(atom(name)), static_cast<long>(atom(second)), 1);
    } else if (on) {
        const Atom states[] = {atom(name), atom(second)};
        // Appending keeps the states set earlier: on top and then modal leaves both.
        XChangeProperty(display_, window_, atom("_NET_WM_STATE"), XA_ATOM, 32, PropModeAppend,
                        reinterpret_cast<const unsigned char *>(states), second ? 2 : 1);
    }
}

void X11Window::tellManager(const char *message, long first, long second, long third, long fourth,
                            long fifth) const {
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window_;
    event.xclient.message_type = XInternAtom(display_, message, False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = first;
    event.xclient.data.l[1] = second;
    event.xclient.data.l[2] = third;
    event.xclient.data.l[3] = fourth;
    event.xclient.data.l[4] = fifth;
    // The manager listens at the root window with these masks, so the message is sent there and
    // names its window inside.
    XSendEvent(display_, DefaultRootWindow(display_), False,
               SubstructureNotifyMask | SubstructureRedirectMask, &event);
}

} // namespace platform
