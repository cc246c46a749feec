// The first picture of a TIFF file: in two colours, in 16 or 256, or in true colour.
#include "graphics/readers/new_picture.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

#include <tiffio.h>

namespace graphics {
namespace {

// ---- The file, as the library reads it ----

struct Source {
    // A view of the caller's bytes, which must stay alive as long as the TIFF is open. The
    // position may lie behind the end after a seek.
    std::span<const std::byte> file;
    toff_t at = 0;
};
Source &sourceOf(thandle_t handle) {
    return *static_cast<Source *>(handle);
}
// Clamps the position first, then the count: at 120 in a file of 100 bytes it copies nothing and
// goes back to 100. A short count tells the library that the file has ended.
tmsize_t readSource(thandle_t handle, void *to, tmsize_t wanted) {
    Source &source = sourceOf(handle);
    const size_t size = source.file.size(), from = std::min<size_t>(source.at, size);
    const size_t count = std::min(static_cast<size_t>(wanted), size - from);
    std::memcpy(to, source.file.data() + from, count);
    source.at = from + count;
    return static_cast<tmsize_t>(count);
}
tmsize_t writeNothing(thandle_t, void *, tmsize_t) {
    return 0;
}
// Offsets are unsigned, so a step back arrives as a huge number and the sum wraps to the right
// place. A position behind the end is accepted, because readSource clamps it.
toff_t seekSource(thandle_t handle, toff_t offset, int whence) {
    Source &source = sourceOf(handle);
    const toff_t from = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? source.at : source.file.size();
    return source.at = from + offset;
}
// The bytes belong to the caller, so there is nothing to release.
int closeSource(thandle_t) {
    return 0;
}
toff_t sizeOfSource(thandle_t handle) {
    return sourceOf(handle).file.size();
}
// An answer other than 0 also keeps the library from its global handlers, which print by default.
// Failures are seen through the results of the calls instead.
int ignoreMessage(TIFF *, void *, const char *, const char *, va_list) {
    return 1; // it has been dealt with
}

using Tiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

// The limit of 64 MB for one allocation keeps sizes in a damaged file from claiming more. The
// options may go at the end, as the library has taken over their values. If opening fails the
// pointer is null and TIFFClose is not called.
Tiff open(Source &source) {
    constexpr tmsize_t mostMemory = 64 << 20;
    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                   TIFFOpenOptionsFree);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), mostMemory);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), ignoreMessage, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), ignoreMessage, nullptr);
    return {TIFFClientOpenExt("picture", "r", &source, readSource, writeNothing, seekSource, closeSource,
                              sizeOfSource, nullptr, nullptr, options.get()),
            TIFFClose};
}

// ---- The picture ----

template<class Number>
Number tag(TIFF *tiff, uint32_t number) {
    // Stays 0 when the file lacks the tag and the library has no default. Number must be the very
    // type the library stores for this tag, because the pointer passes through variable arguments
    // unchecked.
    Number value = 0;
    TIFFGetFieldDefaulted(tiff, number, &value);
    return value;
}

// depth counts the bits of a whole pixel: three samples of 8 bits give 24.
struct Kind {
    uint16_t depth, samples, photometric, planes;
};

// The flag tells a file of a kind not read here from a damaged one, for which require is used.
void requireKnown(bool holds) {
    if (!holds) throw Unreadable{.isUnknownKind = true};
}

// Only what programs exchange: one sample for each pixel, or three of 8 bits.
Kind kindOf(TIFF *tiff) {
    const auto compression = tag<uint16_t>(tiff, TIFFTAG_COMPRESSION),
               bits = tag<uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE),
               samples = tag<uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL);
    // The product may wrap in 16 bits, but the checks below test bits and samples themselves, so
    // such a depth is not returned.
    const Kind kind{static_cast<uint16_t>(bits * samples), samples, tag<uint16_t>(tiff, TIFFTAG_PHOTOMETRIC),
                    tag<uint16_t>(tiff, TIFFTAG_PLANARCONFIG)};
    constexpr uint16_t known[] = {COMPRESSION_NONE, COMPRESSION_CCITTRLE, COMPRESSION_LZW,
                                  COMPRESSION_PACKBITS};
    // Tiles are refused because read() fetches the picture line by line.
    requireKnown(std::ranges::count(known, compression) != 0 && !TIFFIsTiled(tiff));
    if (kind.samples == 3) {
        requireKnown(bits == 8 && kind.photometric == PHOTOMETRIC_RGB);
    } else {
        requireKnown(kind.samples == 1 && (bits == 1 || bits == 4 || bits == 8));
        // This leaves white as 0, black as 0 and palette.
        requireKnown(kind.photometric <= PHOTOMETRIC_PALETTE && kind.photometric != PHOTOMETRIC_RGB);
        requireKnown(bits == 1 || kind.planes == PLANARCONFIG_CONTIG);
    }
    return kind;
}

