/*
 * Converts, recolours and draws pictures held as a Dib, whose info has the header and colour table
 * and whose bits have the rows. DibToInfoHeader and dibOfBitmap make one from foreign data or from
 * a bitmap. For the display, screenPicture decides whether a picture stays a Dib or becomes a
 * bitmap with an optional mask, and ScreenPicture::draw has a way for each. Functions that take a
 * CallRecord answer a failure with an empty result and a status.
 */
#include "engine/images/dibs.h"

#include "engine/engine_start.h"
#include "engine/status.h"
#include "engine/store/color_reduction.h"
#include "platform/drawing.h"
#include "utilities/palettes.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace engine {
namespace {

using platform::BITMAPINFOHEADER, platform::Bitmap, platform::DeviceContext, platform::DibFacts,
    platform::RGBQUAD;

std::span<const uint8_t> numbers(const std::vector<std::byte> &bytes) {
    return {reinterpret_cast<const uint8_t *>(bytes.data()), bytes.size()};
}
std::vector<std::byte> bytesOf(std::span<const uint8_t> numbers) {
    const auto bytes = std::as_bytes(numbers);
    return {bytes.begin(), bytes.end()};
}

BITMAPINFOHEADER headerOf(const Dib &dib) {
    BITMAPINFOHEADER header;
    // If info is shorter than a header, the fields behind its end keep their initial values.
    std::copy_n(dib.info.begin(), std::min(sizeof header, dib.info.size()),
                reinterpret_cast<std::byte *>(&header));
    return header;
}

std::span<RGBQUAD> tableOf(Dib &dib) {
    // The count comes from the length of info and not from biClrUsed: 1064 bytes less the header
    // of 40 leave 256 entries of 4. Whoever changes the number of colours must therefore resize
    // info.
    if (dib.info.size() < sizeof(BITMAPINFOHEADER)) return {};
    return {reinterpret_cast<RGBQUAD *>(dib.info.data() + sizeof(BITMAPINFOHEADER)),
            (dib.info.size() - sizeof(BITMAPINFOHEADER)) / sizeof(RGBQUAD)};
}

ColorRef colorOf(const RGBQUAD &entry) {
    // An RGBQUAD has blue in its first byte, a ColorRef has red in its lowest, so the bytes can't
    // be copied across as they are.
    return platform::RGB(entry.rgbRed, entry.rgbGreen, entry.rgbBlue);
}

// Calls visit(row) for each row of pixels that are not packed.
template<class Visit>
void eachRow(std::vector<std::byte> &bits, const DibFacts &facts, Visit visit) {
    // The stride includes the padding: 10 pixels of 24 bits in 4 rows take 128 bytes, so 32 for
    // each row. The height must not be 0.
    const size_t stride = facts.imageBytes / static_cast<size_t>(facts.size.height);
    // Only rows that are there in full are visited; a last one that is cut short stays untouched.
    for (size_t at = 0; at + stride <= std::min(bits.size(), facts.imageBytes); at += stride)
        visit(reinterpret_cast<uint8_t *>(bits.data() + at));
}

// A bitmap that is drawn on, in a context of its own.
class Canvas {
public:
    Canvas(Bitmap bitmap, platform::Palette palette = {})
        : context(platform::CreateCompatibleDC()), before_(platform::SelectObject(context, bitmap)) {
        if (!palette) return;
        platform::SelectPalette(context, palette, true);
        platform::RealizePalette(context);
    }
    ~Canvas() {
        // A bitmap can be in only one context at a time and can't be deleted while it is in one,
        // so it has to leave before the context goes.
        platform::SelectObject(context, before_);
        platform::DeleteDC(context);
    }
    Canvas(const Canvas &) = delete;
    Canvas &operator=(const Canvas &) = delete;

    // Must be declared before before_, whose initialiser already selects the bitmap into it.
    const DeviceContext context;

private:
    const Bitmap before_;
};

} // namespace

std::vector<std::byte> Dib::packed() const {
    std::vector<std::byte> all = info;
    all.insert(all.end(), bits.begin(), bits.end());
    return all;
}

Dib DibToInfoHeader(CallRecord &call, std::span<const std::byte> info, std::span<const std::byte> bits) {
    std::vector<std::byte> plain = platform::plainDib(info, bits);
    // Read from the converted form, since its header and table may differ in length from those
    // that came in.
    const auto facts = platform::dibFacts(plain);
    if (!facts) return fail(call, status::noGraphicsMemory), Dib();
    const auto rows = plain.begin() + static_cast<ptrdiff_t>(facts->bitsOffset());
    return {{plain.begin(), rows}, {rows, plain.end()}};
}

