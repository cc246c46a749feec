#include "platform/drawing_log.h"

#include "platform/drawing/objects.h"

#include <png.h>

#include <cstdio>

namespace platform {

DrawingLog::DrawingLog() : outer_(std::exchange(drawingData().log, this)) {}

DrawingLog::~DrawingLog() {
    drawingData().log = outer_;
}

bool writePicture(const Surface &surface, const Rect &wanted, const std::string &path) {
    Rect part;
    if (!IntersectRect(part, wanted, surface.box())) return false;
    std::vector<uint8_t> pixels;
    pixels.reserve(static_cast<size_t>(part.width()) * part.height() * 3);
    for (int y = part.top; y < part.bottom; ++y)
        for (int x = part.left; x < part.right; ++x) {
            const ColorRef colour = colourOfPixel(surface.format(), surface.pixel(x, y));
            for (const int value : {GetRValue(colour), GetGValue(colour), GetBValue(colour)})
                pixels.push_back(static_cast<uint8_t>(value));
        }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = static_cast<png_uint_32>(part.width());
    image.height = static_cast<png_uint_32>(part.height());
    image.format = PNG_FORMAT_RGB;
    return png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr) != 0;
}

bool writePicture(const Surface &surface, const std::string &path) {
    return writePicture(surface, surface.box(), path);
}

} // namespace platform
