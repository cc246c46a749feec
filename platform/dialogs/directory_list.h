// What the lists of files show.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

bool isDirectory(std::string_view path);
// Files that fit the pattern, then directories as [name] and drives as [-c-], by the DDL_ bits.
std::vector<std::string> listDirectory(std::string_view pattern, unsigned attributes);
// Names are shown in small letters; those with escapes stay as they are.
std::string shownName(std::string_view name);

} // namespace platform
