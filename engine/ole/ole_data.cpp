/*
 * Turns the reference text and the data block of an object's record into values and back. A
 * reference is cut at its commas into its parts and joined again, and its kind follows from the
 * first letter of the type alone. The other program's data go in and out of a large block as a
 * whole, while the colours of their picture are kept apart as a palette of four-byte entries.
 * Where a failure shall not reach the caller, a call record of the function's own takes the
 * status.
 */
#include "engine/ole/ole_data.h"

#include "data/lookup.h"
#include "engine/classes/near_text.h"
#include "engine/classes/object_flags.h"
#include "engine/images/metafiles.h"
#include "engine/objects/picture_data.h"
#include "platform/clipboard.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

using platform::OleType;

// For a reference to keep its type when it is read again, the first letter of each word has to be
// one that kind() takes for the same type.
std::string_view typeWord(OleType type) {
    constexpr uint16_t embedded = 256, linked = 257, picture = 258, unknown = 259;
    const uint16_t text = type == OleType::embedded  ? embedded
                          : type == OleType::linked  ? linked
                          : type == OleType::picture ? picture
                                                     : unknown;
    return *data::findText(data::TextBlock::names, text);
}

std::string trimmed(std::string_view text) {
    constexpr std::string_view blanks = " \t";
    // Once a character other than a blank is found there is also a last one, so the length below
    // can't underflow: in " ab " they are at 1 and 2, which gives 2 characters.
    const size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? std::string()
                              : std::string(text.substr(first, text.find_last_not_of(blanks) + 1 - first));
}
// Cuts the first field off `rest` together with its comma. Without a comma the field is all that
// is left; the clamp keeps remove_prefix within the text, and later calls then give empty fields.
std::string takeField(std::string_view &rest) {
    const size_t end = std::min(rest.find(','), rest.size());
    const std::string field = trimmed(rest.substr(0, end));
    rest.remove_prefix(std::min(end + 1, rest.size()));
    return field;
}

} // namespace

// ---- The reference ----

OleReference OleReference::from(std::string_view text) {
    OleReference reference;
    reference.type = takeField(text);
    reference.className = takeField(text);
    // Only links name a place in a document. A whole file may also come without the last comma.
    const size_t item = text.rfind(',');
    // The last comma counts, so a link's document keeps its own: A,B.XLS,R1 gives the document
    // A,B.XLS and the item R1. For other kinds the same text is one document name, unless the
    // comma comes first, as in ,R1, or only blanks follow it.
    const bool hasItem = item != text.npos && (reference.kind() == OleType::linked || item == 0 ||
                                               trimmed(text.substr(item + 1)).empty());
    reference.document = trimmed(text.substr(0, hasItem ? item : text.npos));
    if (hasItem) reference.item = trimmed(text.substr(item + 1));
    return reference;
}

OleReference OleReference::of(OleType type) {
    return {.type = std::string(typeWord(type)), .className = {}, .document = {}, .item = {}};
}

OleType OleReference::kind() const {
    switch (type.empty() ? '\0' : type[0]) {
    case 'E':
    case 'e': return OleType::embedded;
    case 'L':
    case 'l': return OleType::linked;
    case 'S':
    case 's': return OleType::picture;
    default: return OleType::unknown;
    }
}

// The last comma is written even when the item is empty: from() then splits there and gives back a
// document such as A,B whole.
std::string OleReference::text() const {
    return type + ',' + className + ',' + document + ',' + item;
}

OleReference referenceOf(const data::OleObject &object) {
    return OleReference::from(nearText(&object, object.reference));
}

bool setReference(CallRecord &call, data::OleObject &object, const OleReference &reference) {
    return setNearText(call, &object, object.reference, reference.text());
}

// ---- The data ----

