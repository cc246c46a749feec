// The hash of a word, one character after the other. The word tables are laid out by it when the system is
// built, and the scanner computes it while it reads a word, so a word costs one look at a table.
#pragma once

#include <cstdint>
#include <string_view>

namespace compiler {

constexpr uint32_t HASH_START = 2166136261u;

constexpr uint32_t hashStep(uint32_t hash, unsigned char character) {
    return (hash ^ character) * 16777619u;
}

constexpr uint32_t hashOf(std::string_view text) {
    uint32_t hash = HASH_START;
    for (const unsigned char character : text) hash = hashStep(hash, character);
    return hash;
}

} // namespace compiler
