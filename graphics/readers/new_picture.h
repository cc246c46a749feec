// What the readers of files have in common: the picture that they fill, and the way out when a file is wrong.
#pragma once

#include "graphics/readers/picture_file.h"
#include "platform/colours.h"

#include <cstdint>

namespace graphics {

// Thrown wherever a reader finds that it can't go on.
struct Unreadable {
    uint16_t error = pictureError::unreadable;
    bool isUnknownKind = false;
};
inline void require(bool holds, uint16_t error = pictureError::unreadable) {
    if (!holds) throw Unreadable{error};
}

// Whether the display and books take a picture of this size.
bool isSmallEnough(int64_t width, int64_t height, int bits);

class NewPicture {
public:
    // Of 1, 4, 8 or 24 bits a pixel, all of them 0. All colours are black. A size that comes from a file may
    // be anything: nothing is taken from the memory for one that is refused.
    NewPicture(int64_t width, int64_t height, int bits, bool mayShrink);
    NewPicture(NewPicture &&) = default;
    NewPicture &operator=(NewPicture &&) = default;

    // From the top, with room up to a multiple of 4 bytes. Pixels of 24 bits are blue, green, red.
    uint8_t *row(int64_t y) const { return rows_ + (height_ - 1 - y) * stride_; }
    int64_t stride() const { return stride_; }
    void setColour(size_t index, platform::ColorRef colour);
    void setGreys(); // from black to white

    std::vector<std::byte> take(); // made smaller if need be

private:
    NewPicture half() const;

    std::vector<std::byte> dib_;
    int64_t width_, height_, stride_;
    int bits_;
    size_t colours_ = 0;
    uint8_t *rows_ = nullptr;
};

// Calls read(), which gives a NewPicture.
template<class Read>
ReadPicture attempt(Read read) {
    try {
        return {read().take()};
    } catch (const Unreadable &found) {
        return {{}, found.error, found.isUnknownKind};
    }
}

} // namespace graphics
