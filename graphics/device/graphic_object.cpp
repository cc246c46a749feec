/*
 * Turns a picture into pixels that are ready to be copied to a window. render draws into a fresh
 * memory image through the subclass's draw and stores image and size only at the end, so a failure
 * leaves the former ones in use. place joins the destination's corner with the size last rendered,
 * so a new destination needs a render before its size counts.
 */
#include "graphics/device/graphic_object.h"

#include "graphics/readers/picture_file.h"
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/painting.h"
#include "utilities/palettes.h"

namespace graphics {

using namespace platform;

GraphicObject::~GraphicObject() {
    DeleteObject(palette_);
}

Rect GraphicObject::place() const {
    const Point corner = destination ? destination->topLeft() : Point{};
    return {corner.x, corner.y, corner.x + size_.width, corner.y + size_.height};
}

uint16_t GraphicObject::render() {
    const Size size = destination ? destination->size() : usualSize();
    if (size.width < 1 || size.height < 1) return pictureError::unreadable;
    // Three bytes a pixel, counted in 64 bits: 30000 by 30000 makes 2,700,000,000, too much for a
    // signed int of 32.
    if (uint64_t{3} * static_cast<uint64_t>(size.width) * static_cast<uint64_t>(size.height) >=
        largestPicture)
        return pictureError::tooLarge;
    const DeviceContext screen = GetDC({});
    auto image = std::make_unique<support::MemoryImage>(screen, size);
    ReleaseDC({}, screen);
    if (!*image) return pictureError::noPicture;

    const DeviceContext context = image->context();
    PatBlt(context, 0, 0, size.width, size.height, WHITENESS);
    const int state = SaveDC(context);
    if (palette_) {
        SelectPalette(context, palette_, true);
        RealizePalette(context);
    }
    draw(context, size);
    // Also takes the palette out of the context, since the destructor deletes it.
    RestoreDC(context, state);
    image_ = std::move(image);
    size_ = size;
    return 0;
}

namespace {

// For true colours on a display with a palette.
std::vector<ColorRef> colourCube() {
    std::vector<ColorRef> colours;
    // Eight reds, eight greens and four blues; the last entry is RGB(224, 224, 192).
    for (int i = 0; i < 256; ++i) colours.push_back(RGB(i % 8 * 32, i / 8 % 8 * 32, i / 64 * 64));
    return colours;
}

class DibGraphic : public GraphicObject {
public:
    // Throws if dibFacts finds no valid DIB, so the caller must have checked the bytes.
    DibGraphic(std::vector<std::byte> dib, bool hasPalette)
        : dib_(std::move(dib)), facts_(dibFacts(dib_).value()) {
        const std::vector<ColorRef> colours = utilities::coloursOfDib(dib_);
        if (hasPalette) palette_ = utilities::paletteOf(colours.empty() ? colourCube() : colours);
    }

private:
    Size usualSize() const override { return facts_.size; }

    void draw(DeviceContext context, Size size) override {
        const Rect from = source.value_or(Rect{0, 0, facts_.size.width, facts_.size.height});
        // For a source at 24,10 of 48 by 40 in a bottom-up picture 40 high, bottom is 50 and y is
        // -10.
        const int y = facts_.topDown ? from.top : facts_.size.height - from.bottom; // counted from below
        SetStretchBltMode(context, COLORONCOLOR);
        StretchDIBits(context, 0, 0, size.width, size.height, from.left, y, from.width(), from.height(),
                      std::span(dib_).subspan(facts_.bitsOffset()), dib_, DIB_RGB_COLORS, SRCCOPY);
    }

    // Must stay declared before facts_, which is computed from it.
    const std::vector<std::byte> dib_;
    const DibFacts facts_;
};

} // namespace

std::shared_ptr<GraphicObject> graphicFromDib(std::vector<std::byte> dib, bool hasPalette) {
    return std::make_shared<DibGraphic>(std::move(dib), hasPalette);
}

} // namespace graphics
