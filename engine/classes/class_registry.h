// The class registry of a book: which classes its objects may have, with the id of each, in the book itself.
//
// A book takes its ids along, so that an extension class keeps the id under which its objects were stored.
// From the registry the class table is made whenever the book is opened.
#pragma once

#include "engine/classes/class_table.h"

#include <string_view>

namespace engine {

struct BookFile;

// Gives a new book its registry, and the open book its class table. The book then counts as changed only if
// it did before.
bool ClassBindingCreate(CallRecord &call, BookFile &book);
// For a book that is being opened. Status 255: the registry is damaged. 240: the book needs an extension
// library, or has a class, that isn't there.
bool ClassBindingLoad(CallRecord &call, BookFile &book);

// Living objects of a class in a book; it can't do without the class's library meanwhile.
void countObject(const void *object, int change);

// Lets a book name another one as its system book, from now on and whenever it is opened. It keeps the name
// without the folder, and finds the file beside itself or where the system looks for files. Status 240: there
// is no such book.
bool bindSystemBook(CallRecord &call, BookFile &book, std::string_view name);

} // namespace engine
