// Objects on the clipboard: the server's data, the names that lead to it, and a picture.
#include "platform/clipboard.h"
#include "platform/memory.h"
#include "platform/metafiles.h"
#include "platform/ole.h"

#include <cstring>

namespace platform {
namespace {

// A copy, since the block stays the clipboard's and can't be relied on once that is closed. Call
// it only between OpenClipboard and CloseClipboard, as createFrom does.
std::vector<std::byte> dataOf(unsigned format) {
    const auto bytes = blockBytes(Block(GetClipboardData(format)));
    return {bytes.begin(), bytes.end()};
}

// With its records instead of the metafile's handle.
std::vector<std::byte> drawing(std::vector<std::byte> picture) {
    METAFILEPICT header;
    if (picture.size() < sizeof header) return {};
    std::memcpy(&header, picture.data(), sizeof header);
    // GetMetaFileBits uses up the metafile it is given, so it gets a copy and the clipboard's own
    // stays whole. The block of records is freed below, once they are copied.
    const Block records = GetMetaFileBits(CopyMetaFile(Metafile(header.hMF)));
    const auto bytes = blockBytes(records);
    picture.resize(sizeof header);
    picture.insert(picture.end(), bytes.begin(), bytes.end());
    GlobalFree(records);
    return bytes.empty() ? std::vector<std::byte>() : picture;
}

// Other formats are left to those who paste pictures.
std::vector<std::byte> takePicture(OleContent &content) {
    // A metafile goes before a DIB and brings its size; with a DIB, pictureSize stays 0. The bytes
    // are returned rather than put into `content`, which can only look at them: the caller must
    // keep them.
    std::vector<std::byte> picture = drawing(dataOf(CF_METAFILEPICT));
    METAFILEPICT header;
    if (!picture.empty()) {
        std::memcpy(&header, picture.data(), sizeof header);
        content.pictureFormat = CF_METAFILEPICT;
        content.pictureSize = {header.xExt, header.yExt};
        return picture;
    }
    picture = dataOf(CF_DIB);
    if (!picture.empty()) content.pictureFormat = CF_DIB;
    return picture;
}

// The content looks at the local link, native data and picture, so these must live until
// storedOleContent has put all into one block of bytes.
NewOleObject createFrom(Window owner, unsigned names, OleType type, const OleHost &host) {
    if (!OpenClipboard(owner)) return {{}, OleStatus::notOnClipboard};
    const OleLink link = readOleLink(dataOf(names));
    const std::vector<std::byte> native = dataOf(oleFormats().native);
    OleContent content{.type = type, .className = link.className, .document = link.document};
    content.item = link.item;
    content.native = native;
    const std::vector<std::byte> picture = takePicture(content);
    content.picture = picture;
    CloseClipboard();
    // Without native data there is nothing for a server to work on. What is left is kept as a
    // picture alone, and OleActivate will answer `isStatic`.
    if (type == OleType::embedded && native.empty()) content.type = OleType::picture;
    return OleLoadFromStream(storedOleContent(content), host);
}

} // namespace

OleFormats oleFormats() {
    return {RegisterClipboardFormat("Native"), RegisterClipboardFormat("OwnerLink"),
            RegisterClipboardFormat("ObjectLink")};
}

OleLink readOleLink(std::span<const std::byte> data) {
    std::string_view rest(reinterpret_cast<const char *>(data.data()), data.size());
    const auto next = [&] {
        // A text without its NUL runs to the end, and behind the end come empty texts: the bytes
        // `A`, NUL, `B` give `A`, `B` and an empty item.
        const size_t end = std::min(rest.find('\0'), rest.size());
        const std::string text(rest.substr(0, end));
        rest.remove_prefix(std::min(end + 1, rest.size()));
        return text;
    };
    OleLink link;
    link.className = next();
    link.document = next();
    link.item = next();
    return link;
}

std::vector<std::byte> writeOleLink(const OleLink &link) {
    // Each text ends with a NUL and one more ends the whole; readOleLink stops after three texts
    // and doesn't need it.
    const std::string all = link.className + '\0' + link.document + '\0' + link.item + '\0' + '\0';
    const auto bytes = std::as_bytes(std::span(all));
    return {bytes.begin(), bytes.end()};
}

bool OleQueryCreateFromClip() {
    const OleFormats formats = oleFormats();
    return IsClipboardFormatAvailable(formats.ownerLink) &&
           (IsClipboardFormatAvailable(formats.native) || IsClipboardFormatAvailable(CF_METAFILEPICT) ||
            IsClipboardFormatAvailable(CF_DIB));
}
bool OleQueryLinkFromClip() {
    return IsClipboardFormatAvailable(oleFormats().objectLink);
}

NewOleObject OleCreateFromClip(Window owner, const OleHost &host) {
    if (!OleQueryCreateFromClip()) return {{}, OleStatus::notOnClipboard};
    return createFrom(owner, oleFormats().ownerLink, OleType::embedded, host);
}
NewOleObject OleCreateLinkFromClip(Window owner, const OleHost &host) {
    if (!OleQueryLinkFromClip()) return {{}, OleStatus::notOnClipboard};
    return createFrom(owner, oleFormats().objectLink, OleType::linked, host);
}

} // namespace platform
