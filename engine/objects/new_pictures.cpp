// Pictures that come from files and from other programs.
#include "engine/copying/object_stream.h"
#include "engine/display/record_styles.h"
#include "engine/engine_start.h"
#include "engine/objects/page_object.h"
#include "engine/objects/pictures.h"
#include "engine/resources/bitmap_data.h"
#include "engine/status.h"
#include "platform/memory.h"

#include <cstdlib>

namespace engine {
namespace {

using platform::Size;

// The greatest width or height, in page units, that a picture gets here: 32767.
constexpr int farthest = INT16_MAX;

// A bitmap file begins with the letters BM; dibFrom takes all other data as a packed bitmap
// without a file header.
bool isBitmapFile(std::span<const std::byte> data) {
    return data.size() > 2 && data[0] == std::byte{'B'} && data[1] == std::byte{'M'};
}

Dib dibFrom(CallRecord &call, std::span<const std::byte> data) {
    if (isBitmapFile(data)) {
        const auto parts = bitmapParts(data);
        return parts ? DibToInfoHeader(call, parts->info, parts->bits)
                     : (fail(call, status::noGraphicsMemory), Dib());
    }
    return DibFromPacked(call, data);
}

// A drawing that would not fit on any page is made smaller as a whole.
Size fitted(int64_t width, int64_t height) {
    // Twenty pixels are kept free. With a pixelWidth of 15, widest is 32767 - 300 = 32467, and a
    // drawing of 64934 by 1000 becomes 32467 by 500. The products can go beyond 32 bits, hence the
    // wide type.
    const int64_t widest = farthest - 20 * displayMetrics().pixelWidth,
                  highest = farthest - 20 * displayMetrics().pixelHeight;
    if (width > widest || height > highest) {
        // The shorter side is scaled by the old length of the longer one, so it has to be worked
        // out before that is cut.
        if (width < height)
            width = width * highest / height, height = highest;
        else
            height = height * widest / width, width = widest;
    }
    // Scaling can bring a thin drawing down to 0, as with 100000 by 1, and make takes a width of 0
    // for a failure.
    return {static_cast<int>(std::max<int64_t>(width, 1)), static_cast<int>(std::max<int64_t>(height, 1))};
}

Size sizeOfMetafile(CallRecord &call, const Picture &picture, int unitsPerInch) {
    const MetafileFrame frame = frameOf(picture);
    // A frame may run backwards, with a negative width or height.
    const int width = std::abs(frame.frame.width()), height = std::abs(frame.frame.height());
    // Without a number of units per inch, the mapping mode tells how large the frame is.
    if (!unitsPerInch) {
        const Size size = MetafileExtentToPage(frame.mapMode, {frame.frame.width(), frame.frame.height()});
        return fitted(std::abs(size.width), std::abs(size.height));
    }
    // Drawings of pixels are shown pixel by pixel.
    const platform::Metafile metafile = metafileOf(call, picture);
    // Units count as pixels only if the screen is at least as fine as they are and the drawing
    // holds bitmaps. Otherwise they are converted by way of inches: 2000 units at 1000 per inch
    // become 2880.
    const bool inPixels = displayMetrics().pixelsPerInchX >= unitsPerInch && MetafileHasBitmaps(metafile);
    platform::DeleteMetaFile(metafile);
    const int64_t unit = inPixels ? displayMetrics().pixelWidth : 1440, perUnit = inPixels ? 1 : unitsPerInch;
    return fitted(width * unit / perUnit, height * unit / perUnit);
}

// The size that it has by itself; none with a status.
Size store(CallRecord &call, Picture &picture, const ImportedPicture &from) {
    // Stored first, since sizeOfMetafile reads the frame and the drawing back from the picture.
    if (from.kind == ImportedPicture::metafile) {
        if (!storeMetafile(call, picture, from.data, from.frame)) return {};
        return sizeOfMetafile(call, picture, from.unitsPerInch);
    }
    const Dib dib = dibFrom(call, from.data);
    const auto facts = dib.facts();
    if (!facts) return {};
    const int64_t width = int64_t{facts->size.width} * displayMetrics().pixelWidth,
                  height = int64_t{facts->size.height} * displayMetrics().pixelHeight;
    // Bitmaps are refused rather than made smaller, and that before storeDib touches the picture.
    // At 15 units per pixel, 2184 pixels (32760) still fit and 2185 (32775) don't.
    if (width > farthest || height > farthest) return fail(call, status::pictureTooLarge), Size();
    if (!storeDib(call, picture, dib)) return {};
    return {static_cast<int>(width), static_cast<int>(height)};
}

Picture *newRecord(CallRecord &call, std::byte *parent, uint16_t classId) {
    auto *const picture = static_cast<Picture *>(NewPageObjectRecord(call, parent, classId));
    if (!picture) return nullptr;
    picture->lineStyle = lineStyle::hairline;
    picture->pattern = fillPattern::solidFill;
    picture->fillColor = {255, 255, 255, 0};
    if (classId == objectClass::Picture) picture->strokeColor = {255, 255, 255, 0};
    setFlag(picture->pictureFlags, pictureFlag::isShown, true);
    return picture;
}

// The record belongs to this function until it is filled: fill stores the contents and answers
// their size. If that is empty or a status is set, the record is freed, which is enough because it
// is in no list yet. A finished picture lies at 0, 0.
template<class Fill>
Picture *make(CallRecord &call, std::byte *parent, uint16_t classId, Fill fill) {
    Picture *const picture = newRecord(call, parent, classId);
    if (!picture) return nullptr;
    const Size size = fill(*picture);
    if (size.width > 0 && !call.status) {
        placeObject(*picture, {0, 0, size.width, size.height});
        return picture;
    }
    // An empty size without a status must still give the caller a reason, so it counts as
    // noGraphicsMemory.
    const uint8_t status = call.status;
    FreeObject(picture);
    return fail(call, status ? status : uint8_t{status::noGraphicsMemory}), nullptr;
}

} // namespace

// The kind of the contents decides the class, and replacePicture relies on this pairing.
Picture *newPicture(CallRecord &call, std::byte *parent, const ImportedPicture &from) {
    const bool isMetafile = from.kind == ImportedPicture::metafile;
    return make(call, parent, isMetafile ? objectClass::Picture : objectClass::PaintObject,
                [&](Picture &picture) { return store(call, picture, from); });
}

Picture *PaintObjectFromBitmap(CallRecord &call, std::byte *parent, platform::Bitmap bitmap,
                               platform::Palette palette) {
    const Dib dib = dibOfBitmap(call, bitmap, palette);
    if (!dib) return nullptr;
    return newPicture(call, parent, {.kind = ImportedPicture::bitmap, .data = dib.packed()});
}

Picture *PictureFromMetafilePict(CallRecord &call, std::byte *parent, const platform::METAFILEPICT &picture) {
    // The bits are taken from a copy, so that the metafile of the caller is left alone.
    const platform::Block records =
        platform::GetMetaFileBits(platform::CopyMetaFile(platform::Metafile(picture.hMF)));
    const auto bytes = platform::blockBytes(records);
    ImportedPicture from{.kind = ImportedPicture::metafile, .data = {bytes.begin(), bytes.end()}};
    from.frame = {picture.mm, {0, 0, picture.xExt, picture.yExt}};
    platform::GlobalFree(records);
    return newPicture(call, parent, from);
}

bool replacePicture(CallRecord &call, Picture &picture, const ImportedPicture &by) {
    const bool isMetafile = by.kind == ImportedPicture::metafile;
    // The class of an existing object can't change, so a bitmap can't take the place of a
    // metafile, nor the other way round.
    if (isMetafile != (classOf(&picture) == objectClass::Picture)) return fail(call, status::unknownProperty);
    // The new size only tells whether it worked; the object isn't placed anew here.
    return store(call, picture, by).width > 0;
}

} // namespace engine
