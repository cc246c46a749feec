/*
 * Takes bitmap files apart and puts them together: file header, info with colours, pixels and a
 * trailer with the key colour. bitmapParts checks a file and finds its pieces, and the other
 * functions build on it; withTrailer writes the changed file. The parts are views into the bytes
 * they were found in, so those bytes must outlive them.
 */
#include "engine/resources/bitmap_data.h"

#include "engine/display/record_styles.h"
#include "engine/resources/resources.h"
#include "engine/status.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

struct FileHeader {
    data::Stored<uint16_t> signature;
    data::Stored<uint32_t> size;
    data::Stored<uint16_t> reserved1, reserved2;
    data::Stored<uint32_t> bits;
};
// The header is copied to and from the file as it stands, so padding between its fields would
// shift everything behind it.
static_assert(sizeof(FileHeader) == 14);
constexpr uint16_t signature = 0x4D42, trailerMark = 256;
constexpr size_t trailerSize = sizeof(data::BitmapTrailer);

std::optional<data::BitmapTrailer> trailerAt(std::span<const std::byte> file, size_t at) {
    data::BitmapTrailer trailer;
    // The first test keeps the subtraction from wrapping below zero when the place lies behind the
    // end.
    if (at > file.size() || file.size() - at < trailerSize) return std::nullopt;
    std::memcpy(&trailer, file.data() + at, trailerSize);
    return trailer.mark == trailerMark ? std::optional(trailer) : std::nullopt;
}

// Packed rows say how long they are, or end where the file does.
size_t packedLength(std::span<const std::byte> info, std::span<const std::byte> rest) {
    platform::BITMAPINFOHEADER header;
    std::memcpy(&header, info.data(), sizeof header);
    // A size of zero means unknown. Then the pixels take all that is left, less a trailer if one
    // stands at the very end.
    if (header.biSizeImage) return header.biSizeImage;
    const bool hasTrailer = rest.size() >= trailerSize && trailerAt(rest, rest.size() - trailerSize);
    return rest.size() - (hasTrailer ? trailerSize : 0);
}

} // namespace

std::optional<BitmapParts> bitmapParts(std::span<const std::byte> file) {
    FileHeader header;
    if (file.size() < sizeof header) return std::nullopt;
    std::memcpy(&header, file.data(), sizeof header);
    // The pixels can't start inside the file header or behind the end of the file.
    if (header.signature != signature || header.bits > file.size() || header.bits < sizeof header)
        return std::nullopt;
    // With pixels at 1078, the info is the 1064 bytes from 14 on: a header of 40 and 256 colours
    // of 4 bytes.
    const auto info = file.subspan(sizeof header, header.bits - sizeof header);
    const auto facts = platform::dibFacts(info);
    if (!facts || info.size() < facts->bitsOffset()) return std::nullopt;
    const auto rest = file.subspan(header.bits);
    const size_t length = facts->isPacked() ? packedLength(info, rest) : facts->imageBytes;
    if (length == 0 || length > rest.size()) return std::nullopt;
    BitmapParts parts{info, rest.first(length), *facts, header.bits + length};
    // Without a trailer the zeros of the default stay, and keyColor() reports a colour that is not
    // used.
    if (const auto trailer = trailerAt(file, parts.end)) {
        parts.trailer = *trailer;
        parts.hasTrailer = true;
    }
    return parts;
}

ResourceBytes bitmapFile(std::span<const std::byte> packed) {
    const auto facts = platform::dibFacts(packed);
    if (!facts) return {};
    FileHeader header{};
    header.signature = signature;
    // An info of 1064 bytes puts the pixels at 14 + 1064 = 1078. The size field stays zero until
    // withTrailer fills it in.
    header.bits = static_cast<uint32_t>(sizeof header + facts->bitsOffset());
    ResourceBytes file(sizeof header + packed.size());
    std::memcpy(file.data(), &header, sizeof header);
    std::ranges::copy(packed, file.begin() + sizeof header);
    // The finished file goes through the same checks as a stored one; if it fails them, the result
    // is empty.
    const auto parts = bitmapParts(file);
    return parts ? withTrailer(file, *parts, {}) : ResourceBytes();
}

Dib dibOf(CallRecord &call, ResourceReference bitmap) {
    const ResourceBytes data = RESMGREXTRACT(call, bitmap);
    const auto parts = data.size() > sizeof(data::ResourceData)
                           ? bitmapParts(std::span(data).subspan(sizeof(data::ResourceData)))
                           : std::nullopt;
    return parts ? DibToInfoHeader(call, parts->info, parts->bits) : Dib();
}

ResourceBytes withTrailer(std::span<const std::byte> file, const BitmapParts &parts,
                          data::BitmapTrailer trailer) {
    trailer.mark = trailerMark;
    // Cuts the file behind its pixels, which drops an old trailer and anything else there. The
    // parts must come from this very file, since their end is a place in it.
    ResourceBytes made(file.begin(), file.begin() + static_cast<ptrdiff_t>(parts.end));
    const auto bytes = std::as_bytes(std::span(&trailer, 1));
    made.insert(made.end(), bytes.begin(), bytes.end());
    reinterpret_cast<FileHeader *>(made.data())->size = static_cast<uint32_t>(made.size());
    return made;
}

KeyColor BitmapParts::keyColor() const {
    return {(trailer.flags & 1) != 0, colorOf(trailer.keyColor)};
}
KeyColor keyColorOf(CallRecord &call, ResourceReference bitmap) {
    if (bitmap.type != resourceType::bitmap) return fail(call, status::unknownProperty), KeyColor();
    const ResourceBytes data = RESMGREXTRACT(call, bitmap);
    if (call.status || data.size() < sizeof(data::ResourceData)) return {};
    const auto parts = bitmapParts(std::span(data).subspan(sizeof(data::ResourceData)));
    return parts ? parts->keyColor() : KeyColor();
}

bool setKeyColor(CallRecord &call, ResourceReference bitmap, KeyColor key) {
    if (bitmap.type != resourceType::bitmap) return fail(call, status::unknownProperty);
    const ResourceBytes data = RESMGREXTRACT(call, bitmap);
    if (call.status || data.size() < sizeof(data::ResourceData)) return false;
    const auto file = std::span(data).subspan(sizeof(data::ResourceData));
    const auto parts = bitmapParts(file);
    if (!parts) return fail(call, status::damaged);
    data::BitmapTrailer trailer = parts->trailer;
    // Changes bit 0 alone: flags of 6 become 7 when the key is used, and 7 becomes 6 when it is
    // not.
    trailer.flags = static_cast<uint16_t>((trailer.flags & ~1) | (key.isUsed ? 1 : 0));
    trailer.keyColor = storedColor(key.color);
    return replaceResource(call, bitmap,
                           resourceBytes(resourceType::bitmap, withTrailer(file, *parts, trailer)));
}

} // namespace engine
