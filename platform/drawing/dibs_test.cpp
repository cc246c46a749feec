/*
 * Feeds device independent bitmaps, built byte by byte in memory, to the drawing calls and
 * compares the canvas's text, a letter for each pixel, with what is expected. infoOf and
 * maskedInfo make the header with its table or masks, bytesOf the pixels. Several tests take a
 * picture two ways, straight from its bytes and through a bitmap or a second canvas, so that the
 * ways check each other. The last one feeds damaged input and compares nothing.
 */
#include "platform/drawing/canvas.h"

#include <cstring>
#include <random>

namespace platform {
namespace {

class Dibs : public MachineTest {};

std::vector<std::byte> bytesOf(std::initializer_list<int> values) {
    std::vector<std::byte> bytes;
    for (const int value : values) bytes.push_back(static_cast<std::byte>(value));
    return bytes;
}

// Header and table: black, red, green, blue, white.
std::vector<std::byte> infoOf(int width, int height, int bits, uint32_t compression = BI_RGB) {
    BITMAPINFOHEADER header;
    header.biWidth = width;
    header.biHeight = height;
    header.biBitCount = static_cast<uint16_t>(bits);
    header.biCompression = compression;
    // Up to 8 bits all five entries are stored, though pixels of 1 bit reach just the first two;
    // above that, pixels hold their own colours.
    header.biClrUsed = bits > 8 ? 0 : 5;
    // An entry is blue, green, red and a spare byte, so {0, 0, 255, 0} is red.
    const RGBQUAD table[] = {
        {0, 0, 0, 0}, {0, 0, 255, 0}, {0, 255, 0, 0}, {255, 0, 0, 0}, {255, 255, 255, 0}};
    std::vector<std::byte> info(sizeof header + (bits > 8 ? 0 : sizeof table));
    std::memcpy(info.data(), &header, sizeof header);
    if (bits <= 8) std::memcpy(info.data() + sizeof header, table, sizeof table);
    return info;
}

// The same with the masks of red, green and blue, in a header of this length or behind a short one.
std::vector<std::byte> maskedInfo(int width, int height, int bits, std::array<uint32_t, 3> masks,
                                  uint32_t length) {
    std::vector<std::byte> info = infoOf(width, height, bits, BI_BITFIELDS);
    // Behind a header of 40 bytes the masks make 52 in all; a length of 124 already takes them in
    // at offset 40.
    info.resize(std::max<size_t>(length, info.size() + sizeof masks));
    std::memcpy(info.data(), &length, sizeof length);
    std::memcpy(info.data() + sizeof(BITMAPINFOHEADER), masks.data(), sizeof masks);
    return info;
}

// In the expected text # is black and . is white. Stored rows fill up to four bytes and begin with
// the bottom one unless the height is negative: 0x12, 0x30 holds colours 1, 2, 3 of the bottom
// row, rgb, and 0x32, 0x10 the top row, bgr.
TEST_F(Dibs, DrawnFromEveryForm) {
    // In the row with a jump, 3, 1 sets three red pixels; 0, 2, 1, 0 moves one pixel right, which
    // leaves it black; 2, 2 sets two green ones; 0, 0 ends the row and 0, 4 announces four single
    // pixels. With 4 bits a run alternates between two colours, so 3, 0x12 gives rgr.
    const struct {
        const char *what;
        std::vector<std::byte> info, bits;
        const char *pixels;
    } rows[] = {
        {"4 bits, bottom up", infoOf(3, 2, 4), bytesOf({0x12, 0x30, 0, 0, 0x32, 0x10, 0, 0}), "bgr\nrgb\n"},
        {"8 bits, top down", infoOf(3, -2, 8), bytesOf({1, 2, 3, 0, 3, 2, 1, 0}), "rgb\nbgr\n"},
        {"beyond the table is black", infoOf(2, 1, 8), bytesOf({200, 4, 0, 0}), "#.\n"},
        {"24 bits", infoOf(1, 2, 24), bytesOf({0, 0, 255, 0, 255, 0, 0, 0}), "b\nr\n"},
        {"32 bits", infoOf(2, 1, 32), bytesOf({0, 0, 255, 9, 255, 0, 0, 255}), "rb\n"},
        {"32 bits in another order", maskedInfo(2, 1, 32, {0xFF, 0xFF00, 0xFF0000}, 124),
         bytesOf({255, 0, 0, 0, 255, 255, 255, 0}), "r.\n"},
        {"16 bits", infoOf(3, 1, 16), bytesOf({0x00, 0x7C, 0xE0, 0x03, 0xFF, 0x7F, 0, 0}), "rg.\n"},
        {"16 bits with masks", maskedInfo(2, -1, 16, {0xF800, 0x07E0, 0x001F}, 40),
         bytesOf({0xE0, 0x07, 0x1F, 0x00}), "gb\n"},
        {"run lengths, with a jump and single pixels", infoOf(6, 2, 8, BI_RLE8),
         bytesOf({3, 1, 0, 2, 1, 0, 2, 2, 0, 0, 0, 4, 3, 3, 2, 2, 0, 1}), "bbgg##\nrrr#gg\n"},
        {"run lengths of 4 bits", infoOf(6, 1, 4, BI_RLE4), bytesOf({3, 0x12, 0, 3, 0x31, 0x20, 0, 1}),
         "rgrbrg\n"},
        {"runs never leave the rows", infoOf(2, 1, 8, BI_RLE8), bytesOf({255, 3, 255, 2, 0, 2, 9, 9, 9, 1}),
         "bb\n"},
        {"nor when they never end", infoOf(2, 1, 8, BI_RLE8),
         std::vector<std::byte>(18 << 20, std::byte{255}), "##\n"},
    };
    for (const auto &row : rows) {
        const std::string_view pixels = row.pixels;
        // The size comes from the text, as the header's height may be negative: the first line end
        // stands at the width.
        const int width = static_cast<int>(pixels.find('\n'));
        const int height = static_cast<int>(std::count(pixels.begin(), pixels.end(), '\n'));
        Canvas canvas({width, height});
        EXPECT_EQ(StretchDIBits(canvas.context, 0, 0, width, height, 0, 0, width, height, row.bits, row.info,
                                DIB_RGB_COLORS, SRCCOPY),
                  height);
        EXPECT_EQ(canvas.text(), pixels) << row.what;
        const Bitmap bitmap =
            CreateDIBitmap(canvas.context, row.info, CBM_INIT, row.bits, row.info, DIB_RGB_COLORS);
        // White wipes out the first drawing, so the second comparison depends on what comes
        // through the bitmap.
        PatBlt(canvas.context, 0, 0, width, height, WHITENESS);
        const DeviceContext memory = CreateCompatibleDC();
        SelectObject(memory, bitmap);
        BitBlt(canvas.context, 0, 0, width, height, memory, 0, 0, SRCCOPY);
        EXPECT_EQ(canvas.text(), pixels) << row.what;
        DeleteDC(memory);
    }
}

TEST_F(Dibs, PartsOfAPictureThatStandsBottomUp) {
    // Rows from the top: r g b .
    const std::vector<std::byte> info = infoOf(1, 4, 8),
                                 bits = bytesOf({4, 0, 0, 0, 3, 0, 0, 0, 2, 0, 0, 0, 1, 0, 0, 0});
    Canvas canvas({1, 4});
    // The source's y counts from the bottom: 2 skips the white and the blue row and leaves red and
    // green.
    StretchDIBits(canvas.context, 0, 0, 1, 2, 0, 2, 1, 2, bits, info, DIB_RGB_COLORS, SRCCOPY);
    EXPECT_EQ(canvas.text(), "r\ng\n.\n.\n") << "the top two rows begin at height - 2";
    SetStretchBltMode(canvas.context, COLORONCOLOR);
    IntersectClipRect(canvas.context, 0, 1, 1, 3); // only these rows are read
    // Two rows stretch to four, b b . ., but the clip lets just rows 1 and 2 through, so row 0
    // keeps its red.
    StretchDIBits(canvas.context, 0, 0, 1, 4, 0, 0, 1, 2, bits, info, DIB_RGB_COLORS, SRCCOPY);
    EXPECT_EQ(canvas.text(), "r\nb\n.\n.\n");
}

TEST_F(Dibs, BitmapsReadOutInAnyDepth) {
    Canvas canvas({4, 2});
    canvas.set("rg.#\nb.rg\n");
    for (const int bits : {1, 4, 8, 24}) {
        std::vector<std::byte> info(sizeof(BITMAPINFOHEADER) + 256 * sizeof(RGBQUAD));
        BITMAPINFOHEADER header;
        header.biBitCount = static_cast<uint16_t>(bits);
        std::memcpy(info.data(), &header, sizeof header);
        // Without room for pixels the call fills in the header, whose biSizeImage then sizes the
        // buffer.
        EXPECT_EQ(GetDIBits(canvas.context, canvas.bitmap, 0, 2, {}, info, DIB_RGB_COLORS), 2);
        std::memcpy(&header, info.data(), sizeof header);
        EXPECT_EQ(header.biWidth, 4);
        // Four pixels take 1, 2 or 4 bytes at 1, 4 or 8 bits, filled up to 4, and 12 bytes at 24
        // bits; two rows make 8 or 24.
        EXPECT_EQ(header.biSizeImage, bits == 24 ? 24u : 8u);
        std::vector<std::byte> pixels(header.biSizeImage);
        EXPECT_EQ(GetDIBits(canvas.context, canvas.bitmap, 0, 2, pixels, info, DIB_RGB_COLORS), 2);
        Canvas copy({4, 2});
        EXPECT_EQ(SetDIBits(copy.context, copy.bitmap, 0, 2, pixels, info, DIB_RGB_COLORS), 2);
        EXPECT_EQ(copy.text(), bits == 1 ? "##.#\n#.##\n" : "rg.#\nb.rg\n") << bits;
        // Row 1 from the bottom is the top one, and the pixels begin with the bottom row, so the
        // top becomes a copy of it.
        EXPECT_EQ(SetDIBits(copy.context, copy.bitmap, 1, 1, pixels, info, DIB_RGB_COLORS), 1);
        EXPECT_EQ(copy.text(), bits == 1 ? "#.##\n#.##\n" : "b.rg\nb.rg\n") << "one row, stored second";
    }
}

TEST_F(Dibs, APageFromAScannerInASmallPlace) {
    // More pixels than are read at once, in two colours: red on white.
    constexpr int width = 3001, height = 2999, stride = 376;
    std::vector<std::byte> info = infoOf(width, height, 1), bits(stride * height);
    // Colour 0 turns from black to white and colour 1 stays red, so a set bit is a red pixel.
    std::memset(info.data() + sizeof(BITMAPINFOHEADER), 0xFF, 3);
    std::mt19937 random(3);
    // A bit must be set in three random numbers, so about one pixel in eight is red.
    for (std::byte &byte : bits) byte = static_cast<std::byte>(random() & random() & random());
    Canvas canvas({7, 9}), other({7, 9});
    const Bitmap bitmap = CreateDIBitmap(canvas.context, info, CBM_INIT, bits, info, DIB_RGB_COLORS);
    const DeviceContext memory = CreateCompatibleDC();
    SelectObject(memory, bitmap);
    for (const int mode : {STRETCH_ANDSCANS, STRETCH_ORSCANS, STRETCH_DELETESCANS}) {
        SetStretchBltMode(canvas.context, mode);
        SetStretchBltMode(other.context, mode);
        // SRCINVERT combines with what the canvas holds, so each mode builds on the one before, on
        // both canvases alike.
        StretchDIBits(canvas.context, 0, 0, 7, 9, 0, 0, width, height, bits, info, DIB_RGB_COLORS, SRCINVERT);
        StretchBlt(other.context, 0, 0, 7, 9, memory, 0, 0, width, height, SRCINVERT);
        EXPECT_EQ(canvas.text(), other.text()) << mode;
    }
    DeleteDC(memory);
}

TEST_F(Dibs, FewPackedBytesTakeNoMemory) {
    // The bytes 0, 1 just end the picture, while the header asks for 121 million pixels, about 60
    // MB at 4 bits. Both calls must refuse that.
    const std::vector<std::byte> info = infoOf(11000, 11000, 4, BI_RLE4), bits = bytesOf({0, 1});
    Canvas canvas({9, 9});
    EXPECT_FALSE(CreateDIBitmap(canvas.context, info, CBM_INIT, bits, info, DIB_RGB_COLORS));
    EXPECT_EQ(
        StretchDIBits(canvas.context, 0, 0, 9, 9, 0, 0, 11000, 11000, bits, info, DIB_RGB_COLORS, SRCCOPY),
        0);
}

class PaletteDibs : public MachineTest {
protected:
    // The base class needs its options before this body runs, so a lambda prepares them on the
    // way.
    PaletteDibs()
        : MachineTest([] {
              MachineOptions options = testOptions();
              options.format = ScreenFormat::palette;
              return options;
          }()) {}
};

TEST_F(PaletteDibs, SmallTablesHaveTheOrdinaryColours) {
    Canvas canvas({4, 1});
    canvas.set("r.#b");
    std::vector<std::byte> info = infoOf(4, 1, 1), pixels(4);
    info.resize(sizeof(BITMAPINFOHEADER) + 16 * sizeof(RGBQUAD));
    for (const auto &[depth, text] : {std::pair{1, "#.##\n"}, {4, "r.#b\n"}}) {
        // A new header each time drops what infoOf or the last GetDIBits wrote, such as the count
        // of five colours.
        BITMAPINFOHEADER header;
        header.biWidth = 4;
        header.biHeight = 1;
        header.biBitCount = static_cast<uint16_t>(depth);
        std::memcpy(info.data(), &header, sizeof header);
        EXPECT_EQ(GetDIBits(canvas.context, canvas.bitmap, 0, 1, pixels, info, DIB_RGB_COLORS), 1);
        Canvas copy({4, 1});
        SetDIBits(copy.context, copy.bitmap, 0, 1, pixels, info, DIB_RGB_COLORS);
        EXPECT_EQ(copy.text(), text) << depth;
    }
}

TEST_F(Dibs, CallersRows) {
    // Rows fill up to two bytes here, not four: nine pixels take 0xFF, 0x80, and in the second row
    // just the eighth pixel is set.
    const Bitmap mono = CreateBitmap(9, 2, 1, 1, bytesOf({0xFF, 0x80, 0x01, 0x00}));
    std::vector<std::byte> read(4);
    EXPECT_EQ(GetBitmapBits(mono, read), 4);
    EXPECT_EQ(read, bytesOf({0xFF, 0x80, 0x01, 0x00}));
    const Bitmap colour = CreateBitmap(1, 1, 1, 24, bytesOf({1, 2, 3, 0}));
    EXPECT_EQ(GetBitmapBits(colour, read), 4);
    EXPECT_EQ(read, bytesOf({1, 2, 3, 0}));
    EXPECT_EQ(SetBitmapBits(colour, bytesOf({9})), 1);
    EXPECT_FALSE(CreateBitmap(1, 1, 1, 8)) << "neither two colours nor the display's format";
    // In two colours this would need just 4096 bytes, so it is the width that is refused.
    EXPECT_FALSE(CreateBitmap(32768, 1, 1, 1));
    EXPECT_FALSE(CreateBitmap(30000, 30000, 1, 24)) << "more than one picture may take";
}

// The calls only have to return, whatever they are given; the fixed seed lets a failing round be
// repeated.
TEST_F(Dibs, DamagedPicturesAreRefusedOrCut) {
    Canvas canvas({20, 20});
    std::mt19937 random(5);
    for (int round = 0; round < 4000; ++round) {
        static constexpr int depths[] = {1, 4, 8, 24, 16, 32};
        const int bits = depths[random() % 6];
        const uint32_t compression = random() % 2 ? (bits == 4    ? BI_RLE4
                                                     : bits == 8  ? BI_RLE8
                                                     : bits != 24 ? BI_BITFIELDS
                                                                  : BI_RGB)
                                                  : BI_RGB;
        std::vector<std::byte> info = infoOf(1 + random() % 40, 1 + random() % 40, bits, compression);
        if (random() % 4 == 0) {
            // The first byte belongs to the header's length, so lengths of 40 to 139 meet buffers
            // of 40 to 239 bytes, and a header may claim more than there is.
            info.resize(random() % 200 + 40);
            info[0] = static_cast<std::byte>(40 + random() % 100);
        }
        for (int i = random() % 3; i > 0; --i)
            info[random() % info.size()] = static_cast<std::byte>(random());
        // Half of the rounds may lose their end, but the cut is less than the size, so at least
        // one byte stays.
        info.resize(info.size() - random() % 2 * (random() % info.size()));
        std::vector<std::byte> pixels(random() % 3000);
        for (std::byte &byte : pixels) byte = static_cast<std::byte>(random() % 4 ? random() % 20 : random());
        StretchDIBits(canvas.context, 0, 0, 20, 20, 0, 0, 30, 30, pixels, info, random() % 2, SRCCOPY);
        DeleteObject(CreateDIBitmap(canvas.context, info, CBM_INIT, pixels, info, random() % 2));
        DeleteObject(CreateDIBPatternBrush(info, random() % 2));
        // Starts and counts run from -3 to 26 against 20 rows, so they fall before, across and
        // beyond the bitmap.
        GetDIBits(canvas.context, canvas.bitmap, random() % 30 - 3, random() % 30 - 3, pixels, info,
                  random() % 2);
        SetDIBits(canvas.context, canvas.bitmap, random() % 30 - 3, random() % 30 - 3, pixels, info,
                  random() % 2);
    }
}

} // namespace
} // namespace platform
