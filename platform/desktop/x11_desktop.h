// What X11 says of the user's desktop as a whole, and SDL does not.
//
// The headers of X11 give common words to the preprocessor, so they stay in the sources that need them.
#pragma once

#include <SDL.h>

namespace platform {

// Windows of other programs may be gone when we use them. X11 would end this program for that.
void outliveErrorsOfX11();

// The windows of programs stay where these put them, and have the shape that these give them. Some desktops
// know only one kind of window, which they place themselves. False also when there is no X11.
bool leavesWindowsAlone(SDL_Window *window);

// How many of the host's pixels, in each direction, one of ours takes. Letters would be too small on a dense
// display otherwise.
int magnificationOf(SDL_Window *window);

} // namespace platform
