// The books in viewers: opening them.
#pragma once

#include "app/shell/program.h"
#include "app/shell/viewers/transitions.h"

#include <string>

namespace app {

// What users call a book, by its file: the name, or what stands in its place for one that was never saved.
std::string titleOf(std::string_view path);

// Scripts may open another book in a viewer while the user is asked about this one. Then it is refused.
bool stillShows(Program &program, const Viewer &viewer, const engine::Reference &book);

// These answer false, with the script error recorded, when a book can't be opened.

// Opens the first book of the program and shows its first page, without telling any script. An empty path
// makes a new one.
bool openFirstBook(Program &program, Viewer &viewer, const std::string &path);
// Opens the book of a value into a new viewer, which has no page yet.
bool shareBook(Program &program, Viewer &viewer, engine::Value value);
// Closes the book of a viewer and opens another one (an empty path: a new one), at a page of it or at the
// first. False also when the user wanted to keep the old one. That is shown as before.
bool openIntoViewer(Program &program, Viewer &viewer, const std::string &path, engine::Reference page = {},
                    const Transition *transition = nullptr);

// ---- Its parts, for a book that goes on under another name ----

// The viewer shows nothing any more, and what the mouse does there is over.
void dropBook(Viewer &viewer);
// The same for one that goes on with a copy.
void dropBookForCopy(Viewer &viewer);
void forgetMouse(Viewer &viewer);
// It has the book of its instance now, and the window the settings of this viewer object.
void keepBook(Program &program, Viewer &viewer, engine::Reference object);

} // namespace app
