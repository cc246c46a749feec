/*
 * Keeps cursors and icons as pairs of a mask and a picture in one table of handles, and draws
 * them. Images come from a module, from stored bytes or from masks given by the caller; `imageOf`
 * makes one from a drawn surface. Loaded images are shared and stay until their module goes, while
 * the others can be destroyed. Drawing joins the mask to the ground with AND and then the picture
 * with XOR, so the makers keep both at the same size and leave the picture 0 where the ground is
 * to show unchanged. Bitmaps of a module are loaded here as well, but become ordinary bitmaps.
 */
#include "platform/images.h"

#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/drawing/blits.h"
#include "platform/drawing/dib_reader.h"
#include "platform/drawing/painter.h"
#include "platform/drawing/system_pictures.h"
#include "platform/metrics.h"
#include "platform/modules.h"

#include <cstring>
#include <map>
#include <tuple>

namespace platform {

namespace {

struct OwnedImage {
    Image image;
    bool shared = false; // was loaded, perhaps by several callers, and stays
};

struct Images {
    HandleTable<OwnedImage> table;
    // Loading the same one twice gives the same handle.
    std::map<std::tuple<Module, uint16_t, int>, uint16_t> loaded;

    // Handle and entry go together: an entry left behind would hand out the number of an image
    // that is gone. The callback holds `this`, so the object must stay where it is.
    Images() {
        whenModuleGoes([this](Module module) {
            std::erase_if(loaded, [&](const auto &entry) {
                const bool itsOwn = std::get<Module>(entry.first) == module;
                if (itsOwn) table.remove(entry.second);
                return itsOwn;
            });
        });
    }
};

// The limit for either side: 64 x 64 is accepted, 65 is refused.
constexpr int largest = 64;

// The value with every bit of the format set, which leaves the ground as it is when joined with
// AND.
uint32_t whitePixel(PixelFormat format) {
    return format == PixelFormat::colour ? 0xFFFFFF : format == PixelFormat::index ? 0xFF : 1;
}

uint16_t addImage(Image image) {
    return shared<Images>().table.add(std::make_unique<OwnedImage>(OwnedImage{std::move(image)}));
}

// In pictures of 32 bits a pixel the fourth byte tells how far it covers. Where that is the same everywhere,
// it tells nothing.
void maskByFourthByte(Image &image, std::span<const std::byte> bits, const DibFacts &facts) {
    // Counts pixels in the order of storage. The bits must hold 4 bytes for each of them, which
    // `storedImage` checks beforehand.
    const auto covers = [&](size_t pixel) { return std::to_integer<int>(bits[4 * pixel + 3]); };
    const size_t width = facts.size.width, height = facts.size.height;
    // Compares with the first pixel until one differs. If none does, the mask that was read from
    // the file stays.
    size_t same = 1;
    while (same < width * height && covers(same) == covers(0)) ++same;
    if (same == width * height) return;
    for (size_t i = 0; i < width * height; ++i) {
        const int x = static_cast<int>(i % width), row = static_cast<int>(i / width);
        // Rows usually start at the bottom: with a height of 32, stored row 0 is y = 31.
        const int y = facts.topDown ? row : facts.size.height - 1 - row;
        // There is no half cover: 127 shows the ground, 128 the picture.
        const bool isSeen = covers(i) >= 128;
        image.mask.setPixel(x, y, !isSeen);
        // A colour left here would be joined to the ground by XOR and tint it.
        if (!isSeen) image.picture.setPixel(x, y, 0);
    }
}

// A picture of a module: its rows are those of a stored picture of twice the height, with the mask behind the
// picture in 1 bit a pixel. In front of a cursor stand the two words of its hot spot.
std::optional<Image> storedImage(std::span<const std::byte> bytes, bool isCursor) {
    Point hotSpot;
    if (isCursor) {
        uint16_t words[2];
        if (bytes.size() < sizeof words) return std::nullopt;
        std::memcpy(words, bytes.data(), sizeof words);
        hotSpot = {words[0], words[1]};
        bytes = bytes.subspan(sizeof words);
    }
    BITMAPINFOHEADER header;
    if (bytes.size() < sizeof header) return std::nullopt;
    std::memcpy(&header, bytes.data(), sizeof header);
    // A stored height of 64 becomes 32. The copy gets the corrected header before its facts are
    // worked out, so that `imageBytes` counts the picture's rows alone and the mask begins right
    // behind them.
    header.biHeight /= 2;
    std::vector<std::byte> info(bytes.begin(), bytes.end());
    std::memcpy(info.data(), &header, sizeof header);
    const std::optional<DibFacts> facts = dibFacts(info);
    if (!facts || facts->size.width > largest || facts->size.height > largest ||
        info.size() < facts->bitsOffset())
        return std::nullopt;
    const std::span<const std::byte> bits = std::span(info).subspan(facts->bitsOffset());
    const std::optional<DibReader> picture = DibReader::open(info, bits, DIB_RGB_COLORS);
    // Also makes the `subspan` for the mask valid, which must not start beyond the end.
    if (!picture || bits.size() < facts->imageBytes) return std::nullopt;

    // The mask has no header of its own, so the picture's is changed for it. With 0 colours used,
    // a depth of 1 bit means a full table of two, which follows the header here.
    header.biBitCount = 1;
    header.biClrUsed = 0;
    std::array<std::byte, sizeof header + 2 * sizeof(RGBQUAD)> maskInfo{};
    std::memcpy(maskInfo.data(), &header, sizeof header);
    std::memset(maskInfo.data() + sizeof header + sizeof(RGBQUAD), 0xFF, 3); // black, white
    const std::optional<DibReader> mask =
        DibReader::open(maskInfo, bits.subspan(facts->imageBytes), DIB_RGB_COLORS);

    // One pixel is enough, as these surfaces only tell the reader which format to convert to: the
    // display's for the picture, 1 bit for the mask.
    Surface screenLike({1, 1}, displayFormat()), monochrome({1, 1}, PixelFormat::mono);
    Image image{hotSpot,
                mask ? mask->read(Context(monochrome, {}, {}), mask->box())
                     : Surface(facts->size, PixelFormat::mono), // all of it covers
                picture->read(Context(screenLike, {}, {}), picture->box())};
    // Comes last because it replaces the mask just read and clears parts of the picture.
    if (facts->bitCount == 32) maskByFourthByte(image, bits, *facts);
    return image;
}

uint16_t load(Module module, int id, uint16_t type) {
    Images &images = shared<Images>();
    // The type is part of the key because a cursor and an icon may have the same number.
    const std::tuple key{module, type, id};
    if (const auto known = images.loaded.find(key); known != images.loaded.end()) return known->second;
    const bool isCursor = type == RT_CURSOR;
    std::optional<Image> image;
    if (!module)
        image = isCursor ? systemCursor(id) : systemIcon(id);
    else if (const ResourceData *resource = FindResource(module, id, type))
        image = storedImage(resource->bytes, isCursor);
    // A failure is not remembered, so the next call searches again.
    if (!image) return 0;
    const uint16_t number = addImage(*std::move(image));
    // `addImage` makes images that can be destroyed; the mark turns this one into a shared one,
    // which `destroyImage` leaves in place.
    if (OwnedImage *added = images.table.find(number)) {
        added->shared = true;
        images.loaded.emplace(key, number);
    }
    return number;
}

// Masks as callers give them. Nothing when bytes are missing.
std::optional<Surface> surfaceFrom(Size size, PixelFormat format, std::span<const std::byte> bits) {
    Surface surface(size, format);
    if (bits.size() < static_cast<size_t>(callersRowBytes(surface)) * size.height) return std::nullopt;
    setCallersBits(surface, bits);
    return surface;
}

uint16_t create(Point hotSpot, Size size, PixelFormat pictureFormat, std::span<const std::byte> andMask,
                std::span<const std::byte> xorPicture) {
    // Sizes are checked before any surface is made from them. A result of 0 becomes an empty
    // handle.
    if (size.width < 1 || size.height < 1 || size.width > largest || size.height > largest) return 0;
    std::optional<Surface> mask = surfaceFrom(size, PixelFormat::mono, andMask);
    std::optional<Surface> picture = surfaceFrom(size, pictureFormat, xorPicture);
    return mask && picture ? addImage({hotSpot, *std::move(mask), *std::move(picture)}) : 0;
}

} // namespace

Image imageOf(const Surface &drawn, uint32_t unpainted) {
    const Size size = drawn.size();
    // Both surfaces are filled only where needed: an unpainted pixel gets mask 1 and keeps picture
    // 0, a painted one the reverse. So `unpainted` must be a colour that the drawing itself does
    // not use.
    Image image{{}, Surface(size, PixelFormat::mono), Surface(size, displayFormat())};
    const Context like(image.picture, {}, {});
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) {
            const uint32_t pixel = drawn.pixel(x, y);
            if (pixel == unpainted)
                image.mask.setPixel(x, y, 1);
            else
                image.picture.setPixel(x, y, like.pixel(swapRedAndBlue(pixel)));
        }
    return image;
}

