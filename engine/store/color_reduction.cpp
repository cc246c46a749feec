/*
 * Reduces pictures to 216 or 16 colours by ordered dithering: the place of a pixel within a 4 by 4
 * square picks the number that decides how its colour is rounded, so no error is carried from
 * pixel to pixel. Picture checks header and size once, and its height stays 0 when something does
 * not fit; the two dithering functions test that before they read pixels. Rows keep their stored
 * order, so the height can be copied into the new header with its sign.
 */
#include "engine/store/color_reduction.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace engine {
namespace {

constexpr size_t headerSize = 40;

struct Color {
    uint8_t blue = 0, green = 0, red = 0;
};

// A source picture whose rows are known to lie within its bits.
class Picture {
public:
    Picture(std::span<const uint8_t> info, std::span<const uint8_t> bits) : bits_(bits) {
        // The size is tested first, because the reads at fixed offsets below rely on 40 bytes
        // being there.
        if (info.size() < headerSize || number(info, 0) != headerSize || info[12] != 1 || info[13] != 0)
            return;
        if (number(info, 16) != 0) return; // compressed
        const auto width = static_cast<int32_t>(number(info, 4));
        const auto height = static_cast<int32_t>(number(info, 8)); // below 0: the top row comes first
        // The lower bound also keeps std::abs away from the one value it cannot negate.
        if (width < 1 || width > 32767 || height < -32767 || height > 32767) return;
        depth_ = info[14] | info[15] << 8;
        if (depth_ != 4 && depth_ != 8 && depth_ != 24) return;
        stride_ = rowSize(static_cast<size_t>(width), depth_);
        this->width = static_cast<size_t>(width);
        this->height = static_cast<size_t>(std::abs(height));
        // Dividing counts the whole rows that are there: at a stride of 8, 79 bytes hold 9 rows,
        // so a picture of 10 is turned down.
        if (bits.size() / stride_ < this->height) this->height = 0;

        // A short table leaves the other colours black.
        size_t colors = depth_ <= 8 ? size_t{1} << depth_ : 0;
        // A count of 0 stands for the full table, and one that is too large is cut to what the
        // depth can address.
        if (const uint32_t used = number(info, 32)) colors = std::min<size_t>(colors, used);
        colors = std::min(colors, (info.size() - headerSize) / 4);
        for (size_t i = 0; i < colors; ++i) {
            const uint8_t *entry = &info[headerSize + 4 * i];
            table_[i] = {entry[0], entry[1], entry[2]};
        }
    }

    size_t width = 0, height = 0; // height 0: not a picture
    int depth() const { return depth_; }

    // Checks nothing: x and y must lie below width and height.
    Color at(size_t x, size_t y) const {
        const uint8_t *row = &bits_[y * stride_];
        switch (depth_) {
        case 24: return {row[3 * x], row[3 * x + 1], row[3 * x + 2]};
        case 8: return table_[row[x]];
        // The left pixel of a pair is in the upper half of the byte: x = 5 reads the lower half of
        // byte 2.
        default: return table_[x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4];
        }
    }

    static size_t rowSize(size_t width, int depth) {
        return (width * static_cast<size_t>(depth) + 31) / 32 * 4;
    }

private:
    static uint32_t number(std::span<const uint8_t> bytes, size_t at) {
        uint32_t value;
        std::memcpy(&value, &bytes[at], 4);
        return value;
    }

