// Going along the objects of a page, background or group.
#include "engine/objects/object_list.h"

#include "engine/books/book_file.h"
#include "engine/classes/id_table.h"
#include "engine/classes/near_text.h"
#include "engine/classes/object_flags.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/objects/page_object.h"
#include "engine/objects/page_watch.h"
#include "engine/scripts/object_scripts.h"
#include "engine/values/lists.h"
#include "engine/values/objects.h"

namespace engine {

namespace {

// Groups are always entered, fields unless the flags forbid it. Record fields are not entered
// here; listObjects goes into them itself.
bool holdsObjects(uint16_t classId, uint16_t flags) {
    return classId == objectClass::Group ||
           (classId == objectClass::Field && (flags & 0xF0) != enumerate::notIntoFields);
}

// True when the visitor has stopped it.
bool visit(AnyRequest &holder, const ObjectVisitor &visitor, MessageValue flags) {
    CallRecord &call = holder.call;
    data::Page &layer = layerAround(holder.record);
    // A list of its own, because the visitor may insert, remove or reorder objects meanwhile.
    // Objects that are added during the walk are not visited.
    ObjectOrder objects = objectsIn(call, holder.record);
    if (flags.hi() & enumerate::frontFirst) std::ranges::reverse(objects);
    // The low two bits say when groups are entered: below groupsAfterwards at once, at that value
    // after all objects of this list, above it not at all.
    const int descent = flags.hi() & 3;
    const bool isInGroup = classOf(holder.record) == objectClass::Group;
    const Near<void> here(OBJOPTOOH(call, holder.record).offset);
    std::vector<uint32_t> holders; // whose turn comes afterwards
    // Tells after each call to the outside whether the layer still exists. Once it has gone, its
    // record must not be read again, and the walk ends as not stopped.
    Watch watch(&layer);
    const auto visitMembers = [&](uint32_t id) {
        // Looks the holder up by its id at the moment of the visit. If it has gone by then, it
        // counts as not stopped and the walk goes on.
        const Near<void> place = findById(call, &layer, layer.ids, id);
        std::byte *const object = place ? nearRecord(&layer, place.offset, sizeof(PageObject)) : nullptr;
        // The members are walked by the holder's own answer to the message, with the same visitor
        // and flags, so groups within groups are treated alike.
        return object && DispatchSend(call, object, objectMessage::enumerate, &visitor, flags);
    };
    for (const ObjectPlace place : objects) {
        const PageObject *const object = nearRecord(&layer, place);
        if (!object) return false;
        if (isStrayRecordField(*object)) continue;
        // Id and class are copied now, since the record may be gone when the visitor returns.
        const uint32_t id = object->id;
        const uint16_t classId = classOf(object);
        // If the visitor at object 0 removes object 1, the id of 1 no longer leads to this place
        // and the object is passed over.
        if (!(findById(call, &layer, layer.ids, id) == place)) continue; // it has gone
        if (visitor(nearRecord(&layer, place.offset, 1), id, classId)) return true;
        if (!watch.isThere()) return false;
        if (descent > enumerate::groupsAfterwards || !holdsObjects(classId, flags.hi())) continue;
        // A group that says it lies elsewhere may be the one that it lies in.
        if (isInGroup && !(nearRecord(&layer, place)->parent == here)) continue;
        if (descent == enumerate::groupsAfterwards)
            holders.push_back(id);
        else if (visitMembers(id))
            return true;
        if (!watch.isThere()) return false;
    }
    // Ids rather than places were kept, because the visitor has seen the whole list in between and
    // may have removed some of the holders.
    for (const uint32_t id : holders) {
        if (visitMembers(id)) return true;
        if (!watch.isThere()) return false;
    }
    return false;
}

// Puts the flags into the high half, where visit reads them.
MessageValue flag(uint16_t flags) {
    return pack(0, flags);
}

} // namespace

// A record field belongs on a background. One directly on a page is passed over by the walks and
// lists here.
bool isStrayRecordField(const PageObject &object) {
    return classOf(&object) == objectClass::RecordField &&
           classOf(&layerAround(reinterpret_cast<const std::byte *>(&object))) == objectClass::Page;
}

int enumerateObjects(AnyRequest &holder, const ObjectVisitor *visitor, MessageValue flags) {
    // 1 when the visitor has stopped the walk, 0 when it came to the end or there is no visitor.
    return visitor && visit(holder, *visitor, flags);
}

std::vector<ObjectId> objectIds(AnyRequest &holder) {
    std::vector<ObjectId> ids;
    // Only the holder's own list, from back to front; the members of groups are not added.
    for (const ObjectPlace place : objectsIn(holder.call, holder.record))
        if (const PageObject *const object = nearRecord(holder.record, place);
            object && !isStrayRecordField(*object))
            ids.push_back({classOf(object), object->id});
    return ids;
}

int collectOfClass(AnyRequest &holder, MessageValue wanted, std::vector<ObjectId> *into) {
    constexpr uint16_t fields = 32;
    // The high half names the class, the low half how many ids may be added at most.
    const uint16_t classId = wanted.hi(), room = wanted.lo();
    if (!into || room == 0) return 0;
    // What the list already holds does not count towards the room or the answer.
    const size_t before = into->size();
    visit(
        holder,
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
    // The index counts from 0 in the order of the walk, so with two record fields 1 is the last
    // and 2 fails.
    return index < fields.size() ? fields[index].id : layer.fail(status::numberOutOfRange);
}

int walkObjects(AnyRequest &holder, const ObjectWalker *walker) {
    if (!walker) return 0;
    const bool stopped = visit(
        holder,
        [&](const std::byte *record, uint32_t id, uint16_t classId) {
            const auto *const object = reinterpret_cast<const PageObject *>(record);
            // The name is copied, so it does not depend on the record. An object counts as visible
            // only if its whole chain of parents is visible, too.
            ObjectDetails details{id, classId, std::string(nearText(record, object->name)),
                                  object->displayFlags & displayFlag::visible && ParentChainVisible(*object),
                                  classId == objectClass::Group};
            if (classId == objectClass::Field || classId == objectClass::RecordField)
                details.hasMembers = reinterpret_cast<const data::Field *>(record)->hotwordCount != 0;
            // A walker answers true to go on, a visitor true to stop, hence the reversal. The
            // result is 1 when the walk reached the end.
            return !(*walker)(details);
        },
        flag(enumerate::onlyTheList));
    return !stopped;
}

int listObjects(AnyRequest &holder, const ObjectEnumeration *wanted) {
    if (!wanted) return 0;
    const auto isWanted = [&](uint16_t classId) {
        // An empty table wants all classes. Otherwise a class beyond its end is not wanted.
        return wanted->classes.empty() || (classId < wanted->classes.size() && wanted->classes[classId]);
    };
    const ObjectVisitor add = [&](const std::byte *object, uint32_t, uint16_t classId) {
        // All classes of hotwords are asked for under the one entry for Hotword.
        if (!isWanted(isHotword(classId) ? objectClass::Hotword : classId)) return false;
        if (wanted->onlyWithHandlers && !hasHandlers(holder.call, object)) return false;
        const Reference reference(ReferenceFromObject(holder.call, object));
        // True stops the listing: without a reference, or when the list cannot take another value,
        // there is no point in going on, and the answer is 0.
        return !reference ||
               !STACKPUSHONE(holder.call, wanted->list, VALUEFROMCDBVALUE(holder.call, reference));
    };
    bool stopped = DispatchSend(holder.call, holder.record, objectMessage::enumerate, &add) != 0;
    // The words of a page in record fields lie on it, too, though the fields lie on its background.
    const Layer *const page = context().page;
    // Only for the page of the current context, since the record fields of a background show the
    // words of that page.
    if (!stopped && page && page->record == holder.record && isWanted(objectClass::Hotword)) {
        const ObjectVisitor addFromField = [&](std::byte *field, uint32_t, uint16_t classId) {
            return classId == objectClass::RecordField &&
                   DispatchSend(holder.call, field, objectMessage::enumerate, &add);
        };
        // The background is walked only to find its record fields. The words of its ordinary
        // fields belong to the background and are kept out by the flag.
        stopped = DispatchSend(holder.call, page->background->record, objectMessage::enumerate, &addFromField,
                               flag(enumerate::notIntoFields)) != 0;
    }
    return !stopped && !holder.call.status;
}

int sendToObjects(LayerRequest layer, uint16_t mark) {
    visit(
        layer,
        [&](std::byte *object, uint32_t, uint16_t) {
            const ClassRow *const row = ClassRowOf(layer.call, object);
            // Without a mark all objects get the message, otherwise only those whose class has it.
            // It is the layer's own message with both of its values, and the answers are dropped.
            if (row && (!mark || row->is(mark)))
                DispatchSend(layer.call, object, layer.number, layer.a, layer.b);
            return false;
        },
        flag(0));
    return 1;
}

int askObjects(LayerRequest layer) {
    bool any = false;
    visit(
        layer,
        [&](std::byte *object, uint32_t, uint16_t) {
            // The message is sent before its answer is joined in, so later objects are asked even
            // when an earlier one has said yes.
            any |= DispatchSend(layer.call, object, layer.number, layer.a, layer.b) != 0;
            return false;
        },
        flag(enumerate::notIntoFields));
    return any;
}

// ---- Windows of objects ----

int restackWindows(LayerRequest layer, const uint16_t *withBackground, uint16_t client) {
    const BookFile *const book = bookOfObject(layer.record);
    if (!book || book->classes->libraries.empty()) return 0; // nobody else has windows
    const LayerPointer shown = layerOfObject(layer.call, layer.record);
    // One window is shared by all the calls, from the front object to the back, so that each can
    // go by what the one before has left in it.
    platform::Window behind;
    const ObjectVisitor tell = [&](std::byte *object, uint32_t, uint16_t) {
        const ClassRow *const row = ClassRowOf(layer.call, object);
        const SavedContext saved;
        if (row && row->is(classMark::ownsWindows))
            DispatchSend(layer.call, object, objectMessage::restack, &behind, client);
        return layer.call.status != 0;
    };
    const MessageValue order = flag(enumerate::frontFirst);
    // A status that is not 0 stops the walk, and the background is then left out.
    if (visit(layer, tell, order)) return 0;
    // The background comes after the page because it lies behind it, and it carries on with the
    // same window.
    if (shown && shown->background && withBackground && *withBackground)
        DispatchSend(layer.call, shown->background->record, objectMessage::enumerate, &tell, order);
    return 0;
}

void restackInAllViews(std::byte *layer) {
    const BookFile *const book = bookOfObject(layer);
    if (!book || book->classes->libraries.empty()) return;
    // A failure in one of the views stays in this record and does not reach the caller.
    CallRecord own;
    const LayerPointer shown = layerOfObject(own, layer);
    if (!shown) return;
    // The record is tested before each send, as an earlier one may have taken it away.
    for (const Client client : instancesShowing(*shown))
        if (shown->record) DispatchSend(own, shown->record, objectMessage::restack, 0, client.number());
}

} // namespace engine
