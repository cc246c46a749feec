// The host's customs for numbers, money and dates, as section [intl] of WIN.INI has them.
#pragma once

#include <string>
#include <utility>
#include <vector>

namespace platform {

// Keys and values, filled in when there is no such section yet. A headless machine has those of the United
// States.
std::vector<std::pair<const char *, std::string>> internationalSettings();

} // namespace platform
