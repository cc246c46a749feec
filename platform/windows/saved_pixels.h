// What lies below a window of a class with CS_SAVEBITS: put back when the window goes, unless something there
// would have been painted meanwhile.
#pragma once

#include "platform/surface.h"
#include "platform/windows/tree.h"

namespace platform {

struct SavedPixels {
    Rect place; // on the screen
    Surface pixels;
};

void savePixels(WindowRecord &window, const Rect &rect); // before the window shows there
// A window below is painted or moves within `touched`.
void spoilSavedPixels(const WindowRecord &window, const Rect &touched);
// Puts back what the window no longer covers. Answers what could not be put back.
Boxes restoreSavedPixels(WindowRecord &window, const Boxes &uncovered);

} // namespace platform
