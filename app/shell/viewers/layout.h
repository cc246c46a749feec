// Where the parts of a viewer lie, and which part of its page is seen.
//
// The client window shows the page and is never larger than it. Around it lies the mat. A page that is larger
// than the window can be scrolled. Points and sizes are pixels.
#pragma once

#include "app/shell/program.h"

namespace app {

// The page has this size from now on, in page units. The window follows where the book wants it.
void takePageSize(Viewer &viewer, platform::Size size);
// The window has another size, or the page.
void layOut(Viewer &viewer);

// False: that point can't be in the corner.
bool scrollTo(Program &program, Viewer &viewer, platform::Point origin);
// A scroll bar was used: the code and position of WM_HSCROLL or WM_VSCROLL.
void scrollByBar(Program &program, Viewer &viewer, bool isVertical, int code, int position);

} // namespace app
