/*
 * Turns objects of a page into a flat stream and makes objects from such a stream in the segment
 * of a page or background. Parts are read in the order in which they are written: class id, image
 * of the record, name, script, user properties, drag and drop settings, vertices, and last what
 * the class itself adds in its message. The reader learns from the image which optional parts
 * follow, so a change to one side needs the same change to the other. When an object fails, it and
 * those made before it are freed again, and the status is kept for the caller.
 */
#include "engine/copying/object_stream.h"

#include "engine/books/book_file.h"
#include "engine/books/layer_check.h"
#include "engine/classes/class_registry.h"
#include "engine/classes/near_text.h"
#include "engine/copying/object_items.h"
#include "engine/objects/object_points.h"
#include "engine/resources/resource_types.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

using data::DragDrop, data::PageObject;

// Hotwords begin as all other objects do, but lie in texts.
bool canTravel(const ClassRow *row) {
    // A null row gives false, so both callers can pass on a lookup that has found nothing.
    const bool isObject = row && (row->is(classMark::drawn) || isHotword(row->id));
    return isObject && row->procedures;
}
data::VertexList *verticesOf(const ClassRow &row, PageObject &object) {
    return row.is(classMark::drawn) ? vertexListOf(object) : nullptr;
}

// ---- What all objects have ----

constexpr uint8_t oldDragDrop = 1, presentDragDrop = 2; // versions
// The older record ends where sharedScriptType begins.
constexpr size_t oldDragDropSize = offsetof(DragDrop, sharedScriptType);

// Calls visit(type, field) for each resource that the settings name.
template<class Visit>
void eachResource(DragDrop &settings, Visit visit) {
    // Resources lie in the stream in this order, for writer and reader alike. The fields go out by
    // reference, so that the reader can replace the ids in them.
    visit(settings.dragImageType, settings.dragImage);
    visit(settings.noDropImageType, settings.noDropImage);
    visit(resourceType::sharedScript, settings.sharedScript);
}

bool writeDragDrop(CallRecord &call, const PageObject &object, WriteBuffer &to) {
    const std::byte *const stored = nearRecord(&object, object.dragDrop.offset, oldDragDropSize);
    if (!stored) return false;
    DragDrop copy{};
    const bool isOld = reinterpret_cast<const DragDrop *>(stored)->version == oldDragDrop;
    std::memcpy(&copy, stored, isOld ? oldDragDropSize : sizeof copy);
    // An old record travels as a present one: the fields that it lacks are still 0 from the
    // initialiser.
    copy.version = presentDragDrop;
    copy.sharedScriptBook = 0;
    to.putRecord(copy);
    eachResource(copy,
                 [&](uint16_t type, uint16_t resource) { writeResource(call, &object, type, resource, to); });
    return true;
}

bool readDragDrop(CallRecord &call, PageObject &object, ReadBuffer &from) {
    // The image brought only a mark that settings follow. It is cleared first, so that an object
    // given up below doesn't take it along as a place.
    object.dragDrop = {};
    const auto stored = from.block();
    DragDrop settings{};
    // A block of the wrong length is copied as far as it fits, because the version in it decides
    // which length is right.
    std::copy_n(stored.begin(), std::min(stored.size(), sizeof settings),
                reinterpret_cast<std::byte *>(&settings));
    const bool isOld = settings.version == oldDragDrop;
    if (stored.size() != (isOld ? oldDragDropSize : sizeof settings) ||
        (!isOld && settings.version != presentDragDrop))
        from.fail();
    if (!from.isGood()) return false;
    const Near<DragDrop> made(OBJNEWNEAR(call, &object, sizeof settings).offset);
    if (!made) return false;
    object.dragDrop = made;
    settings.version = presentDragDrop;
    eachResource(settings, [&](uint16_t type, data::Stored<uint16_t> &resource) {
        resource = readResource(call, &object, type, resource, from);
    });
    *nearRecord(&object, made) = settings;
    return from.isGood();
}

bool readVertices(CallRecord &call, PageObject &object, data::VertexList &vertices, ReadBuffer &from) {
    const auto points = from.block();
    // The count came with the image, and the block must agree with it exactly: 3 vertices need 3 *
    // sizeof(StoredPoint) bytes.
    if (points.size() != vertices.count * sizeof(data::StoredPoint)) from.fail();
    if (!from.isGood()) return false;
    vertices.points.offset = OBJNEWNEAR(call, &object, static_cast<uint32_t>(points.size())).offset;
    if (vertices.points) std::ranges::copy(points, nearRecord(&object, vertices.points.offset, 1));
    return static_cast<bool>(vertices.points);
}

// All but what the class knows by itself.
bool readParts(CallRecord &call, PageObject &object, const ClassRow &row, ReadBuffer &from) {
    // Each of these takes its own part off the buffer, so they must stay in the order of
    // SerialWriteObject.
    if (!setNearText(call, &object, object.name, from.text()) || !readScript(call, &object, from) ||
        !readUserProperties(call, &object, from) || (object.dragDrop && !readDragDrop(call, object, from)))
        return false;
    // For a count of 0 the writer puts no block at all, so none may be asked for here.
    data::VertexList *const vertices = verticesOf(row, object);
    return !vertices || vertices->count == 0 || readVertices(call, object, *vertices, from);
}

} // namespace

// ---- One object ----

