// What a book says about the windows of its viewers, and how the windows follow when scripts change it.
#pragma once

#include "app/shell/program.h"
#include "engine/books/viewers.h"

namespace app {

struct FrameStyle {
    uint32_t style, extended;
};
FrameStyle frameStyle(const engine::WindowDescription &description);

// What stands in the book about a viewer. Nothing: its object has gone.
std::optional<engine::WindowDescription> describe(engine::Value object);

// Takes over frame, mat, caption and all the rest, for a window that has been opened or has another book.
void readSettings(Program &program, Viewer &viewer);
// One of them has changed, by the numbers of event viewerSetting. A size comes with its new value.
void takeSetting(Program &program, Viewer &viewer, int change, engine::MessageValue value);

void takeIcon(Program &program, Viewer &viewer);
void updateCaption(Program &program, Viewer &viewer);
// The frame that the book describes, while the screen is not locked.
void takeFrame(Viewer &viewer);
// Windows that look like dialogs can only be moved and closed, and so can locked icons.
void trimSystemMenu(const Viewer &viewer);

} // namespace app
