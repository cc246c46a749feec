// The books in viewers: opening, saving and closing them, and the questions that the user is asked before
// changes could be lost.
#pragma once

#include "app/shell/program.h"
#include "engine/core/books.h"

#include <string>

namespace app {

// Opens a book into a viewer without telling any script, as at the start. An empty path makes a new one.
// False: the call record has the status, and the viewer has no book.
bool takeBook(Program &program, Viewer &viewer, engine::CallRecord &call, const std::string &path);

// Closes the book of a viewer and opens another one (an empty path: a new one), at a page of it or at the
// first. False, with the script error recorded: it could not be opened, or the user wanted to keep the old
// one; that is shown as before.
bool openIntoViewer(Program &program, Viewer &viewer, const std::string &path, engine::Reference page = {});

// Asks about the changes of a viewer's book, and saves them when the user wants that, unless others have the
// book open as well. False: it must stay open.
bool mayLeaveBook(Program &program, Viewer &viewer);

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
