// Pictures of programs in the form that SDL wants.
#pragma once

#include "platform/images.h"

#include <memory>

#include <SDL.h>

namespace platform {

struct FreeSdl {
    void operator()(SDL_Surface *surface) const { SDL_FreeSurface(surface); }
    void operator()(SDL_Cursor *cursor) const { SDL_FreeCursor(cursor); }
    void operator()(char *text) const { SDL_free(text); }
};
template<class Thing>
using OwnedSdl = std::unique_ptr<Thing, FreeSdl>;

// Null when the host has no such pointers.
OwnedSdl<SDL_Cursor> makePointer(const Image &image, int magnification);
OwnedSdl<SDL_Surface> makeIcon(const Image &image);
OwnedSdl<SDL_Surface> asSdl(const Surface &screen); // the same pixels
inline SDL_Rect asSdl(const Rect &rect) {
    return {rect.left, rect.top, rect.width(), rect.height()};
}

} // namespace platform