std::vector<std::byte> oleDataOf(const data::OleObject &object) {
    CallRecord own;
    const StoreFile file = OBJGETFILE(&object);
    // The block knows best how long it is.
    std::vector<std::byte> data(object.data ? hugeBlockSize(own, file, object.data) : 0);
    // All or nothing: when fewer bytes arrive than the block has, the answer is empty, as if there
    // were no data.
    if (!data.empty() && HUGEGETDATA(own, file, object.data, data) != data.size()) data.clear();
    return data;
}

bool storeOleData(CallRecord &call, data::OleObject &object, std::span<const std::byte> data) {
    const uint16_t block = newLargeBlock(call, &object, data);
    if (!block) return false;
    // The old block goes only now that the new one exists, so a failure above leaves the record as
    // it was. The fields are set after this call because it clears them.
    freeOleData(object);
    object.data = block;
    object.dataSize = static_cast<uint32_t>(data.size());
    OBJTOUCH(&object);
    return true;
}

void freeOleData(data::OleObject &object) {
    CallRecord own;
    if (object.data) HugeBlockFree(own, OBJGETFILE(&object), object.data);
    object.data = 0;
    object.dataSize = 0;
}

// ---- Colours ----

namespace {

std::vector<ColorRef> colorsOf(const platform::OleContent &content) {
    CallRecord own;
    if (content.pictureFormat == platform::CF_DIB) return DibColorRefs(DibFromPacked(own, content.picture));
    constexpr size_t header = sizeof(platform::METAFILEPICT);
    // The metafile's bits follow a METAFILEPICT. A picture no longer than that has none, and is
    // left before subspan could be asked for a place beyond its end.
    if (content.pictureFormat != platform::CF_METAFILEPICT || content.picture.size() <= header) return {};
    const platform::Metafile metafile = metafileFrom(own, content.picture.subspan(header));
    std::vector<ColorRef> colors = MetafilePaletteColors(metafile);
    platform::DeleteMetaFile(metafile);
    return colors;
}

} // namespace

void storeOleColors(data::OleObject &object, const platform::OleContent &content) {
    CallRecord own; // without them it shows the colours of the page
    const std::vector<ColorRef> colors = colorsOf(content);
    const auto bytes = std::as_bytes(std::span(colors));
    // The old palette goes even when the new picture has no colours. The count below depends on
    // the allocation, so when that fails the record has neither palette nor count.
    if (object.palette) OBJFREENEAR(own, &object, Near<void>(object.palette.offset));
    object.palette = {};
    if (!bytes.empty())
        object.palette.offset = OBJNEWNEAR(own, &object, static_cast<uint32_t>(bytes.size())).offset;
    object.paletteCount = object.palette ? static_cast<uint16_t>(colors.size()) : 0;
    if (object.palette)
        std::memcpy(nearBytes(&object, object.palette.offset).data(), bytes.data(), bytes.size());
    // The entries are ColorRefs now, with red as their first byte. Were rgbQuads still set,
    // colorsOfOle would swap red and blue.
    setFlag(object.oleFlags, oleFlag::rgbQuads | oleFlag::paletteInvalid, false);
}

std::vector<ColorRef> colorsOfOle(const data::OleObject &object) {
    const auto stored = nearBytes(&object, object.palette.offset);
    std::vector<ColorRef> colors;
    if (!object.palette || object.oleFlags & oleFlag::paletteInvalid) return colors;
    // The bytes that are there limit the count from the record: with a count of 16 but 40 bytes,
    // the entry at 9 ends at byte 39 and is the last one taken.
    for (size_t i = 0; i < object.paletteCount && 4 * i + 3 < stored.size(); ++i) {
        const uint8_t *const entry = &stored[4 * i];
        const bool isQuad = object.oleFlags & oleFlag::rgbQuads;
        // Quads begin with blue: the bytes 0, 128, 255 are red 255, green 128, blue 0 as a quad,
        // and red 0, green 128, blue 255 otherwise.
        colors.push_back(isQuad ? platform::RGB(entry[2], entry[1], entry[0])
                                : platform::RGB(entry[0], entry[1], entry[2]));
    }
    return colors;
}

} // namespace engine
