/*
 * Checks the readers of bitmaps against a tiny file built in memory, whose header length can be
 * chosen. One test follows the colours and rows into the result, the other spoils one thing at a
 * time and expects the fitting error.
 */
#include "graphics/readers/picture_file.h"
#include "platform/bitmaps.h"
#include "platform/machine_test_fixture.h"

#include <cstring>
#include <string>

namespace graphics {
namespace {

class BitmapFile : public platform::MachineTest {};

std::vector<std::byte> bytesOf(const std::string &text) {
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}

// Of 2 x 2 pixels in 24 bits, with a header of any length.
std::vector<std::byte> bitmapFile(uint32_t headerLength) {
    platform::BITMAPINFOHEADER header{.biSize = headerLength, .biWidth = 2, .biHeight = 2, .biBitCount = 24};
    // The length is given since the text would otherwise end at its first zero. The offset of the
    // rows stands at byte 10, behind 2 + 4 + 4 bytes.
    std::string file("BM\0\0\0\0\0\0\0\0\0\0\0\0", 14);
    const uint32_t bits = 14 + headerLength;
    std::memcpy(&file[10], &bits, sizeof bits);
    file.append(reinterpret_cast<const char *>(&header), sizeof header);
    // Fills a header longer than 40 bytes with zeros; at 40 the text already has its 54 bytes.
    file.resize(bits);
    return bytesOf(file + std::string("abcdef\0\0ghijkl\0\0", 16));
}

TEST_F(BitmapFile, GivesHeaderColoursAndRows) {
    for (const uint32_t length : {40u, 124u}) {
        const ReadPicture picture = readBitmapFile(bitmapFile(length));
        ASSERT_EQ(picture.error, 0) << length;
        const auto facts = platform::dibFacts(picture.dib);
        ASSERT_TRUE(facts);
        EXPECT_EQ(facts->size, (platform::Size{2, 2}));
        // The result has a header of 40 bytes and no colours, so its rows begin at 40 even if the
        // file's header had 124.
        EXPECT_EQ(std::string(reinterpret_cast<const char *>(&picture.dib[40]), 6), "abcdef");
    }
    const auto file = bitmapFile(40);
    EXPECT_EQ(readPackedDib(std::span(file).subspan(14)).dib, readBitmapFile(file).dib);
}

TEST_F(BitmapFile, IsRefusedWithItsError) {
    auto other = bitmapFile(40);
    other[0] = std::byte{'b'};
    EXPECT_EQ(readBitmapFile(other).error, pictureError::unreadable);
    EXPECT_EQ(readBitmapFile(bytesOf("BM")).error, pictureError::unreadable);
    EXPECT_EQ(readBitmapFile(bitmapFile(64)).error, pictureError::noPicture);

    const auto file = bitmapFile(40);
    // The file has 70 bytes. Up to 53 the rows would begin behind the end; from 54 to 69 they
    // begin in the file but are cut off.
    for (size_t length = 14; length < file.size(); ++length)
        EXPECT_EQ(readBitmapFile(std::span(file).first(length)).error, pictureError::noPicture) << length;

    auto large = bitmapFile(40);
    // A row takes 9000 bytes, so the picture needs 18,000,000, more than 16,777,216. The file
    // still holds only 16 bytes of rows: the size has to be judged before they are missed.
    const int32_t width = 3000, height = 2000;
    std::memcpy(&large[14 + 4], &width, sizeof width);
    std::memcpy(&large[14 + 8], &height, sizeof height);
    EXPECT_EQ(readBitmapFile(large).error, pictureError::tooLarge);
}

} // namespace
} // namespace graphics
