// pack_pictures OUTPUT PICTURE...: turns PNG files into the pictures that modules carry. A file is called
// MODULE-KIND-ID.png, as the rows of data/pictures.tsv say. Transparent pixels of icons let the screen
// through.
#include <png.h>

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

// Four bytes for each pixel, red, green, blue and alpha, with rows from the top and no gaps
// between them.
struct Pixels {
    uint32_t width, height;
    std::vector<uint8_t> rgba;
    // size_t keeps the product from overflowing 32 bits. In a picture 10 wide, the pixel at (3, 2)
    // begins at byte (2 * 10 + 3) * 4 = 92. The caller keeps x and y inside.
    const uint8_t *at(uint32_t x, uint32_t y) const { return &rgba[(size_t{y} * width + x) * 4]; }
};

Pixels read(const std::string &path) {
    // libpng wants the structure zeroed and its version set before the first call, which then
    // fills in width and height.
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&image, path.c_str()))
        throw std::runtime_error(path + ": " + image.message);
    // Makes libpng convert palettes and greys to four bytes a pixel. It must be set before
    // PNG_IMAGE_SIZE, which reckons with it.
    image.format = PNG_FORMAT_RGBA;
    Pixels pixels{image.width, image.height, std::vector<uint8_t>(PNG_IMAGE_SIZE(image))};
    if (!png_image_finish_read(&image, nullptr, pixels.rgba.data(), 0, nullptr))
        throw std::runtime_error(path + ": " + image.message);
    return pixels;
}

// The low byte goes first: put(bytes, 40, 4) adds 28 00 00 00 in hexadecimal.
void put(std::vector<uint8_t> &bytes, uint64_t value, int count) {
    for (int i = 0; i < count; ++i) bytes.push_back(static_cast<uint8_t>(value >> 8 * i));
}
// Counts from the start of the row: 3 pixels take 9 bytes and are filled up to 12.
void padTo4(std::vector<uint8_t> &bytes, size_t start) {
    while ((bytes.size() - start) % 4) bytes.push_back(0);
}

// A stored picture of 24 bits, rows from below; an icon has twice the height, with the mask behind its rows.
std::vector<uint8_t> stored(const Pixels &pixels, bool isIcon) {
    std::vector<uint8_t> bytes;
    // The header has 40 bytes, its first value: size, width, height, one plane, 24 bits a pixel,
    // and six zeros of 4 bytes.
    put(bytes, 40, 4), put(bytes, pixels.width, 4), put(bytes, pixels.height * (isIcon ? 2 : 1), 4);
    put(bytes, 1, 2), put(bytes, 24, 2);
    for (int i = 0; i < 6; ++i) put(bytes, 0, 4);
    // The test comes before the decrement, so the body sees height - 1 down to 0 although y is
    // unsigned.
    for (uint32_t y = pixels.height; y-- > 0;) {
        const size_t start = bytes.size();
        for (uint32_t x = 0; x < pixels.width; ++x) {
            const uint8_t *const pixel = pixels.at(x, y);
            const bool isClear = pixel[3] < 128;
            // Colours are stored as blue, green, red. A clear pixel must be black, because Windows
            // combines the colours of an icon with the screen by XOR, and only black leaves it
            // unchanged.
            for (const int part : {2, 1, 0}) bytes.push_back(isClear ? 0 : pixel[part]);
        }
        padTo4(bytes, start);
    }
    // For anything but an icon y starts at 0 and no mask is written.
    for (uint32_t y = isIcon ? pixels.height : 0; y-- > 0;) {
        const size_t start = bytes.size();
        for (uint32_t x = 0; x < pixels.width; x += 8) {
            uint8_t mask = 0;
            // A set bit lets the screen through, and the leftmost pixel has the highest bit.
            // Places beyond the right edge count as clear, and testing them first keeps at()
            // inside the row. Ten solid pixels give 00 3F, then two zeros of padding.
            for (uint32_t bit = 0; bit < 8; ++bit)
                if (x + bit >= pixels.width || pixels.at(x + bit, y)[3] < 128)
                    mask |= static_cast<uint8_t>(128 >> bit);
            bytes.push_back(mask);
        }
        padTo4(bytes, start);
    }
    return bytes;
}

std::string source(const std::vector<std::string> &files) {
    std::string bytes, rows;
    for (const std::string &file : files) {
        // The module ends at the first dash and the id begins behind the last, so a kind may
        // contain dashes itself. "a-icon-12.png" gives a, icon and 12. The place in the list
        // numbers the arrays, which keeps their names apart.
        const std::string name = std::filesystem::path(file).stem(), module = name.substr(0, name.find('-')),
                          kind = name.substr(module.size() + 1, name.rfind('-') - module.size() - 1),
                          id = name.substr(name.rfind('-') + 1),
                          array = "picture" + std::to_string(&file - files.data());
        bytes += "constexpr unsigned char " + array + "[] = {";
        for (const uint8_t byte : stored(read(file), kind == "icon")) bytes += std::to_string(byte) + ",";
        bytes += "};\n";
        rows += "    {\"" + module + "\", \"" + kind + "\", \"" + id + "\", " + array + "},\n";
    }
    return "#include \"data/picture_files.h\"\n\nnamespace data {\nnamespace {\n" + bytes +
           "constexpr PictureFile all[] = {\n" + rows +
           "};\n} // namespace\nconst std::span<const PictureFile> "
           "pictureFiles = all;\n} // namespace data\n";
}

} // namespace

int main(int count, char **arguments) {
    try {
        // flush brings out an error in writing while the result can still be tested.
        if (!(std::ofstream(arguments[1]) << source({arguments + 2, arguments + count})).flush())
            throw std::runtime_error(arguments[1] + std::string(": The file cannot be written."));
    } catch (const std::exception &fault) {
        std::cerr << fault.what() << "\n";
        return 1;
    }
}