Dib DibFromPacked(CallRecord &call, std::span<const std::byte> packed) {
    const auto facts = platform::dibFacts(packed);
    // The offset comes from the data itself, and subspan must not start behind the end.
    if (!facts || facts->bitsOffset() > packed.size()) return fail(call, status::noGraphicsMemory), Dib();
    return DibToInfoHeader(call, packed, packed.subspan(facts->bitsOffset()));
}

Dib dibOfBitmap(CallRecord &call, Bitmap bitmap, platform::Palette palette) {
    platform::BITMAP facts;
    if (!platform::GetObject(bitmap, sizeof facts, &facts))
        return fail(call, status::noGraphicsMemory), Dib();
    constexpr int largest = 0x8000;
    // Both sides have to stay below 32768 after conversion to pixels; checking here also comes
    // before any memory is taken for the rows.
    if (pixelsAcross(facts.bmWidth) >= largest || pixelsDown(facts.bmHeight) >= largest)
        return fail(call, status::pictureTooLarge), Dib();

    const int depth = facts.bmPlanes * facts.bmBitsPixel;
    BITMAPINFOHEADER header;
    header.biWidth = facts.bmWidth;
    header.biHeight = facts.bmHeight;
    // Depths of 1, 4 and 8 are kept. Anything else, such as 16 or 32, is asked for as 24, and
    // GetDIBits converts it.
    header.biBitCount = static_cast<uint16_t>(depth == 1 || depth == 4 || depth == 8 ? depth : 24);
    const size_t colors = header.biBitCount <= 8 ? size_t{1} << header.biBitCount : 0;
    // Rows are filled up to whole groups of 32 bits: 10 pixels of 24 bits are 240 bits, (240 + 31)
    // / 32 = 8 groups, 32 bytes.
    const size_t stride = (static_cast<size_t>(facts.bmWidth) * header.biBitCount + 31) / 32 * 4;
    header.biSizeImage = static_cast<uint32_t>(stride * static_cast<size_t>(facts.bmHeight));
    header.biClrUsed = static_cast<uint32_t>(colors);
    Dib dib{std::vector<std::byte>(sizeof header + colors * sizeof(RGBQUAD)),
            std::vector<std::byte>(header.biSizeImage)};
    std::memcpy(dib.info.data(), &header, sizeof header);

    const DeviceContext context = platform::CreateCompatibleDC();
    if (palette) platform::SelectPalette(context, palette, true);
    platform::RealizePalette(context);
    const int rows =
        platform::GetDIBits(context, bitmap, 0, facts.bmHeight, dib.bits, dib.info, platform::DIB_RGB_COLORS);
    platform::DeleteDC(context);
    // GetDIBits answers with the number of rows it copied; fewer than all counts as a failure.
    if (rows != facts.bmHeight) return fail(call, status::noGraphicsMemory), Dib();
    DibCompactColors(dib);
    return dib;
}

std::vector<ColorRef> DibColorRefs(const Dib &dib) {
    Dib copy{dib.info, {}};
    std::vector<uint8_t> cube(cubeColors * sizeof(RGBQUAD));
    // Pixels of more than 8 bits hold their colours themselves and have no table to list. The
    // answer is then the cube, to which reduced dithers such pictures.
    if (headerOf(dib).biBitCount > 8) {
        FillCubeColours(cube);
        copy.info.resize(sizeof(BITMAPINFOHEADER));
        const std::vector<std::byte> colors = bytesOf(cube);
        copy.info.insert(copy.info.end(), colors.begin(), colors.end());
    }
    std::vector<ColorRef> colors;
    for (const RGBQUAD &entry : tableOf(copy)) colors.push_back(colorOf(entry));
    return colors;
}

