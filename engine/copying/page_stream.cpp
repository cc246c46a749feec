/*
 * Turns a page into a stream of bytes and builds it again in a book, together with its background
 * or to be laid onto another one. Writing and reading mirror each other step by step: an order
 * changed in writeLayer or writeWords must change in readLayer, readParts or readWords too. A
 * layer goes as record, script, user properties, objects and shared script, and the page's words
 * in record fields follow last, since they need a background whose fields can be looked up.
 * Failures show as a status in the CallRecord or in the ReadBuffer, and SerialReadPage joins the
 * two and frees what was made.
 */
#include "engine/copying/page_stream.h"

#include "engine/books/book_file.h"
#include "engine/books/page_order.h"
#include "engine/classes/near_text.h"
#include "engine/copying/object_items.h"
#include "engine/objects/object_list.h"
#include "engine/objects/page_object.h"
#include "engine/text/record_texts.h"
#include "engine/text/text_stream.h"
#include "platform/text.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace engine {
namespace {

using data::Background, data::Page;

// The first word of a page: whether its background comes along.
constexpr uint16_t withItsBackground = 0, alone = 1;
// Stands before each text in writeWords. At another number readWords stops taking words, without
// calling the stream damaged.
constexpr uint16_t ofRecordField = 1; // what kind of text follows

// ---- What pages and backgrounds have in common ----

template<class Record>
bool writeLayer(CallRecord &call, Layer &layer, WriteBuffer &to) {
    // A copy, so that leavePlace changes what is written and not the layer itself.
    Record image = *reinterpret_cast<Record *>(layer.record);
    leavePlace(Record::classId, std::as_writable_bytes(std::span(&image, 1)));
    to.putRecord(image);
    if (!writeScript(call, layer.record, to) || !writeUserProperties(call, layer.record, to)) return false;

    const data::ObjectTable *const table = nearRecord(layer.record, layer.page()->objects);
    if (!table) return fail(call, status::damaged);
    const auto objects = objectsOf(call, *layer.page());
    // The count and the next id come before the objects, because readObjects reserves room before
    // it reads the first one.
    to.putWord(static_cast<uint16_t>(objects.size()));
    to.putLong(table->nextId);
    // Goes through a copy of the places, so the loop keeps to the objects it began with, whatever
    // happens to the list while they are written.
    for (const ObjectPlace place : std::vector(objects.begin(), objects.end()))
        if (!SerialWriteObject(call, nearRecord(layer.record, place), to)) return false;
    // As a length of 0 this is an empty stamp: readParts takes a word and then passes over that
    // many bytes.
    to.putWord(0); // its stamp is for those who know this page
    writeSharedScript(call, layer.record, layer.page()->sharedScript, to);
    DispatchSend(call, layer.record, objectMessage::writeStream, &to);
    return !call.status;
}

// Puts the objects into the layer in the order of the stream. On failure those already inserted
// stay in the layer, and readLayer frees it as a whole.
bool readObjects(CallRecord &call, std::byte *layer, ReadBuffer &from) {
    constexpr uint16_t front = UINT16_MAX;
    // A count that the rest of the stream has no room for fails here, before any room is reserved
    // for it.
    const size_t count = from.count(sizeof(PageObject));
    uint32_t nextId = from.longWord();
    if (!from.isGood()) return false;
    DispatchSend(call, layer, objectMessage::reserve, count);
    if (call.status) return false;
    for (size_t left = count; left > 0; --left) {
        std::byte *const record = SerialReadObject(call, layer, from);
        if (!record) return false;
        const auto &object = *reinterpret_cast<PageObject *>(record);
        // The stream's next id may be too low for its objects: with 5 in the stream and an object
        // of id 9, the layer goes on with 10.
        nextId = std::max(nextId, object.id + 1);
        DispatchSend(call, layer, objectMessage::insertObject, front, placeOf(object));
        if (!call.status) continue;
        // The object is not in the layer's list yet, so freeing the layer would miss it. It is
        // freed here, and the status of the insertion is what gets reported.
        const uint8_t status = call.status;
        FreeObject(record);
        return fail(call, status);
    }
    DispatchSend(call, layer, objectMessage::setNextId, 0, nextId);
    return true;
}

// Takes the parts in just the order in which writeLayer puts them after the record. A background
// is read through Page as well, so both records must have sharedScript at the same place.
bool readParts(CallRecord &call, std::byte *layer, ReadBuffer &from) {
    if (!readScript(call, layer, from) || !readUserProperties(call, layer, from) ||
        !readObjects(call, layer, from))
        return false;
    from.bytes(from.word()); // a stamp
    readSharedScript(call, layer, reinterpret_cast<Page *>(layer)->sharedScript, from);
    DispatchSend(call, layer, objectMessage::readStream, &from, layer);
    return !call.status && from.isGood();
}

// A page or background that no book knows yet.
template<class Record>
ObjRef readLayer(CallRecord &call, BookFile &book, const LayerDescriptor &descriptor, ReadBuffer &from) {
    // A block of another size than the record fails the stream, and then no layer is made.
    auto written = from.record<Record>();
    leavePlace(Record::classId, std::as_writable_bytes(std::span(&written, 1)));
    const ObjRef made =
        from.isGood() ? newLayerRecord(call, book.file, Record::classId, descriptor) : ObjRef();
    if (!made) return made;
    bool isRead = false;
    if (const Locked<Record> layer(call, book.file, made); layer) {
        // These fields belong to the new layer in this book. The numbers in the stream are those
        // of the place it came from and would lead to foreign or missing things, so the new ones
        // are put back before the record is overwritten.
        written.id = layer->id;
        written.book = layer->book;
        written.objects = layer->objects;
        written.ids = layer->ids;
        if constexpr (std::is_same_v<Record, Page>) {
            written.background = layer->background;
            written.recordTexts = layer->recordTexts;
        }
        *layer = written;
        isRead = readParts(call, reinterpret_cast<std::byte *>(layer.get()), from);
    }
    if (isRead) return made;
    // A record of its own, so that freeing can't replace the status that tells why reading failed.
    CallRecord own;
    freeLayerRecord(own, book.file, made);
    return {};
}

// ---- The words that a page has in the record fields of its background ----

// How a field is known on another background.
struct FieldName {
    data::Stored<uint32_t> id;
    data::StoredText<33> name;
};
// 4 bytes of id and 33 of text, without padding. readWords lays these over the bytes of the stream
// and divides by this size: a table of 74 bytes holds two names. An odd size also means that no
// alignment is asked of the stream.
static_assert(sizeof(FieldName) == 37);

// The order is the one in which the message collects them. Whoever needs a fixed order must sort,
// as writeWords does.
std::vector<uint32_t> recordFieldsOf(CallRecord &call, std::byte *background) {
    std::vector<ObjectId> found;
    DispatchSend(call, background, objectMessage::collectOfClass, pack(UINT16_MAX, objectClass::RecordField),
                 &found);
    std::vector<uint32_t> ids;
    for (const ObjectId &field : found) ids.push_back(field.id);
    return ids;
}

// Writes the texts that the page has for fields of its background, and before them, for a page
// alone, a table of names. Entry i of the table and text i belong together, as readWords matches
// them by position.
bool writeWords(CallRecord &call, const Layer &page, bool isAlone, WriteBuffer &to) {
    std::byte *const background = page.background->record;
    std::vector<uint32_t> fields = recordFieldsOf(call, background);
    // Fields without a text on this page are left out of both the table and the count.
    std::erase_if(fields, [&](uint32_t id) { return !recordText(*page.page(), id); });
    std::ranges::sort(fields);
    if (isAlone) {
        std::vector<FieldName> names;
        for (const uint32_t id : fields) {
            const auto found = DispatchSend(call, background, objectMessage::findObject, objectKind::id, id);
            const auto *const field = reinterpret_cast<const PageObject *>(found);
            if (!field) return false;
            names.push_back({id, {}});
            // Cut to the 32 characters that have room in the entry. matchFields cuts the name on
            // its side in the same way before it asks whether the background is the same.
            names.back().name = nearText(field, field->name).substr(0, 32);
        }
        to.putBlock(std::as_bytes(std::span(names)));
    }
    to.putWord(static_cast<uint16_t>(fields.size()));
    for (const uint32_t id : fields) {
        // Each text is a part with a known end, so a reader can pass over one that has no field to
        // go to.
        const size_t part = to.beginPart();
        to.putWord(ofRecordField);
        to.putLong(id);
        SerialWriteText(call, page.record, recordText(*page.page(), id), to);
        to.endPart(part);
    }
    return true;
}

// Where the words go that came in such fields: on a copy of their background into the same, or else into
// those of the same names if each finds one, into those of the same ids, or one after the other.
std::vector<uint32_t> matchFields(CallRecord &call, std::byte *background, std::span<const FieldName> names) {
    // Worked example: the stream has 5 "Name" and 7 "City", the background 3 "City" and 9 "Name".
    // No object has the id 5 or 7, so it is not the same background; by name the result is 9, 3,
    // and the first text goes to field 9.
    const std::vector<uint32_t> here = recordFieldsOf(call, background);
    std::vector<uint32_t> byName, byId;
    bool areTheSame = true;
    for (const FieldName &wanted : names) {
        const std::string_view name = wanted.name;
        const auto same =
            DispatchSend(call, background, objectMessage::findObject, objectKind::id, uint32_t{wanted.id});
        const auto *const sameId = reinterpret_cast<const PageObject *>(same);
        // One object that is missing or named otherwise is enough to make it another background,
        // and then names go before ids.
        areTheSame = areTheSame && sameId && nearText(sameId, sameId->name).substr(0, 32) == name;
        for (const uint32_t id : here) {
            const auto found = DispatchSend(call, background, objectMessage::findObject, objectKind::id, id);
            const auto *const field = reinterpret_cast<const PageObject *>(found);
            // A field serves one name only. Two wanted fields of the same name thus get two
            // different fields here, or the match by name stays incomplete.
            const bool isTaken = std::ranges::find(byName, id) != byName.end();
            if (!field || isTaken || name.empty() || platform::lstrcmpi(nearText(field, field->name), name))
                continue;
            byName.push_back(id);
            break;
        }
        if (std::ranges::find(here, uint32_t{wanted.id}) != here.end()) byId.push_back(wanted.id);
    }
    if (areTheSame) return byId;
    // A partial match would shift the later texts to wrong fields, so a list counts only when it
    // is as long as the names. Otherwise the fields are filled in the order of `here`.
    return byName.size() == names.size() ? byName : byId.size() == names.size() ? byId : here;
}

// A page that came with its background uses the ids of the stream as they are, while a page alone
// uses matched[i] for its text i.
bool readWords(CallRecord &call, Page &page, std::byte *background, bool isAlone, ReadBuffer &from) {
    std::vector<uint32_t> matched;
    if (isAlone) {
        const auto table = from.block();
        matched = matchFields(
            call, background,
            {reinterpret_cast<const FieldName *>(table.data()), table.size() / sizeof(FieldName)});
    }
    const std::vector<uint32_t> fields = recordFieldsOf(call, background);
    const size_t count = from.count(sizeof(uint32_t));
    for (size_t i = 0; i < count && from.isGood(); ++i) {
        const size_t end = from.partEnd();
        if (from.word() != ofRecordField) break;
        uint32_t id = from.longWord();
        // With three texts and two matched fields the third has no place: it is skipped, and
        // reading goes on.
        const bool hasPlace = !isAlone || i < matched.size();
        if (isAlone && hasPlace) id = matched[i];
        if (hasPlace && std::ranges::find(fields, id) != fields.end()) {
            // Two texts for one field are damage. The stream then carries the status, since the
            // CallRecord has none.
            if (recordText(page, id)) return from.fail(), false;
            Near<data::TextHeader> text = RecordTextListAdd(call, page, id);
            const auto found = DispatchSend(call, background, objectMessage::findObject, objectKind::id, id);
            const auto *const field = reinterpret_cast<const data::Field *>(found);
            if (!text || !field || !SerialReadText(call, &page, *field, text, from)) return false;
        }
        // Leads to the next text, whether this one was read or passed over.
        from.skipTo(end);
    }
    return from.isGood();
}

// Whether a background still is what it was in another program. Texts, chosen lines and the like change
// whenever somebody reads the book.
bool isSameBackground(CallRecord &call, BookFile &book, ObjRef one, ObjRef other) {
    // Both stay locked to the end, as the names compared below are views into the records. If one
    // can't be locked, the answer is no, and the background that arrived is kept.
    const Locked<Background> first(call, book.file, one), second(call, book.file, other);
    const auto look = [](const Background &background) {
        const data::StoredColor fill = background.fillColor;
        return std::tuple(std::string_view(background.name), uint16_t{background.width},
                          uint16_t{background.height}, background.pattern, fill.red, fill.green, fill.blue);
    };
    const auto fields = [&](Background *background) { // also those in groups: no words may get lost
        return recordFieldsOf(call, reinterpret_cast<std::byte *>(background));
    };
    if (!first || !second || look(*first) != look(*second) || fields(first.get()) != fields(second.get()))
        return false;
    const auto objects = [&](Background *background) {
        return objectsOf(call, *reinterpret_cast<Page *>(background));
    };
    // Compares pairwise in list order, so the same objects in another order count as a difference.
    return std::ranges::equal(objects(first.get()), objects(second.get()), [&](ObjectPlace a, ObjectPlace b) {
        const PageObject &mine = *nearRecord(first.get(), a), &theirs = *nearRecord(second.get(), b);
        return mine.id == theirs.id && classOf(&mine) == classOf(&theirs) &&
               onPage(mine.bounds) == onPage(theirs.bounds) &&
               nearText(&mine, mine.name) == nearText(&theirs, theirs.name);
    });
}

} // namespace

