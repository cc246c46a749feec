// Pictures from files of all kinds. Each reader takes the bytes of a file, believes nothing in it, and gives
// a picture in one piece as all programs here know it (platform/bitmaps.h): a header of 40 bytes, the
// colours, the rows.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace graphics {

namespace pictureError { // numbers of texts (data/texts.tsv, block bmp)
inline constexpr uint16_t tooLarge = 10107, noFile = 12001, unreadable = 12002, noPicture = 12003;
}

struct ReadPicture {
    std::vector<std::byte> dib; // empty when there is an error
    uint16_t error = 0;
    bool isUnknownKind = false; // the file may be sound, but nobody here reads such ones
};

// An unpacked picture of this size is refused. For a book it is read at a half, a quarter or an eighth of its
// width and height instead.
inline constexpr uint64_t largestPicture = 0x1000000;

ReadPicture readBitmapFile(std::span<const std::byte> file);
// What follows the first 14 bytes of such a file, as the clipboard and scripts have it: the rows stand behind
// the colours.
ReadPicture readPackedDib(std::span<const std::byte> packed);
// Of an animation the first picture. In a book white shines through what is transparent; the display shows
// the colour that is there.
ReadPicture readGif(std::span<const std::byte> file, bool forBook);
ReadPicture readPcx(std::span<const std::byte> file, bool forBook);
ReadPicture readTiff(std::span<const std::byte> file, bool forBook);
// White shines through what is transparent.
ReadPicture readPng(std::span<const std::byte> file, bool forBook);
// Upright, however the camera was held.
ReadPicture readJpeg(std::span<const std::byte> file, bool forBook);

} // namespace graphics
