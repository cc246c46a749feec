/*
 * Turns a block holding a METAFILEPICT into a bitmap. The extents in the block become a size in
 * screen pixels, which a trial run through the records may raise so that photographs keep their
 * detail. The metafile is then played into a memory context of that size, and if no such bitmap
 * can be had, into one of the plain size.
 */
#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/memory.h"
#include "platform/metafiles.h"
#include "platform/surface.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace platform {
namespace {

// Metafiles may set the units themselves; else they are those of the picture's size.
void prepare(DeviceContext context, Size units, Size pixels) {
    // The mode goes first, because the extents have effect only in a mode that lets them be set.
    SetMapMode(context, MM_ANISOTROPIC);
    SetWindowExt(context, units.width, units.height);
    SetViewportExt(context, pixels.width, pixels.height);
    SetStretchBltMode(context, COLORONCOLOR);
}

Bitmap draw(Metafile metafile, Size units, Size size) {
    const DeviceContext screen = CreateIC("DISPLAY"), memory = CreateCompatibleDC(screen);
    const Bitmap bitmap = CreateCompatibleBitmap(screen, size.width, size.height);
    // Without a bitmap nothing is selected or played, and the empty handle that goes back lets
    // drawnPicture try again with a smaller size.
    if (const Bitmap before = SelectObject(memory, bitmap)) {
        PatBlt(memory, 0, 0, size.width, size.height, WHITENESS);
        prepare(memory, units, size);
        PlayMetaFile(memory, metafile);
        // The bitmap has to be out of the context before it is handed to the caller, who could not
        // select it elsewhere otherwise.
        SelectObject(memory, before);
    }
    DeleteDC(memory);
    DeleteDC(screen);
    return bitmap;
}

// The size at which no photograph in the drawing is made smaller.
Size sizeInDetail(Metafile metafile, Size units, Size shown) {
    const DeviceContext memory = CreateCompatibleDC();
    prepare(memory, units, shown);
    double across = 1, down = 1;
    EnumMetaFile(memory, metafile, [&](MetafileObjects objects, MetafileRecord record) {
        const std::span<const uint16_t> words = record.parameters();
        constexpr size_t sourceAt = 3, targetAt = 7; // height and width of each
        if (record.function() == META_STRETCHDIB && words.size() > targetAt + 1) {
            const auto number = [&](size_t at) { return std::abs(int{static_cast<int16_t>(words[at])}); };
            Rect target{0, 0, number(targetAt + 1), number(targetAt)};
            LPtoDP(memory, target);
            // A source 400 wide shown on 100 pixels gives 4. The divisor is at least 1, so a
            // target that shrinks to nothing does not divide by zero.
            across = std::max(across, double(number(sourceAt + 1)) / std::max(std::abs(target.width()), 1));
            down = std::max(down, double(number(sourceAt)) / std::max(std::abs(target.height()), 1));
        } else {
            // The other records are played too, since they set the mapping by which LPtoDP
            // measures the next photograph.
            PlayMetaFileRecord(memory, objects, record);
        }
        return 1;
    });
    DeleteDC(memory);
    const auto times = [](int length, double factor) {
        constexpr double longestSide = 32767;
        return static_cast<int>(std::lround(std::min(length * factor, longestSide)));
    };
    return {times(shown.width, across), times(shown.height, down)};
}

} // namespace

Bitmap drawnPicture(Block picture) {
    METAFILEPICT description;
    const std::span<const std::byte> bytes = blockBytes(picture);
    if (bytes.size() < sizeof description) return {};
    std::memcpy(&description, bytes.data(), sizeof description);
    const DeviceContext screen = CreateIC("DISPLAY");
    const auto pixels = [&](int hundredthsOfMillimetre, int perInch) {
        // An inch has 2540 hundredths of a millimetre, and adding 1270 rounds: 1000 at 96 per inch
        // is (96000 + 1270) / 2540 = 38.
        const int length = std::abs(hundredthsOfMillimetre) * GetDeviceCaps(screen, perInch);
        return std::max((length + 1270) / 2540, 1);
    };
    const Size units{description.xExt, description.yExt},
        shown{pixels(units.width, LOGPIXELSX), pixels(units.height, LOGPIXELSY)};
    DeleteDC(screen);
    const Metafile metafile(description.hMF);
    const Bitmap drawn = draw(metafile, units, sizeInDetail(metafile, units, shown));
    return drawn ? drawn : draw(metafile, units, shown); // there is no room for so many pixels
}

} // namespace platform
