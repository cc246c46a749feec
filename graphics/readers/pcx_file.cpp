// PCX files: rows of up to four planes, packed as runs.
#include "graphics/readers/new_picture.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace graphics {
namespace {

using platform::RGB;

struct Colour {
    uint8_t red, green, blue;
};

#pragma pack(push, 1)
// Laid over the first 128 bytes of the file, so the order and widths of the fields are those of
// the format.
struct Header {
    uint8_t maker, version, encoding, bitsPerPlane;
    uint16_t left, top, right, bottom; // all belong to the picture
    uint16_t resolution[2];
    Colour colours[16];
    uint8_t reserved, planes;
    uint16_t lineBytes; // of one plane
    uint8_t unused[60];
};
#pragma pack(pop)
static_assert(sizeof(Header) == 128);

constexpr Colour fourColours[] = {{0, 0, 0}, {0, 128, 128}, {128, 0, 128}, {255, 255, 255}};
// The index is put together from the planes. In entries 1 to 7 bit 0 adds blue, bit 1 green and
// bit 2 red, at 128 each; 9 to 15 repeat this at 255.
constexpr Colour sixteenColours[] = {{0, 0, 0},       {0, 0, 128},   {0, 128, 0},   {0, 128, 128},
                                     {128, 0, 0},     {128, 0, 128}, {128, 128, 0}, {128, 128, 128},
                                     {192, 192, 192}, {0, 0, 255},   {0, 255, 0},   {0, 255, 255},
                                     {255, 0, 0},     {255, 0, 255}, {255, 255, 0}, {255, 255, 255}};

// A byte with both upper bits says how often the next one stands there. A line ends its last run.
void unpackLine(std::span<const std::byte> &packed, std::vector<uint8_t> &line) {
    // C5 41 stands for five bytes of 41. A single byte of C0 or more has to be written as a run of
    // one, such as C1 FF.
    constexpr unsigned run = 0xC0;
    const auto next = [&] {
        require(!packed.empty());
        const auto value = std::to_integer<uint8_t>(packed.front());
        packed = packed.subspan(1);
        return value;
    };
    // The line holds the planes one behind the other, so a run may go on from one plane into the
    // next. A run of length 0 writes nothing but still uses up two bytes, so the loop ends at the
    // latest with the data.
    for (size_t at = 0; at < line.size();) {
        uint8_t value = next();
        size_t count = 1;
        if (value >= run) {
            // Cut to what is left of the line, or memset() would write behind it.
            count = std::min<size_t>(value - run, line.size() - at);
            value = next();
        }
        std::memset(line.data() + at, value, count);
        at += count;
    }
}

// Pixels with fewer than 8 bits in a plane begin with the upper ones of each byte.
unsigned pixelAt(const uint8_t *plane, int x, int bits) {
    // With 2 bits, x = 5 begins at bit 10: byte 1, shifted right by 8 - 2 - 2 = 4.
    const int first = x * bits;
    return plane[first / 8] >> (8 - bits - first % 8) & ((1u << bits) - 1);
}

void fillRow(const Header &header, const std::vector<uint8_t> &line, int width, std::span<uint8_t> row) {
    const size_t planeBytes = header.lineBytes;
    if (header.bitsPerPlane == 8 && header.planes == 3) {
        // The planes are red, green, blue, but a pixel of the bitmap is blue, green, red: plane 0
        // goes to 3 * x + 2.
        for (size_t x = 0; x < static_cast<size_t>(width); ++x)
            for (size_t plane = 0; plane < 3; ++plane) row[3 * x + 2 - plane] = line[plane * planeBytes + x];
    } else if (header.planes == 1 && header.bitsPerPlane != 2) {
        // Here the pixels lie as in the bitmap. The file's line may be longer or shorter than the
        // row with its padding, so the smaller length counts.
        std::copy_n(line.begin(), std::min(line.size(), row.size()), row.begin());
    } else {
        // Each plane gives one bit of the index, the first the lowest: 1, 0, 1, 1 make 1 + 4 + 8 =
        // 13. A single plane of 2 bits gives the index at once. The |= relies on rows that begin
        // as zeros.
        for (int x = 0; x < width; ++x)
            for (int plane = 0; plane < header.planes; ++plane)
                row[static_cast<size_t>(x)] |= static_cast<uint8_t>(
                    pixelAt(line.data() + static_cast<size_t>(plane) * planeBytes, x, header.bitsPerPlane)
                    << plane);
    }
}

// The result points into the file, the header or a constant, so it is good only as long as those
// are.
std::span<const Colour> coloursOf(std::span<const std::byte> file, const Header &header) {
    constexpr size_t count = 256, length = count * sizeof(Colour);
    constexpr std::byte mark{12};
    const int bits = header.bitsPerPlane * header.planes;
    if (bits == 2) return fourColours;
    // The large table is the last 768 bytes of the file, with the mark just in front. Without it
    // the 16 colours of the header are used, and the others stay black.
    if (bits == 8 && header.version > 4 && file.size() >= sizeof header + 1 + length &&
        file[file.size() - length - 1] == mark)
        return {reinterpret_cast<const Colour *>(file.data() + file.size() - length), count};
    if (bits < 8 && (header.version == 0 || header.version == 3)) return sixteenColours;
    return header.colours;
}

// Of the bitmap; 0: there are no such files.
int depthOf(const Header &header) {
    const int bits = header.bitsPerPlane, planes = header.planes;
    // A bitmap has neither pixels of 2 bits nor separate planes, so these are widened to a byte
    // each.
    if (planes == 1) return bits == 1 || bits == 4 || bits == 8 ? bits : bits == 2 ? 8 : 0;
    if (bits == 1) return planes >= 2 && planes <= 4 ? 8 : 0;
    return bits == 8 && planes == 3 ? 24 : 0;
}

NewPicture read(std::span<const std::byte> file, bool forBook) {
    constexpr uint8_t maker = 10;
    Header header;
    require(file.size() >= sizeof header);
    std::memcpy(&header, file.data(), sizeof header);
    // Both edges count: from 0 to 639 are 640 pixels. Edges in the wrong order give 0 or less,
    // refused below for the width and by NewPicture for the height.
    const int depth = depthOf(header), width = header.right - header.left + 1;
    require(header.maker == maker && depth);
    // Keeps fillRow() inside the line: 640 pixels of 1 bit need 80 bytes in each plane.
    require(width > 0 && (width * header.bitsPerPlane + 7) / 8 <= header.lineBytes);

    const int height = header.bottom - header.top + 1;
    NewPicture picture(width, height, depth, forBook);
    if (depth == 1) {
        // Black and white, whatever colours the header has.
        picture.setGreys();
    } else {
        const std::span<const Colour> colours = coloursOf(file, header);
        for (size_t i = 0; i < colours.size(); ++i)
            picture.setColour(i, RGB(colours[i].red, colours[i].green, colours[i].blue));
    }
    std::span<const std::byte> packed = file.subspan(sizeof header);
    std::vector<uint8_t> line(size_t{header.lineBytes} * header.planes);
    for (int y = 0; y < height; ++y) {
        // Moves `packed` on to the next line, so the lines have to be unpacked in order, from the
        // top.
        unpackLine(packed, line);
        fillRow(header, line, width, {picture.row(y), static_cast<size_t>(picture.stride())});
    }
    return picture;
}

} // namespace

ReadPicture readPcx(std::span<const std::byte> file, bool forBook) {
    return attempt([&] { return read(file, forBook); });
}

} // namespace graphics
