/*
 * Holds pixels in rows padded to whole groups of 8 bytes and gives access to single ones.
 * Resizing, moving and copying all clip their areas first and then go through copyArea, which
 * expects matching formats and places within both surfaces.
 */
#include "platform/surface.h"

#include "platform/drawing/objects.h"
#include "platform/drawing/source_rows.h"
#include "platform/monitors.h"

#include <cstring>

namespace platform {

int Surface::strideOf(int width, PixelFormat format) {
    // Padding is counted in bits: 65 monochrome pixels give 128 / 64 * 8 = 16 bytes.
    const int bits = format == PixelFormat::colour ? 32 : bitsPixel(format);
    return static_cast<int>((int64_t{width} * bits + 63) / 64 * 8);
}

Surface::Surface(Size size, PixelFormat format, std::vector<std::byte> memory)
    : size_(size), format_(format), stride_(strideOf(size.width, format)), pixels_(std::move(memory)) {
    // Overwrites whatever the passed memory held; only its allocation can be reused.
    pixels_.assign(static_cast<size_t>(stride_) * size.height, std::byte{0});
}

uint32_t Surface::pixel(int x, int y) const {
    const std::byte *at = row(y) + rowPart(format_, x, x + 1).first;
    switch (format_) {
    case PixelFormat::colour: {
        uint32_t pixel;
        std::memcpy(&pixel, at, sizeof pixel);
        return pixel;
    }
    case PixelFormat::index: return std::to_integer<uint32_t>(*at);
    case PixelFormat::mono: break;
    }
    return std::to_integer<uint32_t>(*at) >> (7 - x % 8) & 1;
}

void Surface::setPixel(int x, int y, uint32_t pixel) {
    fillBox(*this, {x, y, x + 1, y + 1}, Ink(format_, pixel));
}

void Surface::resize(Size size) {
    Surface larger(size, format_);
    Rect common;
    // Copies while this surface still has its old size and stride; pixels outside the common part
    // stay 0.
    if (IntersectRect(common, box(), larger.box())) copyArea(larger, Boxes(common), *this, 0, 0);
    size_ = larger.size_;
    stride_ = larger.stride_;
    pixels_ = std::move(larger.pixels_);
}

void Surface::movePixels(const Boxes &area, int dx, int dy) {
    // Clipped before the move to keep the sources inside, and again after it for the targets.
    Boxes target = area & Boxes(box());
    target.move(dx, dy);
    copyArea(*this, target & Boxes(box()), *this, dx, dy);
}

void Surface::copyFrom(const Surface &source, const Boxes &area) {
    copyArea(*this, area & Boxes(box()) & Boxes(source.box()), source, 0, 0);
}

namespace {

struct Screen {
    Surface surface{screenBounds().size(), displayFormat()};
};

} // namespace

Surface &screenSurface() {
    return shared<Screen>().surface;
}

} // namespace platform
