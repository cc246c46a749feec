// What SDL cannot do with its windows on X11, or does only by waiting for the desktop's answer.
//
// The headers of X11 give common words to the preprocessor, so they stay in x11_window.cpp.
#pragma once

#include "platform/geometry.h"

#include <string>
#include <vector>

#include <SDL.h>

struct _XDisplay;

namespace platform {

// What the desktop or another program says of a window; empty when it says nothing.
std::string propertyOf(_XDisplay *display, unsigned long window, const char *name);
std::vector<unsigned long> numbersOf(_XDisplay *display, unsigned long window, const char *name);

class X11Window {
public:
    explicit X11Window(SDL_Window *window);
    unsigned long id() const { return window_; }
    Rect place() const; // on the desktop
    bool isIcon() const { return hasState("_NET_WM_STATE_HIDDEN"); }
    bool isMaximised() const { return hasState("_NET_WM_STATE_MAXIMIZED_HORZ"); }

    // The desktop may do otherwise with each of these. With a fixed size nobody else changes it.
    void place(const Rect &onDesktop, bool hasFixedSize) const;
    // Without the keyboard it leaves it to whoever has it.
    void show(bool isIcon, bool hasKeyboard) const;
    void minimise() const;
    void raise() const;
    void activate() const;
    void setMaximised(bool on) const {
        setState("_NET_WM_STATE_MAXIMIZED_HORZ", "_NET_WM_STATE_MAXIMIZED_VERT", on);
    }
    void setOnTop(bool on) const { setState("_NET_WM_STATE_ABOVE", nullptr, on); }
    // The desktop leaves out its owner when the user goes from window to window.
    void setModal(bool on) const { setState("_NET_WM_STATE_MODAL", nullptr, on); }
    // Some desktops do that for each new window that doesn't get the keyboard.
    void demandNoAttention() const { setState("_NET_WM_STATE_DEMANDS_ATTENTION", nullptr, false); }
    // From here on the desktop moves it, or the edge (as in WindowDrag), with the mouse.
    void drag(Point press, int edge, Size least, Size greatest) const;
    void setOwner(SDL_Window *owner) const; // it stands behind this one
    void beDialog() const;                  // before it shows

private:
    void setProperty(const char *name, unsigned long type, unsigned long value) const;
    bool hasState(const char *name) const;
    void setState(const char *name, const char *second, bool on) const;
    void tellManager(const char *message, long first, long second = 0, long third = 0, long fourth = 0,
                     long fifth = 0) const;

    _XDisplay *display_;
    unsigned long window_;
};

} // namespace platform
