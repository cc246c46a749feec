// Cursors and icons. Their resources are the files as they are: a list of images in several sizes and
// colours.
#include "platform/images.h"
#include "data/stored.h"
#include "filters/filters.h"
#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/messages.h"
#include "platform/metrics.h"

#include <algorithm>
#include <cstring>

namespace filters {
namespace {

struct FileHeader {
    data::Stored<uint16_t> reserved, kind, count;
};
constexpr uint16_t iconFile = 1, cursorFile = 2;

struct ImageEntry {
    uint8_t width, height, colours, reserved;
    data::Stored<uint16_t> hotX, hotY; // in an icon: planes and bits a pixel
    data::Stored<uint32_t> size, offset;
};
// Both records are laid directly over the bytes of a file, so padding would shift the fields
// behind it.
static_assert(sizeof(FileHeader) == 6 && sizeof(ImageEntry) == 16);

std::span<const ImageEntry> entriesOf(View file, uint16_t kind) {
    const auto *const header = recordAt<FileHeader>(file, 0);
    if (!header || header->reserved || header->kind != kind) return {};
    // recordAt has shown that the header is there, so the subtraction can't wrap. A file of 38
    // bytes has room for two entries; a count of three gives an empty list.
    const size_t room = (file.size() - sizeof(FileHeader)) / sizeof(ImageEntry);
    if (header->count > room) return {};
    return {reinterpret_cast<const ImageEntry *>(file.data() + sizeof(FileHeader)), header->count};
}

View imageAt(View file, const ImageEntry &entry) {
    // The offset is checked first so that the subtraction can't wrap; adding offset and size
    // instead could overflow 32 bits.
    if (entry.offset > file.size() || entry.size > file.size() - entry.offset) return {};
    return file.subspan(entry.offset, entry.size);
}

// The size that the image itself tells; its rows are followed by those of a mask.
platform::Size sizeOf(View image) {
    // Halving leaves the picture: an icon of 32 by 32 tells a height of 64. A missing header or
    // one of another size gives the empty size, which isUsable refuses.
    const auto *const header = recordAt<platform::BITMAPINFOHEADER>(image, 0);
    return header && header->biSize == sizeof *header ? platform::Size{header->biWidth, header->biHeight / 2}
                                                      : platform::Size{};
}

// Goes by the size in the image, not by the one in the entry. Width and height are checked one by
// one, so 16 by 32 passes too.
bool isUsable(View file, const ImageEntry &entry, uint16_t kind) {
    const platform::Size size = sizeOf(imageAt(file, entry));
    const auto isAllowed = [&](int length) {
        return length == 16 || length == 32 || (kind == iconFile && length == 64);
    };
    return isAllowed(size.width) && isAllowed(size.height);
}

template<uint16_t kind>
std::optional<Bytes> fromFile(Bytes file) {
    const auto entries = entriesOf(file, kind);
    const auto isWhole = [&](const ImageEntry &entry) { return !imageAt(file, entry).empty(); };
    // Each entry must have its bytes inside the file, but only the first must be usable; that is
    // enough for choose to find an image later.
    if (entries.empty() || !std::ranges::all_of(entries, isWhole) || !isUsable(file, entries[0], kind))
        return std::nullopt;
    return file;
}

// The image in the system's size, of icons the one in the display's colours if there is any; else the last
// one.
const ImageEntry *choose(View file, uint16_t kind) {
    const bool isIcon = kind == iconFile;
    const int width = platform::GetSystemMetrics(isIcon ? platform::SM_CXICON : platform::SM_CXCURSOR),
              height = platform::GetSystemMetrics(isIcon ? platform::SM_CYICON : platform::SM_CYCURSOR);
    const platform::DeviceContext display = platform::CreateIC("DISPLAY");
    const int colours = isIcon ? platform::GetDeviceCaps(display, platform::NUMCOLORS) : 0;
    platform::DeleteDC(display);
    const ImageEntry *last = nullptr, *fitting = nullptr;
    for (const ImageEntry &entry : entriesOf(file, kind)) {
        if (!isUsable(file, entry, kind)) continue;
        last = &entry;
        if (entry.width != width || entry.height != height) continue;
        // Later images of the right size replace earlier ones until the colours match too. If the
        // display has 16 colours and the list has fitting icons of 2 and 16, the search ends at
        // the second; for cursors the first fitting one ends it.
        fitting = &entry;
        if (!isIcon || entry.colours == colours) break;
    }
    return fitting ? fitting : last;
}

template<uint16_t kind>
int64_t makeObject(View file) {
    const ImageEntry *const entry = choose(file, kind);
    if (!entry) return 0;
    const View image = imageAt(file, *entry);
    if (kind == iconFile) return platform::createIcon(image).number();
    // A cursor is handed on with its hot spot in front of the image. One copy of 4 bytes takes
    // hotX and hotY together, which relies on their lying side by side in ImageEntry.
    Bytes withHotSpot(sizeof(ImageEntry::hotX) + sizeof(ImageEntry::hotY));
    std::memcpy(withHotSpot.data(), &entry->hotX, withHotSpot.size());
    withHotSpot.insert(withHotSpot.end(), image.begin(), image.end());
    return platform::createCursor(withHotSpot).number();
}

template<uint16_t kind>
int64_t query(View file, uint16_t code) {
    namespace ask = engine::filterQuery;
    const ImageEntry *const entry = choose(file, kind);
    if (!entry) return 0;
    switch (code) {
    case ask::extent: return platform::pack(32, 32);
    case ask::bitsPerPixel:
        // The header can be used without a test for null: choose returns only entries for which
        // isUsable has already read it.
        return kind == cursorFile
                   ? 1
                   : recordAt<platform::BITMAPINFOHEADER>(imageAt(file, *entry), 0)->biBitCount;
    case ask::hotSpot:
        return kind == cursorFile ? int64_t{platform::pack(uint16_t{entry->hotX}, uint16_t{entry->hotY})} : 0;
    }
    return 0;
}

} // namespace

constinit const TypeFilter cursorFilter{.fromFile = fromFile<cursorFile>,
                                        .toFile = asItIs,
                                        .makeObject = makeObject<cursorFile>,
                                        .query = query<cursorFile>};
constinit const TypeFilter iconFilter{.fromFile = fromFile<iconFile>,
                                      .toFile = asItIs,
                                      .makeObject = makeObject<iconFile>,
                                      .query = query<iconFile>};

} // namespace filters