// ---- Pages ----

ObjectStream SerialWritePage(CallRecord &call, Layer &page, bool withBackground) {
    call.status = 0;
    Layer &background = *page.background;
    WriteBuffer to(*page.book->classes);
    to.putWord(withBackground ? withItsBackground : alone);
    if (withBackground) {
        writeBookIdentity(*page.book, to);
        // The id stands before the part, because the reader needs it to decide whether to skip the
        // part.
        to.putLong(background.id);
        const size_t part = to.beginPart();
        if (!writeLayer<Background>(call, background, to)) return {};
        to.endPart(part);
    }
    if (!writeLayer<Page>(call, page, to) || !writeWords(call, page, !withBackground, to)) return {};
    return to.finish();
}

NewLayers SerialReadPage(CallRecord &call, BookFile &book, const ObjectStream &stream, ObjRef background) {
    call.status = 0;
    ReadBuffer from(stream, book);
    from.ids = ObjectIds::kept;
    NewLayers arrived{.background = background};
    const bool isAlone = from.word() == alone;
    if (!isAlone) {
        const bool isAtHome = isFromBook(book, from);
        const uint32_t id = from.longWord();
        const size_t end = from.partEnd();
        const ObjRef here =
            isAtHome ? PageOrder(call, *book.record, LayerKind::background).byId(id).layer : ObjRef();
        // A status from the search must not end the reading: a background that isn't found here is
        // read from the stream.
        call.status = 0;
        if (here && !from.isFromOutside()) {
            arrived.background = here;
            from.skipTo(end);
        } else {
            arrived.background = readLayer<Background>(
                call, book, {.book = book.reference, .id = book.record->nextBackgroundId}, from);
            // Set even if reading failed. The background is empty then, so the cleanup below asks
            // for both.
            arrived.isNewBackground = true;
        }
        if (here && arrived.isNewBackground && arrived.background &&
            isSameBackground(call, book, here, arrived.background)) {
            // Puts the book's own background in place and frees the one just read, which was
            // needed only for the comparison.
            freeLayerRecord(call, book.file, std::exchange(arrived.background, here));
            arrived.isNewBackground = false;
        }
    }
    if (arrived.background && !call.status)
        arrived.page = readLayer<Page>(
            call, book,
            {.book = book.reference, .background = arrived.background, .id = book.record->nextPageId}, from);
    if (arrived.page) {
        // Both locks end with this block, before the layers are freed below.
        const Locked<Page> page(call, book.file, arrived.page);
        const Locked<> below(call, book.file, arrived.background);
        if (page && below && readWords(call, *page, below.get(), isAlone, from)) return arrived;
    }
    // The status of a call goes before that of the stream. It is kept aside while cleaning up and
    // set again at the end.
    const uint8_t status = call.status ? call.status : from.status();
    CallRecord own;
    if (arrived.page) freeLayerRecord(own, book.file, arrived.page);
    // A background that was given or found in the book stays; only one made here is freed.
    if (arrived.isNewBackground && arrived.background) freeLayerRecord(own, book.file, arrived.background);
    call.status = status;
    return {};
}

} // namespace engine
