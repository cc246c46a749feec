// The sets in which documents of other languages count their letters.
#pragma once

#include <array>

namespace engine {

using RtfLetterSet = std::array<char16_t, 128>; // from 128 on
// By the number that a font names. Null: it is like that of the system, or nobody knows it here.
const RtfLetterSet *letterSet(int number);

} // namespace engine
