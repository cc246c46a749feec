/*
 * Tells stock colours from others, reads the colours of pictures and makes palettes from lists of
 * colours. CLRMGRBUILDPALETTE first strips the colours that the display has anyway and then lays
 * the rest between the two halves of the fixed ones, so that no place is spent on them twice.
 * Comparisons ignore the highest byte of the colour asked about.
 */
#include "utilities/palettes.h"

#include "platform/bitmaps.h"

#include <algorithm>

namespace utilities {
namespace {

using platform::PALETTEENTRY, platform::Palette;

// Relies on the order of baseColours: the stock colours come first, their upper eight at 8 to 15.
constexpr std::span<const ColorRef> stockColours = std::span(baseColours).first(16);
constexpr size_t paletteSize = 256, fixedAtEachEnd = platform::fixedColours.size() / 2;

// Drops the highest byte, so that 0x02FFFFFF still counts as white.
constexpr ColorRef plain(ColorRef colour) {
    return colour & 0xFFFFFF;
}

// Only the colour sought is stripped of its highest byte; those in the list must come without one.
bool contains(std::span<const ColorRef> colours, ColorRef colour) {
    return std::ranges::find(colours, plain(colour)) != colours.end();
}

// Red is the lowest byte: 0xF0C8A4 becomes A4, C8, F0.
PALETTEENTRY entry(ColorRef colour) {
    return {static_cast<uint8_t>(colour), static_cast<uint8_t>(colour >> 8),
            static_cast<uint8_t>(colour >> 16), 0};
}

} // namespace

bool CLRMGRISSTOCKCOLOR(ColorRef colour) {
    return contains(stockColours, colour);
}
bool CLRMGRISUPPERSTOCKCOLOR(ColorRef colour) {
    return contains(stockColours.last(8), colour);
}
bool CLRMGRISSTOCKPALETTESUBSET(std::span<const ColorRef> colours) {
    // Repeated colours count each time towards the 16, and an empty list passes.
    return colours.size() <= stockColours.size() && std::ranges::all_of(colours, CLRMGRISSTOCKCOLOR);
}
bool CLRMGRISSTOCKPALETTE(std::span<const ColorRef> colours) {
    constexpr ColorRef blackAndWhite[] = {0, 0xFFFFFF};
    // Order and number must agree, so white before black doesn't pass.
    return std::ranges::equal(colours, stockColours, {}, plain) ||
           std::ranges::equal(colours, blackAndWhite, {}, plain);
}

std::vector<ColorRef> coloursOfDib(std::span<const std::byte> dib) {
    const auto facts = platform::dibFacts(dib);
    std::vector<ColorRef> colours;
    // Colours that would reach beyond the bytes at hand give an empty list instead of being read.
    if (!facts || facts->bitsOffset() > dib.size()) return colours;
    // Entries store blue, green, red, hence the reversed offsets. Their size depends on the kind
    // of header.
    for (size_t at = facts->headerBytes; at < facts->bitsOffset(); at += facts->entryBytes)
        colours.push_back(platform::RGB(int(dib[at + 2]), int(dib[at + 1]), int(dib[at])));
    return colours;
}

Palette paletteOf(std::span<const ColorRef> colours) {
    std::vector<PALETTEENTRY> entries(colours.size());
    std::ranges::transform(colours, entries.begin(), entry);
    return platform::CreatePalette(entries);
}

std::vector<ColorRef> CLRMGRSTRIPSYSTEMCOLORS(std::span<const ColorRef> colours) {
    std::vector<ColorRef> rest;
    // What remains keeps its order and its duplicates, which matters where pixels refer to places.
    std::ranges::copy_if(colours, std::back_inserter(rest),
                         [](ColorRef colour) { return !contains(platform::fixedColours, colour); });
    return rest;
}

Palette CLRMGRCREATEIDENTITYPALETTE(std::span<const ColorRef> colours) {
    std::array<PALETTEENTRY, paletteSize> entries;
    const std::span fixed(platform::fixedColours);
    std::ranges::transform(fixed.first(fixedAtEachEnd), entries.begin(), entry);
    std::ranges::transform(fixed.last(fixedAtEachEnd), entries.end() - fixedAtEachEnd, entry);
    // Starts behind the first half of the fixed colours and drops what exceeds the gap: of 240
    // colours the last 4 are lost.
    std::ranges::transform(colours.first(std::min(colours.size(), paletteSize - fixed.size())),
                           entries.begin() + fixedAtEachEnd, entry);
    return platform::CreatePalette(entries);
}

Palette CLRMGRBUILDPALETTE(std::span<const ColorRef> colours) {
    // Only an empty list ends here. One that holds nothing but fixed colours still gets a palette.
    if (colours.empty()) return {};
    return CLRMGRCREATEIDENTITYPALETTE(CLRMGRSTRIPSYSTEMCOLORS(colours));
}

Palette CLRMGRDUPLICATEPALETTE(Palette palette, int first, int count) {
    std::vector<PALETTEENTRY> entries(
        static_cast<size_t>(std::clamp(count, 0, static_cast<int>(paletteSize))));
    if (!palette || entries.empty()) return {};
    // Shrunk to the number really read, so that unfilled entries don't get into the copy.
    entries.resize(static_cast<size_t>(platform::GetPaletteEntries(palette, first, entries)));
    return entries.empty() ? Palette() : platform::CreatePalette(entries);
}

} // namespace utilities
