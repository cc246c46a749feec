// Saving books, and the questions that the user is asked before changes could be lost.
#pragma once

#include "app/shell/program.h"
#include "engine/books/books.h"

#include <string>

namespace app {

// How a book is written to another file.
struct BookCopy {
    enum class Existing : uint8_t { ask, keep, replace } existing = Existing::ask; // a file of that name
    bool asProgram = false; // a file that starts the system with this book
};

// An empty path asks the user for one.
bool saveViewerBook(Program &program, Viewer &viewer, std::string path, const BookCopy &copy = {});

// ---- Before a book closes ----

// Asks about the changes of a viewer's book, and saves them when the user wants that, unless others have the
// book open as well. False: it must stay open.
bool mayLeaveBook(Program &program, Viewer &viewer);

// The same in two steps, for whoever has something to do in between. The user has cancelled when the first
// one answers false.
bool askAboutChanges(Program &program, Viewer &viewer, bool allBooks);
// Does what was answered. A book that can't be saved stays open.
bool saveAsAnswered(Program &program);

// The engine asks this for each book with changes. Only the main viewer's can stay open instead.
engine::SaveAnswer askWhetherToSave(Program &program, const engine::BookCloseRequest &request, bool mayStay);

} // namespace app