    std::span<const uint8_t> bits_;
    int depth_ = 0;
    size_t stride_ = 1;
    std::array<Color, 256> table_;
};

// Compared with remainders from 0 to 50. As no threshold is below 3, a remainder of 0 is not
// raised, and colours of the cube stay as they are.
constexpr int cubeThresholds[4][4] = {{10, 30, 13, 36}, {26, 3, 33, 50}, {13, 40, 10, 43}, {46, 20, 50, 25}};
constexpr int stockOffsets[4][4] = {
    {-40, 32, -32, 24}, {0, -56, 16, 56}, {-32, 32, -24, 40}, {48, -32, 56, -8}};

// The stock colours are numbered so that bits 0 to 2 say red, green, blue: half bright up to 7, fully from 9
// on. The offsets reach just so far that colours which are stock colours already stay as they are; only light
// grey, which stands outside this order, must be told apart.
uint8_t stockColor(Color color, int offset) {
    if (color.red == 192 && color.green == 192 && color.blue == 192) return 8;
    const int red = color.red + offset, green = color.green + offset, blue = color.blue + offset;
    // With offsets from -56 to 56, 128 reaches at most 184 and 255 at least 199, so 192 parts
    // them. Likewise 0 ends at 56 or less, below both limits. Orange (255, 128, 0) becomes 11 at
    // offset 0 but 9 at -8, where green falls to 120.
    const bool bright = std::max({red, green, blue}) >= 192;
    const int least = bright ? 128 : 64;
    return static_cast<uint8_t>((bright ? 8 : 0) | (red >= least) | (green >= least) << 1 |
                                (blue >= least) << 2);
}

} // namespace

std::optional<std::vector<uint8_t>> DitherToCube(std::span<const uint8_t> info,
                                                 std::span<const uint8_t> bits) {
    const Picture picture(info, bits);
    if (picture.height == 0 || picture.depth() == 4) return std::nullopt;
    const size_t stride = Picture::rowSize(picture.width, 8);
    std::vector<uint8_t> result(stride * picture.height);
    for (size_t y = 0; y < picture.height; ++y) {
        for (size_t x = 0; x < picture.width; ++x) {
            // One threshold serves the three parts of a colour, so greys stay grey.
            const int threshold = cubeThresholds[y % 4][x % 4];
            // 100 is 1 * 51 + 49: it becomes 2 at threshold 30 and 1 at threshold 50. 255 gives
            // exactly 5, so the index ends at 215.
            const auto step = [threshold](int c) { return c / 51 + (threshold < c % 51); };
            const Color color = picture.at(x, y);
            result[y * stride + x] =
                static_cast<uint8_t>(step(color.red) * 36 + step(color.green) * 6 + step(color.blue));
        }
    }
    return result;
}

std::vector<uint8_t> MakeCubeHeader(std::span<const uint8_t> info) {
    std::vector<uint8_t> header(headerSize + 4 * cubeColors);
    header[0] = headerSize;
    if (info.size() >= 12) std::copy_n(&info[4], 8, &header[4]); // width and height
    header[12] = 1;                                              // planes
    header[14] = 8;                                              // bits a pixel
    header[32] = cubeColors;
    FillCubeColours(std::span(header).subspan(headerSize));
    return header;
}

void FillCubeColours(std::span<uint8_t> colorTable) {
    // Bytes after the last whole entry, or after 216 entries, are left alone.
    for (size_t i = 0; i < std::min(cubeColors, colorTable.size() / 4); ++i) {
        // Reverses the index of DitherToCube: 100 = 2 * 36 + 4 * 6 + 4 gives red 102, green 204
        // and blue 204.
        colorTable[4 * i] = static_cast<uint8_t>(i % 6 * 51);
        colorTable[4 * i + 1] = static_cast<uint8_t>(i / 6 % 6 * 51);
        colorTable[4 * i + 2] = static_cast<uint8_t>(i / 36 * 51);
        colorTable[4 * i + 3] = 0;
    }
}

std::optional<std::vector<uint8_t>> DitherTo16Colours(std::span<const uint8_t> info,
                                                      std::span<const uint8_t> bits) {
    const Picture picture(info, bits);
    if (picture.height == 0) return std::nullopt;
    const size_t stride = Picture::rowSize(picture.width, 4);
    // The zeros matter, since the two pixels of a byte are joined into it by OR.
    std::vector<uint8_t> result(stride * picture.height);
    for (size_t y = 0; y < picture.height; ++y) {
        for (size_t x = 0; x < picture.width; ++x) {
            const uint8_t color = stockColor(picture.at(x, y), stockOffsets[y % 4][x % 4]);
            result[y * stride + x / 2] |= static_cast<uint8_t>(x % 2 ? color : color << 4);
        }
    }
    return result;
}

} // namespace engine
