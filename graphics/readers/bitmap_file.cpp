/*
 * Cuts a bitmap held in memory into its header with colours and its rows, and has both made into
 * the form that the program keeps. A whole file tells where its rows begin; a packed one doesn't,
 * so there the place is worked out from the header. Both ways end in read(), which judges kind and
 * size before platform::plainDib() gets the bytes.
 */
#include "graphics/readers/picture_file.h"
#include "platform/bitmaps.h"

#include <cstring>

namespace graphics {
namespace {

#pragma pack(push, 1)
// Without the packing `size` would move from offset 2 to 4, and the copy from the file would fill
// the wrong fields.
struct FileHeader {
    uint16_t signature;
    uint32_t size;
    uint32_t reserved;
    uint32_t bits; // where the rows begin
};
#pragma pack(pop)
static_assert(sizeof(FileHeader) == 14);

// Another system's, which has nothing but its first fields in common with the others.
constexpr uint32_t foreignHeader = 64;

ReadPicture read(std::span<const std::byte> info, std::span<const std::byte> bits) {
    const auto facts = platform::dibFacts(info);
    if (!facts || facts->headerBytes == foreignHeader) return {{}, pictureError::noPicture};
    // Exactly 0x1000000 bytes is already too large.
    if (facts->imageBytes >= largestPicture) return {{}, pictureError::tooLarge};
    ReadPicture picture{platform::plainDib(info, bits)};
    if (picture.dib.empty()) picture.error = pictureError::noPicture;
    return picture;
}

} // namespace

ReadPicture readBitmapFile(std::span<const std::byte> file) {
    constexpr uint16_t signature = 0x4D42;
    FileHeader header;
    if (file.size() < sizeof header) return {{}, pictureError::unreadable};
    std::memcpy(&header, file.data(), sizeof header);
    if (header.signature != signature) return {{}, pictureError::unreadable};
    // Both ends are checked before the file is cut there: an offset below 14 would make subspan()
    // in the next step run past its end.
    if (header.bits < sizeof header || header.bits > file.size()) return {{}, pictureError::noPicture};
    return read(file.first(header.bits).subspan(sizeof header), file.subspan(header.bits));
}

ReadPicture readPackedDib(std::span<const std::byte> packed) {
    const auto facts = platform::dibFacts(packed);
    if (!facts || facts->bitsOffset() > packed.size()) return {{}, pictureError::noPicture};
    return read(packed.first(facts->bitsOffset()), packed.subspan(facts->bitsOffset()));
}

} // namespace graphics
