// The files in a folder of the host, by the names under which programs know them.
//
// The canonical spelling has no small letters and knows 256 characters. A host name that it cannot carry, or
// that differs from another one only by case, gets escapes: %XX is a byte, every other letter a small one,
// and the first character is always escaped.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// Canonical names and the host's, without . and .., in byte order.
using FolderNames = std::map<std::string, std::string>;
// Stays the same until the next call here.
const FolderNames &listFolder(const std::string &folder);

// The host name that one part of a path leads to.
std::optional<std::string> findName(const std::string &folder, std::string_view part);
// The canonical name of a file that is in a folder or about to be.
std::string shownName(const std::string &folder, const std::string &host);
// The host name of a new file: as it was last written, since canonical names have no small letters.
std::string newName(std::string_view part);
bool canBeNew(std::string_view part);

} // namespace platform
