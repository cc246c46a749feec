/*
 * Builds a picture in a single block of memory: header, colours, rows. The constructor settles the
 * size and lays out the block, the reader fills it, and take() gives it away. If it is still too
 * large by then, take() replaces it by half() until isSmallEnough() agrees.
 */
#include "graphics/readers/new_picture.h"

#include "platform/bitmaps.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace graphics {

using platform::BITMAPINFOHEADER, platform::RGBQUAD;

namespace {

// Rounds up to whole groups of 32 bits: 5 pixels of 24 bits are 120 bits, which take 4 groups or
// 16 bytes.
constexpr int64_t rowBytes(int64_t width, int bits) {
    return (width * bits + 31) / 32 * 4;
}

} // namespace

bool isSmallEnough(int64_t width, int64_t height, int bits) {
    constexpr int64_t longestSide = 32767, limit = largestPicture;
    // The sides are compared first, which keeps the product far from overflowing.
    return std::max(width, height) <= longestSide && rowBytes(width, bits) * height < limit;
}

NewPicture::NewPicture(int64_t width, int64_t height, int bits, bool mayShrink)
    : width_(width), height_(height), stride_(rowBytes(width, bits)), bits_(bits) {
    constexpr int64_t largestToShrink = 16 * largestPicture; // for a moment all of it is there
    require(width > 0 && height > 0);
    // Needs the check above: with a positive width the stride is at least 4, so the division is
    // defined. Dividing also avoids a product that could overflow.
    require(isSmallEnough(width, height, bits) || (mayShrink && height <= largestToShrink / stride_),
            pictureError::tooLarge);
    colours_ = bits <= 8 ? size_t{1} << bits : 0;
    BITMAPINFOHEADER header;
    header.biWidth = static_cast<int32_t>(width);
    header.biHeight = static_cast<int32_t>(height);
    header.biBitCount = static_cast<uint16_t>(bits);
    header.biClrUsed = static_cast<uint32_t>(colours_);
    const size_t before = sizeof header + colours_ * sizeof(RGBQUAD);
    // The new bytes are zero, which makes the pixels 0 and the colours black. With 8 bits the rows
    // begin at 40 + 256 * 4 = 1064.
    dib_.resize(before + static_cast<size_t>(stride_ * height));
    std::memcpy(dib_.data(), &header, sizeof header);
    // Points into dib_, which must not be resized from here on. Moving the picture keeps the
    // pointer good, as the vector hands over its memory.
    rows_ = reinterpret_cast<uint8_t *>(dib_.data()) + before;
}

void NewPicture::setColour(size_t index, platform::ColorRef colour) {
    // Readers may pass on whatever index a file has. In 24 bits there are no colours, so each call
    // ends here.
    if (index >= colours_) return;
    const RGBQUAD entry{static_cast<uint8_t>(platform::GetBValue(colour)),
                        static_cast<uint8_t>(platform::GetGValue(colour)),
                        static_cast<uint8_t>(platform::GetRValue(colour))};
    std::memcpy(dib_.data() + sizeof(BITMAPINFOHEADER) + index * sizeof entry, &entry, sizeof entry);
}

void NewPicture::setGreys() {
    for (size_t i = 0; i < colours_; ++i) {
        // Two colours become 0 and 255; with 256 the level is the index itself.
        const int level = static_cast<int>(i * 255 / (colours_ - 1));
        setColour(i, platform::RGB(level, level, level));
    }
}

// In true colour, since a mean of two colours may be a third one.
NewPicture NewPicture::half() const {
    const RGBQUAD *const colours = reinterpret_cast<const RGBQUAD *>(dib_.data() + sizeof(BITMAPINFOHEADER));
    const auto addPixel = [&](const uint8_t *row, int64_t x, int(&sum)[3]) {
        const int64_t bit = x * bits_;
        const uint8_t *pixel = row + bit / 8;
        // The upper bits of a byte are the left pixels: with 4 bits, x = 3 begins at bit 12, so
        // byte 1 is shifted by 8 - 4 - 4 = 0. The entry is then read from its blue on, in the same
        // order as a pixel of 24 bits.
        if (bits_ <= 8) pixel = &colours[*pixel >> (8 - bits_ - bit % 8) & ((1 << bits_) - 1)].rgbBlue;
        for (int i = 0; i < 3; ++i) sum[i] += pixel[i];
    };
    // A side of 1 stays 1, and the min() calls below then read its only row or column twice. Of an
    // odd side the last row or column is dropped: 5 becomes 2. The new picture can take more bytes
    // than a source with few bits, so the constructor may refuse it.
    NewPicture result(std::max<int64_t>(width_ / 2, 1), std::max<int64_t>(height_ / 2, 1), 24, true);
    for (int64_t y = 0; y < result.height_; ++y) {
        const uint8_t *const upper = row(2 * y), *const lower = row(std::min(2 * y + 1, height_ - 1));
        uint8_t *to = result.row(y);
        for (int64_t x = 0; x < result.width_; ++x) {
            int sum[3] = {};
            for (const int64_t from : {2 * x, std::min(2 * x + 1, width_ - 1)}) {
                addPixel(upper, from, sum);
                addPixel(lower, from, sum);
            }
            for (const int each : sum) *to++ = static_cast<uint8_t>(each / 4);
        }
    }
    return result;
}

// The last call on a picture: afterwards dib_ is given away and rows_ no longer belongs to it.
std::vector<std::byte> NewPicture::take() {
    while (!isSmallEnough(width_, height_, bits_)) *this = half();
    return std::move(dib_);
}

} // namespace graphics
