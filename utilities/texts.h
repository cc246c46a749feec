// The system's numbered texts, as whatever reports an error or labels a dialog asks for them. Texts of one
// certain block are found with data::findText.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace utilities {

// Numbers below 1000 are status messages, all others lie in the block of their thousands.
std::optional<std::string_view> LOADRESSTR(uint16_t number);

} // namespace utilities
