/*
 * Turns the text of an element into a picture that has been rendered, or into an error.
 * openPicture reads the text as a file once, and then offers the element to the openers in the
 * table, either to the one of the wanted type or to each in turn. Those for files share the
 * contents that were read or the error of reading them; those for memory take the text as a
 * number. An opener only decodes, and the picture counts as opened when render succeeds too.
 */
#include "graphics/device/opening.h"

#include "graphics/readers/picture_file.h"
#include "platform/bitmaps.h"
#include "platform/far_space.h"
#include "platform/files.h"
#include "platform/painting.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>

namespace graphics {
namespace {

using namespace platform;

constexpr uint16_t unknownType = 10032, noPhotoSize = 12014, noPhotoLibrary = 12015;

struct Element {
    std::string_view text;
    std::vector<std::byte> file; // its contents, when it is a file
    uint16_t fileError = 0;

    // Of an element in digits only; else 0.
    uint32_t number() const {
        uint32_t number = 0;
        const char *const end = text.data() + text.size();
        // The digits must reach to the end: "12a" gives 0, and so does an empty text. A number too
        // large for 32 bits leaves the 0 from above unchanged.
        return std::from_chars(text.data(), end, number).ptr == end ? number : 0;
    }
};

// A failure is only noted in the element, since the text may be a number in memory and no file at
// all.
void read(Element &element) {
    OpenFileRecord found;
    const File file = OpenFile(element.text, found, OF_READ | OF_SHARE_DENY_WRITE | OF_SEARCH);
    const int64_t length = FileLength(file);
    if (file == noFile || length < 0) {
        element.fileError = pictureError::noFile;
    } else if (static_cast<uint64_t>(length) >= largestPicture) {
        element.fileError = pictureError::tooLarge;
    } else {
        element.file.resize(static_cast<size_t>(length));
        // An empty file counts as unreadable, and so does one that gives fewer bytes than its
        // length.
        if (!length || _lread(file, element.file.data(), element.file.size()) != length)
            element.fileError = pictureError::unreadable;
    }
    _lclose(file);
}

OpenedPicture shown(ReadPicture read, bool hasPalette = true) {
    if (read.error) return {nullptr, read.error};
    return {graphicFromDib(std::move(read.dib), hasPalette)};
}

// ---- In memory ----

// A copy of its pixels: whoever gave it may delete it at once.
OpenedPicture openBitmap(const Element &element) {
    const uint32_t number = element.number();
    // Handles have 16 bits. A larger number becomes 0 and isn't cut down to the handle of some
    // other bitmap.
    const Bitmap bitmap(static_cast<uint16_t>(number <= 0xFFFF ? number : 0));
    BITMAPINFOHEADER header{.biBitCount = 24};
    const auto info = std::as_writable_bytes(std::span(&header, 1));
    const DeviceContext screen = GetDC({});
    ReadPicture read{{}, pictureError::noFile};
    // Without room for pixels, this call only fills in the header, from which the size of the
    // buffer follows. The second call fetches the rows.
    if (GetDIBits(screen, bitmap, 0, 0, {}, info, DIB_RGB_COLORS))
        read.error = header.biSizeImage < largestPicture ? 0 : pictureError::tooLarge;
    if (!read.error) {
        read.dib.assign(info.begin(), info.end());
        // With 24 bits to a pixel there is no colour table, so the pixels begin right behind the
        // header.
        read.dib.resize(sizeof header + header.biSizeImage);
        GetDIBits(screen, bitmap, 0, header.biHeight, std::span(read.dib).subspan(sizeof header), info,
                  DIB_RGB_COLORS);
    }
    ReleaseDC({}, screen);
    return shown(std::move(read), false);
}

OpenedPicture openAddress(const Element &element) {
    const FarAddress address(element.number());
    const FarSpace &space = farSpace();
    const uint64_t block = space.size(address);
    // The address may point into the middle of a block. 40 bytes into a block of 1000, 960 are
    // left, and no more than these are read.
    const uint64_t begin = address.value - space.start(address).value;
    if (begin >= block) return {nullptr, pictureError::noFile};
    const auto length = static_cast<uint32_t>(std::min<uint64_t>(block - begin, UINT32_MAX));
    const std::byte *const bytes = space.resolve(address, length);
    if (!bytes) return {nullptr, pictureError::noFile};
    return shown(readPackedDib({bytes, length}));
}

// ---- Files ----

template<ReadPicture (*reader)(std::span<const std::byte>, bool forBook)>
OpenedPicture openFile(const Element &element) {
    // The reader is a template argument, so that each instance has the plain signature that the
    // table needs.
    return element.fileError ? OpenedPicture{nullptr, element.fileError} : shown(reader(element.file, false));
}

OpenedPicture openBitmapFile(const Element &element) {
    return element.fileError ? OpenedPicture{nullptr, element.fileError}
                             : shown(readBitmapFile(element.file));
}

OpenedPicture openMetafile(const Element &element) {
    if (element.fileError) return {nullptr, element.fileError};
    const std::shared_ptr<GraphicObject> picture = graphicFromMetafile(element.file);
    return {picture, picture ? uint16_t{0} : pictureError::unreadable};
}

// "D:12;768x512" is a drive, the number of a photograph and its size. The library that reads them is not
// available.
OpenedPicture openPhoto(const Element &element) {
    const std::string_view text = element.text;
    // The digits begin behind "D:" at 2, or behind a single letter at 1. What has no digit there
    // is no photograph and counts as a missing file. Even a complete text ends in an error.
    const size_t number = text.size() > 1 && text[1] == ':' ? 2 : 1;
    if (number >= text.size() || text[number] < '0' || text[number] > '9')
        return {nullptr, pictureError::noFile};
    return {nullptr, text.find(';') == text.npos ? noPhotoSize : noPhotoLibrary};
}

// Without a type, the order here is the order of trying, and the first that can be rendered wins.
constexpr struct {
    std::string_view name;
    OpenedPicture (*open)(const Element &);
} graphicTypeTable[] = {
    {"HBITMAP", openBitmap},      {"LPDIB", openAddress},     {"DIB", openBitmapFile},
    {"GIF", openFile<readGif>},   {"PCX", openFile<readPcx>}, {"TIFF", openFile<readTiff>},
    {"Metafile", openMetafile},   {"PhotoCD", openPhoto},     {"PNG", openFile<readPng>},
    {"JPEG", openFile<readJpeg>},
};

} // namespace

OpenedPicture openPicture(std::string_view text, std::optional<std::string_view> type) {
    Element element{text};
    read(element);
    // This error stays when the type is in no row of the table.
    OpenedPicture opened{nullptr, type ? unknownType : pictureError::noFile};
    for (const auto &[name, open] : graphicTypeTable) {
        if (type && lstrcmpi(name, *type) != 0) continue;
        OpenedPicture tried = open(element);
        if (!tried.error) tried.error = tried.picture->render();
        // The most that any of them has to say: who doesn't know the beginning calls it unreadable.
        const bool saysMore =
            type || opened.error == pictureError::noFile ||
            (opened.error == pictureError::unreadable && tried.error != pictureError::noFile);
        // Without a type, "D:12" with no such file begins with noFile, takes noPhotoSize from
        // PhotoCD, and keeps it when PNG and JPEG answer noFile again.
        if (!tried.error || saysMore) opened = std::move(tried);
        if (!opened.error) return opened;
    }
    // It may still hold a picture that was decoded but couldn't be rendered.
    opened.picture = nullptr;
    return opened;
}

} // namespace graphics
