/*
 * Passes bytes, bitmaps and palettes to the system clipboard, takes them back, and remembers by
 * hashes which streams a book here has put there. What goes out is first built as Content, then
 * handed over item by item while the clipboard is open; what comes in is copied out before it
 * closes. Two shared records are the memory: a copy from a book fills Copied, and a take compares
 * against it and notes a stranger in TakenFromOutside. So isFromOutside and pathInStream speak of
 * the last take and the last copy, and have to be asked after them.
 */
#include "engine/copying/clipboard.h"

#include "engine/books/book_file.h"
#include "engine/books/page_geometry.h"
#include "engine/clients/clients.h"
#include "engine/engine_start.h"
#include "engine/images/metafiles.h"
#include "engine/status.h"
#include "platform/clipboard.h"
#include "platform/contexts.h"
#include "platform/drawing_objects.h"
#include "platform/machine.h"
#include "platform/memory.h"
#include "platform/metafiles.h"
#include "utilities/palettes.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>

namespace engine {
namespace {

class OpenedClipboard {
public:
    OpenedClipboard() : isOpen_(platform::OpenClipboard(windowAtWork())) {}
    ~OpenedClipboard() {
        if (isOpen_) platform::CloseClipboard();
    }
    OpenedClipboard(const OpenedClipboard &) = delete;
    OpenedClipboard &operator=(const OpenedClipboard &) = delete;
    explicit operator bool() const { return isOpen_; }

private:
    bool isOpen_;
};

// What can pass to the clipboard; until then it is ours.
class Content {
public:
    // A bitmap or palette is taken over without a copy, so its item can be put on the clipboard
    // once: afterwards the object is the clipboard's or deleted. Bytes go into a movable global
    // block, which the clipboard demands.
    explicit Content(const ClipboardItem &item) : format_(item.format), number_(item.object.number()) {
        if (isObject()) return;
        constexpr unsigned shared = platform::GMEM_MOVEABLE | platform::GMEM_DDESHARE;
        const platform::Block block = platform::GlobalAlloc(shared, item.data.size());
        if (block) std::ranges::copy(item.data, platform::blockBytes(block).begin());
        number_ = block.number();
    }
    // For CF_METAFILEPICT the block holds just the number of the metafile, so the metafile goes
    // first; once the block is freed nobody could find it.
    ~Content() {
        if (!number_) return;
        if (format_ == platform::CF_METAFILEPICT)
            platform::DeleteMetaFile(platform::metafileIn(platform::Block(number_)));
        if (isObject())
            platform::DeleteObject(platform::DrawingObject(number_));
        else
            platform::GlobalFree(platform::Block(number_));
    }
    // The source gives up its number, or a growing vector would free the same handle twice.
    Content(Content &&other) noexcept
        : format_(other.format_), number_(std::exchange(other.number_, uint16_t{0})) {}
    Content &operator=(Content &&) = delete;

    explicit operator bool() const { return number_ != 0; }
    // After success the system owns the handle, and the zero keeps the destructor from freeing it.
    bool handOver() {
        if (!platform::SetClipboardData(format_, number_)) return false;
        number_ = 0;
        return true;
    }

private:
    bool isObject() const { return format_ == platform::CF_BITMAP || format_ == platform::CF_PALETTE; }

