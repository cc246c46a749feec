// Bitmaps. A resource is the file as it is, without what stands behind its pixels.
#include "engine/resources/bitmap_data.h"
#include "filters/filters.h"
#include "graphics/import/graphic_filter.h"
#include "platform/colours.h"
#include "platform/contexts.h"
#include "platform/drawing_objects.h"
#include "platform/messages.h"
#include "platform/modules.h"

#include <algorithm>
#include <cstring>

namespace filters {
namespace {

using engine::bitmapParts, engine::BitmapParts;

// Photographs and the like, which the library for pictures on pages reads.
Bytes readPhotograph(View file) {
    const platform::Module library = platform::LoadLibrary("QVGRF.FLT");
    // A failed load answers with a number below lowestModule, so on this path there is no module
    // to free.
    if (library.number() < platform::lowestModule) return {};
    const auto read = platform::procedure<graphics::ReadPixels>(library, "ReadPicture");
    const Bytes pixels = read ? read(file) : Bytes();
    platform::FreeLibrary(library);
    return pixels;
}

// What bitmapParts understands keeps its bytes except for the trailer; any other file gets a
// second chance through readPhotograph. Without usable pixels the result is nullopt, which import
// in library.cpp reports as wrongFormat.
std::optional<Bytes> fromFile(Bytes file) {
    if (const auto parts = bitmapParts(file)) return engine::withTrailer(file, *parts, parts->trailer);
    Bytes made = engine::bitmapFile(readPhotograph(file));
    return made.empty() ? std::nullopt : std::optional(std::move(made));
}

int64_t makeObject(View content) {
    const auto parts = bitmapParts(content);
    if (!parts) return 0;
    const platform::DeviceContext display = platform::CreateDC("DISPLAY");
    const platform::Bitmap made = platform::CreateDIBitmap(
        display, parts->info, platform::CBM_INIT, parts->bits, parts->info, platform::DIB_RGB_COLORS);
    platform::DeleteDC(display);
    return made.number();
}

// The colours that every display has need no palette: the fixed ones but for four that only some have.
bool isStandard(platform::ColorRef colour) {
    // A colour that isn't found leaves at equal to the size of the list and fails the first test.
    // Of those found, places 7 and 12 count as standard, 8 to 11 don't.
    constexpr size_t firstExtra = 8, lastExtra = 11;
    const auto *const found = std::ranges::find(platform::fixedColours, colour);
    const auto at = static_cast<size_t>(found - platform::fixedColours.begin());
    return at < platform::fixedColours.size() && (at < firstExtra || at > lastExtra);
}
bool hasOwnColours(const BitmapParts &parts) {
    constexpr int standard = 16;
    // More than 16 colours can't all be standard ones, so the table isn't read. With a count of 0
    // the loop doesn't run and the answer is false.
    if (parts.facts.colours > standard) return true;
    for (int i = 0; i < parts.facts.colours; ++i) {
        // The table follows the header: with a header of 40 bytes and entries of 4, entry 2 starts
        // at byte 48. Its bytes are blue, green, red, hence the reversed order below.
        const std::byte *const entry =
            parts.info.data() + parts.facts.headerBytes + static_cast<size_t>(i) * parts.facts.entryBytes;
        if (!isStandard(platform::RGB(int(entry[2]), int(entry[1]), int(entry[0])))) return true;
    }
    return false;
}

int64_t query(View content, uint16_t code) {
    namespace ask = engine::filterQuery;
    const auto parts = bitmapParts(content);
    if (!parts) return 0;
    switch (code) {
    case ask::extent: return platform::pack(parts->facts.size.width, parts->facts.size.height);
    case ask::bitsPerPixel: return parts->facts.bitCount;
    case ask::hasPalette: return hasOwnColours(*parts);
    }
    return 0;
}

} // namespace

// No extension is set, so import takes a bitmap under any file name.
constinit const TypeFilter bitmapFilter{
    .fromFile = fromFile, .toFile = asItIs, .makeObject = makeObject, .query = query};

// A bitmap of the system has the colours of the palette with which it was drawn.
Bytes bitmapFrom(const FilterRequest &asked) {
    if (asked.code != engine::bitmapSource::system) return engine::bitmapFile(asked.data);
    platform::BITMAP bitmap;
    if (!platform::GetObject(asked.bitmap, sizeof bitmap, &bitmap)) return {};
    // Up to 8 bits a pixel the depth stays and a colour table is needed; a bitmap of 16 or 32 bits
    // is asked for in 24, which needs none.
    const platform::BITMAPINFOHEADER info{
        .biWidth = bitmap.bmWidth,
        .biHeight = bitmap.bmHeight,
        .biBitCount = static_cast<uint16_t>(bitmap.bmBitsPixel > 8 ? 24 : bitmap.bmBitsPixel)};
    const auto facts = platform::dibFacts(std::as_bytes(std::span(&info, 1)));
    if (!facts) return {};
    Bytes packed(facts->bitsOffset() + facts->imageBytes);
    // GetDIBits reads the wanted format from this header and writes the colours behind it, so it
    // must be in place first.
    std::memcpy(packed.data(), &info, sizeof info);
    const std::span<std::byte> table = std::span(packed).first(facts->bitsOffset()),
                               bits = std::span(packed).subspan(facts->bitsOffset());
    const platform::DeviceContext display = platform::CreateDC("DISPLAY");
    // Must precede GetDIBits, which turns pixel values into colours through the palette selected
    // in its context.
    if (asked.palette) {
        platform::SelectPalette(display, asked.palette, false);
        platform::RealizePalette(display);
    }
    const int rows =
        platform::GetDIBits(display, asked.bitmap, 0, bitmap.bmHeight, bits, table, platform::DIB_RGB_COLORS);
    platform::DeleteDC(display);
    // If fewer rows arrive than the bitmap has, the whole result is dropped and FILTERPROC answers
    // notConverted.
    return rows == bitmap.bmHeight ? engine::bitmapFile(packed) : Bytes();
}

} // namespace filters
