// The books in viewers: opening, saving and closing them, and the questions that the user is asked before
// changes could be lost.
#pragma once

#include "app/shell/program.h"
#include "engine/books/books.h"

#include <string>

namespace app {

// The name of the book that a viewer shows, or what stands in its place for one that was never saved.
std::string titleOf(const Viewer &viewer);

// These answer false, with the script error recorded, when a book can't be opened.

// Opens the first book of the program and shows its first page, without telling any script. An empty path
// makes a new one.
bool openFirstBook(Program &program, Viewer &viewer, const std::string &path);
// Opens the book of a value into a new viewer, which has no page yet.
bool shareBook(Program &program, Viewer &viewer, engine::Value value);
// Closes the book of a viewer and opens another one (an empty path: a new one), at a page of it or at the
// first. False also when the user wanted to keep the old one. That is shown as before.
bool openIntoViewer(Program &program, Viewer &viewer, const std::string &path, engine::Reference page = {});

// Asks about the changes of a viewer's book, and saves them when the user wants that, unless others have the
// book open as well. False: it must stay open.
bool mayLeaveBook(Program &program, Viewer &viewer);

// How a book is written to another file.
struct BookCopy {
    enum class Existing : uint8_t { ask, keep, replace } existing = Existing::ask; // a file of that name
    bool asProgram = false; // a file that starts the system with this book
};

// An empty path asks the user for one.
bool saveViewerBook(Program &program, Viewer &viewer, std::string path, const BookCopy &copy = {});

// The user wants to leave: asks about all changed books, lets scripts know, and saves what is to be saved.
// False: the program goes on, and nothing has changed.
bool closeAllBooks(Program &program);
// The same in two steps, for when other programs have to agree as well. What has been answered is forgotten
// when one of them does not.
bool askAboutAllBooks(Program &program);
void endSession(Program &program, bool ends);

} // namespace app
