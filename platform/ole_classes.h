// What the registration database (registry.h) says about the classes of objects: "Chart" has a title as its
// text, and a program that serves it, when there is "Chart\protocol\StdFileEditing\server". What can be done
// with its objects stands below "verb" there, numbered from 0. The text of an extension, such as ".cht", is
// the class of these files.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct OleClass {
    std::string name, title;
};
std::vector<OleClass> servedOleClasses(); // in the order in which they were registered

// By its name or its title. Empty: nobody knows it.
std::string oleClassNamed(std::string_view nameOrTitle);
std::string oleTitleOf(std::string_view className); // or the name, for one without
std::string oleClassOfFile(std::string_view file);  // empty when no program serves it

// As they are shown in a menu, with & before a letter; and as scripts call them.
std::vector<std::string> oleVerbs(std::string_view nameOrTitle);
std::string withoutAmpersands(std::string text);

// Those that programs can serve: "Chart (*.cht)" and ".cht".
struct OleFileType {
    std::string title, extension;
};
std::vector<OleFileType> oleFileTypes();

} // namespace platform
