// Pictures with fewer colours, for displays that cannot show all of them.
//
// `info` is a bitmap header of 40 bytes with its colour table, `bits` the rows, as pictures are stored. Both
// may be damaged; then, and for kinds of pictures that are not named here, there is no result.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace engine {

inline constexpr size_t cubeColors = 216; // 6 x 6 x 6, blue fastest, in steps of 51

// 8 or 24 bits a pixel to 8 bits over the colour cube.
std::optional<std::vector<uint8_t>> DitherToCube(std::span<const uint8_t> info,
                                                 std::span<const uint8_t> bits);
// Header and colour table for the result of DitherToCube.
std::vector<uint8_t> MakeCubeHeader(std::span<const uint8_t> info);
// The first colours of the cube, 4 bytes each: blue, green, red, 0.
void FillCubeColours(std::span<uint8_t> colorTable);

// 4, 8 or 24 bits a pixel to 4 bits over the 16 stock colours.
std::optional<std::vector<uint8_t>> DitherTo16Colours(std::span<const uint8_t> info,
                                                      std::span<const uint8_t> bits);

} // namespace engine
