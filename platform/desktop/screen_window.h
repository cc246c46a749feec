// One window of the desktop that holds all of ours.
#pragma once

#include "platform/desktop/screen_view.h"

namespace platform {

// It is a window like others: the program's main window fills it, without its own frame, and it grows while
// other windows need room.
std::unique_ptr<ScreenView> framedScreen(SDL_Window *window, int magnification);

// It lies over all the room that panels leave, and has the shape of the program's windows.
class X11Desktop;
std::unique_ptr<ScreenView> shapedScreen(SDL_Window *window, std::unique_ptr<X11Desktop> desktop);

} // namespace platform