Cursor LoadCursor(Module module, int id) {
    return Cursor(load(module, id, RT_CURSOR));
}

Icon LoadIcon(Module module, int id) {
    return Icon(load(module, id, RT_ICON));
}

Cursor CreateCursor(Module, int hotX, int hotY, int width, int height, std::span<const std::byte> andMask,
                    std::span<const std::byte> xorMask) {
    return Cursor(create({hotX, hotY}, {width, height}, PixelFormat::mono, andMask, xorMask));
}

Icon CreateIcon(Module, int width, int height, int planes, int bits, std::span<const std::byte> andMask,
                std::span<const std::byte> xorPicture) {
    // The picture must have a single plane and either 1 bit a pixel or the display's depth, since
    // its bits are taken over without conversion of depth. The hot spot is put in the middle: 16,
    // 16 for an icon of 32 x 32.
    if (planes != 1 || (bits != 1 && bits != bitsPixel(displayFormat()))) return {};
    return Icon(create({width / 2, height / 2}, {width, height},
                       bits == 1 ? PixelFormat::mono : displayFormat(), andMask, xorPicture));
}

Cursor createCursor(std::span<const std::byte> stored) {
    // Bytes of a cursor start with its hot spot, those of an icon directly with the header; the
    // flag tells which.
    std::optional<Image> image = storedImage(stored, true);
    return Cursor(image ? addImage(*std::move(image)) : uint16_t{0});
}
Icon createIcon(std::span<const std::byte> stored) {
    std::optional<Image> image = storedImage(stored, false);
    return Icon(image ? addImage(*std::move(image)) : uint16_t{0});
}

