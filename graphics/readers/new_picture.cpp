#include "graphics/readers/new_picture.h"

#include "platform/bitmaps.h"

#include <cstring>

namespace graphics {

using platform::BITMAPINFOHEADER, platform::RGBQUAD;

NewPicture::NewPicture(int64_t width, int64_t height, int bits)
    : height_(height), stride_((width * bits + 31) / 32 * 4) {
    require(width > 0 && height > 0);
    require(height <= (static_cast<int64_t>(largestPicture) - 1) / stride_, pictureError::tooLarge);
    colours_ = bits <= 8 ? size_t{1} << bits : 0;
    BITMAPINFOHEADER header;
    header.biWidth = static_cast<int32_t>(width);
    header.biHeight = static_cast<int32_t>(height);
    header.biBitCount = static_cast<uint16_t>(bits);
    header.biClrUsed = static_cast<uint32_t>(colours_);
    const size_t before = sizeof header + colours_ * sizeof(RGBQUAD);
    dib_.resize(before + static_cast<size_t>(stride_ * height));
    std::memcpy(dib_.data(), &header, sizeof header);
    rows_ = reinterpret_cast<uint8_t *>(dib_.data()) + before;
}

void NewPicture::setColour(size_t index, platform::ColorRef colour) {
    if (index >= colours_) return;
    const RGBQUAD entry{static_cast<uint8_t>(platform::GetBValue(colour)),
                        static_cast<uint8_t>(platform::GetGValue(colour)),
                        static_cast<uint8_t>(platform::GetRValue(colour))};
    std::memcpy(dib_.data() + sizeof(BITMAPINFOHEADER) + index * sizeof entry, &entry, sizeof entry);
}

void NewPicture::setGreys() {
    for (size_t i = 0; i < colours_; ++i) {
        const int level = static_cast<int>(i * 255 / (colours_ - 1));
        setColour(i, platform::RGB(level, level, level));
    }
}

} // namespace graphics
