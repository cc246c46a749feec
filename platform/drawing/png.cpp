/*
 * Writes part of a surface as a PNG and reads one back, through libpng's simplified interface with
 * whole pictures in memory. Both ways go through a packed buffer of three bytes a pixel: red first
 * when writing, blue first when reading.
 */
#include "platform/drawing/png.h"

#include "platform/bitmaps.h"
#include "platform/drawing/objects.h"

#include <png.h>

namespace platform {

std::string writePng(const Surface &surface, const Rect &part) {
    std::string pixels;
    pixels.reserve(static_cast<size_t>(part.width()) * part.height() * 3);
    for (int y = part.top; y < part.bottom; ++y)
        for (int x = part.left; x < part.right; ++x) {
            const ColorRef colour = colourOfPixel(surface.format(), surface.pixel(x, y));
            for (const int value : {GetRValue(colour), GetGValue(colour), GetBValue(colour)})
                pixels += static_cast<char>(value);
        }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(part.width());
    image.height = static_cast<png_uint_32>(part.height());
    image.format = PNG_FORMAT_RGB;
    // An upper bound for the compressed size. The write replaces it with the true length, to which
    // the string is then cut.
    png_alloc_size_t length = PNG_IMAGE_PNG_SIZE_MAX(image);
    std::string png(length, '\0');
    if (!png_image_write_to_memory(&image, png.data(), &length, 0, pixels.data(), 0, nullptr)) return "";
    png.resize(length);
    return png;
}

std::optional<Surface> readPng(std::string_view png) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, png.data(), png.size())) return std::nullopt;
    image.format = PNG_FORMAT_BGR;
    // Counted at four bytes a pixel, as the surface will hold them, and in 64 bits because the
    // sides come straight from the picture's header.
    const uint64_t bytes = uint64_t{image.width} * image.height * 4;
    constexpr uint32_t longestSide = 32767;
    std::vector<png_byte> pixels;
    const bool fits = image.width <= longestSide && image.height <= longestSide && bytes <= pictureLimit;
    // Memory is taken only after the size has passed.
    if (fits) pixels.resize(PNG_IMAGE_SIZE(image));
    const png_color white = {255, 255, 255};
    if (!fits || !png_image_finish_read(&image, &white, pixels.data(), 0, nullptr)) {
        // A picture refused for its size still holds what the begun read allocated.
        png_image_free(&image);
        return std::nullopt;
    }
    Surface surface({static_cast<int>(image.width), static_cast<int>(image.height)}, PixelFormat::colour);
    const png_byte *from = pixels.data();
    // Rows follow each other without padding, so one pointer walks through them all. Bytes 1, 2, 3
    // become the pixel 0x030201.
    for (int y = 0; y < surface.size().height; ++y)
        for (int x = 0; x < surface.size().width; ++x, from += 3)
            surface.setPixel(x, y, from[0] | from[1] << 8 | from[2] << 16);
    return surface;
}

} // namespace platform
