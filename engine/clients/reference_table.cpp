/*
 * Keeps one shared entry for each object that is referred to, counts its uses, and leads from a
 * reference value to the book, layer or object behind it. Books and layers count their own
 * references; objects on layers and viewers are counted here. An entry holds its layer and book
 * from the first use to the last. It stores the id rather than a pointer to the record, so each
 * access loads the layer and searches again, and an object that has gone is noticed only then.
 */
#include "engine/clients/reference_table.h"

#include "engine/books/book_file.h"
#include "engine/books/reference_numbers.h"
#include "engine/classes/class_table.h"
#include "engine/classes/id_table.h"
#include "engine/clients/references.h"
#include "engine/status.h"
#include "platform/machine.h"

#include <unordered_map>

namespace engine {
namespace {

// `objects` owns the entries and finds them by number, `byId` only points to them. An entry has to
// enter and leave both together.
struct ReferenceData {
    ReferenceNumbers<ObjectReference> objects;
    std::unordered_map<uint64_t, ObjectReference *> byId;
    ReferenceCounters counters;
};
ReferenceData &referenceData() {
    return platform::shared<ReferenceData>();
}

bool isRecordField(uint16_t classId) {
    return classId == objectClass::RecordField;
}

// Works one way only: a RHOTWORD passes where a Hotword is wanted, but not the reverse.
bool isOfClass(const std::byte *object, uint16_t classId) {
    return classOf(object) == classId ||
           (classId == objectClass::Hotword && classOf(object) == objectClass::RHOTWORD);
}
bool isPicture(uint16_t classId) {
    return classId == objectClass::Picture || classId == objectClass::PaintObject;
}

// A record field of a page has its id from the background, where it may meet one of the page's own objects.
uint64_t keyOf(const BookFile &book, const Layer *layer, uint16_t classId, uint32_t id) {
    // Layer 5 gives 10, or 11 for record fields; book 1 gives 65536. The two ranges stay apart
    // because numbers go up to 32767, so a layer gives 65535 at most.
    const uint32_t owner = layer ? layer->number * 2u + isRecordField(classId) : 0x10000u * book.number;
    return uint64_t{owner} << 32 | id;
}

// The value of references: type, class, and twice the number in the table.
Value valueOf(TypeCode type, uint16_t classId, uint16_t number) {
    // Class 7 and number 5 give 0x0007000A, from which `numberOf` gets 10 / 2 = 5. A number above
    // 32767 would run into the class.
    return {type, uint32_t{classId} << 16 | number * 2u};
}
uint16_t numberOf(Value reference) {
    return static_cast<uint16_t>(reference.word) / 2;
}

Value objectReference(CallRecord &call, BookFile &book, Layer *layer, uint16_t classId, uint32_t id) {
    ReferenceData &data = referenceData();
    // The lookup itself inserts an empty slot, which is filled below or erased again if the table
    // has no number left. After that erase `known` must not be touched.
    ObjectReference *&known = data.byId[keyOf(book, layer, classId, id)];
    if (!known) {
        const uint16_t number = data.objects.add(std::make_unique<ObjectReference>());
        if (!number) {
            data.byId.erase(keyOf(book, layer, classId, id));
            return fail(call, status::noLocalMemory), noValue;
        }
        known = data.objects.find(number);
        *known = {.number = number, .classId = classId, .id = id, .layer = layer, .book = &book};
        if (layer) LayerAddRef(*layer);
        addReference(book);
        ++data.counters.made;
        ++data.counters.known;
    } else {
        ++data.counters.found;
    }
    // A new entry starts at 0, so the value returned carries one use that the caller has to
    // release.
    ++known->uses;
    return valueOf(valueType::graphicReference, classId, known->number);
}

void release(ObjectReference &object) {
    if (--object.uses != 0) return;
    ReferenceData &data = referenceData();
    // The key is worked out from the book and layer, so this comes before they are let go. `last`
    // then keeps the entry alive while both are released.
    data.byId.erase(keyOf(*object.book, object.layer, object.classId, object.id));
    --data.counters.known;
    const auto last = data.objects.remove(object.number);
    if (last->layer) LayerRelease(*last->layer);
    releaseReference(*last->book);
}

} // namespace

// ---- From values to what they name ----

namespace {

// Which counts the reference.
BookFile *bookCounting(Value reference) {
    // Doesn't follow `replacedBy`: a reference counted on a book must be taken off that same book,
    // even if another has replaced it since.
    return reference.type() == valueType::bookReference ? bookByNumber(numberOf(reference)) : nullptr;
}

} // namespace

// Follows replacements to the end: if book 3 was replaced by 5 and 5 by 9, a reference to 3 leads
// to 9. Null if a number in the chain is no longer known.
BookFile *bookBehind(Value reference) {
    BookFile *book = bookCounting(reference);
    while (book && book->replacedBy) book = bookByNumber(book->replacedBy);
    return book;
}
Layer *layerBehind(Value reference) {
    return reference.type() == valueType::layerReference ? layerByNumber(numberOf(reference)) : nullptr;
}
ObjectReference *objectBehind(Value reference) {
    return reference.type() == valueType::graphicReference ? referenceData().objects.find(numberOf(reference))
                                                           : nullptr;
}

// Null for books and also for viewers, whose entries have no layer.
Layer *layerOfReference(Value reference) {
    const ObjectReference *const object = objectBehind(reference);
    return object ? object->layer : layerBehind(reference);
}
BookFile *bookOfReference(Value reference) {
    if (const ObjectReference *object = objectBehind(reference)) return object->book;
    const Layer *const layer = layerBehind(reference);
    return layer ? layer->book : bookBehind(reference);
}

// ---- Counting ----

Value CDBREFVALUE(Value reference) {
    // A value that names nothing known comes back as `nullValue`, with nothing counted.
    if (BookFile *book = bookCounting(reference))
        addReference(*book);
    else if (Layer *layer = layerBehind(reference))
        LayerAddRef(*layer);
    else if (ObjectReference *object = objectBehind(reference))
        ++object->uses;
    else
        return nullValue;
    return reference;
}

void CDBDEREFVALUE(Value reference) {
    if (BookFile *book = bookCounting(reference))
        releaseReference(*book);
    else if (Layer *layer = layerBehind(reference))
        LayerRelease(*layer);
    else if (ObjectReference *object = objectBehind(reference))
        release(*object);
}

// ---- Making references ----

Value referenceTo(BookFile &book) {
    addReference(book);
    return valueOf(valueType::bookReference, objectClass::Book, book.number);
}
Value referenceTo(Layer &layer) {
    LayerAddRef(layer);
    const uint16_t classId = layer.isPage() ? objectClass::Page : objectClass::Background;
    return valueOf(valueType::layerReference, classId, layer.number);
}
Value referenceTo(CallRecord &call, Layer &layer, uint16_t classId, uint32_t id) {
    return objectReference(call, *layer.book, &layer, classId, id);
}
Value referenceToViewer(CallRecord &call, BookFile &book, uint32_t id) {
    return objectReference(call, book, nullptr, objectClass::Viewer, id);
}

// ---- From ids to records ----

Layer &holderOf(Layer &layer, uint16_t classId) {
    // Record fields seen on a page are stored with its background. A layer without a background
    // holds its own.
    return isRecordField(classId) && layer.background ? *layer.background : layer;
}

namespace {

std::byte *recordOn(CallRecord &call, Layer &layer, uint16_t classId, uint32_t id) {
    if (!LayerLoad(call, layer)) return nullptr;
    const Layer &holder = holderOf(layer, classId);
    const Near<void> place = findById(call, holder.record, holder.page()->ids, id);
    std::byte *const object =
        place ? nearRecord(holder.record, place.offset, sizeof(data::Hotword)) : nullptr;
    if (object) return object;
    // An error set earlier is kept. Otherwise an id with a place but no usable record means
    // damage, and only an id without a place counts as a dead reference.
    if (!call.status) call.status = place ? status::damaged : status::objectNotFound;
    if (call.status == status::objectNotFound) ++referenceData().counters.dead;
    return nullptr;
}

} // namespace

std::byte *objectOn(CallRecord &call, Layer &layer, uint16_t classId, uint32_t id) {
    std::byte *const object = recordOn(call, layer, classId, id);
    if (!object || isOfClass(object, classId)) return object;
    // A picture keeps its id when it becomes a bitmap, and when that is undone.
    if (isPicture(classId) && isPicture(classOf(object))) return object;
    return fail(call, status::wrongType), nullptr;
}

// Only for entries with a layer; those of viewers have none.
std::byte *recordOf(CallRecord &call, const ObjectReference &object) {
    return objectOn(call, *object.layer, object.classId, object.id);
}

const ReferenceCounters &referenceCounters() {
    return referenceData().counters;
}

} // namespace engine
