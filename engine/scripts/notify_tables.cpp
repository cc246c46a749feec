/*
 * Keeps two tables per page or background, one for handlers that run before a message and one for
 * those after it, each leading from a handler name to the objects that have it. Registering an
 * object first takes out its old entries, then walks the notify handlers of its own and its shared
 * script and adds it under each name. Entries and tables are made on first use and freed when they
 * run empty. A rebuild keeps the old tables until the new ones are complete. Clean-up uses a
 * CallRecord of its own, so that the caller's status survives.
 */
#include "engine/scripts/notify_tables.h"

#include "engine/classes/class_table.h"
#include "engine/classes/id_table.h"
#include "engine/classes/near_arrays.h"
#include "engine/classes/near_text.h"
#include "engine/clients/references.h"
#include "engine/resources/shared_scripts.h"
#include "engine/scripts/object_scripts.h"
#include "engine/values/lists.h"
#include "engine/values/objects.h"
#include "platform/text.h"

#include <unordered_set>

namespace engine {

using data::NotifyEntry;
using data::NotifyItem;
using data::NotifySlot;
using data::NotifyTable;

namespace {

// Tables and their entries alike have a count, a capacity and then their items, and change their size in
// steps.
constexpr uint16_t step = 4;
constexpr uint16_t countMask = 0x1FFF; // the upper bits of an entry's count are spare

// A growing array behind a near place that is held by reference: a resize may put a new place into
// the caller's field, so each access looks the record up again. A place of 0 is an empty array,
// and the first append makes the record.
template<class Item, class Record>
class Items {
public:
    Items(CallRecord &call, const void *layer, Near<Record> &place)
        : call_(call), layer_(layer), place_(place) {}

    std::span<Item> all() {
        const Record *const record = place_ ? nearRecord(layer_, place_) : nullptr;
        return record ? itemsOf<Item>(call_, layer_, place_, record->count & countMask, sizeof(Record))
                      : std::span<Item>();
    }
    bool append(const Item &item) {
        const size_t count = all().size();
        if (call_.status || (count >= capacity() && !resize(count + step))) return false;
        Record &record = *nearRecord(layer_, place_);
        // The count rises first, because all() reaches only as far as the count and the new item
        // must lie within it.
        ++record.count;
        all()[count] = item;
        return true;
    }
    void erase(size_t at) {
        eraseItem(all(), at);
        Record &record = *nearRecord(layer_, place_);
        --record.count;
        // Shrinks only when more than a step is spare: with a capacity of 8, 4 remaining items
        // keep it and 3 bring it down to 4. This avoids a resize at each change around a boundary.
        if (all().size() + step < capacity()) resize(capacity() - step);
    }

private:
    size_t capacity() const {
        const Record *const record = place_ ? nearRecord(layer_, place_) : nullptr;
        return record ? size_t{record->capacity} : 0;
    }
    bool resize(size_t capacity) {
        if (!resizeArray<Item>(call_, layer_, place_, capacity, sizeof(Record))) return false;
        nearRecord(layer_, place_)->capacity = static_cast<uint16_t>(capacity);
        return true;
    }

