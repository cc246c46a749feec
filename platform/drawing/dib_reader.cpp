/*
 * Turns the bytes of a device-independent picture into a surface in a context's pixel format. The
 * header is checked first and gives sizes, masks and offsets; opening a reader then makes sure
 * that the wanted rows are there, or unpacks run-length data into one byte a pixel; reading
 * converts a part of that. Later steps index the bytes without further checks and rely on the
 * earlier ones. A reader keeps spans of the caller's memory, which must outlive it.
 */
#include "platform/drawing/dib_reader.h"

#include <bit>
#include <cstring>

namespace platform {

namespace {

template<class Record>
std::optional<Record> recordAt(std::span<const std::byte> bytes) {
    Record record;
    // Too few bytes give nothing instead of a partly filled record. The copy also makes it
    // irrelevant how the bytes are aligned.
    if (bytes.size() < sizeof record) return std::nullopt;
    std::memcpy(&record, bytes.data(), sizeof record);
    return record;
}

constexpr size_t rowBytes(int width, int bitCount) {
    // Rows are padded to 4 bytes: 5 pixels of 24 bits are 120 bits and take 16 bytes.
    return (static_cast<size_t>(width) * static_cast<size_t>(bitCount) + 31) / 32 * 4;
}

template<class Word>
Word wordAt(const std::byte *row, int index) {
    Word word;
    std::memcpy(&word, row + sizeof word * static_cast<size_t>(index), sizeof word);
    return word;
}

constexpr uint32_t longestHeader = 124;

// The bits of a mask as a number from 0 to 255.
uint32_t maskedPart(uint32_t pixel, uint32_t mask) {
    // A mask of 0 would lead to a division by 0 below. With 0x03E0 the shift is 5, and a part of
    // 16 out of 31 becomes 16 * 255 / 31 = 131. The product has 64 bits because a wide mask times
    // 255 doesn't fit into 32.
    if (!mask) return 0;
    const int shift = std::countr_zero(mask);
    return static_cast<uint32_t>(uint64_t{(pixel & mask) >> shift} * 255 / (mask >> shift));
}

} // namespace

std::optional<DibFacts> dibFacts(std::span<const std::byte> info, int usage) {
    const auto size = recordAt<uint32_t>(info);
    if (!size) return std::nullopt;
    DibFacts facts;
    int planes = 0;
    uint32_t coloursUsed = 0;
    facts.headerBytes = *size;
    facts.entryBytes = sizeof(RGBQUAD);
    if (*size == sizeof(BITMAPCOREHEADER)) {
        const auto header = recordAt<BITMAPCOREHEADER>(info);
        if (!header) return std::nullopt;
        facts.size = {header->bcWidth, header->bcHeight};
        facts.bitCount = header->bcBitCount;
        planes = header->bcPlanes;
        facts.entryBytes = sizeof(RGBTRIPLE);
    } else if (*size >= sizeof(BITMAPINFOHEADER) && *size <= longestHeader) {
        // Longer headers begin with the same fields, so only these are read, while headerBytes
        // keeps the full length to find the table.
        const auto header = recordAt<BITMAPINFOHEADER>(info);
        // The lowest number has no positive counterpart, so std::abs could not give a height for
        // it.
        if (!header || header->biHeight == INT32_MIN) return std::nullopt;
        facts.topDown = header->biHeight < 0;
        facts.size = {header->biWidth, std::abs(header->biHeight)};
        facts.bitCount = header->biBitCount;
        facts.compression = header->biCompression;
        planes = header->biPlanes;
        coloursUsed = header->biClrUsed;
    } else {
        return std::nullopt;
    }

    const int bits = facts.bitCount;
    const bool packed =
        (facts.compression == BI_RLE8 && bits == 8) || (facts.compression == BI_RLE4 && bits == 4);
    const bool masked = bits == 16 || bits == 32;
    if (planes != 1 || (bits != 1 && bits != 4 && bits != 8 && bits != 24 && !masked)) return std::nullopt;
    if (packed && facts.topDown) return std::nullopt;
    if (masked && facts.compression == BI_BITFIELDS) {
        // The masks stand behind the first header of this kind, and are a part of the later ones.
        const auto masks = recordAt<std::array<uint32_t, 3>>(info.subspan(sizeof(BITMAPINFOHEADER)));
        if (!masks) return std::nullopt;
        facts.masks = *masks;
        // A header of 40 bytes grows to 52 here, so that the colour table is looked for behind the
        // masks. One of 108 bytes stays as it is.
        facts.headerBytes = std::max(facts.headerBytes, sizeof(BITMAPINFOHEADER) + sizeof *masks);
    } else if (masked && facts.compression == BI_RGB) {
        facts.masks = bits == 16 ? std::array<uint32_t, 3>{0x7C00, 0x03E0, 0x001F}
                                 : std::array<uint32_t, 3>{0xFF0000, 0x00FF00, 0x0000FF};
    } else if (!packed && facts.compression != BI_RGB) {
        return std::nullopt;
    }
    // Comes after the masks have been counted in, since DibReader::open cuts off headerBytes
    // without asking again.
    if (info.size() < facts.headerBytes) return std::nullopt;
    // Run-length data counts as 8 bits even when it has 4, because unpack() spends a byte on each
    // pixel.
    if (!fitsMemory(facts.size.width, facts.size.height, packed ? 8 : bits)) return std::nullopt; // unpacked
    const uint32_t mostColours = 1 << 16;
    if (coloursUsed > mostColours) return std::nullopt;

    // 0 stands for a full table: 16 colours for 4 bits, none for 24.
    facts.colours = coloursUsed ? static_cast<int>(coloursUsed) : bits <= 8 ? 1 << bits : 0;
    if (usage == DIB_PAL_COLORS) facts.entryBytes = sizeof(uint16_t);
    facts.imageBytes = rowBytes(facts.size.width, bits) * facts.size.height;
    return facts;
}

std::optional<DibReader> DibReader::open(std::span<const std::byte> info, std::span<const std::byte> bits,
                                         int usage, int firstRow, int rows) {
    const std::optional<DibFacts> facts = dibFacts(info, usage);
    if (!facts) return std::nullopt;
    if (rows < 0) rows = facts->size.height;
    // Subtracting avoids an overflow that firstRow + rows could have. Of 10 rows, 3 from row 8 are
    // refused because only 2 are left.
    if (firstRow < 0 || rows > facts->size.height - firstRow) return std::nullopt;
    DibReader reader;
    reader.facts_ = *facts;
    reader.usage_ = usage;
    reader.firstRow_ = firstRow;
    // The table may be cut short by the end of the info; read() makes the absent colours black.
    reader.table_ = info.first(std::min(info.size(), facts->bitsOffset())).subspan(facts->headerBytes);
    reader.bits_ = bits;
    // The length of run-length data says nothing about its rows, so it is unpacked as far as it
    // goes. Other data must hold all the rows, and dividing the size avoids an overflowing
    // product.
    if (facts->isPacked())
        reader.unpack();
    else if (bits.size() / rowBytes(facts->size.width, facts->bitCount) < static_cast<size_t>(rows))
        return std::nullopt;
    return reader;
}

// Run-length data: pairs of a count and a pixel value. After a count of 0 comes 0 for the end of the row, 1
// for the end, 2 for a jump right and up, or a number of pixels that follow one by one, padded to 2 bytes.
void DibReader::unpack() {
    const int width = facts_.size.width, height = facts_.size.height;
    const bool nibbles = facts_.bitCount == 4;
    // Pixels that are jumped over or not reached keep the value 0. The buffer is for the whole
    // picture, so rows are counted from its first one and not from firstRow_.
    unpacked_.assign(static_cast<size_t>(width) * height, std::byte{0});
    int x = 0, y = firstRow_;
    const auto put = [&](unsigned value) {
        unpacked_[static_cast<size_t>(y) * width + x++] = static_cast<std::byte>(value);
    };
    // Two pixels share a byte of 4 bits each.
    const auto pixelOf = [&](unsigned byte, int i) {
        // A run of 3 with the byte 0x12 gives 1, 2, 1.
        return !nibbles ? byte : i % 2 ? byte & 15 : byte >> 4;
    };
    const auto at = [&](size_t i) { return std::to_integer<unsigned>(bits_[i]); };
    // What doesn't fit into a row is dropped.
    for (size_t i = 0; i + 2 <= bits_.size() && y < height;) {
        const unsigned count = at(i), value = at(i + 1);
        i += 2;
        if (count > 0) {
            for (unsigned n = 0; n < count && x < width; ++n) put(pixelOf(value, static_cast<int>(n)));
        } else if (value == 0) {
            x = 0;
            ++y;
        } else if (value == 1) {
            break;
        } else if (value == 2) {
            if (i + 2 > bits_.size()) break;
            // Held at the width, so that put() can't run into the next row. A y beyond the height
            // ends the loop.
            x = std::min(x + static_cast<int>(at(i)), width);
            y += static_cast<int>(at(i + 1));
            i += 2;
        } else {
            const size_t bytes = nibbles ? (value + 1) / 2 : value;
            if (bytes > bits_.size() - i) break;
            for (unsigned n = 0; n < value && x < width; ++n)
                put(pixelOf(at(i + (nibbles ? n / 2 : n)), static_cast<int>(n)));
            // Three pixels of 8 bits take 3 bytes, and 4 are skipped.
            i += (bytes + 1) / 2 * 2;
        }
    }
}

// The part must lie inside box() and within the rows given to open(), as nothing here checks it.
Surface DibReader::read(const Context &context, const Rect &part) const {
    Surface surface = drawingData().makeSurface(part.size(), context.format());
    std::array<uint32_t, 256> pixels; // of the colour table; what is beyond it is black
    pixels.fill(context.pixel(RGB(0, 0, 0)));
    for (size_t i = 0; i < std::min(pixels.size(), table_.size() / facts_.entryBytes); ++i) {
        const auto byte = [&](size_t n) { return std::to_integer<int>(table_[i * facts_.entryBytes + n]); };
        // Entries are stored as blue, green, red, hence the reversed order. With DIB_PAL_COLORS an
        // entry is a palette index, low byte first.
        pixels[i] = context.pixel(usage_ == DIB_PAL_COLORS ? PALETTEINDEX(byte(0) | byte(1) << 8)
                                                           : PALETTERGB(byte(2), byte(1), byte(0)));
    }

    const bool asStored = unpacked_.empty();
    const size_t stride = asStored ? rowBytes(facts_.size.width, facts_.bitCount) : facts_.size.width;
    std::vector<uint32_t> row(part.width());
    const auto readRows = [&](auto pixelAt) { // one loop for each depth
        for (int y = part.top; y < part.bottom; ++y) {
            // Without topDown the lowest row is stored first: in a picture of 10 rows, row 0 is
            // stored row 9.
            const int stored = facts_.topDown ? y : facts_.size.height - 1 - y;
            const std::byte *from =
                asStored ? bits_.data() + stride * (stored - firstRow_) : unpacked_.data() + stride * stored;
            for (int x = part.left; x < part.right; ++x) row[x - part.left] = pixelAt(from, x);
            packPixels(surface.format(), row, 0, surface.row(y - part.top));
        }
    };
    const auto byte = [](const std::byte *from, int i) { return std::to_integer<uint32_t>(from[i]); };
    const auto colour = [&](const std::byte *from, int x) {
        // Put together from single bytes, since a word of 4 bytes could reach past the end at the
        // last pixel.
        return byte(from, 3 * x) | byte(from, 3 * x + 1) << 8 | byte(from, 3 * x + 2) << 16;
    };
    const auto readColours = [&](auto colourAt) { // 0x00RRGGBB
        if (context.format() == PixelFormat::colour)
            readRows(colourAt);
        else
            readRows([&](const std::byte *from, int x) {
                return context.pixel(matchedInPalette(swapRedAndBlue(colourAt(from, x))));
            });
    };
    const std::array<uint32_t, 3> &masks = facts_.masks;
    const auto masked = [&](uint32_t pixel) {
        return maskedPart(pixel, masks[0]) << 16 | maskedPart(pixel, masks[1]) << 8 |
               maskedPart(pixel, masks[2]);
    };
    // The usual masks of 32 bits need no scaling, so cutting off the top byte gives what masked()
    // would. Unpacked data of 4 bits goes the way of 8 bits, having a byte a pixel already. In the
    // smaller depths the leftmost pixel has the highest bits: at 1 bit, pixel 10 is bit 5 of byte
    // 1.
    if (facts_.bitCount == 24)
        readColours(colour);
    else if (facts_.bitCount == 32 && masks == std::array<uint32_t, 3>{0xFF0000, 0x00FF00, 0x0000FF})
        readColours([&](const std::byte *from, int x) { return wordAt<uint32_t>(from, x) & 0xFFFFFF; });
    else if (facts_.bitCount == 32)
        readColours([&](const std::byte *from, int x) { return masked(wordAt<uint32_t>(from, x)); });
    else if (facts_.bitCount == 16)
        readColours([&](const std::byte *from, int x) { return masked(wordAt<uint16_t>(from, x)); });
    else if (facts_.bitCount == 8 || !asStored)
        readRows([&](const std::byte *from, int x) { return pixels[byte(from, x)]; });
    else if (facts_.bitCount == 4)
        readRows(
            [&](const std::byte *from, int x) { return pixels[byte(from, x / 2) >> (x % 2 ? 0 : 4) & 15]; });
    else
        readRows([&](const std::byte *from, int x) { return pixels[byte(from, x / 8) >> (7 - x % 8) & 1]; });
    return surface;
}

} // namespace platform
