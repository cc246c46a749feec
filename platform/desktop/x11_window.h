// What SDL cannot do with its window on X11: give it the shape of the program's windows, so that the desktop
// and other programs are seen and used between them.
//
// The headers of X11 give common words to the preprocessor, so they stay in x11_window.cpp.
#pragma once

#include "platform/geometry.h"

#include <memory>
#include <optional>
#include <vector>

#include <SDL.h>

namespace platform {

class X11Window {
public:
    virtual ~X11Window() = default;
    virtual void setShape(const std::vector<SDL_Rect> &boxes) = 0;
    // The part of the main monitor that panels leave.
    virtual Rect room() const = 0;
    virtual bool isNewRoom(const SDL_Event &event) const = 0; // the event says that it may have changed
};
std::unique_ptr<X11Window> findX11Window(SDL_Window *window); // null: there is no X11, or it knows no shapes

// SDL says where the pointer was when it last moved in the window. When it has just come in and a button is
// pressed at once, that is somewhere else; the event of X11 comes first and tells the place.
std::optional<Point> buttonPlace(const SDL_Event &event);

} // namespace platform