    CallRecord &call_;
    const void *layer_;
    Near<Record> &place_;
};

using Slots = Items<NotifySlot, NotifyTable>;
using Objects = Items<NotifyItem, NotifyEntry>;

Near<NotifyTable> &tableOf(data::Page &layer, uint8_t kind) {
    return kind == handlerKind::notifyBefore ? layer.notifyBefore : layer.notifyAfter;
}

NotifySlot *findSlot(std::span<NotifySlot> slots, const data::Page &layer, uint16_t hash,
                     std::string_view name) {
    for (NotifySlot &slot : slots) {
        // The hash is compared first and the name decides, without regard to case, so two names
        // with the same hash keep separate slots.
        const NotifyEntry *const entry = slot.key == hash ? nearRecord(&layer, slot.entry) : nullptr;
        if (entry && platform::lstrcmpi(nearText(&layer, entry->name), name) == 0) return &slot;
    }
    return nullptr;
}

void freeEntry(const data::Page &layer, Near<NotifyEntry> place) {
    CallRecord own;
    const NotifyEntry *const entry = nearRecord(&layer, place);
    if (entry && entry->name) OBJFREENEAR(own, &layer, entry->name);
    if (entry) OBJFREENEAR(own, &layer, place);
}

bool add(CallRecord &call, data::Page &layer, const HandlerInScript &handler, const NotifyItem &item) {
    Slots slots(call, &layer, tableOf(layer, handler.kind));
    if (NotifySlot *const known = findSlot(slots.all(), layer, handler.hash, handler.name))
        return Objects(call, &layer, known->entry).append(item);

    // The entry is built complete, with its object and its name, before the table gets a slot for
    // it; so a failure at any step has just this one entry to free.
    NotifySlot slot{handler.hash, Near<NotifyEntry>(0)};
    if (Objects(call, &layer, slot.entry).append(item)) {
        const Near<void> name = newNearText(call, &layer, handler.name);
        nearRecord(&layer, slot.entry)->name = name;
        if (name && slots.append(slot)) return true;
    }
    if (slot.entry) freeEntry(layer, slot.entry);
    return false;
}

// Takes an object out of one table, with the names that nobody else has.
void remove(data::Page &layer, Near<NotifyTable> &table, const NotifyItem &item) {
    CallRecord own;
    Slots slots(own, &layer, table);
    // Both loops run backwards, because erasing moves the later items down; an index still to come
    // stays valid.
    for (size_t i = slots.all().size(); i-- > 0;) {
        Objects objects(own, &layer, slots.all()[i].entry);
        for (size_t j = objects.all().size(); j-- > 0;)
            if (objects.all()[j].id == item.id && objects.all()[j].classId == item.classId) objects.erase(j);
        if (!objects.all().empty()) continue;
        freeEntry(layer, slots.all()[i].entry);
        slots.erase(i);
    }
    // With the last name gone the table goes too, and its place becomes 0, which removeFrom and
    // append read as no table.
    if (!table || !slots.all().empty()) return;
    OBJFREENEAR(own, &layer, table);
    table = Near<NotifyTable>(0);
}

// Calls visit(handler) for those of an object, also in the script that it shares, until it answers false.
template<class Visit>
bool eachNotifyHandler(CallRecord &call, const void *object, Visit visit) {
    const auto visitIn = [&](std::span<const std::byte> compiled) {
        if (!hasNotifyHandlers(compiled)) return true;
        for (size_t i = 0, count = handlerCount(compiled); i < count; ++i) {
            const HandlerInScript handler = handlerAt(compiled, i);
            const bool notifies =
                handler.kind == handlerKind::notifyBefore || handler.kind == handlerKind::notifyAfter;
            if (handler && notifies && !visit(handler)) return false;
        }
        return true;
    };
    if (!visitIn(LockedScript(call, object).compiled)) return false;
    const ResourceReference shared = sharedScriptOf(object);
    CallRecord own;
    return !shared || visitIn(GetSharedScript(own, shared).compiled);
}

// The page or background on which an object lies; null for those of the book itself, and for pages.
data::Page *layerAround(const void *object) {
    CallRecord own;
    std::byte *const principal = OBJPRINCIPALOO(own, object);
    // An object that is its own principal, such as the page itself, has no layer around it.
    if (!principal || principal == object) return nullptr;
    const uint16_t classId = classOf(principal);
    const bool isLayer = classId == data::Page::classId || classId == data::Background::classId;
    return isLayer ? reinterpret_cast<data::Page *>(principal) : nullptr;
}

NotifyItem itemFor(const void *object, const data::Page &layer) {
    return {static_cast<const data::Hotword *>(object)->id, classOf(object), classOf(&layer)};
}

void removeFrom(data::Page &layer, const void *object) {
    if (!layer.notifyBefore && !layer.notifyAfter) return;
    remove(layer, layer.notifyBefore, itemFor(object, layer));
    remove(layer, layer.notifyAfter, itemFor(object, layer));
    OBJTOUCH(&layer);
}

bool registerOn(CallRecord &call, data::Page &layer, const void *object) {
    // Entries from an earlier registration go first; otherwise an object whose script is stored
    // twice would be listed twice.
    removeFrom(layer, object);
    const bool isDone = eachNotifyHandler(call, object, [&](const HandlerInScript &handler) {
        return add(call, layer, handler, itemFor(object, layer));
    });
    // A failure halfway may have entered some handlers already; they go again, so the object has
    // all of them or none.
    if (!isDone) removeFrom(layer, object);
    if (isDone) OBJTOUCH(&layer);
    return isDone;
}

void freeTable(data::Page &layer, Near<NotifyTable> table) {
    CallRecord own;
    for (const NotifySlot &slot : Slots(own, &layer, table).all()) freeEntry(layer, slot.entry);
    if (table) OBJFREENEAR(own, &layer, table);
}

} // namespace

bool NotifyEntriesRegister(CallRecord &call, const void *object) {
    call.status = 0;
    data::Page *const layer = layerAround(object);
    return !layer || registerOn(call, *layer, object);
}

void NotifyEntriesWithdraw(const void *object) {
    if (data::Page *const layer = layerAround(object)) removeFrom(*layer, object);
}

bool rebuildNotifyTables(CallRecord &call, data::Page &layer) {
    const Near<NotifyTable> none(0);
    // With both fields at 0, the registrations below build new tables, while the old ones wait in
    // before and after.
    Near<NotifyTable> before = std::exchange(layer.notifyBefore, none);
    Near<NotifyTable> after = std::exchange(layer.notifyAfter, none);
    call.status = 0;
    std::unordered_set<uint32_t> entered;
    const ObjectVisitor enter = [&](std::byte *object, uint32_t id, uint16_t) {
        entered.insert(id);
        // A refusal without a status is given one, because only the status stops the walk and
        // brings the old tables back.
        if (!registerOn(call, layer, object) && !call.status) call.status = status::damaged;
        return call.status != 0;
    };
    CallRecord own;
    DispatchSend(own, &layer, objectMessage::enumerate, &enter);
    // The words in record fields lie on the page, but their fields don't.
    for (const IdEntry &entry : idEntries(own, &layer, layer.ids)) {
        if (call.status) break;
        // Entering an object twice would take it out and append it again, which spoils the order
        // of the enumeration.
        if (entered.contains(entry.id)) continue;
        std::byte *const object = nearRecord(&layer, entry.object.offset, sizeof(data::Hotword));
        object ? enter(object, entry.id, 0) : fail(call, status::damaged);
    }
    // After the swap, before and after hold the tables to drop in either case: the new ones on
    // failure, the old ones on success.
    if (call.status) { // the new ones go
        std::swap(before, layer.notifyBefore);
        std::swap(after, layer.notifyAfter);
    }
    freeTable(layer, before);
    freeTable(layer, after);
    return call.status == 0;
}

std::vector<NotifyItem> notifiedObjects(CallRecord &call, const data::Page &layer,
                                        const HandlerName &handler) {
    call.status = 0;
    Near<NotifyTable> table = tableOf(const_cast<data::Page &>(layer), handler.kind);
    const NotifySlot *const slot =
        findSlot(Slots(call, &layer, table).all(), layer, handler.hash, handler.name);
    if (!slot) return {};
    Near<NotifyEntry> place = slot->entry;
    const std::span<NotifyItem> items = Objects(call, &layer, place).all();
    return {items.begin(), items.end()};
}

Value notifyingObjects(CallRecord &call, const data::Page &layer) {
    const Value list = VALUENEWSTACK(call);
    const ObjectVisitor visit = [&](std::byte *object, uint32_t, uint16_t) {
        size_t count = 0;
        // Always true, so that the walk counts all notify handlers, those of the shared script
        // included.
        eachNotifyHandler(call, object, [&](const HandlerInScript &) { return ++count != 0; });
        const Reference reference = count ? Reference(ReferenceFromObject(call, object)) : Reference();
        for (size_t i = 0; i < count; ++i) appendBelow(call, list, VALUEFROMCDBVALUE(call, reference));
        return false;
    };
    CallRecord own;
    DispatchSend(own, const_cast<data::Page *>(&layer), objectMessage::enumerate, &visit);
    return list;
}

} // namespace engine
