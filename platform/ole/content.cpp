// The stored form of objects. Numbers have 32 bits, low byte first; texts have their length in front and end
// with a NUL, which counts.
#include "platform/clipboard.h"
#include "platform/ole.h"

#include <cstring>
#include <iterator>

namespace platform {
namespace {

// The version is written in front of the object and again in front of its picture; reading skips
// both without comparing.
constexpr uint32_t version = 0x0501, pictureFollows = 5;

struct PictureName {
    unsigned format;
    std::string_view name;
};
constexpr PictureName pictureNames[] = {
    {CF_METAFILEPICT, "METAFILEPICT"}, {CF_DIB, "DIB"}, {CF_BITMAP, "BITMAP"}};

// What the form lacks is 0 or empty, and `isGood` false from then on.
class Reader {
public:
    explicit Reader(std::span<const std::byte> stored) : rest_(stored) {}

    bool isGood() const { return isGood_; }
    std::span<const std::byte> bytes(size_t count) {
        // A count beyond the end takes nothing and drops the rest, so later numbers are 0 and
        // later blocks empty. A length of 10 with 4 bytes left gives an empty block and `isGood`
        // false; callers can read on and check once.
        if (count > rest_.size()) isGood_ = false, rest_ = {}, count = 0;
        const auto taken = rest_.first(count);
        rest_ = rest_.subspan(count);
        return taken;
    }
    uint32_t number() {
        uint32_t number = 0;
        const auto taken = bytes(sizeof number);
        // Copied, since the bytes may lie at an address that doesn't suit a uint32_t.
        if (!taken.empty()) std::memcpy(&number, taken.data(), sizeof number);
        return number;
    }
    std::span<const std::byte> block() { return bytes(number()); }
    std::string_view text() {
        const auto taken = block();
        const std::string_view text(reinterpret_cast<const char *>(taken.data()), taken.size());
        // Ends at the first NUL, or with the block when there is none.
        return text.substr(0, text.find('\0'));
    }

private:
    std::span<const std::byte> rest_;
    bool isGood_ = true;
};

class Writer {
public:
    std::vector<std::byte> stored;

    void bytes(std::span<const std::byte> bytes) { stored.insert(stored.end(), bytes.begin(), bytes.end()); }
    void number(size_t value) {
        // Keeps the low 32 bits, so a negative size that came as size_t is read back as the same
        // int32_t.
        const auto number = static_cast<uint32_t>(value);
        bytes(std::as_bytes(std::span(&number, 1)));
    }
    void block(std::span<const std::byte> data) {
        number(data.size());
        bytes(data);
    }
    void text(std::string_view text) {
        // `DIB` is stored as the number 4 and four bytes, an empty text as 0 and nothing more.
        number(text.empty() ? 0 : text.size() + 1);
        if (text.empty()) return;
        bytes(std::as_bytes(std::span(text)));
        stored.push_back(std::byte{0});
    }
};

// One of another kind than these is kept, but nobody can draw it.
void readPicture(Reader &from, OleContent &content) {
    from.number(); // version
    if (from.number() != pictureFollows) return;
    const std::string_view name = from.text();
    const auto *const known = std::ranges::find(pictureNames, name, &PictureName::name);
    const auto width = static_cast<int32_t>(from.number()), height = static_cast<int32_t>(from.number());
    const auto data = from.block();
    // pictureFormat stays 0 then: callers see an object without a picture, not a failure.
    if (known == std::end(pictureNames) || data.empty()) return;
    content.pictureFormat = known->format;
    content.pictureSize = {width, height < 0 ? -static_cast<int>(height + 1) + 1 : height};
    content.picture = data;
}

} // namespace

std::optional<OleContent> readOleContent(std::span<const std::byte> stored) {
    // The reads must keep the order in which storedOleContent writes. The result looks into
    // `stored`, which must outlive it.
    Reader from(stored);
    OleContent content;
    from.number(); // version
    const uint32_t type = from.number();
    // Refuses 0 as well, and with it empty input, whose numbers read as 0. That is why a blank
    // object has no content.
    if (type < uint32_t(OleType::linked) || type > uint32_t(OleType::picture)) return std::nullopt;
    content.type = static_cast<OleType>(type);
    content.className = from.text();
    content.document = from.text();
    content.item = from.text();
    if (content.type == OleType::embedded) content.native = from.block();
    if (content.type == OleType::linked) {
        from.text(); // the network that the document lies on
        from.number();
        content.updatesOnCall = from.number() != 0;
    }
    // Checked before the picture is read: if only that is cut off, the object is still accepted,
    // without it.
    if (!from.isGood()) return std::nullopt;
    readPicture(from, content);
    return content;
}

std::vector<std::byte> storedOleContent(const OleContent &content) {
    Writer to;
    to.number(version);
    to.number(static_cast<size_t>(content.type));
    to.text(content.className);
    to.text(content.document);
    to.text(content.item);
    if (content.type == OleType::embedded) to.block(content.native);
    if (content.type == OleType::linked) {
        to.text({});
        to.number(0);
        // Reading takes any number but 0 as true.
        to.number(content.updatesOnCall ? 2 : 0);
    }
    const auto *const picture = std::ranges::find(pictureNames, content.pictureFormat, &PictureName::format);
    const bool hasPicture = picture != std::end(pictureNames);
    to.number(version);
    to.number(hasPicture ? pictureFollows : 0);
    if (!hasPicture) return to.stored;
    to.text(picture->name);
    to.number(static_cast<size_t>(content.pictureSize.width));
    // The height goes out negated and readPicture takes the sign off again: 5000 is stored as
    // -5000 and read as 5000.
    to.number(static_cast<size_t>(-content.pictureSize.height));
    to.block(content.picture);
    return to.stored;
}

} // namespace platform
