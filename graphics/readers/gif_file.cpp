// The first picture of a GIF file.
#include "graphics/readers/new_picture.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include <gif_lib.h>

namespace graphics {
namespace {

// What the library hasn't fetched yet. The library reads through the same span that skipZeros()
// shortens, so zeros skipped here never reach it.
struct Unread {
    std::span<const std::byte> bytes;

    static int read(GifFileType *gif, GifByteType *to, int wanted) {
        std::span<const std::byte> &rest = static_cast<Unread *>(gif->UserData)->bytes;
        // At the end of the file the library gets fewer bytes than it wanted, and takes the short
        // count as a failure.
        const size_t count = std::min(static_cast<size_t>(wanted), rest.size());
        std::memcpy(to, rest.data(), count);
        rest = rest.subspan(count);
        return static_cast<int>(count);
    }
    // Some programs leave zeros between the blocks.
    void skipZeros() {
        while (!bytes.empty() && bytes.front() == std::byte{0}) bytes = bytes.subspan(1);
    }
};

// Keeps the transparent colour of the next picture if it tells one.
void readExtension(GifFileType *gif, int &transparent) {
    int kind = 0;
    GifByteType *block = nullptr;
    require(DGifGetExtension(gif, &kind, &block) == GIF_OK);
    GraphicsControlBlock control;
    // A block of the wrong length is refused by the library and leaves `transparent` as it was. A
    // valid one without transparency sets it back to NO_TRANSPARENT_COLOR.
    if (kind == GRAPHICS_EXT_FUNC_CODE && block &&
        DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK) // the length stands in front
        transparent = control.TransparentColor;
    while (block) require(DGifGetExtensionNext(gif, &block) == GIF_OK);
}

// Answers its transparent colour.
int findPicture(GifFileType *gif, Unread &unread) {
    // Kept from one record to the next, because the extension with the transparent colour stands
    // before the picture it belongs to.
    for (int transparent = NO_TRANSPARENT_COLOR;;) {
        GifRecordType kind = UNDEFINED_RECORD_TYPE;
        // A zero begins no record, so the library would fail on it.
        unread.skipZeros();
        require(DGifGetRecordType(gif, &kind) == GIF_OK);
        require(kind != TERMINATE_RECORD_TYPE, pictureError::noPicture);
        if (kind == IMAGE_DESC_RECORD_TYPE) return transparent;
        readExtension(gif, transparent);
    }
}

// The rows of an interlaced picture come in four turns, each of which fills the gaps of those before.
template<class Visit>
void eachRow(const GifImageDesc &image, Visit visit) {
    struct Turn {
        int first, step;
    };
    // With 10 rows the turns give 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9: each row once.
    constexpr Turn interlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}}, inOrder[] = {{0, 1}};
    for (const Turn &turn : image.Interlace ? std::span<const Turn>(interlaced) : inOrder)
        for (int y = turn.first; y < image.Height; y += turn.step) visit(y);
}

NewPicture read(std::span<const std::byte> file, bool forBook) {
    // Has to outlive `gif`, which keeps a pointer to it; being declared first, it is destroyed
    // last.
    Unread unread{file};
    int error = 0;
    const auto close = [](GifFileType *gif) { DGifCloseFile(gif, nullptr); };
    // Closes the file also when a require() below throws. After a failed opening the pointer is
    // null and nothing is closed.
    const std::unique_ptr<GifFileType, decltype(close)> gif(DGifOpen(&unread, Unread::read, &error));
    require(gif != nullptr);
    const int transparent = findPicture(gif.get(), unread);
    require(DGifGetImageDesc(gif.get()) == GIF_OK);

    const GifImageDesc &image = gif->Image;
    // The picture's own colours go before those shared by the whole file.
    const ColorMapObject *const colours = image.ColorMap ? image.ColorMap : gif->SColorMap;
    require(colours != nullptr, pictureError::noPicture);
    // Always 8 bits, since the library gives a byte for each pixel however few colours there are.
    // Indexes beyond the table show black.
    NewPicture picture(image.Width, image.Height, 8, forBook);
    for (int i = 0; i < colours->ColorCount; ++i) {
        const GifColorType &colour = colours->Colors[i];
        picture.setColour(static_cast<size_t>(i), platform::RGB(colour.Red, colour.Green, colour.Blue));
    }
    // Only after the loop, which would otherwise put the file's colour back.
    if (forBook && transparent != NO_TRANSPARENT_COLOR)
        picture.setColour(static_cast<size_t>(transparent), platform::RGB(255, 255, 255));
    // Lines come in the order of the file, and eachRow() tells where each belongs.
    eachRow(image, [&](int y) { require(DGifGetLine(gif.get(), picture.row(y), image.Width) == GIF_OK); });
    return picture;
}

} // namespace

ReadPicture readGif(std::span<const std::byte> file, bool forBook) {
    return attempt([&] { return read(file, forBook); });
}

} // namespace graphics
