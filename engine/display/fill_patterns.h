// The pictures of the 128 fill patterns.
#pragma once

#include <array>
#include <cstdint>

namespace engine {

// Eight rows of eight pixels, the leftmost in the highest bit. Bits that are set get the line colour, the
// others the fill colour.
using FillPattern = std::array<uint8_t, 8>;

// Books store the numbers 1 to 128: pattern n stands at n - 1.
extern const std::array<FillPattern, 128> fillPatterns;

} // namespace engine
