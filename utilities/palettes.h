// Palettes for displays with 256 colours: the system's fixed colours keep their places at both ends, and the
// colours of a book lie between them.
#pragma once

#include "platform/colours.h"

#include <array>
#include <cstddef>
#include <span>
#include <vector>

namespace utilities {

using platform::ColorRef;

// The 16 stock colours, the upper eight last, and 16 more.
inline constexpr std::array<ColorRef, 32> baseColours = {
    platform::RGB(0x00, 0x00, 0x00), platform::RGB(0x80, 0x00, 0x00), platform::RGB(0x00, 0x80, 0x00),
    platform::RGB(0x80, 0x80, 0x00), platform::RGB(0x00, 0x00, 0x80), platform::RGB(0x80, 0x00, 0x80),
    platform::RGB(0x00, 0x80, 0x80), platform::RGB(0x80, 0x80, 0x80), platform::RGB(0xC0, 0xC0, 0xC0),
    platform::RGB(0xFF, 0x00, 0x00), platform::RGB(0x00, 0xFF, 0x00), platform::RGB(0xFF, 0xFF, 0x00),
    platform::RGB(0x00, 0x00, 0xFF), platform::RGB(0xFF, 0x00, 0xFF), platform::RGB(0x00, 0xFF, 0xFF),
    platform::RGB(0xFF, 0xFF, 0xFF), platform::RGB(0xBF, 0x00, 0x00), platform::RGB(0x00, 0xBF, 0x00),
    platform::RGB(0xBF, 0xBF, 0x00), platform::RGB(0x00, 0x00, 0xBF), platform::RGB(0xBF, 0x00, 0xBF),
    platform::RGB(0x00, 0xBF, 0xBF), platform::RGB(0xC0, 0xDC, 0xC0), platform::RGB(0xA4, 0xC8, 0xF0),
    platform::RGB(0xFF, 0xFC, 0xF0), platform::RGB(0xA0, 0xA0, 0xA4), platform::RGB(0x60, 0x00, 0x00),
    platform::RGB(0x00, 0x60, 0x00), platform::RGB(0x60, 0x60, 0x00), platform::RGB(0x00, 0x00, 0x60),
    platform::RGB(0x60, 0x00, 0x60), platform::RGB(0x00, 0x60, 0x60)};

// These look at red, green and blue only.
bool CLRMGRISSTOCKCOLOR(ColorRef colour);
bool CLRMGRISUPPERSTOCKCOLOR(ColorRef colour);
bool CLRMGRISSTOCKPALETTESUBSET(std::span<const ColorRef> colours); // at most 16, all of them stock colours
// Exactly the stock colours in their order, or black and white.
bool CLRMGRISSTOCKPALETTE(std::span<const ColorRef> colours);

// The colours in front of a picture in one piece (platform/bitmaps.h). None: it has true colours, or is
// damaged.
std::vector<ColorRef> coloursOfDib(std::span<const std::byte> dib);

// Exactly these; 0 for none.
platform::Palette paletteOf(std::span<const ColorRef> colours);
// Without the fixed colours of the display.
std::vector<ColorRef> CLRMGRSTRIPSYSTEMCOLORS(std::span<const ColorRef> colours);
// A palette of 256 entries: the fixed colours in their places, up to 236 others between them, the rest black.
platform::Palette CLRMGRCREATEIDENTITYPALETTE(std::span<const ColorRef> colours);
// The same without those that are fixed anyway. 0 for no colours at all.
platform::Palette CLRMGRBUILDPALETTE(std::span<const ColorRef> colours);
platform::Palette CLRMGRDUPLICATEPALETTE(platform::Palette palette, int first, int count); // 0 fails

} // namespace utilities
