/*
 * Has libpng unpack a PNG file into a picture of 8 bits, with a table or greys, or of 24 bits. The
 * first run() reads the header and chooses the form of the pixels, then the picture is made, and
 * the second run() fills it. Pixels with transparency go through a buffer of their own and are
 * laid on white afterwards. When the library gives up it jumps back into run(), which throws for
 * attempt() to catch.
 */
#include "graphics/readers/new_picture.h"

#include <csetjmp>
#include <cstring>
#include <vector>

#include <png.h>

namespace graphics {
namespace {

class Decoder {
public:
    explicit Decoder(std::span<const std::byte> file)
        : rest_(file), png(png_create_read_struct(PNG_LIBPNG_VER_STRING, this, giveUp, ignore)),
          info(png_create_info_struct(png)) {
        png_set_read_fn(png, this, read);
    }
    ~Decoder() { png_destroy_read_struct(&png, &info, nullptr); }
    Decoder(const Decoder &) = delete;
    Decoder &operator=(const Decoder &) = delete;

    // The library leaves `work` by a jump when it gives up, so nothing in there may need a destructor.
    template<class Work>
    [[gnu::noinline]] void run(const Work &work) {
        // Set anew in each run(), as a jump into one that has returned is undefined: a call that
        // can make the library give up belongs in `work`. The throw happens on this side of the
        // jump and so doesn't pass through the library's frames.
        if (setjmp(wayOut_)) throw Unreadable();
        work();
    }

private:
    // The library requires that this doesn't return.
    [[noreturn]] static void giveUp(png_structp png, png_const_charp) {
        std::longjmp(static_cast<Decoder *>(png_get_error_ptr(png))->wayOut_, 1);
    }
    // Takes the place of the library's own handler, which would print warnings.
    static void ignore(png_structp, png_const_charp) {}
    static void read(png_structp png, png_bytep to, size_t length) {
        std::span<const std::byte> &rest = static_cast<Decoder *>(png_get_io_ptr(png))->rest_;
        // Doesn't come back, so the copy below has enough bytes.
        if (length > rest.size()) png_error(png, "The file ends too early.");
        std::memcpy(to, rest.data(), length);
        rest = rest.subspan(length);
    }

    std::span<const std::byte> rest_;
    std::jmp_buf wayOut_{};

public:
    // png stands before info, as members are made in this order and info needs png.
    png_structp png;
    png_infop info;
};

// How much of each colour is left on white, where `pixel` is blue, green, red and how well it covers.
void copyOntoWhite(const png_byte *pixel, png_byte *to) {
    for (int i = 0; i < 3; ++i) {
        // Full cover, 255, leaves 255 * pixel[i], which gives the colour itself; cover 0 gives
        // 255, white. Black at cover 128 gives 65025 - 32640 = 32385, so 127.
        const int covered = 255 * 255 - pixel[3] * (255 - pixel[i]);
        to[i] = static_cast<png_byte>((covered + 127) / 255);
    }
}

void setColours(const Decoder &file, NewPicture &picture) {
    // Stay null and 0 if the file lacks the part, since the library then doesn't touch them.
    png_colorp colours = nullptr;
    png_bytep covers = nullptr;
    int count = 0, covering = 0;
    png_get_PLTE(file.png, file.info, &colours, &count);
    png_get_tRNS(file.png, file.info, &covers, &covering, nullptr);
    for (int i = 0; i < count; ++i) {
        // The list of covers may be shorter than the table; the colours behind its end cover
        // fully.
        const png_byte pixel[] = {colours[i].blue, colours[i].green, colours[i].red,
                                  i < covering ? covers[i] : png_byte{255}};
        png_byte colour[3];
        copyOntoWhite(pixel, colour);
        picture.setColour(static_cast<size_t>(i), platform::RGB(colour[2], colour[1], colour[0]));
    }
}

NewPicture read(std::span<const std::byte> bytes, bool forBook) {
    Decoder file(bytes);
    png_uint_32 width = 0, height = 0;
    int depth = 0, kind = 0;
    bool hasTable = false, isTransparent = false, isGrey = false;
    file.run([&] {
        // Leaves the colours not yet multiplied by their cover, as copyOntoWhite() expects them.
        png_set_alpha_mode(file.png, PNG_ALPHA_PNG, PNG_DEFAULT_sRGB);
        png_read_info(file.png, file.info);
        png_get_IHDR(file.png, file.info, &width, &height, &depth, &kind, nullptr, nullptr, nullptr);
        hasTable = kind == PNG_COLOR_TYPE_PALETTE;
        // Transparency in a table isn't counted: setColours() mixes it into the colours, and the
        // pixels stay indexes.
        isTransparent =
            !hasTable && (kind & PNG_COLOR_MASK_ALPHA || png_get_valid(file.png, file.info, PNG_INFO_tRNS));
        isGrey = kind == PNG_COLOR_TYPE_GRAY && !isTransparent;
        if (hasTable) {
            // One index in each byte, even if the file packs several.
            png_set_packing(file.png);
        } else {
            // Brings greys of few bits to 8 and turns a transparent colour into a fourth byte; 16
            // bits are then cut to 8.
            png_set_expand(file.png);
            png_set_scale_16(file.png);
            if (!isGrey) png_set_gray_to_rgb(file.png);
            png_set_bgr(file.png);
        }
        png_set_interlace_handling(file.png);
        // Only now do the settings above hold for the rows, so it comes after them.
        png_read_update_info(file.png, file.info);
    });
    // Has to agree with the form chosen above, since the library writes straight into these rows:
    // 1 byte a pixel for a table or greys, 3 for colours.
    NewPicture picture(width, height, hasTable || isGrey ? 8 : 24, forBook);
    // Comes after the picture, whose constructor has refused sizes that are too large. Like `rows`
    // it stands outside run(), because a jump would skip its destructor.
    std::vector<png_byte> pixels(isTransparent ? size_t{4} * width * height : 0);
    std::vector<png_bytep> rows;
    for (png_uint_32 y = 0; y < height; ++y)
        rows.push_back(isTransparent ? &pixels[size_t{4} * width * y] : picture.row(y));
    file.run([&] { png_read_image(file.png, rows.data()); });

    if (hasTable) setColours(file, picture);
    if (isGrey) picture.setGreys();
    // Four bytes become three: the pixel at x = 2 goes from byte 8 to byte 6.
    if (isTransparent)
        for (png_uint_32 y = 0; y < height; ++y)
            for (png_uint_32 x = 0; x < width; ++x) copyOntoWhite(rows[y] + 4 * x, picture.row(y) + 3 * x);
    return picture;
}

} // namespace

ReadPicture readPng(std::span<const std::byte> file, bool forBook) {
    return attempt([&] { return read(file, forBook); });
}

} // namespace graphics
