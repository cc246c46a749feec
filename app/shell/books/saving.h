// Saving books, under their own names and others.
#pragma once

#include "app/shell/program.h"

#include <string>

namespace app {

// How a book is written to another file.
struct BookCopy {
    enum class Existing : uint8_t { ask, keep, replace } existing = Existing::ask; // a file of that name
    bool asProgram = false; // a file that starts the system with this book
};

// An empty path asks the user for one.
bool saveViewerBook(Program &program, Viewer &viewer, std::string path, const BookCopy &copy = {});

} // namespace app
