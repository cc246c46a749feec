// What a book needs beside itself: extension libraries, which bring classes of objects, and system books,
// whose scripts answer for the book.
//
// The book names them without a folder. A library is loaded from where the system looks for its own, and
// never from beside the book: that could come from anybody. A system book lies beside the book, or where the
// system looks for files.
#pragma once

#include "engine/classes/class_registry.h"

#include <string>
#include <string_view>

namespace engine {

// All that the registry of a book names, for a book that is being opened. Status 240: one is missing, or
// can't be used, or the book has a class that none of them brings.
bool addLibraries(CallRecord &call, ClassRegistry &classes, BookFile &book);

enum class AddedLibrary : uint8_t {
    failed,
    added,
    known,    // the book had it already
    elsewhere // the book would not find it again
};
// By a file name, with or without a folder. On failure the book is as it was.
AddedLibrary addLibrary(CallRecord &call, BookFile &book, std::string_view name);

// The first system book that a book would not find any more if it lay at this path. Empty: it has them all.
std::string missingBeside(std::string_view path, Value book);

// Before pages go to another book: there may be objects of any extension on them. Its system books stay
// behind, since the other book may lie where it would not find them. False, with a status, when it can't have
// a library.
bool bringLibraries(CallRecord &call, const BookFile &from, BookFile &to);
// The same for one of which a copied object says that it brings its class.
bool bringLibrary(CallRecord &call, BookFile &to, std::string_view name);

// The book goes on without it. Its file counts as changed.
enum class RemovedLibrary : uint8_t {
    failed,
    removed,
    unknown,  // the book doesn't have it
    inUse,    // there are objects of its classes
    isNeeded, // by another library
};
RemovedLibrary removeLibrary(CallRecord &call, BookFile &book, std::string_view name);

struct LibraryDetails {
    struct Class {
        std::string name;
        uint32_t objects = 0; // in the whole book
    };
    bool mayBeRemoved = false;
    bool isSystemBook = false; // which has no classes
    std::vector<Class> classes;
};
// Status 2: the book doesn't have it.
LibraryDetails libraryDetails(CallRecord &call, const BookFile &book, std::string_view name);
std::vector<std::string> librariesOf(CallRecord &call, const BookFile &book);

// The one that was refused last, for whoever tells the user about status 240.
std::string refusedLibrary();
// What to say behind the name of a library that was not found: which folders of the user have been left out.
std::string unsearchedFolders();

} // namespace engine
