// What X11 says of the user's desktop as a whole, and SDL does not.
//
// The headers of X11 give common words to the preprocessor, so they stay in the sources that need them.
#pragma once

#include "platform/desktop/screen_view.h"

namespace platform {

// Windows of other programs may be gone when we use them. X11 would end this program for that.
void outliveErrorsOfX11();

class X11Desktop {
public:
    virtual ~X11Desktop() = default;
    // The windows of programs stay where these put them. Some desktops place them, and some have no manager
    // that would give them the keyboard.
    virtual bool leavesWindowsAlone() const = 0;
    // Who has just logged in may start the program before the manager: this gives it a moment.
    virtual void awaitManager() const = 0;
    // How many of the host's pixels, in each direction, one of ours takes. Letters would be too small on a
    // dense display otherwise.
    virtual int magnification() const = 0;
    // In pixels of the host, the main one first.
    virtual std::vector<Monitor> monitors() const = 0;
    virtual bool changesMonitors(const SDL_Event &event) const = 0;
    virtual bool movesWindows() const = 0;                // when the user drags one of ours
    virtual std::vector<unsigned long> order() const = 0; // of all windows, front to back
    virtual bool changesOrder(const SDL_Event &event) const = 0;
    virtual void movePointer(Point onDesktop) = 0;
    virtual void holdMouse(bool on) = 0; // all its events come here, and SDL hears of none
};
std::unique_ptr<X11Desktop> findX11Desktop(SDL_Window *window); // null: there is no X11

// Where an event of the mouse was. SDL says where the pointer was when it last moved in the window. When it
// has just come in and a button is pressed at once, or when the window moves with it, that is somewhere else;
// the event of X11 comes first and tells the place.
struct PointerEvent {
    Point inWindow, onDesktop;
    bool moves = false;
    int heldButton = 0; // pressed or released while the mouse is held here, as SDL counts them
    bool isPress = false;
};
std::optional<PointerEvent> pointerEvent(const SDL_Event &event);

// Which window got a place, a size or a state, if any. SDL doesn't always know these: it adds where the
// manager's frame is now to where the window was in it, leaves out a first move to 0, 0, and takes each
// window that comes to light for one that isn't maximised.
std::optional<unsigned long> changedWindow(const SDL_Event &event);

} // namespace platform