void DibCompactColors(Dib &dib) {
    const auto facts = dib.facts();
    // The code below takes one byte as one pixel, and packed rows have no fixed length.
    if (!facts || facts->bitCount != 8 || facts->isPacked()) return;
    std::array<bool, 256> isUsed{};
    const auto width = static_cast<size_t>(facts->size.width);
    eachRow(dib.bits, *facts, [&](uint8_t *row) {
        for (size_t x = 0; x < width; ++x) isUsed[row[x]] = true;
    });
    std::array<uint8_t, 256> place{};
    const std::span<RGBQUAD> table = tableOf(dib);
    uint32_t used = 0;
    for (size_t i = 0; i < isUsed.size(); ++i) {
        if (!isUsed[i]) continue;
        // Entries only move down, since used is at most i, so none is overwritten before it is
        // read. If the pixels use 3 and 7, these become 0 and 1. A number behind the end of the
        // table gets black.
        if (used < table.size()) table[used] = i < table.size() ? table[i] : RGBQUAD{};
        place[i] = static_cast<uint8_t>(used++);
    }
    eachRow(dib.bits, *facts, [&](uint8_t *row) {
        for (size_t x = 0; x < width; ++x) row[x] = place[row[x]];
    });
    BITMAPINFOHEADER header = headerOf(dib);
    header.biClrUsed = header.biClrImportant = used;
    std::memcpy(dib.info.data(), &header, sizeof header);
    // Cuts off the entries that are no longer used. A table that was too short grows instead, with
    // zeros, which are black.
    dib.info.resize(sizeof header + used * sizeof(RGBQUAD));
}

namespace {

// With no more colours than a palette has.
Dib reduced(Dib dib) {
    const auto facts = dib.facts();
    if (!facts || facts->bitCount != 24) return dib;
    const auto dithered = DitherToCube(numbers(dib.info), numbers(dib.bits));
    // If dithering fails, the picture goes on with its 24 bits.
    if (!dithered) return dib;
    return {bytesOf(MakeCubeHeader(numbers(dib.info))), bytesOf(*dithered)};
}

} // namespace

Dib recoloured(Dib dib, const std::function<ColorRef(ColorRef)> &change) {
    const auto facts = dib.facts();
    if (!facts) return dib;
    const auto recolour = [&](uint8_t &blue, uint8_t &green, uint8_t &red) {
        const ColorRef color = change(platform::RGB(red, green, blue));
        red = static_cast<uint8_t>(platform::GetRValue(color));
        green = static_cast<uint8_t>(platform::GetGValue(color));
        blue = static_cast<uint8_t>(platform::GetBValue(color));
    };
    for (RGBQUAD &entry : tableOf(dib)) recolour(entry.rgbBlue, entry.rgbGreen, entry.rgbRed);
    // Up to 8 bits the pixels are numbers into the table, so changing the table was enough. At 24
    // bits each pixel is changed.
    if (facts->bitCount == 24)
        eachRow(dib.bits, *facts, [&](uint8_t *row) {
            // Ends at the last pixel and not at the end of the row: for a width of 10 that is 30
            // bytes of 32, and the padding is left alone.
            for (uint8_t *pixel = row; pixel < row + 3 * facts->size.width; pixel += 3)
                recolour(pixel[0], pixel[1], pixel[2]);
        });
    return dib;
}

bool DibDraw(DeviceContext context, const Dib &dib, const platform::Rect &to, uint32_t operation) {
    const auto facts = dib.facts();
    if (!facts) return false;
    // This mode drops surplus rows and columns and doesn't mix them, so a key colour or a mask
    // keeps its exact values when shrunk.
    const int mode = platform::SetStretchBltMode(context, platform::COLORONCOLOR);
    const int rows =
        platform::StretchDIBits(context, to.left, to.top, to.width(), to.height(), 0, 0, facts->size.width,
                                facts->size.height, dib.bits, dib.info, platform::DIB_RGB_COLORS, operation);
    platform::SetStretchBltMode(context, mode);
    return rows != 0;
}

void drawDib(DeviceContext context, const Dib &dib, const platform::Rect &to,
             std::optional<ColorRef> keyColor, bool isTransparent) {
    constexpr ColorRef black = 0, white = 0xFFFFFF;
    // Without a key colour, transparent means AND: white lets the ground through, and darker
    // colours darken it.
    if (!keyColor)
        return DibDraw(context, dib, to, isTransparent ? platform::SRCAND : platform::SRCCOPY), void();
    // Two passes. Where the key is, the ground is ANDed with white and ORed with black, so it
    // stays. Elsewhere AND with black gives 0, and OR then puts in the picture's colour. The order
    // can't be changed.
    DibDraw(context, recoloured(dib, [=](ColorRef color) { return color == keyColor ? white : black; }), to,
            platform::SRCAND);
    DibDraw(context, recoloured(dib, [=](ColorRef color) { return color == keyColor ? black : color; }), to,
            platform::SRCPAINT);
}

// ---- As the display keeps them ----

