// The files in samples/ were made by other programs. The first word of a name tells which bitmap file looks
// the same.
#include "graphics/readers/picture_file.h"
#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/drawing_objects.h"
#include "platform/machine_test_fixture.h"

#include <algorithm>
#include <cstdio> // for jpeglib.h
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

#include <jpeglib.h>

namespace graphics {
namespace {

class Readers : public platform::MachineTest {};

using Bytes = std::vector<std::byte>;

Bytes contentOf(const std::filesystem::path &path) {
    std::ifstream file(path, std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}
const std::filesystem::path samples = "graphics/readers/samples";

// The extension picks the reader, dot and lower case included; one that is not listed falls to
// readBitmapFile, whose error then fails the test. The second argument is false, so nothing is
// shrunk or whitened for a book.
ReadPicture read(const std::string &extension, std::span<const std::byte> file) {
    return extension == ".gif"   ? readGif(file, false)
           : extension == ".pcx" ? readPcx(file, false)
           : extension == ".tif" ? readTiff(file, false)
           : extension == ".png" ? readPng(file, false)
           : extension == ".jpg" ? readJpeg(file, false)
                                 : readBitmapFile(file);
}

// The pixels as the display shows them.
Bytes shown(const Bytes &dib) {
    const auto facts = platform::dibFacts(dib);
    // Two pictures that both fail would compare as equal here, so a caller must also check that
    // the result is not empty.
    if (!facts) return {};
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY");
    const auto bits = std::span(dib).subspan(facts->bitsOffset());
    const platform::Bitmap bitmap = platform::CreateDIBitmap(screen, dib, platform::CBM_INIT, bits, dib, 0);
    platform::DeleteDC(screen);
    // Room for 4 bytes a pixel; the display's format may need fewer, and the number of bytes
    // copied then cuts the rest off.
    Bytes pixels(4 * static_cast<size_t>(facts->size.width * facts->size.height));
    pixels.resize(static_cast<size_t>(platform::GetBitmapBits(bitmap, pixels)));
    platform::DeleteObject(bitmap);
    return pixels;
}

// Hands over the name up to its first hyphen, the extension and the content: "sixteen-planes.pcx"
// gives "sixteen". Without a hyphen, find answers npos and substr keeps the whole stem, so
// "two.gif" gives "two".
template<class Visit>
void eachSample(Visit visit) {
    size_t count = 0;
    for (const auto &entry : std::filesystem::directory_iterator(samples)) {
        const std::string name = entry.path().stem();
        SCOPED_TRACE(entry.path().filename());
        visit(name.substr(0, name.find('-')), entry.path().extension(), contentOf(entry.path()));
        ++count;
    }
    // With a directory that is nearly empty the loop would pass without having tested much.
    EXPECT_GT(count, 20u);
}

TEST_F(Readers, ShowWhatOtherProgramsShow) {
    eachSample([](const std::string &like, const std::string &extension, const Bytes &file) {
        // Pixels are compared, not DIB bytes, since two formats may store the same picture with
        // different depths or tables.
        const Bytes expected = shown(readBitmapFile(contentOf(samples / (like + ".bmp"))).dib);
        const ReadPicture picture = read(extension, file);
        EXPECT_EQ(picture.error, 0);
        EXPECT_FALSE(expected.empty());
        EXPECT_TRUE(shown(picture.dib) == expected);
    });
}

// Whatever comes out is a sound picture, or none with an error.
TEST_F(Readers, DamagedFiles) {
    // A fixed seed makes the same damage in each run, so a failure can be repeated.
    std::minstd_rand random(1);
    eachSample([&](const std::string &, const std::string &extension, const Bytes &file) {
        const auto tryOut = [&](std::span<const std::byte> damaged) {
            const ReadPicture picture = read(extension, damaged);
            // A failed ASSERT leaves just this lambda; the loops below go on with the next damage.
            ASSERT_EQ(picture.dib.empty(), picture.error != 0);
            ASSERT_TRUE(picture.error || platform::dibFacts(picture.dib));
        };
        // Lengths 0 to 16 are all tried, then the step grows by a sixteenth: 160 is followed by
        // 171. That covers the headers closely and long files quickly.
        for (size_t length = 0; length < file.size(); length += 1 + length / 16)
            tryOut(std::span(file).first(length));
        for (int i = 0; i < 100; ++i) {
            Bytes damaged = file;
            // Odd rounds hit the first 64 bytes, where headers lie, and even rounds the whole
            // file. The places may coincide, so up to three bytes change. The file must not be
            // empty, or the remainder would divide by zero.
            for (int changes = 0; changes < 3; ++changes)
                damaged[random() % std::min<size_t>(damaged.size(), i % 2 ? 64 : damaged.size())] =
                    static_cast<std::byte>(random());
            tryOut(damaged);
        }
    });
}

// Needs a picture that was read, with a header of 40 bytes and entries of 4: the facts are used
// without asking whether there are any.
std::vector<platform::RGBQUAD> tableOf(const Bytes &dib) {
    std::vector<platform::RGBQUAD> table(static_cast<size_t>(platform::dibFacts(dib)->colours));
    std::memcpy(table.data(), dib.data() + sizeof(platform::BITMAPINFOHEADER),
                table.size() * sizeof table[0]);
    return table;
}

TEST_F(Readers, ColoursOfPcxFiles) {
    constexpr size_t version = 1, bitsPerPlane = 3, right = 8, planes = 65;
    Bytes sixteen = contentOf(samples / "sixteen-planes.pcx");
    sixteen[version] = std::byte{3}; // its own colours count from version 5 on
    // Entry 14 of the usual sixteen colours is yellow: full red and no blue.
    EXPECT_EQ(tableOf(readPcx(sixteen, false).dib)[14].rgbRed, 255);
    EXPECT_EQ(tableOf(readPcx(sixteen, false).dib)[14].rgbBlue, 0);

    Bytes many = contentOf(samples / "many.pcx");
    // The table at the end is one mark and 256 entries of 3 bytes, hence 769 from the end.
    many[many.size() - 769] = std::byte{0}; // without the mark of a table at the end those in front count
    // The table in front starts at byte 16 of the header and has 16 entries, so entry 0 takes its
    // red from there and entry 200 stays black.
    EXPECT_EQ(tableOf(readPcx(many, false).dib)[0].rgbRed, std::to_integer<uint8_t>(many[16]));
    EXPECT_EQ(tableOf(readPcx(many, false).dib)[200].rgbRed, 0);

    // Four pixels in each byte: 0, 1, 2, 3.
    Bytes four(sixteen.begin(), sixteen.begin() + 128);
    four[bitsPerPlane] = std::byte{2};
    four[planes] = std::byte{1};
    // Edges are inclusive: from 0 to 3 there are four pixels.
    four[right] = std::byte{3};
    four[10] = std::byte{0}; // one row
    // The two top bits are not both set, so this byte is data and not the length of a run.
    four.push_back(std::byte{0b00011011});
    // The header still has the sample's bytes per line, so zeros follow for the rest of the row.
    four.resize(four.size() + 40);
    const ReadPicture picture = readPcx(four, false);
    ASSERT_EQ(picture.error, 0);
    const std::array<std::byte, 4> expected{std::byte{0}, std::byte{1}, std::byte{2}, std::byte{3}};
    // The 2-bit values come out as one byte for each pixel, and a row of four needs no padding.
    EXPECT_TRUE(std::ranges::equal(std::span(picture.dib).last(4), expected));
}

TEST_F(Readers, ShrinkWhatIsTooLarge) {
    constexpr uint16_t width = 40000, height = 4, lineBytes = width / 8;
    Bytes wide = contentOf(samples / "two.pcx");
    wide.resize(128);
    // Left, top, right and bottom, the last two inclusive, as the header has them from byte 4 on.
    const uint16_t edges[] = {0, 0, width - 1, height - 1};
    std::memcpy(&wide[4], edges, sizeof edges);
    std::memcpy(&wide[66], &lineBytes, sizeof lineBytes);
    // 4 rows of 5000 bytes in runs of 50 make 400 runs, 100 for each row. Runs 0 to 49 of a row
    // are black and 50 to 99 white; 50 runs of 50 bytes are 20000 pixels, half the width.
    for (int run = 0; run < height * lineBytes / 50; ++run) { // the left half is black, the other white
        wide.push_back(std::byte{0xC0 | 50});
        wide.push_back(run / (lineBytes / 100) % 2 ? std::byte{0xFF} : std::byte{0});
    }
    EXPECT_EQ(readPcx(wide, false).error, pictureError::tooLarge);
    const ReadPicture picture = readPcx(wide, true);
    ASSERT_EQ(picture.error, 0);
    EXPECT_EQ(platform::dibFacts(picture.dib)->size, (platform::Size{width / 2, height / 2}));
    // 20000 pixels of 3 bytes are 60000 bytes, a multiple of 4, so there is no padding. The edge
    // between black and white falls between two merged pixels, so no grey appears and both halves
    // count 30000 equal bytes.
    const std::span<const std::byte> lastRow = std::span(picture.dib).last(3 * width / 2);
    EXPECT_EQ(std::ranges::count(lastRow.first(lastRow.size() / 2), std::byte{0}), 3 * width / 4);
    EXPECT_EQ(std::ranges::count(lastRow.last(lastRow.size() / 2), std::byte{0xFF}), 3 * width / 4);
}

Bytes greyJpeg(unsigned width, unsigned height) {
    jpeg_compress_struct info;
    jpeg_error_mgr errors;
    // The error manager must be in place before jpeg_create_compress, which already reports
    // through it.
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    unsigned char *bytes = nullptr;
    unsigned long length = 0;
    // The library allocates the buffer itself and sets both variables at the end; destroying the
    // compressor does not free it, so it is copied and then freed below.
    jpeg_mem_dest(&info, &bytes, &length);
    info.image_width = width;
    info.image_height = height;
    info.input_components = 1;
    info.in_color_space = JCS_GRAYSCALE;
    // The defaults depend on in_color_space, which therefore has to be set first.
    jpeg_set_defaults(&info);
    jpeg_start_compress(&info, TRUE);
    std::vector<uint8_t> row(width, 100);
    // jpeg_write_scanlines moves next_scanline on; the same grey row serves for the whole height.
    for (uint8_t *rows = row.data(); info.next_scanline < height;) jpeg_write_scanlines(&info, &rows, 1);
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    const auto file = std::as_bytes(std::span(bytes, length));
    Bytes copy(file.begin(), file.end());
    std::free(bytes);
    return copy;
}

// A page from a scanner.
TEST_F(Readers, AGreyPhotographHasRoomForMorePixels) {
    // About 8.7 million pixels stay as they are; twice the width and height, about 34.8 million,
    // are halved in both directions.
    EXPECT_EQ(platform::dibFacts(readJpeg(greyJpeg(2480, 3508), true).dib)->size,
              (platform::Size{2480, 3508}));
    EXPECT_EQ(platform::dibFacts(readJpeg(greyJpeg(4960, 7016), true).dib)->size,
              (platform::Size{2480, 3508}));
}

TEST_F(Readers, BooksShowWhiteWhereAGifIsTransparent) {
    Bytes gif = contentOf(samples / "two.gif");
    // 13 bytes of header and 6 of colours put the graphic control block at 0x13; its flags at 0x16
    // get the bit for a transparent colour.
    gif[0x16] = std::byte{1}; // colour 0, from now on
    EXPECT_EQ(tableOf(readGif(gif, true).dib)[0].rgbGreen, 255);
    EXPECT_EQ(tableOf(readGif(gif, false).dib)[0].rgbGreen, 0);
}

TEST_F(Readers, RefuseWithTheRightError) {
    const Bytes gif = contentOf(samples / "two.gif");
    Bytes empty(gif.begin(), gif.begin() + 13 + 6); // the colours, then the end
    empty.push_back(std::byte{';'});
    EXPECT_EQ(readGif(empty, false).error, pictureError::noPicture);
    EXPECT_EQ(readGif(contentOf(samples / "two.png"), false).error, pictureError::unreadable);

    // A size that nobody has memory for.
    Bytes tiff = contentOf(samples / "two.tif");
    // Two of the offset's four bytes are enough as long as the sample's directory lies below
    // 65536.
    const uint32_t directory = std::to_integer<uint32_t>(tiff[4]) | std::to_integer<uint32_t>(tiff[5]) << 8;
    const uint32_t side = 60000, kind = 4;
    // The directory begins with a count of 2 bytes, then come entries of 12 bytes, sorted by tag.
    for (const size_t entry : {directory + 2, directory + 14}) { // width and height
        // Type 4 is a number of 32 bits, so all four bytes at entry + 8 count. Even at one bit a
        // pixel, 60000 x 60000 takes 450 million bytes, far above pictureLimit.
        std::memcpy(&tiff[entry + 2], &kind, 2);
        std::memcpy(&tiff[entry + 8], &side, sizeof side);
    }
    EXPECT_EQ(readTiff(tiff, false).error, pictureError::tooLarge);

    // Packed in a way that no reader here knows.
    tiff = contentOf(samples / "two.tif");
    // Tag 0x0103, the compression, with its low byte first.
    const std::byte packing[] = {std::byte{0x03}, std::byte{0x01}};
    const auto entry = std::search(tiff.begin() + directory, tiff.end(), packing, std::end(packing));
    ASSERT_LT(entry, tiff.end() - 12);
    // Half a file is damaged, which must not be reported as an unknown kind.
    EXPECT_FALSE(readTiff(std::span(tiff).first(tiff.size() / 2), false).isUnknownKind);
    // The value stands 8 bytes into the entry; 7 is JPEG, which kindOf does not list.
    entry[8] = std::byte{7};
    EXPECT_TRUE(readTiff(tiff, false).isUnknownKind);
}

} // namespace
} // namespace graphics
