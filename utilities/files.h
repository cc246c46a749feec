// Finding files, asking the user for one, and the parts of their names.
#pragma once

#include "platform/handles.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace utilities {

// What stands behind the folders of a path.
std::string_view fileNameOf(std::string_view path);
// The folders themselves, with the last backslash. Empty: there are none.
std::string_view folderOf(std::string_view path);
// With its point: ".qvn". Empty: there is none.
std::string_view extensionOf(std::string_view path);

// The full path of a file. A name with a path is taken as it is; another one is looked for beside `beside`
// when that is given, and where the system looks for files: the current directory, its own, and the path.
// Empty: there is none. A library or program must not be looked for in this way without a directory of its
// own.
std::string FILEINWINPATH(std::string_view name, std::string_view beside = {});

// Lets the user choose an existing file. Title, filter (pairs of texts between bars) and default extension
// are numbers of texts. Empty: the user did not choose one.
std::string COMMONOPENFILENAMEID(platform::Window owner, std::string_view proposed, uint16_t title,
                                 uint16_t filter, uint16_t extension);

} // namespace utilities