bool SerialWriteObject(CallRecord &call, const void *record, WriteBuffer &to) {
    const ClassRow *const row = ClassRowOf(call, record);
    if (!canTravel(row)) return fail(call, status::notAvailable);
    auto &object = *static_cast<PageObject *>(const_cast<void *>(record));
    const std::byte *const bytes = nearRecord(record, OBJOPTOOH(call, record).offset, row->size);
    if (!bytes) return fail(call, status::damaged);
    // A copy, because leavePlace clears fields that the living object still needs.
    std::vector<std::byte> image(bytes, bytes + row->size);
    leavePlace(row->id, image);

    to.putWord(row->id);
    to.putBlock(image);
    to.putText(nearText(record, object.name));
    if (!writeScript(call, record, to) || !writeUserProperties(call, record, to)) return false;
    if (object.dragDrop && !writeDragDrop(call, object, to)) return fail(call, status::damaged);
    if (data::VertexList *const vertices = verticesOf(*row, object); vertices && vertices->count) {
        // The count promises points. Finding none means a damaged record, not a shape without
        // vertices.
        const auto points = PointStoreOf(object);
        if (points.empty()) return fail(call, status::damaged);
        to.putBlock(std::as_bytes(points));
    }
    // The answer of the class is not looked at: it refuses by leaving a status.
    DispatchSend(call, &object, objectMessage::writeStream, &to);
    return !call.status;
}

std::byte *SerialReadObject(CallRecord &call, void *layer, ReadBuffer &from) {
    call.status = 0;
    const uint16_t classId = from.classId();
    const BookFile *const book = bookOfObject(layer);
    const ClassRow *const row = book ? book->classes->row(classId) : nullptr;
    if (from.isGood() && !canTravel(row)) from.fail(status::notAvailable);
    // Lives until the return, and so also while a class reads objects of its own from readStream
    // through this same function.
    const ReadBuffer::Inside inside(from, mostGroups + 1);
    const auto image = from.block();
    // The size must be the one that the class has in this book. Up to here nothing has been made,
    // so a refusal has nothing to free.
    if (!row || image.size() != row->size) from.fail();
    if (!from.isGood()) return fail(call, from.status()), nullptr;

    // With kept ids the object stays with the id in its image, and the page is not asked for a new
    // one.
    const uint32_t id = from.ids == ObjectIds::kept
                            ? 0
                            : static_cast<uint32_t>(DispatchSend(call, layer, objectMessage::nextId));
    const Near<void> place = call.status ? Near<void>(0) : OBJNEWNEAR(call, layer, row->size, classId);
    if (!place) return nullptr;
    std::byte *const record = nearRecord(layer, place.offset, row->size);
    std::ranges::copy(image, record);
    // Done again on this side, since places that stand in a stream mean nothing in this segment.
    leavePlace(classId, {record, row->size});
    auto &object = *reinterpret_cast<PageObject *>(record);
    if (from.ids == ObjectIds::fresh) object.id = id;
    object.parent.offset = principalOffset;
    countObject(record, 1);
    // What a library has put into its fields may lead anywhere here. Until the class can see to that, an
    // object that has to go again must not follow it.
    const std::span<std::byte> ofLibrary(
        record + (row->extension ? sizeof(data::ExtensionObject) : row->size), record + row->size);
    std::ranges::fill(ofLibrary, std::byte{0});
    if (readParts(call, object, *row, from)) {
        // Now the library's fields get their values from the stream, just before its class is
        // told. Without an extension the span is empty, and neither the fill nor this copy does
        // anything.
        std::ranges::copy(image.last(ofLibrary.size()), ofLibrary.begin());
        DispatchSend(call, record, objectMessage::readStream, &from, layer);
    }
    // A status in the call goes before one in the buffer.
    if (!call.status) call.status = from.status();
    if (!call.status) return record;
    const uint8_t status = call.status;
    FreeObject(record);
    call.status = status;
    return nullptr;
}

void FreeObject(void *object) {
    CallRecord own;
    const KeepInMemory kept(object);
    // Taken before the message, while the object is sure to be there. The call record of its own
    // keeps the caller's status out of this.
    const Near<void> place(OBJOPTOOH(own, object).offset);
    DispatchSend(own, object, objectMessage::destroy);
    freeNearLater(object, place); // its own handler may have removed it
}

// ---- Several ----

ObjectStream SerialWriteObjects(CallRecord &call, const Layer &layer, std::span<PageObject *const> objects,
                                ObjectIds ids) {
    call.status = 0;
    WriteBuffer to(*layer.book->classes);
    to.ids = ids;
    to.putWord(static_cast<uint16_t>(objects.size()));
    // One object that can't be written gives up the whole stream.
    for (PageObject *const object : objects)
        if (!SerialWriteObject(call, object, to)) return {};
    return to.finish();
}

std::vector<PageObject *> SerialReadObjects(CallRecord &call, Layer &layer, const ObjectStream &stream,
                                            ObjectIds ids) {
    call.status = 0;
    ReadBuffer from(stream, *layer.book);
    from.ids = ids;
    std::vector<PageObject *> objects;
    for (size_t left = from.count(sizeof(PageObject)); left > 0; --left) {
        std::byte *const object = SerialReadObject(call, layer.record, from);
        if (!object) break;
        objects.push_back(reinterpret_cast<PageObject *>(object));
    }
    if (!call.status) call.status = from.status();
    if (!call.status) return objects;
    const uint8_t status = call.status;
    // All or nothing: the objects made before the failure go too. They are not yet among those of
    // the page, as FreeObject demands.
    std::ranges::for_each(objects, FreeObject);
    call.status = status;
    return {};
}

} // namespace engine
