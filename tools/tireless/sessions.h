// Sessions by chance: scenarios in which a user does all kinds of things with a book that has all kinds of
// objects.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tireless {

using Steps = std::vector<std::string>; // of a scenario, in UTF-8; some have a text in lines below them

// Commands and objects, the same with handlers that interfere, or several books; see sessions.cpp.
bool isKind(std::string_view name);

// The same seed always makes the same session. Without a kind it chooses that, too.
Steps sessionFor(uint32_t seed, std::string_view kind = {});

} // namespace tireless
