// Sessions by chance: scenarios in which a user does all kinds of things with a book that has all kinds of
// objects.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tireless {

using Steps = std::vector<std::string>; // the lines of a scenario, in UTF-8

// The same seed always makes the same session.
Steps sessionFor(uint32_t seed);

} // namespace tireless
