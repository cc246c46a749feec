// The customs of the host's country. A headless machine has those of the United States.
#pragma once

#include <string>
#include <utility>
#include <vector>

namespace platform {

// For numbers, money and dates: keys and values of section [intl] of WIN.INI, filled in when there is none
// yet.
std::vector<std::pair<const char *, std::string>> internationalSettings();

// Whether people print on A4, not on letter.
bool hasA4();

} // namespace platform