// For one sample of 1, 4 or 8 bits, so the table has 2, 16 or 256 entries.
void setColours(TIFF *tiff, const Kind &kind, NewPicture &picture) {
    const int last = (1 << kind.depth) - 1;
    // The library owns these tables. They stay null for grey pictures, and that decides between
    // the two kinds of colour below.
    uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
    if (kind.photometric == PHOTOMETRIC_PALETTE)
        require(TIFFGetField(tiff, TIFFTAG_COLORMAP, &red, &green, &blue) == 1);
    for (int i = 0; i <= last; ++i) {
        // With 4 bits, value 1 becomes 255 * 1 / 15 = 17, or 255 * 14 / 15 = 238 where 0 is white.
        const int level = 255 * (kind.photometric == PHOTOMETRIC_MINISWHITE ? last - i : i) / last;
        picture.setColour(static_cast<size_t>(i),
                          red ? platform::RGB(red[i] >> 8, green[i] >> 8, blue[i] >> 8)
                              : platform::RGB(level, level, level));
    }
}

NewPicture read(std::span<const std::byte> file, bool forBook) {
    // Declared before the TIFF, so that it is destroyed after it: the library holds its address
    // until it closes.
    Source source{file};
    const Tiff tiff = open(source);
    require(tiff != nullptr);
    const Kind kind = kindOf(tiff.get());
    const auto width = tag<uint32_t>(tiff.get(), TIFFTAG_IMAGEWIDTH),
               height = tag<uint32_t>(tiff.get(), TIFFTAG_IMAGELENGTH);
    NewPicture picture(width, height, kind.depth, forBook);
    if (kind.samples == 1) setColours(tiff.get(), kind, picture);

    // In separate planes all of the red comes first.
    const bool isSeparate = kind.samples == 3 && kind.planes == PLANARCONFIG_SEPARATE;
    const size_t samples = isSeparate ? 1 : kind.samples;
    // Bytes of a line that hold pixels, rounded up: 10 pixels of 1 bit take 2, in true colour 30,
    // in a separate plane 10. Widening first keeps the product from overflowing 32 bits.
    const size_t used = (size_t{width} * samples * (kind.samples == 3 ? 8 : kind.depth) + 7) / 8;
    // A size that cannot be computed becomes an empty line, which the next check refuses. That
    // check also keeps the copying below inside the line.
    std::vector<uint8_t> line(static_cast<size_t>(std::max<tmsize_t>(TIFFScanlineSize(tiff.get()), 0)));
    require(line.size() >= used);
    for (uint16_t plane = 0; plane < (isSeparate ? 3 : 1); ++plane)
        for (uint32_t y = 0; y < height; ++y) {
            // Lines are asked for from the top down, as packed data can be unpacked in that order
            // without starting again.
            require(TIFFReadScanline(tiff.get(), line.data(), y, plane) == 1);
            uint8_t *const row = picture.row(y);
            if (kind.samples == 1)
                std::copy_n(line.begin(), used, row);
            else
                for (size_t i = 0; i < used; ++i) {
                    const size_t sample = isSeparate ? plane : i % 3, x = isSeparate ? i : i / 3;
                    // The file has red, green, blue and the picture blue, green, red. Byte 3 of a
                    // mixed line is the red of pixel 1 and goes to row[5]. With separate planes
                    // each pass fills one byte in three and leaves the others alone.
                    row[3 * x + 2 - sample] = line[i];
                }
        }
    return picture;
}

} // namespace

ReadPicture readTiff(std::span<const std::byte> file, bool forBook) {
    return attempt([&] { return read(file, forBook); });
}

} // namespace graphics
