// The keyboard of scenarios: keys by their names, and what is printed on them (United States).
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace platform {

// "O", "F10", "LeftArrow", as scripts name them without the "key" in front; also Ctrl and Alt.
std::optional<uint16_t> keyNamed(std::string_view name);

// What a key types; 0 when nothing is printed on it.
unsigned char characterOn(uint16_t key, bool shift);

struct Stroke {
    uint16_t key = 0; // 0: no key has the character
    bool shift = false;
};
Stroke strokeFor(unsigned char character);

} // namespace platform