bool destroyImage(Handle<ImageKind> image) {
    HandleTable<OwnedImage> &table = shared<Images>().table;
    const OwnedImage *owned = table.find(image.number());
    if (!owned) return false;
    // Destroying a shared image succeeds but changes nothing, as other callers may hold the same
    // handle.
    if (!owned->shared) table.remove(image.number());
    return true;
}

const Image *findImage(Handle<ImageKind> image) {
    // The image still belongs to the table: the pointer must not be used once the image is
    // destroyed or its module has gone.
    const OwnedImage *owned = shared<Images>().table.find(image.number());
    return owned ? &owned->image : nullptr;
}

bool DrawIcon(DeviceContext context, int x, int y, Icon icon) {
    return drawStretched(context, icon, x, y, {GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)});
}

bool drawStretched(DeviceContext handle, Icon icon, int x, int y, Size pixels) {
    Context *context = findContext(handle);
    const Image *image = findImage(icon);
    if (!context || !image) return false;
    // The device gets the same two steps as the surface, in the same order, with the place in
    // logical units.
    if (context->device) {
        const Rect box{x, y, x + GetSystemMetrics(SM_CXICON), y + GetSystemMetrics(SM_CYICON)};
        context->device->copy(box, image->mask, image->mask.box(), SRCAND, RGB(0, 0, 0), RGB(255, 255, 255));
        context->device->copy(box, image->picture, image->picture.box(), SRCINVERT, RGB(0, 0, 0),
                              RGB(255, 255, 255));
    }
    // Only the position is mapped. `pixels` counts in surface units, so an icon keeps its size
    // whatever the scale.
    const Point at = context->toSurface(Point{x, y});
    joinImage(*context, *image, {at.x, at.y, at.x + pixels.width, at.y + pixels.height});
    return true;
}

void joinImage(Context &context, const Image &image, const Rect &to) {
    // The mask's box serves as the source for both copies, so the picture must be as large as the
    // mask.
    const Stretch stretch{to, image.mask.box()};
    PixelConversion conversion;
    // A 1 in the mask must become white, not the value 1, or AND would clear nearly all bits of a
    // colour. On green ground, mask 1 keeps green and picture 0 leaves it so; mask 0 makes black,
    // and XOR with red then gives red.
    conversion.one = whitePixel(context.format());
    conversion.key = whitePixel(image.picture.format());
    copyPicture(context, "DrawIcon", image.mask, stretch, conversion, SRCAND);
    copyPicture(context, "DrawIcon", image.picture, stretch, conversion, SRCINVERT);
}

// ---- Bitmaps of a module ----

Bitmap LoadBitmap(Module module, const ResourceName &name) {
    // Without a module the number names one of the system's own bitmaps.
    if (!module) return systemBitmap(name.id);
    const ResourceData *resource = FindResource(module, name, RT_BITMAP);
    if (!resource) return {};
    const std::optional<DibFacts> facts = dibFacts(resource->bytes);
    // The bits start behind header and colours; an offset beyond the end would make the `subspan`
    // below invalid.
    if (!facts || facts->bitsOffset() > resource->bytes.size()) return {};
    // Two colours stay two colours, to be drawn in whatever colours are wanted then.
    const DeviceContext like = facts->bitCount == 1 ? CreateCompatibleDC() : CreateIC("DISPLAY");
    // The stored bytes serve as header, as colour table and, from the offset on, as bits. The
    // context is needed only for the format of the new bitmap and can go right afterwards.
    const Bitmap bitmap =
        CreateDIBitmap(like, resource->bytes, CBM_INIT, resource->bytes.subspan(facts->bitsOffset()),
                       resource->bytes, DIB_RGB_COLORS);
    DeleteDC(like);
    return bitmap;
}

} // namespace platform
