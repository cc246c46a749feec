// The dictionary codec of stored page images: runs of plain bytes, and copies from up to 4,096 bytes back.
//
// A coded stream is a row of groups, each a count and that many codes, closed by the count 0:
//   00-7F           c + 1 plain bytes follow
//   80-FF  b1 b2    copy ((b2 & 15) x 128 + (c & 127)) + 4 bytes from ((b2 >> 4) x 256 + b1) + 1 bytes back
// No group crosses a border of 64 KB, neither of the stream nor of the data. When a group ends 4 or fewer
// bytes before a border of the stream, the next count stands behind the border.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace engine {

// Told the number of bytes coded so far, every now and then; false stops the work.
using CodingProgress = std::function<bool(size_t done)>;

// Nothing when `progress` stopped it.
std::optional<std::vector<uint8_t>> LzEncode(std::span<const uint8_t> data,
                                             const CodingProgress &progress = {});

// The number of bytes decoded; nothing when the stream is damaged or does not fit the destination.
std::optional<size_t> LzDecode(std::span<const uint8_t> coded, std::span<uint8_t> destination);

} // namespace engine
