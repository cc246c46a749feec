// The windows of viewers besides the main one: a book describes them, and scripts open and close them.
#pragma once

#include "app/shell/program.h"

namespace app {

// Opens the window of a viewer object and shows its first page there. When it is open already, nothing
// happens. Null, with the script error recorded: it can't be opened.
Viewer *openViewer(Program &program, engine::Value object);
// Asks about changes that nobody else could save any more. False: the window stays open.
bool closeViewer(Program &program, Viewer &viewer);
// Before the book closes in another one.
void closeOtherViewers(Program &program, const Viewer &except);

} // namespace app
