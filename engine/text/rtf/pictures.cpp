#include "engine/text/rtf/pictures.h"

#include "engine/resources/bitmap_data.h"
#include "engine/resources/images.h"
#include "platform/bitmaps.h"
#include "platform/clock.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/machine.h"
#include "platform/memory.h"
#include "platform/metafiles.h"
#include "platform/text.h"
#include "utilities/units.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

using platform::Size;

// Where the whole metafile lies, and how much of it shows from the corner on. In pixels.
struct Frame {
    platform::Point corner;
    Size whole, shown;
};

Frame frameOf(const RtfPicture &picture) {
    const auto number = [&](RtfPicture::Number which) { return int64_t{picture.number[which]}; };
    constexpr int64_t longest = 22 * 1440, inMillimetres = 2540;
    // The size that is wanted, or else that of the metafile, which has hundredths of a millimetre.
    const auto length = [&](RtfPicture::Number goal, RtfPicture::Number own) {
        const int64_t natural = number(own) > 0 ? number(own) : inMillimetres / 4;
        return std::clamp(number(goal) > 0 ? number(goal) : natural * 1440 / inMillimetres, int64_t{1},
                          longest);
    };
    const auto scaled = [&](int64_t units, RtfPicture::Number scale) {
        const int64_t percent = std::clamp(number(scale), int64_t{1}, int64_t{1000});
        return static_cast<int>(std::clamp(units * percent / 100, -longest, longest));
    };
    const auto across = [&](int64_t units) { return utilities::PXTTOCXT(scaled(units, RtfPicture::scaleX)); };
    const auto down = [&](int64_t units) { return utilities::PYTTOCYT(scaled(units, RtfPicture::scaleY)); };
    const int64_t width = length(RtfPicture::goalWidth, RtfPicture::width),
                  height = length(RtfPicture::goalHeight, RtfPicture::height);
    return {{-across(number(RtfPicture::cropLeft)), -down(number(RtfPicture::cropTop))},
            {across(width), down(height)},
            {across(width - number(RtfPicture::cropLeft) - number(RtfPicture::cropRight)),
             down(height - number(RtfPicture::cropTop) - number(RtfPicture::cropBottom))}};
}

// Header and pixels in one piece.
std::vector<std::byte> drawn(platform::Metafile metafile, int mode, const Frame &frame) {
    const platform::DeviceContext screen = platform::CreateIC("DISPLAY"),
                                  canvas = platform::CreateCompatibleDC(screen);
    const platform::Bitmap bitmap =
        platform::CreateCompatibleBitmap(screen, frame.shown.width, frame.shown.height);
    std::vector<std::byte> packed;
    if (bitmap) {
        const platform::Bitmap before = platform::SelectObject(canvas, bitmap);
        platform::PatBlt(canvas, 0, 0, frame.shown.width, frame.shown.height, platform::WHITENESS);
        platform::SetMapMode(canvas, mode);
        platform::SetViewportOrg(canvas, frame.corner.x, frame.corner.y);
        platform::SetViewportExt(canvas, frame.whole.width, frame.whole.height);
        platform::SetStretchBltMode(canvas, platform::COLORONCOLOR);
        platform::PlayMetaFile(canvas, metafile);
        platform::SelectObject(canvas, before);

        platform::BITMAPINFOHEADER header;
        header.biWidth = frame.shown.width;
        header.biHeight = frame.shown.height;
        header.biBitCount = 24;
        const size_t row = (static_cast<size_t>(frame.shown.width) * 3 + 3) / 4 * 4;
        packed.resize(sizeof header + row * static_cast<size_t>(frame.shown.height));
        std::memcpy(packed.data(), &header, sizeof header);
        const auto info = std::span(packed).first(sizeof header),
                   bits = std::span(packed).subspan(sizeof header);
        if (!platform::GetDIBits(canvas, bitmap, 0, frame.shown.height, bits, info, platform::DIB_RGB_COLORS))
            packed.clear();
        platform::DeleteObject(bitmap);
    }
    platform::DeleteDC(canvas);
    platform::DeleteDC(screen);
    return packed;
}

