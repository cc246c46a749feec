/*
 * Carries what hangs on an object from one place to another: its script, user properties,
 * resources and shared script go into a stream and are stored again on an object at the other end.
 * Each reader takes the items in the exact order in which its writer put them, so the two must
 * change together. Record fields decide what is in the stream: a mark that leavePlace keeps tells
 * readSharedScript that a record follows. Book identities decide whether a resource can be used
 * where it is or has to be added from its data. Readers report bad input through the state of the
 * ReadBuffer, which they test before they store anything.
 */
#include "engine/copying/object_items.h"

#include "data/lookup.h"
#include "data/parts.h"
#include "engine/books/book_file.h"
#include "engine/classes/object_parts.h"
#include "engine/clients/object_texts.h"
#include "engine/resources/resource_fields.h"
#include "engine/resources/resources.h"
#include "engine/scripts/object_scripts.h"
#include "engine/values/stored_values.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <random>

namespace engine {

// ---- Records ----

namespace {

// One template serves all record types: each branch compiles only where the record has the field
// that it tests. A new type with a field of such a name is therefore cleared too.
struct LeavingPlace {
    template<class Record>
    void operator()(Record &record) const {
        data::clearRunTimeValues(record);
        data::eachPart(record, sizeof record, [](auto &place, size_t) { leave(place); });
        data::eachLink(record, sizeof record, [](auto &place, size_t) { place.offset = 0; });
        // What lies elsewhere in the book.
        if constexpr (requires { record.script; }) record.script = 0;
        // The field tested is not the one cleared here and in the next lines. It singles out the
        // records in which the others are to go.
        if constexpr (requires { record.pictureFlags; }) record.data = 0;
        if constexpr (requires { record.oleFlags; }) record.data = record.paletteCount = 0;
        if constexpr (requires { record.buttonFlags; }) record.format = 0;
        if constexpr (requires { record.hotwords; }) record.defaultFormat = record.hotwordCount = 0;
        if constexpr (requires { record.menuBar; }) record.menuBar = record.icon = 0;
        if constexpr (requires { record.recordFieldStamp; }) {
            record.book = {};
            record.recordFieldStamp = 0;
        }
        if constexpr (requires { record.background; }) record.background = {};
        if constexpr (requires { record.recordFieldCount; }) record.pageCount = record.recordFieldCount = 0;
        // Clears the two low bits and keeps the rest, so 7 becomes 4. A record with both fields
        // has only objectFlags changed.
        if constexpr (requires { record.objectFlags; })
            record.objectFlags = static_cast<uint8_t>(record.objectFlags & ~scriptKind);
        else if constexpr (requires { record.flags; })
            record.flags = static_cast<uint8_t>(record.flags & ~scriptKind);
    }

private:
    static constexpr uint8_t scriptKind = 3;

