/*
 * Keeps pairs of id and object sorted by id, so that a binary search finds them. The table record
 * and its array of entries lie in the owner's segment, and the counts are checked against the real
 * size of the array before entries are read. Adding and removing shift the entries behind the
 * place and let the array grow or shrink.
 */
#include "engine/classes/id_table.h"

#include "engine/classes/near_arrays.h"

namespace engine {
namespace {

// All slots of a table, of which the first `count` are in use.
std::span<IdEntry> slotsOf(CallRecord &call, const void *owner, const IdTable &table) {
    return itemsOf<IdEntry>(call, owner, table.entries, table.capacity);
}

IdTable *tableOf(CallRecord &call, const void *owner, Near<IdTable> place) {
    // Cleared here, so that callers can tell an empty table from a damaged one by the status.
    call.status = 0;
    IdTable *const table = nearRecord(owner, place);
    // The count may not exceed the capacity, and the array must really hold that many slots. A
    // capacity of 0 passes, with no slots.
    if (table && table->count <= table->capacity && slotsOf(call, owner, *table).size() == table->capacity)
        return table;
    call.status = status::damaged;
    return nullptr;
}

// Where an id stands, or would stand.
size_t placeOf(std::span<const IdEntry> entries, uint32_t id) {
    const auto idOf = [](const IdEntry &entry) -> uint32_t { return entry.id; };
    // With ids 3, 7 and 9, id 7 gives 1, 8 gives 2 and 12 gives 3, which is past the end: compare
    // with the size before reading there.
    return static_cast<size_t>(std::ranges::lower_bound(entries, id, {}, idOf) - entries.begin());
}

} // namespace

Near<IdTable> newIdTable(CallRecord &call, const void *owner) {
    const Near<IdTable> place(OBJNEWNEAR(call, owner, sizeof(IdTable), IdTable::classId).offset);
    if (place) nearRecord(owner, place)->owner = OBJOPTOOH(call, owner);
    return place;
}

std::span<IdEntry> idEntries(CallRecord &call, const void *owner, Near<IdTable> place) {
    const IdTable *const table = tableOf(call, owner, place);
    return table ? slotsOf(call, owner, *table).first(table->count) : std::span<IdEntry>();
}

Near<void> findById(CallRecord &call, const void *owner, Near<IdTable> table, uint32_t id) {
    const auto entries = idEntries(call, owner, table);
    const size_t at = placeOf(entries, id);
    return at < entries.size() && entries[at].id == id ? entries[at].object : Near<void>(0);
}

bool IdTableAdd(CallRecord &call, const void *owner, Near<IdTable> place, uint32_t id, Near<void> object) {
    const auto entries = idEntries(call, owner, place);
    if (call.status) return false;
    const size_t at = placeOf(entries, id), count = entries.size();
    // Entering the same object under its id again changes nothing and succeeds.
    if (at < count && entries[at].id == id)
        return entries[at].object == object || fail(call, status::damaged);
    IdTable &table = *nearRecord(owner, place);
    if (!makeRoom<IdEntry>(call, owner, table.entries, table.capacity, count + 1)) return false;
    // The cast loses nothing, since makeRoom refuses more than UINT16_MAX items.
    table.count = static_cast<uint16_t>(count + 1);
    // The slots are fetched anew because makeRoom may have moved the array, which leaves `entries`
    // stale. The span includes the free slot at the end, which insertItem overwrites.
    insertItem(slotsOf(call, owner, table).first(count + 1), at, {id, object});
    OBJTOUCH(owner);
    return true;
}

Near<void> IdTableRemove(CallRecord &call, const void *owner, Near<IdTable> place, uint32_t id) {
    const auto entries = idEntries(call, owner, place);
    const size_t at = placeOf(entries, id);
    if (at == entries.size() || entries[at].id != id) return Near<void>(0);
    // Read before eraseItem moves the next entry over it.
    const Near<void> object = entries[at].object;
    eraseItem(entries, at);
    IdTable &table = *nearRecord(owner, place);
    --table.count;
    // With 3 entries left, 3 + 0 + 4 = 7 slots are wanted, so the array shrinks only from 16 slots
    // on.
    giveRoomBack<IdEntry>(owner, table.entries, table.capacity, table.count);
    OBJTOUCH(owner);
    return object;
}

bool IdTableReserve(CallRecord &call, const void *owner, Near<IdTable> place, size_t more) {
    IdTable *const table = tableOf(call, owner, place);
    // `more` counts on top of the entries in use; the count itself doesn't change.
    return table && makeRoom<IdEntry>(call, owner, table->entries, table->capacity, table->count + more);
}

} // namespace engine