    const unsigned format_;
    uint16_t number_;
};

} // namespace

// The instance at work counts first, then that of the current thread; the window is null when
// there is neither.
platform::Window windowAtWork() {
    const Context &now = context();
    if (now.instance) return now.instance->window;
    const Instance *const instance = now.thread ? instanceOf(now.thread->instance) : nullptr;
    return instance ? instance->window : platform::Window();
}

bool PutOnClipboard(CallRecord &call, std::span<const ClipboardItem> items) {
    // All is allocated before the clipboard is touched, so a lack of memory leaves what lies
    // there.
    std::vector<Content> contents;
    for (const ClipboardItem &item : items) contents.emplace_back(item);
    if (std::ranges::any_of(contents, [](const Content &content) { return !content; }))
        return fail(call, status::noMemory);
    const SavedContext saved;
    const OpenedClipboard clipboard;
    if (!clipboard) return fail(call, status::clipboardNotOpened);
    if (!platform::EmptyClipboard()) return fail(call, status::clipboardNotEmptied);
    for (Content &content : contents)
        if (!content.handOver()) return fail(call, status::clipboardNotOpened);
    return true;
}

namespace {

// What a book has put there last.
struct Copied {
    uint32_t book = 0; // its stamp
    std::string path;
    std::vector<size_t> streams; // their hashes
    bool isReplaced = false;     // another book has been saved under that path since
};
struct TakenFromOutside {
    std::optional<size_t> stream; // its hash
};
size_t hashOf(std::span<const std::byte> stream) {
    return std::hash<std::string_view>()({reinterpret_cast<const char *>(stream.data()), stream.size()});
}
bool isCopiedHere(std::span<const std::byte> stream) {
    return std::ranges::count(platform::shared<Copied>().streams, hashOf(stream)) != 0;
}

} // namespace

bool PutOnClipboard(CallRecord &call, const BookFile &from, std::span<const ClipboardItem> items) {
    Copied copied{.book = from.stamp, .path = from.path, .streams = {}};
    for (const ClipboardItem &item : items) copied.streams.push_back(hashOf(item.data));
    if (!PutOnClipboard(call, items)) return false;
    // Replaced on success alone: a clipboard that could not be opened still holds the old streams.
    platform::shared<Copied>() = std::move(copied);
    return true;
}

bool isFromOutside(std::span<const std::byte> stream) {
    // An empty optional equals no hash, so this is false when the last stream taken was copied
    // here.
    return platform::shared<TakenFromOutside>().stream == hashOf(stream);
}

// Say a book copies as C:\A.QVN and is then saved as C:\B.QVN. The stream still says A, so for
// that book, known by its stamp, the answer is A. Another book answers with its own path, unless
// some book other than the source has been saved as A since: then A in the stream would mean the
// wrong book, and the answer is empty.
std::string pathInStream(const BookFile &book, std::span<const std::byte> stream) {
    const Copied &copied = platform::shared<Copied>();
    if (!isCopiedHere(stream)) return book.path;
    if (copied.book == book.stamp) return copied.path;
    return copied.isReplaced ? std::string() : book.path;
}

void bookSavedAs(const BookFile &book, std::string_view path) {
    Copied &copied = platform::shared<Copied>();
    // The stamp tells a replacement from the source book being saved again under its own path.
    if (copied.path == path && copied.book != book.stamp) copied.isReplaced = true;
}

std::vector<std::byte> TakeFromClipboard(CallRecord &call, unsigned format) {
    const SavedContext saved;
    const OpenedClipboard clipboard;
    const platform::Block block(clipboard ? platform::GetClipboardData(format) : uint16_t{0});
    // These bytes lie in the clipboard's own block, so they are hashed and copied while it is
    // open.
    const auto bytes = platform::blockBytes(block);
    if (bytes.empty()) call.status = status::clipboardNotOpened;
    auto &outside = platform::shared<TakenFromOutside>().stream;
    outside.reset();
    if (!isCopiedHere(bytes)) outside = hashOf(bytes);
    return {bytes.begin(), bytes.end()};
}

platform::DrawingObject objectOnClipboard(unsigned format) {
    const SavedContext saved;
    const OpenedClipboard clipboard;
    return platform::DrawingObject(clipboard ? platform::GetClipboardData(format) : uint16_t{0});
}

// ---- Bitmaps ----

void addBitmap(std::vector<ClipboardItem> &to, const Dib &dib) {
    const auto facts = dib.facts();
    if (!facts) return;
    to.push_back({.format = platform::CF_DIB, .data = dib.packed()});
    CallRecord own; // others can do with the first one
    const bool hasPalette = displayMetrics().hasPalette;
    const platform::Palette palette =
        hasPalette ? utilities::CLRMGRBUILDPALETTE(DibColorRefs(dib)) : platform::Palette();
    const platform::Bitmap bitmap = DibToBitmap(own, dib, facts->size, palette);
    if (bitmap) to.push_back({.format = platform::CF_BITMAP, .object = bitmap});
    if (palette) to.push_back({.format = platform::CF_PALETTE, .object = palette});
}

void addDrawing(std::vector<ClipboardItem> &to, std::span<const std::byte> records, platform::Size onPage) {
    CallRecord own;
    const platform::Metafile metafile = metafileFrom(own, records);
    if (!metafile) return;
    const platform::Size size = PageToMetafileExtent(onPage);
    const platform::METAFILEPICT picture{platform::MM_ANISOTROPIC, stored(size.width), stored(size.height),
                                         metafile.number()};
    const auto bytes = std::as_bytes(std::span(&picture, 1));
    to.push_back({.format = platform::CF_METAFILEPICT, .data = {bytes.begin(), bytes.end()}});
}

static Dib drawnMetafile(CallRecord &call, const platform::METAFILEPICT &picture) {
    // Extents can be negative. Their size counts for the limit and the pixels, while the signed
    // ones go on to MetafileToDib.
    const platform::Size extent{std::abs(picture.xExt), std::abs(picture.yExt)};
    const platform::Size onPage = MetafileExtentToPage(picture.mm, extent);
    constexpr int largest = 0x8000;
    // 32767 page units still pass, 32768 do not.
    if (std::max(onPage.width, onPage.height) >= largest) return fail(call, status::pictureTooLarge), Dib();
    const DisplayMetrics &screen = displayMetrics();
    // At least one pixel each way: 10 page units at 15 to the pixel would give 0, so 1 is used.
    const platform::Size pixels{std::max(onPage.width / screen.pixelWidth, 1),
                                std::max(onPage.height / screen.pixelHeight, 1)};
    return MetafileToDib(call, platform::Metafile(picture.hMF),
                         {picture.mm, {0, 0, picture.xExt, picture.yExt}}, pixels, {});
}

Dib bitmapOnClipboard(CallRecord &call, unsigned format) {
    if (format == platform::CF_BITMAP) {
        const platform::Bitmap bitmap(objectOnClipboard(format).number());
        if (!bitmap) return fail(call, status::clipboardNotOpened), Dib();
        // The clipboard is opened a second time for the palette; when there is none, a zero
        // palette is passed on.
        return dibOfBitmap(call, bitmap, platform::Palette(objectOnClipboard(platform::CF_PALETTE).number()));
    }
    const std::vector<std::byte> data = TakeFromClipboard(call, format);
    if (data.empty()) return {};
    if (format == platform::CF_METAFILEPICT) {
        platform::METAFILEPICT picture;
        std::memcpy(&picture, data.data(), std::min(data.size(), sizeof picture));
        return drawnMetafile(call, picture);
    }
    return DibFromPacked(call, data);
}

} // namespace engine
