// Colours and palettes.
//
// A colour is 32 bits: red in the lowest byte, then green, blue, and the kind. Kind 0 is a plain colour, 1 an
// index into the selected palette, 2 a plain colour that is matched in the selected palette. Without a
// palette display kind 2 means the same as 0, and kind 1 takes the entry's colour.
#pragma once

#include "platform/handles.h"

#include <array>
#include <cstdint>
#include <span>

namespace platform {

using ColorRef = uint32_t;

inline constexpr ColorRef CLR_INVALID = 0x80000000;

constexpr ColorRef RGB(int red, int green, int blue) {
    return static_cast<ColorRef>((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16);
}
constexpr ColorRef PALETTEINDEX(int index) {
    return 0x01000000u | static_cast<uint16_t>(index);
}
constexpr ColorRef PALETTERGB(int red, int green, int blue) {
    return 0x02000000u | RGB(red, green, blue);
}
constexpr int GetRValue(ColorRef colour) {
    return colour & 0xFF;
}
constexpr int GetGValue(ColorRef colour) {
    return colour >> 8 & 0xFF;
}
constexpr int GetBValue(ColorRef colour) {
    return colour >> 16 & 0xFF;
}

// The first and the last ten entries of the display's 256 colours never change.
inline constexpr std::array<ColorRef, 20> fixedColours = {
    RGB(0x00, 0x00, 0x00), RGB(0x80, 0x00, 0x00), RGB(0x00, 0x80, 0x00), RGB(0x80, 0x80, 0x00),
    RGB(0x00, 0x00, 0x80), RGB(0x80, 0x00, 0x80), RGB(0x00, 0x80, 0x80), RGB(0xC0, 0xC0, 0xC0),
    RGB(0xC0, 0xDC, 0xC0), RGB(0xA4, 0xC8, 0xF0), RGB(0xFF, 0xFC, 0xF0), RGB(0xA0, 0xA0, 0xA4),
    RGB(0x80, 0x80, 0x80), RGB(0xFF, 0x00, 0x00), RGB(0x00, 0xFF, 0x00), RGB(0xFF, 0xFF, 0x00),
    RGB(0x00, 0x00, 0xFF), RGB(0xFF, 0x00, 0xFF), RGB(0x00, 0xFF, 0xFF), RGB(0xFF, 0xFF, 0xFF)};

// The colour that the device really shows for this one.
ColorRef GetNearestColor(DeviceContext context, ColorRef colour);

struct PALETTEENTRY {
    uint8_t peRed = 0, peGreen = 0, peBlue = 0, peFlags = 0;
    friend constexpr bool operator==(const PALETTEENTRY &, const PALETTEENTRY &) = default;
};
static_assert(sizeof(PALETTEENTRY) == 4);

// From 1 to 1,024 entries.
Palette CreatePalette(std::span<const PALETTEENTRY> entries);
Palette SelectPalette(DeviceContext context, Palette palette, bool background); // the previous one
// Brings the selected palette to the display; the number of display entries that changed.
int RealizePalette(DeviceContext context);
bool UpdateColors(DeviceContext context);

// These answer how many entries were given or taken.
int GetPaletteEntries(Palette palette, int first, std::span<PALETTEENTRY> out); // empty: the palette's count
int SetPaletteEntries(Palette palette, int first, std::span<const PALETTEENTRY> entries);
int AnimatePalette(Palette palette, int first, std::span<const PALETTEENTRY> entries);
int GetNearestPaletteIndex(Palette palette, ColorRef colour);
bool ResizePalette(Palette palette, int count);
// The display's own 256 entries. Without a palette display all but the fixed colours are black.
int GetSystemPaletteEntries(DeviceContext context, int first, std::span<PALETTEENTRY> out);

} // namespace platform
