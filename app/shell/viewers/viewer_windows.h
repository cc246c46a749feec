// The windows of viewers besides the main one: a book describes them, and scripts open and close them.
//
// A window goes with the one in which it lies or to which it belongs.
#pragma once

#include "app/shell/program.h"

#include <vector>

namespace app {

// Opens the window of a viewer object and shows its first page there, but not yet the window itself. When it
// is open already, nothing happens. Null, with the script error recorded: it can't be opened.
Viewer *openViewer(Program &program, engine::Value object);
// Asks about changes that nobody else could save any more. False: the window stays open.
bool closeViewer(Program &program, Viewer &viewer);

// Opens and shows those that the main viewer's book wants to have open.
void showViewersOfBook(Program &program);
// Some viewers are only seen while the program is the active one. They come back as they were.
void hideWithProgram(Program &program);
void showWithProgram(Program &program);
// Whether the user sees any window of the program, or will when it is the active one again.
bool isInSight(const Program &program);

// ---- The steps of closing, for whoever closes a book with all its windows ----

// These, and those that would go with them: they come first.
std::vector<Viewer *> withDependents(Program &program, const std::vector<Viewer *> &viewers);
void tellClosing(Program &program, Viewer &viewer);
void stayOpen(Program &program, Viewer &viewer); // after all
void destroyWindow(Program &program, Viewer &viewer);
// The window has been destroyed, by whomever.
void forgetWindow(Viewer &viewer);

} // namespace app
