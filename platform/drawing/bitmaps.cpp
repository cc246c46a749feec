/*
 * Creates bitmaps and copies pixels between their surfaces and the packed rows that callers use.
 * Callers' rows are padded to 16 bits and hold colour pixels in three bytes, where the surface has
 * four. Setting and getting bits share one walk over the rows and differ only in the copy function
 * they give it. New bitmaps go through createBitmap, which checks the size before memory is taken.
 */
#include "platform/bitmaps.h"

#include "platform/drawing/context.h"

#include <cstring>

namespace platform {

// The pointer leads into the bitmap's own data, so it must not be kept longer than the bitmap.
const Surface *surfaceOf(Bitmap bitmap) {
    const BitmapData *data = findObject<BitmapData>(bitmap);
    return data ? &data->surface : nullptr;
}

int callersRowBytes(const Surface &surface) {
    // Rounds up to whole 16-bit words: at 1 bit per pixel, a width of 16 takes 2 bytes and 17
    // takes 4.
    return (surface.size().width * bitsPixel(surface.format()) + 15) / 16 * 2;
}

namespace {

// Copies whole or cut rows between the surface and the callers' form: copy(row of the surface, bytes, count).
template<class Byte, class Copy>
int eachCallersRow(const Surface &surface, std::span<Byte> bytes, Copy copy) {
    const auto rowBytes = static_cast<size_t>(callersRowBytes(surface));
    size_t done = 0;
    for (int y = 0; y < surface.size().height && done < bytes.size(); ++y) {
        // The last row may be cut: with rows of 4 bytes, a span of 10 is copied as 4, 4 and 2, and
        // 10 is returned. Padding counts as well.
        const size_t count = std::min(rowBytes, bytes.size() - done);
        copy(y, bytes.data() + done, count);
        done += count;
    }
    return static_cast<int>(done);
}

} // namespace

int setCallersBits(Surface &surface, std::span<const std::byte> bits) {
    const auto width = static_cast<size_t>(surface.size().width);
    return eachCallersRow(surface, bits, [&](int y, const std::byte *from, size_t count) {
        // The fourth byte of each colour pixel stays as it was, and a pixel of which fewer than
        // three bytes came is left out. In other formats the shorter of both row lengths limits
        // the copy.
        std::byte *row = surface.row(y);
        if (surface.format() == PixelFormat::colour)
            for (size_t x = 0; x < std::min(width, count / 3); ++x) std::memcpy(row + 4 * x, from + 3 * x, 3);
        else
            std::memcpy(row, from, std::min(count, static_cast<size_t>(surface.stride())));
    });
}

bool fitsMemory(int width, int height, int bits) {
    constexpr int longest = 32767;
    if (width < 1 || height < 1 || width > longest || height > longest) return false;
    // Multiplied in 64 bits, because the largest sides allowed above would overflow 32 bits once
    // the depth comes in.
    return uint64_t(width) * height * bits / 8 <= pictureLimit;
}

Bitmap createBitmap(Size size, PixelFormat format) {
    if (!fitsMemory(size.width, size.height, bitsPixel(format))) return {};
    return addObject<BitmapKind>(std::make_unique<BitmapData>(drawingData().makeSurface(size, format)));
}

Bitmap CreateBitmap(int width, int height, int planes, int bits, std::span<const std::byte> data) {
    const PixelFormat format = displayFormat();
    // Only one plane is accepted, with 1 bit or the display's own depth; anything else gives an
    // empty handle.
    if (planes != 1 || (bits != 1 && bits != bitsPixel(format))) return {};
    const Bitmap bitmap = createBitmap({width, height}, bits == 1 ? PixelFormat::mono : format);
    SetBitmapBits(bitmap, data);
    return bitmap;
}

Bitmap CreateBitmapIndirect(const BITMAP &bitmap, std::span<const std::byte> bits) {
    return CreateBitmap(bitmap.bmWidth, bitmap.bmHeight, bitmap.bmPlanes, bitmap.bmBitsPixel, bits);
}

Bitmap CreateCompatibleBitmap(DeviceContext handle, int width, int height) {
    const Context *context = findContext(handle);
    // The format is that of the context, not of the display, so a mono context gets a mono bitmap.
    return context ? createBitmap({width, height}, context->format()) : Bitmap();
}

int GetBitmapBits(Bitmap handle, std::span<std::byte> out) {
    const BitmapData *bitmap = findObject<BitmapData>(handle);
    if (!bitmap) return 0;
    const Surface &surface = bitmap->surface;
    const auto width = static_cast<size_t>(surface.size().width);
    return eachCallersRow(surface, out, [&](int y, std::byte *to, size_t count) {
        const std::byte *row = surface.row(y);
        // Clears the row first, so that padding and a colour pixel cut off at the end reach the
        // caller as zeros.
        std::memset(to, 0, count);
        if (surface.format() == PixelFormat::colour)
            for (size_t x = 0; x < std::min(width, count / 3); ++x) std::memcpy(to + 3 * x, row + 4 * x, 3);
        else
            std::memcpy(to, row, std::min(count, static_cast<size_t>(surface.stride())));
    });
}

// Data for fewer rows than the bitmap has changes only the upper ones. The result is the number of
// bytes used, 0 if there is no such bitmap.
int SetBitmapBits(Bitmap handle, std::span<const std::byte> bits) {
    BitmapData *bitmap = findObject<BitmapData>(handle);
    return bitmap ? setCallersBits(bitmap->surface, bits) : 0;
}

} // namespace platform
