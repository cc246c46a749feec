/*
 * Answers questions about metafiles and turns them into page sizes, stored records or bitmaps.
 * Searches go through findRecord, which passes the records to a callback until one satisfies it;
 * the search for colours and the test for bitmaps differ only in that callback. Sizes go through
 * scaledTo. MetafileToDib maps the frame onto a bitmap, plays the metafile there and hands the
 * bitmap to dibOfBitmap. Where memory or the display fails, the status goes into the call record
 * and the result is empty.
 */
#include "engine/images/metafiles.h"

#include "engine/engine_start.h"
#include "engine/status.h"
#include "platform/drawing.h"
#include "platform/memory.h"
#include "utilities/palettes.h"
#include "utilities/units.h"

#include <cstdlib>
#include <cstring>

namespace engine {
namespace {

using platform::Metafile, platform::Size;

constexpr int hundredthsPerInch = 2540, unitsPerInch = 1440;

// Multiplies first, in 64 bits, as the product can be too large for an int. Half the divisor
// rounds values from zero up to the nearest: 100 page units give (100 * 2540 + 720) / 1440 = 176.
constexpr int scaledTo(int64_t value, int64_t to, int64_t from) {
    return static_cast<int>((value * to + from / 2) / from);
}

// Shows the records of a metafile until one is what was looked for.
template<class Look>
bool findRecord(Metafile metafile, Look look) {
    const platform::DeviceContext context = platform::CreateCompatibleDC();
    bool isFound = false;
    platform::EnumMetaFile(context, metafile,
                           [&](platform::MetafileObjects, platform::MetafileRecord record) {
                               // EnumMetaFile goes on while its callback returns true, hence the
                               // negation. Without records the answer stays false.
                               isFound = look(record.function(), record.parameters());
                               return !isFound;
                           });
    platform::DeleteDC(context);
    return isFound;
}

// Word 1 holds the count; entries follow from word 2, two words each: red and green, then blue and
// flags. The mask drops the flags, so 0x2010 and 0x0430 become 0x302010. A count larger than the
// data ends with the data.
std::vector<ColorRef> paletteOf(std::span<const uint16_t> parameters) {
    std::vector<ColorRef> colors;
    const size_t count = parameters.size() > 1 ? parameters[1] : 0;
    for (size_t i = 0; i < count && 3 + 2 * i < parameters.size(); ++i)
        colors.push_back(parameters[2 + 2 * i] | (parameters[3 + 2 * i] & 0xFF) << 16);
    return colors;
}

// Of a picture in a record, from this word on.
std::vector<ColorRef> colorsAt(std::span<const uint16_t> parameters, size_t first) {
    return utilities::coloursOfDib(std::as_bytes(parameters.subspan(std::min(first, parameters.size()))));
}

} // namespace

Size MetafileExtentToPage(int mapMode, Size extent) {
    if (mapMode == platform::MM_TEXT) return {pixelsAcross(extent.width), pixelsDown(extent.height)};
    if (mapMode != platform::MM_ISOTROPIC && mapMode != platform::MM_ANISOTROPIC) return extent;
    extent = {std::abs(extent.width), std::abs(extent.height)};
    // With one side known the picture is taken as square: {0, 5080} becomes {5080, 5080}. A width
    // still zero after both lines means that neither side was known.
    if (!extent.width) extent.width = extent.height;
    if (!extent.height) extent.height = extent.width;
    const DisplayMetrics &display = displayMetrics();
    constexpr int pixelsOfNothing = 128;
    if (!extent.width)
        extent = {scaledTo(pixelsOfNothing, hundredthsPerInch, display.pixelsPerInchX),
                  scaledTo(pixelsOfNothing, hundredthsPerInch, display.pixelsPerInchY)};
    return {
        scaledTo(int64_t{extent.width} * display.pixelsPerInchX, display.pixelWidth, hundredthsPerInch),
        scaledTo(int64_t{extent.height} * display.pixelsPerInchY, display.pixelHeight, hundredthsPerInch)};
}

Size PageToMetafileExtent(Size size) {
    return {scaledTo(size.width, hundredthsPerInch, unitsPerInch),
            scaledTo(size.height, hundredthsPerInch, unitsPerInch)};
}

std::vector<ColorRef> MetafilePaletteColors(Metafile metafile) {
    std::vector<ColorRef> colors;
    findRecord(metafile, [&](uint16_t function, std::span<const uint16_t> parameters) {
        constexpr size_t inStretchBlt = 10, inStretchDib = 11; // words in front of the picture
        if (function == platform::META_CREATEPALETTE)
            colors = paletteOf(parameters);
        else if (function == platform::META_STRETCHBLT || function == platform::META_DIBSTRETCHBLT)
            colors = colorsAt(parameters, inStretchBlt);
        else if (function == platform::META_STRETCHDIB)
            colors = colorsAt(parameters, inStretchDib);
        return !colors.empty();
    });
    return colors;
}

bool MetafileHasBitmaps(Metafile metafile) {
    return findRecord(metafile, [](uint16_t function, std::span<const uint16_t>) {
        constexpr uint16_t withBitmap[] = {platform::META_CREATEBITMAPINDIRECT,
                                           platform::META_CREATEBITMAP,
                                           platform::META_BITBLT,
                                           platform::META_DIBBITBLT,
                                           platform::META_STRETCHBLT,
                                           platform::META_DIBSTRETCHBLT,
                                           platform::META_STRETCHDIB};
        return std::ranges::find(withBitmap, function) != std::end(withBitmap);
    });
}

Metafile metafileFrom(CallRecord &call, std::span<const std::byte> records) {
    const platform::Block block = platform::GlobalAlloc(platform::GMEM_MOVEABLE, records.size());
    if (!block) return fail(call, status::noMemory), Metafile();
    std::ranges::copy(records, platform::blockBytes(block).begin());
    const Metafile metafile = platform::SetMetaFileBits(block);
    if (metafile) return metafile;
    // After success the block belongs to the metafile; only a refused one is still ours to free.
    platform::GlobalFree(block);
    return fail(call, status::noGraphicsMemory), Metafile();
}

std::vector<std::byte> withWindow(std::vector<std::byte> records, const platform::Rect &frame) {
    const auto word = [](int value) { return static_cast<uint16_t>(value); };
    // Each record has its length in words as 32 bits, low half first, then its function and the
    // parameters in reverse order: y before x, height before width.
    const uint16_t added[] = {5, 0, platform::META_SETWINDOWORG, word(frame.top),      word(frame.left),
                              5, 0, platform::META_SETWINDOWEXT, word(frame.height()), word(frame.width())};
    // Both are offsets in bytes; the length stored at the second counts words. So it grows by 10
    // while the data grow by 20 bytes.
    constexpr size_t headerSize = 18, lengthAt = 6; // in words
    uint32_t length;
    if (records.size() < headerSize) return records;
    std::memcpy(&length, &records[lengthAt], sizeof length);
    length += static_cast<uint32_t>(std::size(added));
    std::memcpy(&records[lengthAt], &length, sizeof length);
    const auto bytes = std::as_bytes(std::span(added));
    records.insert(records.begin() + headerSize, bytes.begin(), bytes.end());
    return records;
}

Dib MetafileToDib(CallRecord &call, Metafile metafile, const MetafileFrame &frame, Size size,
                  platform::Palette palette) {
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY"),
                                  memory = platform::CreateCompatibleDC();
    // Made to match the screen, because a new memory context holds a single monochrome pixel, and
    // a bitmap compatible with that would have no colours.
    const platform::Bitmap bitmap = platform::CreateCompatibleBitmap(screen, size.width, size.height);
    const platform::Bitmap before = platform::SelectObject(memory, bitmap);
    Dib dib;
    if (before) {
        if (palette) platform::SelectPalette(memory, palette, true);
        platform::RealizePalette(memory);
        // The context still counts in pixels here, so this comes before the mapping.
        platform::PatBlt(memory, 0, 0, size.width, size.height, platform::WHITENESS);
        // Extents have no effect in MM_TEXT, so the mode comes first. With a frame from 100, 200
        // wide, on 50 pixels, x = 200 lands at (200 - 100) * 50 / 200 = 25.
        platform::SetMapMode(memory, platform::MM_ANISOTROPIC);
        platform::SetWindowExt(memory, frame.frame.width(), frame.frame.height());
        platform::SetViewportExt(memory, size.width, size.height);
        platform::SetWindowOrg(memory, frame.frame.left, frame.frame.top);
        platform::SetStretchBltMode(memory, platform::COLORONCOLOR);
        platform::PlayMetaFile(memory, metafile);
        // The bitmap must be out of the context before its pixels are read and before it is
        // deleted.
        platform::SelectObject(memory, before);
        dib = dibOfBitmap(call, bitmap, palette);
    } else {
        fail(call, status::noGraphicsMemory);
    }
    platform::DeleteDC(memory);
    platform::DeleteDC(screen);
    platform::DeleteObject(bitmap);
    return dib;
}

} // namespace engine
