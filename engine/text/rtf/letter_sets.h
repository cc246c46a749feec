// The sets in which documents of other languages count their letters.
#pragma once

#include <array>

namespace engine {

using RtfLetterSet = std::array<char16_t, 128>; // from 128 on; 0: there is none
// By the number that fonts name. Null: it is like that of the system, or not known.
const RtfLetterSet *letterSet(int number);

} // namespace engine