// A graphic that one of the books still has.
std::optional<KeptResource> found(const BookFile &book, const RtfPicture &picture, RtfBooks books) {
    if (!picture.id || picture.type < 0 || !isGraphic(static_cast<uint16_t>(picture.type)))
        return std::nullopt;
    const bool isSameSession = picture.text[RtfPicture::session] == sessionName();
    const BookFile *from = nullptr;
    for (const uint16_t number : openBooks())
        if (isSameSession && picture.text[RtfPicture::bookNumber] == std::to_string(number))
            from = bookByNumber(number);
    const std::string &path = picture.text[RtfPicture::bookName];
    if (!from && !path.empty() && platform::lstrcmpi(path, book.path) == 0) from = &book;
    CallRecord own;
    std::optional<BookToRead> other;
    if (!from && !path.empty() && books == RtfBooks::all) from = other.emplace(own, path).get();
    if (!from) return std::nullopt;
    const KeptResource kept =
        keepResource({static_cast<uint16_t>(picture.type), static_cast<uint16_t>(picture.id), from->number});
    return kept.data.empty() ? std::nullopt : std::optional(kept);
}

} // namespace

std::optional<KeptResource> pictureFrom(const BookFile &book, const RtfPicture &picture, RtfBooks books) {
    if (auto known = found(book, picture, books)) return known;
    const auto bytes = std::as_bytes(std::span(picture.metafile));
    const Frame frame = frameOf(picture);
    const int mode = picture.number[RtfPicture::mode];
    if (bytes.empty() || mode < platform::MM_TEXT || mode > platform::MM_ANISOTROPIC ||
        frame.shown.width <= 0 || frame.shown.height <= 0)
        return std::nullopt;
    const platform::Block block = platform::GlobalAlloc(0, bytes.size());
    if (!block) return std::nullopt;
    std::ranges::copy(bytes, platform::blockBytes(block).begin());
    const platform::Metafile metafile = platform::SetMetaFileBits(block);
    if (!metafile) {
        platform::GlobalFree(block);
        return std::nullopt;
    }
    const std::vector<std::byte> packed = drawn(metafile, mode, frame);
    platform::DeleteMetaFile(metafile);
    const ResourceBytes file = bitmapFile(packed);
    if (file.empty()) return std::nullopt;
    return KeptResource{{.type = resourceType::bitmap}, {}, resourceBytes(resourceType::bitmap, file)};
}

std::vector<std::byte> metafileOf(ResourceReference picture, Size pixels) {
    const platform::DeviceContext recorder = platform::CreateMetaFile();
    platform::SetWindowOrg(recorder, 0, 0);
    platform::SetWindowExt(recorder, pixels.width, pixels.height);
    const bool isDrawn = drawImage(recorder, picture, {0, 0, pixels.width, pixels.height}, true);
    const platform::Metafile metafile = platform::CloseMetaFile(recorder);
    const platform::Block block = metafile ? platform::GetMetaFileBits(metafile) : platform::Block();
    if (!block) return {};
    const std::span<std::byte> bytes = platform::blockBytes(block);
    std::vector<std::byte> copy(bytes.begin(), isDrawn ? bytes.end() : bytes.begin());
    platform::GlobalFree(block);
    return copy;
}

const std::string &sessionName() {
    struct Session {
        std::string name;
    };
    std::string &name = platform::shared<Session>().name;
    if (name.empty()) {
        const platform::DateTime now = platform::dateNow();
        for (const int part : {int{now.year}, int{now.month}, int{now.day}, int{now.hour}, int{now.minute},
                               int{now.second}, int{now.hundredth}})
            name += (name.empty() ? "" : " ") + std::to_string(part);
    }
    return name;
}

} // namespace engine
