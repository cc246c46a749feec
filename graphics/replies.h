// What the library answers to scripts: one word that holds either the number of a shareable block with a
// text, which the caller frees, or above it the number of an error (data/texts.tsv, block bmp).
#pragma once

#include "platform/modules.h"

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

namespace graphics {

using Reply = uint32_t;

inline constexpr uint16_t noMemory = 10107;

constexpr Reply failure(uint16_t error) {
    return Reply{error} << 16;
}
// The block has so many zeros behind the text.
Reply reply(std::string_view text, size_t zeros = 32);

// What each subject offers to scripts.
std::vector<platform::Entry> displayEntries();
std::vector<platform::Entry> globalStringEntries();
std::vector<platform::Entry> microScrollBarEntries();

} // namespace graphics
