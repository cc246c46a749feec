#include "engine/objects/object_list.h"

#include "engine/books/book_file.h"
#include "engine/classes/id_table.h"
#include "engine/classes/near_arrays.h"
#include "engine/classes/near_text.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/display/damage.h"
#include "engine/display/view.h"
#include "engine/editing/focus.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/scripts/object_scripts.h"
#include "engine/text/text.h"
#include "engine/values/lists.h"
#include "engine/values/objects.h"
#include "platform/text.h"

namespace engine {
namespace {

ObjectTable *tableOf(CallRecord &call, const data::Page &layer) {
    ObjectTable *const table = nearRecord(&layer, layer.objects);
    if (table && table->count <= table->capacity &&
        itemsOf<ObjectPlace>(call, &layer, table->objects, table->capacity).size() == table->capacity)
        return table;
    call.status = status::damaged;
    return nullptr;
}

std::span<ObjectPlace> slotsOf(CallRecord &call, const data::Page &layer, const ObjectTable &table) {
    return itemsOf<ObjectPlace>(call, &layer, table.objects, table.capacity);
}

bool makeRoom(CallRecord &call, const data::Page &layer, ObjectTable &table, size_t count) {
    return makeRoom<ObjectPlace>(call, &layer, table.objects, table.capacity, count);
}

// An object of a layer; null, with status 116, when the place names none.
PageObject *objectAt(CallRecord &call, const data::Page &layer, ObjectPlace place) {
    PageObject *const object = nearRecord(&layer, place);
    if (!object) call.status = status::damaged;
    return object;
}

size_t placeIn(std::span<const ObjectPlace> objects, ObjectPlace object) {
    return static_cast<size_t>(std::ranges::find(objects, object) - objects.begin());
}

// Record fields are counted on their background; its pages notice by the stamp that theirs have changed.
void countRecordField(data::Page &layer, const PageObject &object, int change) {
    if (classOf(&object) != objectClass::RecordField || classOf(&layer) != objectClass::Background) return;
    ++layer.recordFieldStamp;
    auto &background = reinterpret_cast<data::Background &>(layer);
    background.recordFieldCount = static_cast<uint16_t>(background.recordFieldCount + change);
}

// Tells whether a page is still there after something that may have deleted it.
class Watch {
public:
    explicit Watch(const void *layer)
        : layer_(layer), file_(OBJGETFILE(layer)), reference_(OBJOPTOOH(call_, layer)) {}
    bool isThere() { return OBJGETFILE(layer_) == file_ && OBJOPTOOH(call_, layer_) == reference_; }

private:
    CallRecord call_;
    const void *layer_;
    StoreFile file_;
    ObjRef reference_;
};

} // namespace

Near<ObjectTable> newObjectTable(CallRecord &call, const void *layer) {
    const Near<ObjectTable> place(OBJNEWNEAR(call, layer, sizeof(ObjectTable), ObjectTable::classId).offset);
    if (place) nearRecord(layer, place)->owner = OBJOPTOOH(call, layer);
    return place;
}

std::span<ObjectPlace> objectsOf(CallRecord &call, const data::Page &layer) {
    const ObjectTable *const table = tableOf(call, layer);
    return table ? slotsOf(call, layer, *table).first(table->count) : std::span<ObjectPlace>();
}

// ---- Finding ----

PageObject *findObject(LayerRequest layer, uint16_t kind, MessageValue key) {
    const auto objects = objectsOf(layer.call, *layer);
    if (kind == objectKind::id) {
        const Near<void> found = findById(layer.call, layer.record, layer->ids, static_cast<uint32_t>(key));
        return found ? objectAt(layer.call, *layer, ObjectPlace(found.offset)) : nullptr;
    }
    if (objects.empty()) return nullptr;
    if (kind == objectKind::index)
        return objectAt(layer.call, *layer, objects[std::min<size_t>(key.lo(), objects.size() - 1)]);
    if (kind != objectKind::name || !key) return nullptr;
    for (const ObjectPlace place : objects) {
        PageObject *const object = objectAt(layer.call, *layer, place);
        if (!object) return nullptr;
        if (object->name &&
            platform::lstrcmpi(nearText(object, object->name), *key.to<std::string_view>()) == 0)
            return object;
    }
    return nullptr;
}

int64_t idOf(LayerRequest layer, uint16_t kind, MessageValue key) {
    if (kind != objectKind::index && kind != objectKind::name) return layer.fail(status::valueNotAllowed);
    const PageObject *const object = findObject(layer, kind, key);
    if (object) return object->id;
    return layer.call.status ? 0 : layer.fail(status::objectNotFound);
}

int objectCount(LayerRequest layer) {
    return static_cast<int>(objectsOf(layer.call, *layer).size());
}

int indexOf(LayerRequest layer, ObjectPlace object) {
    const auto objects = objectsOf(layer.call, *layer);
    const size_t at = placeIn(objects, object);
    return at < objects.size() ? static_cast<int>(at) : layer.fail(status::notInList);
}

bool isBefore(LayerRequest layer, ObjectPlace a, ObjectPlace b) {
    for (const ObjectPlace object : objectsOf(layer.call, *layer))
        if (object == a || object == b) return object == a;
    return layer.fail(status::valueNotAllowed);
}

int countOfClass(LayerRequest layer, int16_t classId) {
    constexpr uint16_t others[] = {objectClass::Button,  objectClass::Field,    objectClass::RecordField,
                                   objectClass::Hotword, objectClass::RHOTWORD, objectClass::ComboBox};
    const auto entries = idEntries(layer.call, layer.record, layer->ids);
    if (classId == -1) return static_cast<int>(entries.size());
    return static_cast<int>(std::ranges::count_if(entries, [&](const IdEntry &entry) {
        const std::byte *const object = nearRecord(layer.record, entry.object.offset, 1);
        if (!object) return false;
        return classId ? classOf(object) == classId
                       : std::ranges::find(others, classOf(object)) == std::end(others);
    }));
}

// ---- Changing ----

int insertObject(LayerRequest layer, uint16_t index, ObjectPlace place) {
    CallRecord &call = layer.call;
    PageObject *const object = objectAt(call, *layer, place);
    ObjectTable *const table = object ? tableOf(call, *layer) : nullptr;
    if (!table || !IdTableAdd(call, layer.record, layer->ids, object->id, place)) return 0;
    const size_t count = table->count;
    if (!makeRoom(call, *layer, *table, count + 1)) {
        CallRecord ignored;
        IdTableRemove(ignored, layer.record, layer->ids, object->id);
        return 0;
    }
    insertItem(slotsOf(call, *layer, *table).first(count + 1), std::min<size_t>(index, count), place);
    table->count = static_cast<uint16_t>(count + 1);
    object->parent = Near<void>(principalOffset);
    countRecordField(*layer, *object, 1);
    OBJTOUCH(layer.record);
    DamageObject(*object, change::order);
    DispatchSend(call, object, objectMessage::membership, 1, layer.record);
    return 0;
}

int removeObject(LayerRequest layer, ObjectPlace place) {
    CallRecord &call = layer.call;
    PageObject *const object = objectAt(call, *layer, place);
    if (!object) return 0;
    const uint32_t id = object->id;
    const Near<void> parent = object->parent;
    Watch watch(layer.record);
    const auto isThere = [&] {
        CallRecord own;
        return watch.isThere() && findById(own, layer.record, layer->ids, id) == place;
    };
    dropFocusOn(object);
    if (!isThere()) return layer.fail(status::objectNotFound);
    // Whoever takes it away knows what he has selected himself.
    deselectEverywhere(object, context().thread ? context().thread->instance : Client());
    if (!isThere()) return layer.fail(status::objectNotFound);
    const BookFile *const book = bookOfObject(layer.record);
    const Layer *const known = book ? LayerFind(*book, OBJOPTOOH(call, layer.record)) : nullptr;
    const ClassRow *const row = ClassRowOf(call, object);
    if (known && row && row->is(classMark::ownsWindows))
        for (const Client client : instancesShowing(*known))
            if (isThere()) DispatchSend(call, object, objectMessage::leave, 0, client);
    if (isThere() && parent) DispatchSend(call, object, objectMessage::membership, 2, layer.record);
    if (!isThere()) return layer.fail(status::objectNotFound);

    ObjectTable *const table = tableOf(call, *layer);
    if (!table) return 0;
    const auto objects = objectsOf(call, *layer);
    if (const size_t at = placeIn(objects, place); at < objects.size()) {
        eraseItem(objects, at);
        --table->count;
        giveRoomBack<ObjectPlace>(layer.record, table->objects, table->capacity, table->count);
    }
    IdTableRemove(call, layer.record, layer->ids, id);
    countRecordField(*layer, *object, -1);
    // Pages may have dropped its words by the time it comes back.
    if (classOf(object) == objectClass::RecordField) TextDropLines(*reinterpret_cast<data::Field *>(object));
    OBJTOUCH(layer.record);
    DamageObject(*object, change::order);
    return 0;
}

int reserve(LayerRequest layer, uint16_t more) {
    ObjectTable *const table = tableOf(layer.call, *layer);
    if (table && makeRoom(layer.call, *layer, *table, table->count + size_t{more}))
        IdTableReserve(layer.call, layer.record, layer->ids, more);
    return 0;
}

int64_t nextId(LayerRequest layer) {
    ObjectTable *const table = tableOf(layer.call, *layer);
    if (!table) return 0;
    const uint32_t id = table->nextId;
    if (id == UINT32_MAX) return layer.fail(status::idsUsedUp);
    ++table->nextId;
    OBJTOUCH(layer.record);
    return id;
}

int setNextId(LayerRequest layer, MessageValue, uint32_t id) {
    if (ObjectTable *table = tableOf(layer.call, *layer)) {
        table->nextId = id;
        OBJTOUCH(layer.record);
    }
    return 0;
}

namespace {

void moveItem(LayerRequest layer, std::span<ObjectPlace> objects, size_t from, size_t to) {
    const ObjectPlace moved = objects[from];
    if (from < to)
        std::copy(&objects[from] + 1, &objects[to] + 1, &objects[from]);
    else
        std::copy_backward(&objects[to], &objects[from], &objects[from] + 1);
    objects[to] = moved;
    OBJTOUCH(layer.record);
    if (PageObject *const object = nearRecord(layer.record, moved)) DamageObject(*object, change::order);
}

} // namespace

int reorder(LayerRequest layer, MessageValue named, Reorder mode) {
    const ObjectPlace object(named.hi()), reference(named.lo());
    const auto objects = objectsOf(layer.call, *layer);
    const size_t from = placeIn(objects, object), at = placeIn(objects, reference), last = objects.size() - 1;
    if (from >= objects.size()) return 0;
    size_t to = from;
    switch (mode) {
    case Reorder::behind: // the reference counts only when it lies in this direction
        to = at > from && at < objects.size() ? at - 1 : last;
        break;
    case Reorder::before: to = at < from ? at + 1 : 0; break;
    case Reorder::forward: to = from < last && from + 1 != at ? from + 1 : from; break;
    case Reorder::back: to = from > 0 && from - 1 != at ? from - 1 : from; break;
    }
    if (to != from) moveItem(layer, objects, from, to);
    return 0;
}

int reorderById(LayerRequest layer, uint32_t id, Reorder mode) {
    const Near<void> object = findById(layer.call, layer.record, layer->ids, id);
    if (!object) return layer.call.status ? 0 : layer.fail(status::objectNotFound);
    std::byte *const record = nearRecord(layer.record, object.offset, sizeof(PageObject));
    if (!record) return layer.fail(status::damaged);
    if (!RecordPropertyUndo({layer.call, record, DispatchMode::set, property::layer, {}, {}})) return 0;
    reorder(layer, pack(0, object.offset), mode);
    if (const LayerPointer shown = layerOfObject(layer.call, layer.record))
        RefreshViewsOfLayers(layer.call, *shown);
    return 0;
}

int moveToIndex(LayerRequest layer, ObjectPlace object, uint16_t index) {
    const auto objects = objectsOf(layer.call, *layer);
    const size_t from = placeIn(objects, object);
    if (from == objects.size()) return layer.fail(status::notInList);
    moveItem(layer, objects, from, std::min<size_t>(index, objects.size() - 1));
    return 0;
}

ObjectOrder orderSnapshot(LayerRequest layer) {
    const auto objects = objectsOf(layer.call, *layer);
    return {objects.begin(), objects.end()};
}

int restoreOrder(LayerRequest layer, const ObjectOrder *order) {
    ObjectTable *const table = order ? tableOf(layer.call, *layer) : nullptr;
    if (!table) return 0;
    if (!makeRoom(layer.call, *layer, *table, order->size())) return 0;
    std::ranges::copy(*order, slotsOf(layer.call, *layer, *table).begin());
    table->count = static_cast<uint16_t>(order->size());
    OBJTOUCH(layer.record);
    DamageLayer(layer.record);
    return 0;
}

// ---- Visiting ----

namespace {

bool holdsObjects(uint16_t classId, uint16_t flags) {
    return classId == objectClass::Group ||
           (classId == objectClass::Field && (flags & 0xF0) != enumerate::notIntoFields);
}

// True when the visitor has stopped it.
bool visit(LayerRequest layer, const ObjectVisitor &visitor, MessageValue flags) {
    ObjectOrder objects = orderSnapshot(layer);
    if (flags.hi() & enumerate::frontFirst) std::ranges::reverse(objects);
    const int descent = flags.hi() & 3;
    std::vector<uint32_t> holders; // whose turn comes afterwards
    Watch watch(layer.record);
    const auto visitMembers = [&](uint32_t id) {
        const Near<void> place = findById(layer.call, layer.record, layer->ids, id);
        std::byte *const object =
            place ? nearRecord(layer.record, place.offset, sizeof(PageObject)) : nullptr;
        return object && DispatchSend(layer.call, object, objectMessage::enumerate, &visitor, flags);
    };
    for (const ObjectPlace place : objects) {
        const PageObject *const object = objectAt(layer.call, *layer, place);
        if (!object) return false;
        const uint32_t id = object->id;
        const uint16_t classId = classOf(object);
        if (!(findById(layer.call, layer.record, layer->ids, id) == place)) continue; // it has gone
        if (visitor(nearRecord(layer.record, place.offset, 1), id, classId)) return true;
        if (!watch.isThere()) return false;
        if (descent > enumerate::groupsAfterwards || !holdsObjects(classId, flags.hi())) continue;
        if (descent == enumerate::groupsAfterwards)
            holders.push_back(id);
        else if (visitMembers(id))
            return true;
        if (!watch.isThere()) return false;
    }
    for (const uint32_t id : holders) {
        if (visitMembers(id)) return true;
        if (!watch.isThere()) return false;
    }
    return false;
}

MessageValue flag(uint16_t flags) {
    return pack(0, flags);
}

} // namespace

int enumerateObjects(LayerRequest layer, const ObjectVisitor *visitor, MessageValue flags) {
    return visitor && visit(layer, *visitor, flags);
}

std::vector<ObjectId> objectIds(LayerRequest layer) {
    std::vector<ObjectId> ids;
    for (const ObjectPlace place : objectsOf(layer.call, *layer))
        if (const PageObject *object = objectAt(layer.call, *layer, place))
            ids.push_back({classOf(object), object->id});
    return ids;
}

int collectOfClass(LayerRequest layer, MessageValue wanted, std::vector<ObjectId> *into) {
    constexpr uint16_t fields = 32;
    const uint16_t classId = wanted.hi(), room = wanted.lo();
    if (!into || room == 0) return 0;
    const size_t before = into->size();
    visit(
        layer,
        [&](const std::byte *, uint32_t id, uint16_t found) {
            if (found == classId || found == objectClass::RecordField ||
                (classId == fields && found == objectClass::Field))
                into->push_back({found, id});
            return into->size() - before == room;
        },
        flag(enumerate::notIntoFields));
    return static_cast<int>(into->size() - before);
}

int recordFieldCount(LayerRequest layer) {
    std::vector<ObjectId> fields;
    return collectOfClass(layer, pack(UINT16_MAX, objectClass::RecordField), &fields);
}

int64_t recordFieldAt(LayerRequest layer, uint16_t index) {
    std::vector<ObjectId> fields;
    collectOfClass(layer, pack(UINT16_MAX, objectClass::RecordField), &fields);
    return index < fields.size() ? fields[index].id : layer.fail(status::numberOutOfRange);
}

int walkObjects(LayerRequest layer, const ObjectWalker *walker) {
    if (!walker) return 0;
    const bool stopped = visit(
        layer,
        [&](const std::byte *record, uint32_t id, uint16_t classId) {
            const auto *const object = reinterpret_cast<const PageObject *>(record);
            ObjectDetails details{id, classId, std::string(nearText(record, object->name)),
                                  (object->displayFlags & displayFlag::visible) != 0,
                                  classId == objectClass::Group};
            if (classId == objectClass::Field || classId == objectClass::RecordField)
                details.hasMembers = reinterpret_cast<const data::Field *>(record)->hotwordCount != 0;
            return !(*walker)(details);
        },
        flag(enumerate::onlyTheList));
    return !stopped;
}

int listObjects(LayerRequest layer, const ObjectEnumeration *wanted) {
    if (!wanted) return 0;
    const auto isWanted = [&](const std::byte *object, uint16_t classId) {
        if (!wanted->classes.empty() && (classId >= wanted->classes.size() || !wanted->classes[classId]))
            return false;
        return !wanted->onlyWithHandlers || hasHandlers(layer.call, object);
    };
    const bool stopped = visit(
        layer,
        [&](const std::byte *object, uint32_t, uint16_t classId) {
            if (!isWanted(object, classId)) return false;
            const Reference reference(ReferenceFromObject(layer.call, object));
            return !reference ||
                   !appendBelow(layer.call, wanted->list, VALUEFROMCDBVALUE(layer.call, reference));
        },
        flag(0));
    return !stopped && !layer.call.status;
}

int sendToObjects(LayerRequest layer, uint16_t mark) {
    visit(
        layer,
        [&](std::byte *object, uint32_t, uint16_t) {
            const ClassRow *const row = ClassRowOf(layer.call, object);
            if (row && (!mark || row->is(mark)))
                DispatchSend(layer.call, object, layer.number, layer.a, layer.b);
            return false;
        },
        flag(0));
    return 1;
}

int offerToObjects(LayerRequest layer) {
    return visit(
        layer,
        [&](std::byte *object, uint32_t, uint16_t) {
            return DispatchSend(layer.call, object, layer.number, layer.a, layer.b) != 0;
        },
        flag(enumerate::notIntoFields));
}

} // namespace engine
