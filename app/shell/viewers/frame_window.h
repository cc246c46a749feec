// The frame windows of viewers: what happens to them is told to scripts, and what users and other programs
// want of them becomes a command that scripts may answer.
#pragma once

#include "platform/geometry.h"
#include "platform/messages.h"

namespace app {

class Program;
struct Viewer;

// What scripts know of a window.
struct WindowNews {
    bool isShown = false;
    bool hasBeenShown = false;               // at some time; only then they learn of sizes and places
    bool owesSize = false, owesMove = false; // what they are to learn when it is first shown
    platform::Size frameSize;
};

// Lets scripts know that a window has been shown or hidden, unless they do.
void tellShowing(Program &own, Viewer &viewer, bool isShown);

platform::LResult frameProcedure(platform::Window window, unsigned number, platform::WParam wParam,
                                 platform::LParam lParam);

} // namespace app