    template<class Part>
    static void leave(Near<Part> &place) {
        constexpr uint16_t isThere = 1;
        constexpr bool isMarked = std::is_same_v<Part, data::DragDrop> ||
                                  std::is_same_v<Part, data::ButtonGraphics> ||
                                  std::is_same_v<Part, data::SharedScript>;
        // The marked parts keep 1 in place of their offset. It no longer leads anywhere and only
        // says that the old object had such a part.
        place.offset = isMarked && place ? isThere : uint16_t{0};
    }
};

} // namespace

// Works on the given bytes themselves, so a record that is still in use has to be copied first.
bool leavePlace(uint16_t classId, std::span<std::byte> record) {
    return data::visitByClass(classId, {reinterpret_cast<uint8_t *>(record.data()), record.size()},
                              LeavingPlace());
}

// ---- Scripts ----

namespace {

// The first kind travels as one block, the second as one part or two, depending on whether there
// is text.
constexpr uint16_t besideObject = 0, inSegments = 2; // kinds of scripts
constexpr uint16_t withoutBook = 0;                  // a resource item that names none

using Bytes = std::vector<std::byte>;

void append(Bytes &to, std::span<const std::byte> bytes) {
    to.insert(to.end(), bytes.begin(), bytes.end());
}
void appendWord(Bytes &to, size_t value) {
    // The value must fit in 16 bits, as the cast drops anything above. Stored gives the word the
    // form in which takeSized reads it back.
    const data::Stored<uint16_t> word(static_cast<uint16_t>(value));
    append(to, std::as_bytes(std::span(&word, 1)));
}

// A part of a long script travels as the record that it is in a book.
void putPart(WriteBuffer &to, const Bytes &record) {
    // The layout is that of writeResource, but after this word no book identity comes before the
    // name.
    to.putWord(withoutBook);
    to.putText({});
    to.putBlock(record);
}
std::span<const std::byte> takePart(ReadBuffer &from) {
    if (from.word() != withoutBook) from.fail();
    // The name isn't used, but has to be read to get to the block behind it.
    from.text();
    return from.block();
}

// Takes a length and as many bytes from the front.
Bytes takeSized(std::span<const std::byte> &rest, ReadBuffer &from) {
    // Moves rest past what it takes. With 8 bytes left and a length of 3, it returns 3 bytes and
    // leaves 3. A length of 0 is good and gives an empty result.
    if (rest.size() >= sizeof(uint16_t)) {
        const size_t length = *reinterpret_cast<const data::Stored<uint16_t> *>(rest.data());
        rest = rest.subspan(sizeof(uint16_t));
        if (length <= rest.size()) {
            const Bytes taken(rest.begin(), rest.begin() + static_cast<ptrdiff_t>(length));
            rest = rest.subspan(length);
            return taken;
        }
    }
    // Reached when not even the length fits, or when it promises more than there is, such as 4
    // with 3 bytes left.
    from.fail();
    return {};
}

} // namespace

bool writeScript(CallRecord &call, const void *object, WriteBuffer &to) {
    const ObjectScript script = GetObjectScript(call, object);
    to.putWord(script.size() != 0);
    if (call.status || script.size() == 0) return !call.status;
    Bytes record;
    // Any kind but inSegments takes the form with a single block.
    if ((partsOf(object)->flags & 3) != inSegments) {
        to.putWord(besideObject);
        // Compiled code of 5 bytes and text of 3 make a block of 2 + 5 + 2 + 3 = 12 bytes.
        appendWord(record, script.compiled.size());
        append(record, script.compiled);
        appendWord(record, script.text.size());
        append(record, script.text);
        to.putBlock(record);
        return true;
    }
    to.putWord(inSegments);
    // Tells readScript whether a second part follows, since nothing else in the stream does.
    appendWord(record, !script.text.empty());
    appendWord(record, script.compiled.size());
    append(record, script.compiled);
    putPart(to, record);
    if (script.text.empty()) return true;
    // The buffer is used again. Without this the text part would begin with the compiled one.
    record.clear();
    appendWord(record, script.text.size());
    append(record, script.text);
    putPart(to, record);
    return true;
}

bool readScript(CallRecord &call, const void *object, ReadBuffer &from) {
    if (from.word() == 0) return from.isGood();
    ObjectScript script;
    const uint16_t kind = from.word();
    if (kind == besideObject) {
        auto record = from.block();
        script.compiled = takeSized(record, from);
        script.text = takeSized(record, from);
    } else if (kind == inSegments) {
        auto record = takePart(from);
        constexpr size_t withText = sizeof(uint16_t);
        const bool hasText =
            record.size() >= withText && *reinterpret_cast<const data::Stored<uint16_t> *>(record.data());
        // A record too short for the word ends up empty here, so that takeSized fails instead of
        // reading past its end.
        record = record.subspan(std::min(withText, record.size()));
        script.compiled = takeSized(record, from);
        if (hasText) {
            record = takePart(from);
            script.text = takeSized(record, from);
        }
    } else {
        from.fail();
    }
    // The script is stored only when all of it has been read well, so damaged input leaves the
    // object's script alone.
    return from.isGood() && StoreObjectScript(call, object, script);
}

// ---- User properties ----

namespace {

// Names a picture of the page in large blocks of its book.
constexpr std::string_view storedPictures = ":IMAGELIST";
constexpr uint8_t inLargeBlock = 1;
// A list that would be too long with the path of its book in each reference goes without, and arrives only
// where that isn't needed. In a stream UserProperty::spare says so, and the book follows the value.
constexpr uint8_t forOwnBook = 1;

} // namespace

bool writeUserProperties(CallRecord &call, const void *object, WriteBuffer &to) {
    std::vector<UserPropertyBytes> properties =
        userPropertiesOf(call, object, partsOf(object)->userProperties);
    // Has to come before anything is counted: the count, the entries and the values written below
    // must agree.
    std::erase_if(properties, [](const UserPropertyBytes &each) { return each.name == storedPictures; });
    const BookFile &book = *bookOfObject(object);
    const std::string_view path = to.ids == ObjectIds::kept ? "" : std::string_view(book.path);
    const auto withPath = [&](std::string_view text) { return withOwnPath(text, path); };
    std::vector<data::UserProperty> entries;
    for (UserPropertyBytes &each : properties) {
        // Changes the bytes in place, so this comes before the kind is chosen and the lengths are
        // written.
        const bool isWhole = changeStoredReferences(each.bytes, withPath);
        entries.push_back({.kind = each.isInSegment() ? uint8_t{0} : inLargeBlock,
                           .spare = isWhole ? uint8_t{0} : forOwnBook,
                           .hash = data::nameHash(each.name)});
    }
    to.putWord(static_cast<uint16_t>(properties.size()));
    if (call.status || properties.empty()) return !call.status;

    Bytes list;
    // This word and the next form the list header that readUserProperties skips to reach the
    // entries.
    appendWord(list, properties.size()); // capacity
    appendWord(list, properties.size());
    append(list, std::as_bytes(std::span(entries)));
    to.putBlock(list);
    for (size_t i = 0; i < properties.size(); ++i) {
        const UserPropertyBytes &each = properties[i];
        // The terminating zero goes along, and the reader cuts the name there.
        to.putBlock(std::as_bytes(std::span(each.name.c_str(), each.name.size() + 1)));
        if (each.isInSegment()) {
            Bytes value;
            appendWord(value, each.bytes.size());
            append(value, each.bytes);
            to.putBlock(value);
        } else {
            // The header repeats the first byte of the value, so a value of this kind must have at
            // least one.
            to.putRecord(data::UserPropertyHugeValue{static_cast<uint8_t>(each.bytes[0]),
                                                     static_cast<uint32_t>(each.bytes.size()), 0});
            to.putBlock(each.bytes);
        }
        if (entries[i].spare == forOwnBook) writeBookIdentity(book, to);
    }
    return true;
}

bool readUserProperties(CallRecord &call, const void *object, ReadBuffer &from) {
    const size_t count = from.count(sizeof(data::UserProperty));
    if (count == 0) return from.isGood();
    const BookFile &book = *bookOfObject(object);
    const auto list = from.block();
    // Keeps the entries read below within the block: failing here stops the loop before its first
    // round.
    if (list.size() < sizeof(data::UserPropertyList) + count * sizeof(data::UserProperty)) from.fail();
    for (size_t i = 0; i < count && from.isGood(); ++i) {
        const auto &entry =
            reinterpret_cast<const data::UserProperty *>(list.data() + sizeof(data::UserPropertyList))[i];
        const auto name = from.block();
        auto value = from.block();
        Bytes bytes;
        if (entry.kind == inLargeBlock) {
            // The block already read was the header, which isn't needed. This second one is the
            // value.
            value = from.block();
            bytes.assign(value.begin(), value.end());
        } else {
            bytes = takeSized(value, from);
        }
        // The value has been taken by now and isFromBook takes the identity, so skipping leaves
        // the stream at the next property.
        if (entry.spare == forOwnBook && !isFromBook(book, from)) continue;
        changeStoredReferences(bytes, [&](std::string_view text) { return from.keptReferences(text); });
        const std::string_view text(reinterpret_cast<const char *>(name.data()), name.size());
        // A name without a zero is used whole, as find then gives npos. When one property can't be
        // set, those before it stay.
        if (from.isGood() && !setUserPropertyBytes(call, object, partsOf(object)->userProperties,
                                                   text.substr(0, text.find('\0')), bytes))
            return false;
    }
    return from.isGood();
}

// ---- Where pages come from ----

namespace {

// A new book has no path yet, and one to which something comes back may have got another. It is known by its
// stamp, as long as this engine runs.
constexpr uint16_t withoutPath = 0xFFFF;

struct EngineIdentity {
    std::array<std::byte, 10> bytes;
    EngineIdentity() {
        std::random_device random;
        // Only the low 8 bits of each random number are kept.
        for (std::byte &byte : bytes) byte = std::byte(random());
    }
};

} // namespace

void writeBookIdentity(const BookFile &book, WriteBuffer &to) {
    if (!book.path.empty() && to.ids != ObjectIds::kept) return to.putText(book.path);
    // Stands where a path would have its length, so isFromBook can tell the two forms apart by the
    // first word.
    to.putWord(withoutPath);
    to.putBlock(platform::shared<EngineIdentity>().bytes);
    to.putLong(book.stamp);
}

bool isFromBook(const BookFile &book, ReadBuffer &from) {
    const uint16_t length = from.word();
    if (length == withoutPath) {
        const auto engine = from.block();
        // Both values are read before either is compared, so the stream stands behind the identity
        // whatever the answer.
        const uint32_t stamp = from.longWord();
        return std::ranges::equal(engine, platform::shared<EngineIdentity>().bytes) && stamp == book.stamp;
    }
    const auto bytes = from.bytes(length);
    const std::string_view path(reinterpret_cast<const char *>(bytes.data()), bytes.size());
    // An empty path matches nothing, even when the reader's own is empty too.
    return path == from.pathOfBook() && !path.empty();
}

// ---- Resources ----

void writeResource(CallRecord &call, const void *object, uint16_t type, uint16_t stored, WriteBuffer &to) {
    constexpr uint16_t withBook = 1;
    const BookFile *const book = stored ? bookOfObject(object) : nullptr;
    // Nothing at all is written for 0, and readResource reads nothing for it. Both must therefore
    // get the same stored value.
    if (!book) return;
    // Records hold the number plus one, so that 0 can mean none: a stored 5 is resource 4.
    const ResourceReference resource{type, static_cast<uint16_t>(stored - 1), book->number};
    to.putWord(withBook);
    writeBookIdentity(*book, to);
    to.putText(RESMGRGETNAME(call, resource));
    to.putBlock(RESMGREXTRACT(call, resource));
    call.status = 0; // one that is gone arrives as none
}

// Another one may have its number by now: a book that is left without saving forgets what has come into it.
// One with the same name has only been changed since, unless another program has copied it.
static bool isStillThere(ResourceReference resource, std::string_view name, std::span<const std::byte> data,
                         bool isFromOutside) {
    // A record of its own keeps a failed lookup from showing up as an error in the caller's call.
    CallRecord own;
    if (platform::lstrcmpi(RESMGRGETNAME(own, resource), name) != 0) return false;
    // A resource without a name, or one from outside, must match byte for byte. For a named one
    // from inside, the name, compared without regard to case, is enough.
    return (!name.empty() && !isFromOutside) || std::ranges::equal(RESMGREXTRACT(own, resource), data);
}

uint16_t readResource(CallRecord &call, const void *object, uint16_t type, uint16_t stored,
                      ReadBuffer &from) {
    BookFile *const book = stored ? bookOfObject(object) : nullptr;
    if (!book) return 0;
    // After withoutBook there is no identity in the stream, so isFromBook must not be called then.
    const bool isHere = from.word() != withoutBook && isFromBook(*book, from);
    const std::string_view name = from.text();
    const auto data = from.block();
    // A resource that was gone when written has an empty block. It gives 0, and the object still
    // arrives.
    if (!from.isGood() || data.empty()) return 0;
    const ResourceReference resource{type, static_cast<uint16_t>(stored - 1), book->number};
    const bool isSame = isHere && isStillThere(resource, name, data, from.isFromOutside());
    uint16_t used = isSame ? useResource(call, *book, resource) : uint16_t{0};
    // Also the way out when the resource is still there but couldn't be used again.
    if (!used) used = useResource(call, *book, type, name, data, &from.resources);
    // Without room for it, the object doesn't come either. Damaged ones stay behind.
    if (!used && call.status != status::noResource) from.fail(call.status);
    return used;
}

void writeSharedScript(CallRecord &call, const void *object, Near<data::SharedScript> script,
                       WriteBuffer &to) {
    if (!script) return;
    const data::SharedScript *const stored = nearRecord(object, script);
    // When the record can't be reached an empty one goes out, because readSharedScript expects one
    // wherever the mark is set.
    const data::SharedScript named = stored ? *stored : data::SharedScript{};
    to.putRecord(named);
    writeResource(call, object, resourceType::sharedScript, named.resource, to);
}

void readSharedScript(CallRecord &call, const void *object, Near<data::SharedScript> &script,
                      ReadBuffer &from) {
    // The incoming offset belongs to the old place, so only whether it is zero counts. It is
    // cleared at once, so that a failure below can't leave it in the object.
    const bool isThere = static_cast<bool>(script);
    script = {};
    if (!isThere) return;
    auto named = from.record<data::SharedScript>();
    named.resource = readResource(call, object, resourceType::sharedScript, named.resource, from);
    script.offset = OBJNEWNEAR(call, object, sizeof named).offset;
    if (data::SharedScript *const place = nearRecord(object, script)) {
        *place = named;
    } else {
        from.fail(call.status);
        // readResource has already taken the resource into use. With no record to hold its number,
        // it has to be given back here.
        releaseField(object, resourceType::sharedScript, named.resource);
    }
}

} // namespace engine