Bitmap DibToBitmap(CallRecord &call, const Dib &dib, platform::Size size, platform::Palette palette) {
    // The bitmap has to be made for the screen: a fresh memory context holds a bitmap of 1 bit,
    // and one compatible with it would have no colours.
    const DeviceContext screen = platform::CreateIC("DISPLAY");
    const Bitmap bitmap = platform::CreateCompatibleBitmap(screen, size.width, size.height);
    platform::DeleteDC(screen);
    if (bitmap &&
        DibDraw(Canvas(bitmap, palette).context, dib, {0, 0, size.width, size.height}, platform::SRCCOPY))
        return bitmap;
    platform::DeleteObject(bitmap);
    return fail(call, status::noGraphicsMemory), Bitmap();
}

void ScreenPicture::destroy() {
    // Exchanged for empty handles, so that a second call doesn't delete the same bitmap again.
    platform::DeleteObject(std::exchange(bitmap, {}));
    platform::DeleteObject(std::exchange(mask, {}));
    dib = {};
}

void ScreenPicture::draw(DeviceContext context, const platform::Rect &to, platform::Size part,
                         bool isTransparent) const {
    const int level = platform::SaveDC(context);
    if (dib) {
        platform::IntersectClipRect(context, to.left, to.top, to.right, to.bottom);
        // The rectangle shows only a part of the picture, so the whole is scaled up around it and
        // clipped. With a width of 200, a part of 100 and 50 to fill, the whole is drawn 100 wide
        // and its left half shows.
        const platform::Rect whole{to.left, to.top,
                                   to.left + to.width() * size.width / std::max(part.width, 1),
                                   to.top + to.height() * size.height / std::max(part.height, 1)};
        drawDib(context, dib, whole, keyColor, isTransparent);
        platform::RestoreDC(context, level);
        return;
    }
    platform::SetStretchBltMode(context, platform::COLORONCOLOR);
    // When a bitmap of 1 bit is copied to a coloured context, 1 takes the background colour and 0
    // the text colour. The mask needs white and black there for its AND.
    platform::SetBkColor(context, platform::RGB(255, 255, 255));
    platform::SetTextColor(context, platform::RGB(0, 0, 0));
    const auto copy = [&](Bitmap from, uint32_t operation) {
        const Canvas source(from);
        platform::StretchBlt(context, to.left, to.top, to.width(), to.height(), source.context, 0, 0,
                             part.width, part.height, operation);
    };
    if (mask) copy(mask, platform::SRCAND);
    // The bitmap is black wherever the mask has 1, so OR leaves the ground there as the first copy
    // left it.
    copy(bitmap, mask ? platform::SRCPAINT : isTransparent ? platform::SRCAND : platform::SRCCOPY);
    platform::RestoreDC(context, level);
}

namespace {

// All pixels of the key colour get 1 in the mask, and black in the bitmap.
bool takeKeyColor(ScreenPicture &picture, const Dib &dib, ColorRef key) {
    constexpr ColorRef black = 0, white = 0xFFFFFF;
    constexpr uint32_t erase = 0x00220326; // what is 1 in the source becomes 0
    const platform::Rect all{0, 0, picture.size.width, picture.size.height};
    picture.mask = platform::CreateBitmap(all.right, all.bottom, 1, 1);
    if (!picture.mask) return false;
    const Canvas mask(picture.mask), colors(picture.bitmap);
    DibDraw(mask.context, recoloured(dib, [key](ColorRef color) { return color == key ? white : black; }),
            all, platform::SRCCOPY);
    // A new context has black text on white, so 1 in the mask arrives as white and clears the
    // pixel, which the OR in draw relies on.
    platform::BitBlt(colors.context, 0, 0, all.right, all.bottom, mask.context, 0, 0, erase);
    return true;
}

} // namespace

ScreenPicture screenPicture(CallRecord &call, Dib dib, platform::Size size,
                            std::optional<ColorRef> keyColor) {
    ScreenPicture picture{.size = size};
    // In the colours of the display a page from a scanner would be many times as large.
    const bool isTooLarge = int64_t{size.width} * size.height * 4 > int64_t{platform::pictureLimit};
    if (displayMetrics().hasPalette || isTooLarge) {
        picture.dib = displayMetrics().hasPalette ? reduced(std::move(dib)) : std::move(dib);
        picture.keyColor = keyColor;
        return picture;
    }
    picture.bitmap = DibToBitmap(call, dib, size, {});
    // An empty bitmap is returned as it is, with the status that DibToBitmap has set. Only a
    // failed mask leaves a bitmap behind that has to be destroyed.
    if (!picture.bitmap || !keyColor || takeKeyColor(picture, dib, *keyColor)) return picture;
    picture.destroy();
    return fail(call, status::noGraphicsMemory), ScreenPicture();
}

} // namespace engine
