// What the program reads from ini files when it starts, and again when the system's settings have changed.
#pragma once

#include "platform/geometry.h"

#include <string>
#include <string_view>

namespace app {

struct ProgramSwitches;

struct Settings {
    platform::Size newPage = {8640, 5760}; // of new books, in page units
    std::string systemBooks;

    // What scripts can change as well goes into their switches.
    void readAtStart(ProgramSwitches &switches);
    void readAgain(ProgramSwitches &switches);
};

// The book that opens when nobody names one; its full path. Empty: none, or it cannot be found.
std::string startupBook();

// Dialogs begin with the three-dimensional look.
bool startsWith3DInterface();

// Others belong to the name: "diary.jan".
bool hasBookExtension(std::string_view path);
// A name without an extension gets that of books, unless there is a file of this name.
std::string bookToOpen(std::string path);

} // namespace app
