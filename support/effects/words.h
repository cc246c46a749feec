// Effects in words, as scripts name them: "wipe left slow", "zoom out", "dissolve color 255 255 255".
#pragma once

#include "support/effects/info.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace support {

namespace effectWords {
inline constexpr uint16_t understood = 0, noMemory = 2, empty = 4, unknownWord = 5;
}
// A new record, which the caller destroys; 0 when the words name no effect. Unknown words change nothing but
// the error.
Effect ZORVQVNFXPARSESTRING(std::string_view words, uint16_t *error = nullptr);

enum class WordClass : uint8_t { type, style, direction, speed, option };
std::optional<uint16_t> effectWordValue(WordClass wordClass, std::string_view word);
// The first word with this value that has fewer characters than `size`.
std::string_view effectWord(WordClass wordClass, uint16_t value, size_t size = SIZE_MAX);

// Both call back with a keyword, its name for people and its value; a style that begins a new group comes
// after a call with empty texts. False: there was nothing to tell.
using WordVisitor = std::function<void(std::string_view keyword, std::string_view name, uint16_t value)>;
bool ZORVQVNFXENUMFX(const WordVisitor &visit);
bool ZORVQVNFXENUMSTYLE(std::string_view effect, const WordVisitor &visit);

} // namespace support
