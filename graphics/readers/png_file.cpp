#include "graphics/readers/new_picture.h"

#include <algorithm>
#include <vector>

#include <png.h>

namespace graphics {
namespace {

struct Image : png_image {
    Image() : png_image{.version = PNG_IMAGE_VERSION} {}
    ~Image() { png_image_free(this); }
};

// How much of each colour is left on white, where `pixel` is blue, green, red and how well it covers.
void copyOntoWhite(const png_byte *pixel, png_byte *to) {
    for (int i = 0; i < 3; ++i) {
        const int covered = 255 * 255 - pixel[3] * (255 - pixel[i]);
        to[i] = static_cast<png_byte>((covered + 127) / 255);
    }
}

NewPicture readTable(Image &image, bool mayShrink) {
    image.format = PNG_FORMAT_BGRA_COLORMAP;
    NewPicture picture(image.width, image.height, 8, mayShrink);
    std::vector<png_byte> colours(PNG_IMAGE_COLORMAP_SIZE(image));
    const auto up = static_cast<png_int_32>(-picture.stride());
    require(png_image_finish_read(&image, nullptr, picture.row(image.height - 1), up, colours.data()));
    for (size_t i = 0; i < image.colormap_entries; ++i) {
        png_byte colour[3];
        copyOntoWhite(&colours[4 * i], colour);
        picture.setColour(i, platform::RGB(colour[2], colour[1], colour[0]));
    }
    return picture;
}

NewPicture readPixels(Image &image, bool mayShrink) {
    const bool isGrey = !(image.format & (PNG_FORMAT_FLAG_COLOR | PNG_FORMAT_FLAG_ALPHA));
    image.format = isGrey ? PNG_FORMAT_GRAY : PNG_FORMAT_BGR;
    NewPicture picture(image.width, image.height, isGrey ? 8 : 24, mayShrink);
    const auto up = static_cast<png_int_32>(-picture.stride());
    require(png_image_finish_read(&image, nullptr, picture.row(image.height - 1), up, nullptr));
    if (isGrey) picture.setGreys();
    return picture;
}

NewPicture readTransparent(Image &image, bool mayShrink) {
    image.format = PNG_FORMAT_BGRA;
    NewPicture picture(image.width, image.height, 24, mayShrink);
    std::vector<png_byte> pixels(PNG_IMAGE_SIZE(image));
    require(png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr));
    const png_byte *from = pixels.data();
    for (png_uint_32 y = 0; y < image.height; ++y) {
        png_byte *to = picture.row(y);
        for (png_uint_32 x = 0; x < image.width; ++x, from += 4, to += 3) copyOntoWhite(from, to);
    }
    return picture;
}

NewPicture read(std::span<const std::byte> file, bool mayShrink) {
    Image image;
    require(png_image_begin_read_from_memory(&image, file.data(), file.size()));
    image.flags |= PNG_IMAGE_FLAG_16BIT_sRGB; // finer levels don't make it another colour space
    return image.format & PNG_FORMAT_FLAG_COLORMAP ? readTable(image, mayShrink)
           : image.format & PNG_FORMAT_FLAG_ALPHA  ? readTransparent(image, mayShrink)
                                                   : readPixels(image, mayShrink);
}

} // namespace

ReadPicture readPng(std::span<const std::byte> file, bool mayShrink) {
    return attempt([&] { return read(file, mayShrink); });
}

} // namespace graphics
