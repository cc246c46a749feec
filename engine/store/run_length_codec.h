// The run-length codec of painted bitmaps.
//
// Coded data is a row of blocks, each a count (never 0) and that many codes:
//   00-F5  v      the byte v, n + 3 times
//   F6-FF  ...    n - 245 plain bytes follow
// No block crosses a border of 64 KB of the coded data. When one ends 3 or fewer bytes before a border, the
// next stands behind it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace engine {

// Empty when the coded data would not be shorter than `most`.
std::vector<uint8_t> RleEncode(std::span<const uint8_t> data, size_t most = SIZE_MAX);

// The number of bytes decoded; nothing when the data is damaged or does not fit the destination.
std::optional<size_t> RleDecode(std::span<const uint8_t> coded, std::span<uint8_t> destination);

} // namespace engine
