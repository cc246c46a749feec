/*
 * Keeps the back-to-front list of near handles that a page, background or group holds, in step
 * with the layer's id table, the parent links and the count of record fields. A layer's list is
 * reached through `tableOf`, which checks it first; `objectsIn` and `setObjectsIn` hide whether
 * the holder is a layer or a group. `insertObject` enters ids, then the list, and then tells the
 * object, while `removeObject` tells first and changes list and ids last, so that handlers still
 * find the object in place. As handlers may remove anything, ids and a `Watch` are kept across
 * messages and looked up again afterwards.
 */
#include "engine/objects/object_list.h"

#include "engine/books/book_file.h"
#include "engine/books/layer_check.h"
#include "engine/classes/id_table.h"
#include "engine/classes/near_arrays.h"
#include "engine/classes/near_text.h"
#include "engine/clients/clients.h"
#include "engine/display/damage.h"
#include "engine/display/view.h"
#include "engine/editing/focus.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/objects/groups.h"
#include "engine/objects/page_object.h"
#include "engine/objects/page_watch.h"
#include "engine/scripts/notify_tables.h"
#include "engine/text/text.h"
#include "platform/machine.h"
#include "platform/text.h"

namespace engine {
namespace {

// The table is handed out when its count fits its capacity and the whole array of places can be
// reached; otherwise the status is set and the answer is null. Callers rely on this when they cut
// `first(count)` from the slots without a further test.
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

// An object that isn't there gives `objects.size()`, so callers compare the result with the size
// before they use it as an index.
size_t placeIn(std::span<const ObjectPlace> objects, ObjectPlace object) {
    return static_cast<size_t>(std::ranges::find(objects, object) - objects.begin());
}

// Record fields are counted on their background; its pages notice by the stamp that theirs have changed.
void countRecordField(data::Page &layer, const PageObject &object, int change) {
    if (classOf(&object) != objectClass::RecordField || classOf(&layer) != objectClass::Background) return;
    // The count alone can't show a change: one record field out and another in leaves it as it
    // was, but moves the stamp on by two.
    ++layer.recordFieldStamp;
    auto &background = reinterpret_cast<data::Background &>(layer);
    background.recordFieldCount = static_cast<uint16_t>(background.recordFieldCount + change);
}

} // namespace

Near<ObjectTable> newObjectTable(CallRecord &call, const void *layer) {
    const Near<ObjectTable> place(OBJNEWNEAR(call, layer, sizeof(ObjectTable), ObjectTable::classId).offset);
    // The table refers back to its layer by handle. This is left out when no room was found, and
    // the caller gets the null place.
    if (place) nearRecord(layer, place)->owner = OBJOPTOOH(call, layer);
    return place;
}

// The span lies over the layer's own array, so writing to it changes the list, and it must be
// fetched again after room was made or given back. A damaged table gives an empty span as well;
// the status tells the two apart.
std::span<ObjectPlace> objectsOf(CallRecord &call, const data::Page &layer) {
    const ObjectTable *const table = tableOf(call, layer);
    return table ? slotsOf(call, layer, *table).first(table->count) : std::span<ObjectPlace>();
}

// The result is a copy, which stays valid while the list itself is changed. For a group it has the
// direct members; what lies in an inner group is not unfolded.
ObjectOrder objectsIn(CallRecord &call, const std::byte *holder) {
    if (classOf(holder) != objectClass::Group) {
        const auto objects = objectsOf(call, *reinterpret_cast<const data::Page *>(holder));
        return {objects.begin(), objects.end()};
    }
    const auto &group = *reinterpret_cast<const data::Group *>(holder);
    ObjectOrder objects;
    for (const data::GroupMember &member :
         itemsOf<data::GroupMember>(call, holder, group.members, group.memberCount))
        objects.push_back(member.object);
    return objects;
}

// Looked up with a call record of its own, so the caller's status stays untouched. The holder must
// lie in a page or background, as the result is used without a test for null.
data::Page &layerAround(const std::byte *holder) {
    CallRecord own;
    return *reinterpret_cast<data::Page *>(OBJPRINCIPALOO(own, holder));
}

// Callers raise the count through the reference. It wraps to 0 after the largest value, so a
// remembered count should be compared for being equal, not for being smaller.
uint32_t &nameChanges() {
    struct Changes {
        uint32_t count = 0;
    };
    return platform::shared<Changes>().count;
}

bool setObjectsIn(CallRecord &call, std::byte *holder, const ObjectOrder &objects) {
    // Counted before it is known whether the change succeeds. A failure then costs a needless new
    // search by name, whereas a missed count could leave an old answer in use.
    ++nameChanges();
    if (classOf(holder) == objectClass::Group)
        return setMembers(call, *reinterpret_cast<data::Group *>(holder), objects);
    const auto &layer = *reinterpret_cast<data::Page *>(holder);
    ObjectTable *const table = tableOf(call, layer);
    // Room comes before the first write, so a failure leaves the old list whole. The slots are
    // fetched after it, since the array may have been replaced.
    if (!table || !makeRoom(call, layer, *table, objects.size())) return false;
    std::ranges::copy(objects, slotsOf(call, layer, *table).begin());
    table->count = static_cast<uint16_t>(objects.size());
    // Objects that lay in a group before still have that as their parent, so the layer's own
    // record is entered for all in the new list. Places that lead to no record are passed over.
    for (const ObjectPlace place : objects)
        if (PageObject *const object = nearRecord(holder, place))
            object->parent = Near<void>(principalOffset);
    OBJTOUCH(holder);
    return true;
}

// ---- Finding ----

PageObject *objectWithId(const Layer &layer, uint32_t id) {
    CallRecord own;
    if (!layer.exists()) return nullptr;
    const ObjectPlace place(findById(own, layer.record, layer.page()->ids, id).offset);
    return place ? nearRecord(layer.record, place) : nullptr;
}
std::vector<uint32_t> idsOf(std::span<PageObject *const> objects) {
    std::vector<uint32_t> ids;
    for (const PageObject *const object : objects) ids.push_back(object->id);
    return ids;
}
std::byte *listAround(const PageObject &object) {
    data::Group *const group = groupOf(object);
    return reinterpret_cast<std::byte *>(group ? static_cast<void *>(group)
                                               : &layerAround(reinterpret_cast<const std::byte *>(&object)));
}

PageObject *findObject(LayerRequest layer, uint16_t kind, MessageValue key) {
    // By id the members of groups are found too, since the id table is asked; by index and name it
    // is just the layer's own list.
    const auto objects = objectsOf(layer.call, *layer);
    if (kind == objectKind::id) {
        const Near<void> found = findById(layer.call, layer.record, layer->ids, static_cast<uint32_t>(key));
        return found ? objectAt(layer.call, *layer, ObjectPlace(found.offset)) : nullptr;
    }
    // Without this, `objects.size() - 1` would wrap for an empty list. Beyond the end the index
    // stands for the front: with three objects, index 9 gives the one at 2.
    if (objects.empty()) return nullptr;
    if (kind == objectKind::index)
        return objectAt(layer.call, *layer, objects[std::min<size_t>(key.lo(), objects.size() - 1)]);
    if (kind != objectKind::name || !key) return nullptr;
    // The search runs from the back, so of several objects with the same name the rearmost is
    // found; upper and lower case count as the same. A place without a record ends the search with
    // a status, rather than passing for a name that isn't there.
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
    // A status that the search has set says more than "not found", so it stands.
    return layer.call.status ? 0 : layer.fail(status::objectNotFound);
}

int objectCount(AnyRequest &holder) {
    return static_cast<int>(objectsIn(holder.call, holder.record).size());
}

int indexOf(AnyRequest &holder, ObjectPlace object) {
    const ObjectOrder objects = objectsIn(holder.call, holder.record);
    const size_t at = placeIn(objects, object);
    return at < objects.size() ? static_cast<int>(at) : holder.fail(status::notInList);
}

// The first of the two that is met from the back decides. With one of them missing, the other
// counts as the one before; equal places give true if they are in the list. Neither being there is
// the failure.
bool isBefore(AnyRequest &holder, ObjectPlace a, ObjectPlace b) {
    for (const ObjectPlace object : objectsIn(holder.call, holder.record))
        if (object == a || object == b) return object == a;
    return holder.fail(status::valueNotAllowed);
}

int countOfClass(LayerRequest layer, int16_t classId) {
    constexpr uint16_t others[] = {objectClass::Button,  objectClass::Field,    objectClass::RecordField,
                                   objectClass::Hotword, objectClass::RHOTWORD, objectClass::ComboBox};
    // Counting goes through the id table rather than the list, which is how members of groups and
    // hotwords come in. For -1 the entries are counted without a look at their records; otherwise
    // entries whose record can't be reached are left out.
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

namespace {

void forgetIds(LayerRequest layer, std::span<PageObject *const> objects) {
    // This also serves to undo a failed insertion, so it has its own call record and leaves the
    // status of that failure alone.
    CallRecord own;
    for (const PageObject *const object : objects) IdTableRemove(own, layer.record, layer->ids, object->id);
}
// All are entered or none. If the third of four is refused, `i` is 2 and the first two are taken
// out again.
bool enterIds(LayerRequest layer, std::span<PageObject *const> objects) {
    for (size_t i = 0; i < objects.size(); ++i) {
        const Near<void> place(placeOf(*objects[i]));
        if (IdTableAdd(layer.call, layer.record, layer->ids, objects[i]->id, place)) continue;
        forgetIds(layer, objects.first(i));
        return false;
    }
    return true;
}

bool insertInto(LayerRequest layer, std::byte *group, size_t index, ObjectPlace place) {
    ++nameChanges();
    CallRecord &call = layer.call;
    if (group) {
        ObjectOrder members = objectsIn(call, group);
        members.insert(members.begin() + static_cast<ptrdiff_t>(std::min(index, members.size())), place);
        return setObjectsIn(call, group, members);
    }
    ObjectTable *const table = tableOf(call, *layer);
    if (!table) return false;
    const size_t count = table->count;
    if (!makeRoom(call, *layer, *table, count + 1)) return false;
    // The span is one longer than the old count, which gives the items behind the index a slot to
    // move into. The count goes up after the item is in place.
    insertItem(slotsOf(call, *layer, *table).first(count + 1), std::min(index, count), place);
    table->count = static_cast<uint16_t>(count + 1);
    // Needs no test for null, because `insertObject` has already resolved the place.
    nearRecord(layer.record, place)->parent = Near<void>(principalOffset);
    return true;
}

// False means that the list couldn't be read or written. An object that wasn't in it is no
// failure, so the answer is true then as well.
bool takeFrom(LayerRequest layer, std::byte *group, ObjectPlace place) {
    ++nameChanges();
    CallRecord &call = layer.call;
    if (group) {
        ObjectOrder members = objectsIn(call, group);
        std::erase(members, place);
        return setObjectsIn(call, group, members);
    }
    ObjectTable *const table = tableOf(call, *layer);
    if (!table) return false;
    const auto objects = objectsOf(call, *layer);
    if (const size_t at = placeIn(objects, place); at < objects.size()) {
        eraseItem(objects, at);
        // The count must be lowered before room is given back, as that is measured by the new
        // count.
        --table->count;
        giveRoomBack<ObjectPlace>(layer.record, table->objects, table->capacity, table->count);
    }
    return true;
}

// What comes and goes along with objects: the members of groups, and the hotwords of texts.
std::vector<uint32_t> idsWithin(std::span<PageObject *const> all) {
    std::vector<uint32_t> ids;
    for (PageObject *const one : all) {
        // The first is the object that itself comes or goes, and its callers deal with it
        // separately. Its hotwords are still collected below when it is a text. Ids are gathered
        // instead of pointers, as they can be looked up again after messages.
        if (one != all.front()) ids.push_back(one->id);
        if (classOf(one) != objectClass::Field || !static_cast<data::Field *>(one)->hotwordCount) continue;
        CallRecord own;
        std::vector<ObjectId> hotwords;
        DispatchGet(own, one, property::objects, &hotwords);
        for (const ObjectId &hotword : hotwords) ids.push_back(hotword.id);
    }
    return ids;
}
std::byte *withId(LayerRequest layer, uint32_t id) {
    CallRecord own;
    const Near<void> place = findById(own, layer.record, layer->ids, id);
    return place ? nearRecord(layer.record, place.offset, sizeof(data::Hotword)) : nullptr;
}

// What they want to hear is entered, and on a page that is shown they are made ready like those that were
// there before.
void takeIn(LayerRequest layer, const std::vector<uint32_t> &members, Watch &watch) {
    constexpr int forView = 2;
    for (const uint32_t id : members) {
        // Looked up anew in each round, since making one member ready may remove others or the
        // whole layer.
        std::byte *const member = watch.isThere() ? withId(layer, id) : nullptr;
        if (!member) continue;
        CallRecord own; // one that can't be made ready doesn't keep the others
        // This failure goes into the caller's status, and `insertObject` takes the object out
        // again because of it. A failed `realize` stays in `own`.
        if (!NotifyEntriesRegister(layer.call, member)) return;
        const LayerPointer known = layerOfObject(own, layer.record);
        if (known && known->isAttached) DispatchSend(own, member, objectMessage::realize, forView);
    }
}

} // namespace

int insertObject(LayerRequest layer, uint16_t index, MessageValue named) {
    CallRecord &call = layer.call;
    PageObject *const object = objectAt(call, *layer, ObjectPlace(named.lo()));
    PageObject *const group = named.hi() ? objectAt(call, *layer, ObjectPlace(named.hi())) : nullptr;
    if (!object || (named.hi() && (!group || classOf(group) != objectClass::Group))) return 0;
    // The depth after insertion is the sum of the groups around the target and those within the
    // object: two around and three within make five, which may not exceed `mostGroups`. It is
    // tested before anything changes, so there is nothing to undo.
    if (groupsAround(static_cast<data::Group *>(group)) + groupsWithin(*object) > mostGroups)
        return layer.fail(status::groupsTooDeep);
    const std::vector<PageObject *> all = withMembers(*object);
    // Ids go in before the list, and are taken back if the list has no room. Record fields are
    // counted once both have succeeded, so that the count never needs undoing here.
    if (!enterIds(layer, all)) return 0;
    if (!insertInto(layer, reinterpret_cast<std::byte *>(group), index, ObjectPlace(named.lo()))) {
        forgetIds(layer, all);
        return 0;
    }
    for (const PageObject *const one : all) countRecordField(*layer, *one, 1);
    OBJTOUCH(layer.record);
    DamageObject(*object, change::order);
    // Gathered before the object is told, because its handlers may remove members; the pointers in
    // `all` are not used after that message.
    const std::vector<uint32_t> members = idsWithin(all);
    Watch watch(layer.record);
    DispatchSend(call, object, objectMessage::membership, 1, layer.record);
    if (!call.status) takeIn(layer, members, watch);
    if (!call.status) {
        if (watch.isThere()) restackInAllViews(layer.record); // its class may do anything then
        return 0;
    }
    // Its handlers for the messages of others found no room.
    CallRecord own;
    // Sent with its own call record, so the status that caused the withdrawal is what the caller
    // gets to see.
    DispatchSend(own, layer.record, objectMessage::removeObject, named.lo());
    return 0;
}

int removeObject(LayerRequest layer, ObjectPlace place) {
    CallRecord &call = layer.call;
    PageObject *const object = objectAt(call, *layer, place);
    if (!object) return 0;
    // Read now, because the object may be gone once handlers have run.
    const uint32_t id = object->id;
    const Near<void> parent = object->parent;
    Watch watch(layer.record);
    // The layer must still exist and the id must still lead to the same place; the place alone
    // could belong to another object by then.
    const auto isThere = [&] {
        CallRecord own;
        return watch.isThere() && findById(own, layer.record, layer->ids, id) == place;
    };
    // Whoever takes it away knows what he has selected himself.
    const Client remover = context().thread ? context().thread->instance : Client();
    // The number of rounds is fixed here, while the members are read again in each. A group with
    // three members takes four rounds, itself included; if one leaves on the way, the last round
    // falls back on the group itself.
    const size_t members = withMembers(*object).size();
    for (size_t i = 0; i < members; ++i) {
        const auto member = [&] { // others may have changed the group meanwhile
            const std::vector<PageObject *> all = withMembers(*object);
            return i < all.size() ? all[i] : object;
        };
        // Dropping the focus and deselecting may both run handlers, so the object's presence is
        // tested after each, before it is touched again.
        dropFocusOn(member());
        if (!isThere()) return layer.fail(status::objectNotFound);
        deselectEverywhere(member(), remover);
        if (!isThere()) return layer.fail(status::objectNotFound);
    }
    const BookFile *const book = bookOfObject(layer.record);
    const Layer *const known = book ? LayerFind(*book, OBJOPTOOH(call, layer.record)) : nullptr;
    const ClassRow *const row = ClassRowOf(call, object);
    // Classes with windows of their own are told once for each client that shows the layer. The
    // object may vanish during one of these messages, so the next waits for another test.
    if (known && row && row->is(classMark::ownsWindows))
        for (const Client client : instancesShowing(*known))
            if (isThere()) DispatchSend(call, object, objectMessage::leave, 0, client);
    if (isThere() && parent) DispatchSend(call, object, objectMessage::membership, 2, layer.record);
    if (!isThere()) return layer.fail(status::objectNotFound);

    // The list changes here for the first time, after the last test. The group is asked for again
    // instead of being remembered, since handlers may have moved the object.
    if (!takeFrom(layer, reinterpret_cast<std::byte *>(groupOf(*object)), place)) return 0;
    const std::vector<PageObject *> all = withMembers(*object);
    // Must come before `forgetIds`, because `withId` finds the records through the id table.
    for (const uint32_t member : idsWithin(all))
        if (const std::byte *const record = withId(layer, member)) NotifyEntriesWithdraw(record);
    forgetIds(layer, all);
    for (PageObject *const one : all) {
        countRecordField(*layer, *one, -1);
        // Pages may have dropped its words by the time it comes back.
        if (classOf(one) == objectClass::RecordField) TextDropLines(*reinterpret_cast<data::Field *>(one));
    }
    OBJTOUCH(layer.record);
    DamageObject(*object, change::order);
    return 0;
}

int reserve(LayerRequest layer, uint16_t more) {
    ObjectTable *const table = tableOf(layer.call, *layer);
    // The id table is enlarged only if the list has got its room. The answer is 0 either way;
    // failure shows in the status.
    if (table && makeRoom(layer.call, *layer, *table, table->count + size_t{more}))
        IdTableReserve(layer.call, layer.record, layer->ids, more);
    return 0;
}

int64_t nextId(LayerRequest layer) {
    ObjectTable *const table = tableOf(layer.call, *layer);
    if (!table) return 0;
    const uint32_t id = table->nextId;
    // The largest number marks the end and is not given out: 4294967294 is the last id, after
    // which the table stays at 4294967295 and further calls fail.
    if (id == UINT32_MAX) return layer.fail(status::idsUsedUp);
    ++table->nextId;
    OBJTOUCH(layer.record);
    return id;
}

// The number is taken as it is and handed out by the next `nextId`, so the caller must choose one
// that no object of the layer has.
int setNextId(LayerRequest layer, MessageValue, uint32_t id) {
    if (ObjectTable *table = tableOf(layer.call, *layer)) {
        table->nextId = id;
        OBJTOUCH(layer.record);
    }
    return 0;
}

namespace {

// `to` counts in the list after the object has been taken out. From A B C D, moving 0 to 2 leaves
// B C D first and then gives B C A D. If the new order can't be stored, nothing is redrawn.
void moveItem(AnyRequest &holder, ObjectOrder objects, size_t from, size_t to) {
    const ObjectPlace moved = objects[from];
    objects.erase(objects.begin() + static_cast<ptrdiff_t>(from));
    objects.insert(objects.begin() + static_cast<ptrdiff_t>(to), moved);
    if (!setObjectsIn(holder.call, holder.record, objects)) return;
    if (PageObject *const object = nearRecord(holder.record, moved)) DamageObject(*object, change::order);
    restackInAllViews(reinterpret_cast<std::byte *>(&layerAround(holder.record)));
}

} // namespace

int reorder(AnyRequest &holder, MessageValue named, Reorder mode) {
    const ObjectPlace object(named.hi()), reference(named.lo());
    ObjectOrder objects = objectsIn(holder.call, holder.record);
    // For an empty list `last` wraps, but the next line returns before it is used, as `from` is
    // then 0 and so is the size.
    const size_t from = placeIn(objects, object), at = placeIn(objects, reference), last = objects.size() - 1;
    if (from >= objects.size()) return 0;
    size_t to = from;
    switch (mode) {
    case Reorder::behind: // the reference counts only when it lies in this direction
        // In A B C D E, A put behind D goes from 0 to 2, which gives B C A D E. The `- 1` makes up
        // for the gap that A leaves. A reference that is missing or already lies further back
        // sends the object to the front.
        to = at > from && at < objects.size() ? at - 1 : last;
        break;
    // The counterpart: E put before B goes from 4 to 2, giving A B E C D. A missing reference has
    // the size as its index, which is not below `from`, so the object goes to the back.
    case Reorder::before: to = at < from ? at + 1 : 0; break;
    // One step towards the front, unless it is there already or the step would pass the reference.
    // `back` does the same the other way.
    case Reorder::forward: to = from < last && from + 1 != at ? from + 1 : from; break;
    case Reorder::back: to = from > 0 && from - 1 != at ? from - 1 : from; break;
    }
    if (to != from) moveItem(holder, std::move(objects), from, to);
    return 0;
}

int reorderById(AnyRequest &holder, uint32_t id, Reorder mode) {
    data::Page &layer = layerAround(holder.record);
    // The ids are kept by the layer even when the holder is a group, so the search starts there.
    const Near<void> object = findById(holder.call, &layer, layer.ids, id);
    if (!object) return holder.call.status ? 0 : holder.fail(status::objectNotFound);
    std::byte *const record = nearRecord(holder.record, object.offset, sizeof(PageObject));
    if (!record) return holder.fail(status::damaged);
    // The old order has to be noted before the move; if that is refused, the order stays as it is.
    // The 0 in the next step means no reference, so `behind` leads to the front and `before` to
    // the back.
    if (!RecordPropertyUndo({holder.call, record, DispatchMode::set, property::layer, {}, {}})) return 0;
    reorder(holder, pack(0, object.offset), mode);
    if (const LayerPointer shown = layerOfObject(holder.call, &layer))
        RefreshViewsOfLayers(holder.call, *shown);
    return 0;
}

int moveToIndex(AnyRequest &holder, ObjectPlace object, uint16_t index) {
    ObjectOrder objects = objectsIn(holder.call, holder.record);
    const size_t from = placeIn(objects, object);
    // Unlike `reorder`, this reports a missing object. It also catches the empty list, for which
    // the size less one would wrap.
    if (from == objects.size()) return holder.fail(status::notInList);
    const size_t to = std::min<size_t>(index, objects.size() - 1);
    moveItem(holder, std::move(objects), from, to);
    return 0;
}

ObjectOrder orderSnapshot(LayerRequest layer) {
    return objectsIn(layer.call, layer.record);
}

// The snapshot holds places, not ids, so it fits while the same objects lie there. It covers the
// layer's own list; the order inside groups is not part of it. Null changes nothing.
int restoreOrder(LayerRequest layer, const ObjectOrder *order) {
    if (order && setObjectsIn(layer.call, layer.record, *order)) {
        DamageLayer(layer.record);
        restackInAllViews(layer.record);
    }
    return 0;
}

} // namespace engine
