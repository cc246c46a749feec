/*
 * Copies 16-bit words, low byte first, between C++ integers and far memory; a range that can't be
 * resolved is left unwritten.
 */
#include "platform/script_arguments.h"

namespace platform {

void storeWords(FarAddress to, std::span<const int> words) {
    std::byte *bytes = farSpace().resolve(to, static_cast<uint32_t>(words.size() * 2), Access::write);
    if (!bytes) return;
    for (const int word : words) {
        *bytes++ = static_cast<std::byte>(word);
        *bytes++ = static_cast<std::byte>(word >> 8);
    }
}

// Gives count words even if nothing can be read; they are then 0. Checking count first keeps count
// * 2 from being cut to 32 bits.
std::vector<int> wordsAt(FarAddress from, size_t count) {
    std::vector<int> words(count);
    const std::byte *bytes =
        count <= selectorSize ? farSpace().resolve(from, static_cast<uint32_t>(count * 2)) : nullptr;
    if (bytes)
        for (int &word : words) {
            word = static_cast<int16_t>(std::to_integer<int>(bytes[0]) | std::to_integer<int>(bytes[1]) << 8);
            bytes += 2;
        }
    return words;
}

} // namespace platform
