// The registration database: which programs can work with which kinds of objects and files. It is a tree of
// keys, each with one text, in the order in which they were made: "Chart\shell\open\command" lies three
// levels below "Chart". Case does not matter.
//
// It lies beside the ini files as registry.txt, one key with its text a line, and begins empty. People may
// edit it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Nothing when there is no such key. One that only has others below it has an empty text.
std::optional<std::string> RegQueryValue(std::string_view key);
// The names of the keys right below this one; below none, the first level.
std::vector<std::string> RegEnumKey(std::string_view key = {});
// Makes the key, and those above it. False: it cannot be written, or has no name that could be read back.
bool RegSetValue(std::string_view key, std::string_view text);
bool RegDeleteKey(std::string_view key); // with all below it; true when it is gone

} // namespace platform
