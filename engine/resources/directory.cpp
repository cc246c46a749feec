/*
 * Keeps the resources of one type in a book. The book header leads to a table whose entries and
 * names are parallel arrays, with one index for both; an entry points to a record in one of the
 * segments that the table lists. The constructor finds and checks the table: a missing one is made
 * by the first add, while a damaged one closes the directory. Adding and replacing store the new
 * record before the table changes, so that a failure leaves the old state, and drop takes a record
 * out again.
 */
#include "engine/resources/directory.h"

#include "data/lookup.h"
#include "engine/classes/near_arrays.h"
#include "engine/status.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <algorithm>
#include <cstring>
#include <map>

namespace engine {
namespace {

constexpr uint16_t tablesInHeader = offsetof(data::BookHeaderArea, resourceTables);
constexpr uint16_t presentFormat = 513, firstId = 100, lastId = 0xFFFE;
// Data of 65400 bytes still goes into the segment of its record, 65401 bytes into a large block.
constexpr size_t mostBesideRecord = 65400; // larger data is a large block of the book
constexpr uint8_t inLargeBlock = 1;

// The header holds one reference for each type, in a row, so a type must be below
// resourceType::count or the place lies behind them. The constructor sees to that.
uint16_t headerPlace(uint16_t type) {
    return static_cast<uint16_t>(tablesInHeader + type * sizeof(ObjRef));
}

// Segments that have refused data, by the stamp of the book, and how little it was: they are not loaded again
// only to refuse more.
struct FullSegments {
    std::map<std::pair<uint32_t, uint16_t>, size_t> refused;

    bool mayTake(const BookFile &book, ObjRef segment, size_t size) const {
        const auto found = refused.find({book.stamp, segment.segment});
        // After a refusal at 5000 bytes, 4999 are still tried and 5000 are not.
        return found == refused.end() || size < found->second;
    }
};
FullSegments &fullSegments() {
    return platform::shared<FullSegments>();
}

} // namespace

ResourceDirectory::ResourceDirectory(CallRecord &call, BookFile &book, uint16_t type)
    : call_(call), book_(book), type_(type) {
    if (type >= resourceType::count) {
        call.status = status::noResource;
        isClosed_ = true;
        return;
    }
    const ObjRef table(OBJGETHDRLONG(call, book.file, headerPlace(type)));
    // No table yet is no failure: lookups find nothing, and begin() may make one since isClosed_
    // is not set.
    if (!table) return;
    table_ = Locked<data::ResourceTable>(call, book.file, table);
    // An array that yields fewer items than the count is damage as well; later code relies on the
    // full length.
    if (table_ && classOf(table_.get()) == data::ResourceTable::classId && entries().size() == table_->count)
        return;
    isClosed_ = true;
    table_ = {};
    // A reason that is already there, such as a failed read, is kept.
    if (!call.status) call.status = status::damaged;
}

// ---- Looking ----

std::span<data::ResourceEntry> ResourceDirectory::entries() const {
    if (!table_) return {};
    return itemsOf<data::ResourceEntry>(call_, table_.get(), table_->entries, table_->count);
}
std::span<data::ResourceNameSlot> ResourceDirectory::names() const {
    if (!table_) return {};
    return itemsOf<data::ResourceNameSlot>(call_, table_.get(), table_->names, table_->count);
}

// Leaves objectNotFound unless another status stands. The pointer goes straight into the table;
// callers subtract the start of entries() from it to get the index that is also good for names().
data::ResourceEntry *ResourceDirectory::find(uint16_t id) const {
    for (data::ResourceEntry &entry : entries())
        if (entry.id == id) return &entry;
    if (!call_.status) call_.status = status::objectNotFound;
    return nullptr;
}

std::vector<uint16_t> ResourceDirectory::ids() const {
    std::vector<uint16_t> ids;
    for (const data::ResourceEntry &entry : entries()) ids.push_back(entry.id);
    return ids;
}

// The text stands behind a word with its length and that of its NUL.
std::string_view ResourceDirectory::nameAt(size_t index) const {
    const auto slots = names();
    if (index >= slots.size() || !slots[index].name) return {};
    const std::span<uint8_t> bytes = nearBytes(table_.get(), slots[index].name.offset);
    if (bytes.size() <= sizeof(uint16_t)) return {};
    const auto *const text = reinterpret_cast<const char *>(bytes.data()) + sizeof(uint16_t);
    // The length is measured up to the NUL, but never beyond the piece of memory. The stored
    // length word is not used, so a wrong one does no harm to the reading.
    return {text, strnlen(text, bytes.size() - sizeof(uint16_t))};
}

uint16_t ResourceDirectory::named(std::string_view name) {
    const uint16_t hash = data::nameHash(name);
    const auto slots = names();
    // Compares the hashes first, so that few texts need a look. The comparison that follows
    // ignores case and settles whether two names with one hash are really the same.
    const auto ids = entries();
    for (size_t i = 0; i < std::min(slots.size(), ids.size()); ++i)
        if (slots[i].name && slots[i].hash == hash && platform::lstrcmpi(nameAt(i), name) == 0)
            return ids[i].id;
    if (!call_.status) call_.status = status::objectNotFound;
    return 0;
}

Locked<data::ResourceRecord> ResourceDirectory::record(uint16_t id) {
    const data::ResourceEntry *const entry = find(id);
    if (!entry) return {};
    // A lock that fails is handed back empty, with the status its call left; a record of another
    // class counts as damaged.
    Locked<Record> record(call_, book_.file, entry->record);
    if (!record || classOf(record.get()) == Record::classId) return record;
    call_.status = status::damaged;
    return {};
}

ResourceBytes ResourceDirectory::dataOf(const Record &record) {
    const size_t size = record.size;
    ResourceBytes bytes;
    if (record.flags & inLargeBlock) {
        // Compared before any memory is taken, so a wrong size in the record can't ask for more
        // than the block has.
        if (hugeBlockSize(call_, book_.file, record.data) < size) {
            if (!call_.status) call_.status = status::damaged;
            return {};
        }
        bytes.resize(size);
        // A short read gives nothing rather than half of the data.
        if (HUGEGETDATA(call_, book_.file, record.data, bytes) != size) bytes.clear();
    } else if (size) {
        const std::span<uint8_t> stored = nearBytes(&record, record.data);
        if (stored.size() < size) {
            call_.status = status::damaged;
            return {};
        }
        const auto all = std::as_bytes(stored.first(size));
        bytes.assign(all.begin(), all.end());
    }
    return bytes;
}

// Looks for a resource with this name, ignoring case, and exactly these bytes. The cheap tests
// come first: records are loaded for names that fit, and data is read for sizes that fit.
uint16_t ResourceDirectory::same(std::string_view name, std::span<const std::byte> data) {
    const auto list = ids();
    for (size_t i = 0; i < list.size(); ++i) {
        if (platform::lstrcmpi(nameAt(i), name) != 0) continue;
        const Locked<Record> candidate = record(list[i]);
        if (candidate && candidate->size == data.size() && std::ranges::equal(dataOf(*candidate), data))
            return list[i];
    }
    // Clears what unreadable candidates have left, since finding nothing is a normal answer here.
    call_.status = 0;
    return 0;
}

std::string ResourceDirectory::name(uint16_t id) {
    const data::ResourceEntry *const entry = find(id);
    return entry ? std::string(nameAt(static_cast<size_t>(entry - entries().data()))) : std::string();
}
// Zero stands both for a resource without users and for one that can't be read; the status tells
// them apart.
uint16_t ResourceDirectory::uses(uint16_t id) {
    const Locked<Record> found = record(id);
    return found ? uint16_t{found->uses} : uint16_t{0};
}
ResourceBytes ResourceDirectory::data(uint16_t id) {
    const Locked<Record> found = record(id);
    return found ? dataOf(*found) : ResourceBytes();
}

// ---- Changing ----

bool ResourceDirectory::begin() {
    // Makes the table at the first need. A closed directory is refused, so a damaged table is not
    // replaced by an empty one.
    if (table_) return true;
    if (isClosed_) return false;
    const ObjRef made =
        OBJNEWSEG(call_, book_.file, data::ResourceTable::classId, sizeof(data::ResourceTable));
    if (!made) return false;
    table_ = Locked<data::ResourceTable>(call_, book_.file, made);
    if (!table_) return false;
    table_->nextId = firstId;
    setHeaderLong(call_, book_.file, headerPlace(type_), made.number());
    return !call_.status;
}

bool ResourceDirectory::makeRoom() {
    // The smallest of the three counts, since an entry needs its place in both arrays.
    const size_t room =
        std::min({size_t{table_->capacity}, roomIn<data::ResourceEntry>(table_.get(), table_->entries),
                  roomIn<data::ResourceNameSlot>(table_.get(), table_->names)});
    if (table_->count < room) return true;
    // Grows by a quarter, but by 16 at least: 0 becomes 16, 40 becomes 56, 100 becomes 125.
    const size_t capacity = table_->count + std::max<size_t>(table_->count / 4, 16);
    if (!resizeArray<data::ResourceEntry>(call_, table_.get(), table_->entries, capacity) ||
        !resizeArray<data::ResourceNameSlot>(call_, table_.get(), table_->names, capacity))
        return false;
    // Raised after both arrays have grown; if the second fails, the old capacity still holds.
    table_->capacity = static_cast<uint16_t>(capacity);
    return true;
}

uint16_t ResourceDirectory::freeId() const {
    const auto all = entries();
    uint16_t id = std::clamp<uint16_t>(table_->nextId, firstId, lastId);
    // Among one more id than there are entries, one must be free, unless the whole range from 100
    // to 65534 is taken; then the result is 0. The search wraps from the last id to the first.
    for (size_t tried = 0; tried <= all.size(); ++tried) {
        if (std::ranges::find(all, id, [](const data::ResourceEntry &entry) { return uint16_t{entry.id}; }) ==
            all.end())
            return id;
        id = id == lastId ? firstId : static_cast<uint16_t>(id + 1);
    }
    return 0;
}

// Puts the record into the segment first and then its data, beside it or in a large block. When
// the data finds no place, the record is taken out again and the result is empty, with the status
// of the real cause.
ObjRef ResourceDirectory::storeIn(ObjRef segment, std::span<const std::byte> data) {
    const Locked<data::ResourceSegment> home(call_, book_.file, segment);
    if (!home) return {};
    const Near<void> place = OBJNEWNEAR(call_, home.get(), sizeof(Record), Record::classId);
    if (!place) return {};
    auto *const made = reinterpret_cast<Record *>(nearRecord(home.get(), place.offset, sizeof(Record)));
    made->format = presentFormat;
    made->size = static_cast<uint32_t>(data.size());
    if (data.size() > mostBesideRecord) {
        made->flags = inLargeBlock;
        made->data = HugeBlockNew(call_, book_.file, made->size);
        if (made->data && HugeBlockWrite(call_, book_.file, made->data, data) != data.size()) {
            // Freeing may change the status, so the reason is saved around it. Zero in data leads
            // to the common way out below.
            const uint8_t reason = call_.status;
            HugeBlockFree(call_, book_.file, made->data);
            made->data = 0;
            call_.status = reason;
        }
    } else {
        made->data = OBJNEWNEAR(call_, home.get(), made->size).offset;
        if (made->data) std::ranges::copy(data, nearRecord(home.get(), made->data, 1));
    }
    if (!made->data) {
        const uint8_t reason = call_.status;
        OBJFREENEAR(call_, home.get(), place);
        call_.status = reason;
        return {};
    }
    // Must match the records in the segment: drop frees the segment when this reaches zero.
    ++home->count;
    OBJTOUCH(home.get());
    return OBJOPTOOH(call_, made);
}

ObjRef ResourceDirectory::store(std::span<const std::byte> data) {
    // Large data costs the segment just its record, so a nearly full segment may still take it.
    const size_t needed = sizeof(Record) + (data.size() > mostBesideRecord ? 0 : data.size());
    auto slots =
        itemsOf<data::ResourceSegmentSlot>(call_, table_.get(), table_->segments, table_->segmentCount);
    // Goes from the last segment to the first. A full one is noted and passed over; any other
    // failure ends the search, since a new segment would not cure it.
    for (size_t i = slots.size(); i-- > 0;) {
        if (!slots[i].used || !fullSegments().mayTake(book_, slots[i].segment, needed)) continue;
        if (const ObjRef stored = storeIn(slots[i].segment, data)) return stored;
        if (call_.status != status::recordTooLarge) return {};
        fullSegments().refused[{book_.stamp, slots[i].segment.segment}] = needed;
    }
    if (call_.status && call_.status != status::recordTooLarge) return {};

    // The braces below end their lock before storeIn takes one of its own. The segment is listed
    // in the table once it holds the record.
    const ObjRef segment =
        OBJNEWSEG(call_, book_.file, data::ResourceSegment::classId, sizeof(data::ResourceSegment));
    if (!segment) return {};
    {
        const Locked<data::ResourceSegment> home(call_, book_.file, segment);
        if (!home) return {};
        home->format = presentFormat;
        home->type = type_;
    }
    const ObjRef stored = storeIn(segment, data);
    auto free = std::ranges::find_if(slots, [](const data::ResourceSegmentSlot &slot) { return !slot.used; });
    // Equals the number of slots when none is unused; then the list has to grow by one.
    const auto at = static_cast<size_t>(free - slots.begin());
    if (stored && (at < slots.size() || engine::makeRoom<data::ResourceSegmentSlot>(
                                            call_, table_.get(), table_->segments, table_->segmentCount,
                                            table_->segmentCount + size_t{1}))) {
        // Read anew, because the old span does not reach a slot that was just added.
        slots =
            itemsOf<data::ResourceSegmentSlot>(call_, table_.get(), table_->segments, table_->segmentCount);
        slots[at] = {1, segment};
        return stored;
    }
    const uint8_t reason = call_.status;
    // The segment is not in the table yet, so drop finds no slot for it and does not free it; the
    // next call does.
    if (stored) drop(stored);
    OBJFREESEG(call_, book_.file, segment.segment);
    call_.status = reason;
    return {};
}

// Nothing of it stays in the file. Its segment goes with the last record.
void ResourceDirectory::drop(ObjRef place) {
    // Has a CallRecord of its own, so that trouble while cleaning up does not land in the status
    // of the caller.
    CallRecord own;
    const ObjRef segment(place.segment, principalOffset);
    const Locked<data::ResourceSegment> home(own, book_.file, segment);
    {
        const Locked<Record> record(own, book_.file, place);
        if (!home || !record) return;
        if (record->flags & inLargeBlock) {
            HugeBlockFree(own, book_.file, record->data);
        } else {
            // The data is filled with zeros before its place is given back, and the lock on the
            // record ends before the record itself is freed.
            std::ranges::fill(nearBytes(record.get(), record->data), uint8_t{0});
            OBJFREENEAR(own, home.get(), Near<void>(record->data));
        }
    }
    OBJFREENEAR(own, home.get(), Near<void>(place.offset));
    // There is room again, so an earlier refusal no longer counts.
    fullSegments().refused.erase({book_.stamp, segment.segment});
    if (home->count) --home->count;
    OBJTOUCH(home.get());
    if (home->count) return;
    for (data::ResourceSegmentSlot &slot :
         itemsOf<data::ResourceSegmentSlot>(own, table_.get(), table_->segments, table_->segmentCount))
        if (slot.used && slot.segment == segment) {
            // The emptied slot stays in the list, where store can use it again.
            slot = {};
            OBJTOUCH(table_.get());
            OBJFREESEG(own, book_.file, segment.segment);
            break;
        }
}

bool ResourceDirectory::setName(uint16_t id, std::string_view name) {
    const data::ResourceEntry *const entry = find(id);
    const auto slots = names();
    if (!entry || slots.empty()) return false;
    const auto at = static_cast<size_t>(entry - entries().data());
    Near<void> made{};
    if (!name.empty()) {
        // The new text is made before the old one is freed, so a failure leaves the old name.
        // "Logo" takes 2 + 4 + 1 = 7 bytes, and its length word says 5.
        made = OBJNEWNEAR(call_, table_.get(), static_cast<uint32_t>(sizeof(uint16_t) + name.size() + 1));
        if (!made) return false;
        uint8_t *const bytes = nearBytes(table_.get(), made.offset).data();
        *reinterpret_cast<data::Stored<uint16_t> *>(bytes) = static_cast<uint16_t>(name.size() + 1);
        std::ranges::copy(name, bytes + sizeof(uint16_t));
    }
    if (slots[at].name) OBJFREENEAR(call_, table_.get(), slots[at].name);
    // An empty name leaves an empty slot with hash 0, which named() passes over.
    slots[at] = {made, name.empty() ? uint16_t{0} : data::nameHash(name)};
    OBJTOUCH(table_.get());
    return true;
}

uint16_t ResourceDirectory::add(std::string_view name, std::span<const std::byte> data) {
    if (!begin() || !makeRoom()) return 0;
    const uint16_t id = freeId();
    if (!id) return fail(call_, status::noResourceId), 0;
    const ObjRef stored = store(data);
    if (!stored) return 0;
    // store may succeed with recordTooLarge still standing from a full segment it tried before.
    call_.status = 0;
    const uint16_t at = table_->count;
    // Raised first, since entries() and names() reach just as far as the count, and setName has to
    // find the new id.
    table_->count = static_cast<uint16_t>(at + 1);
    entries()[at] = {0, 0, stored, id};
    names()[at] = {};
    if (!name.empty() && !setName(id, name)) {
        // Lowering the count takes the entry back; its record must then be dropped, or nothing
        // would point to it.
        table_->count = at;
        const uint8_t reason = call_.status;
        drop(stored);
        call_.status = reason;
        return 0;
    }
    // Moves past the id just given, so that an id freed by remove is not handed out again at once.
    // After 65534 it goes on at 100.
    table_->nextId = id == lastId ? firstId : static_cast<uint16_t>(id + 1);
    OBJTOUCH(table_.get());
    return id;
}

bool ResourceDirectory::replace(uint16_t id, std::span<const std::byte> data) {
    const data::ResourceEntry *const before = find(id);
    if (!before) return false;
    const ObjRef old = before->record;
    const ObjRef stored = store(data);
    if (!stored) return false;
    call_.status = 0;
    {
        const Locked<Record> from(call_, book_.file, old), to(call_, book_.file, stored);
        // The users of the resource stay the same, so their number moves to the new record;
        // otherwise remove would let a used resource go.
        if (from && to) to->uses = from->uses;
    }
    // Looked up again, because store may have enlarged an array in the same table and the earlier
    // pointer may no longer fit.
    data::ResourceEntry &entry = *find(id);
    entry.record = stored;
    ++entry.changes;
    OBJTOUCH(table_.get());
    // The old record goes last, when the entry no longer points to it.
    drop(old);
    return true;
}

bool ResourceDirectory::remove(uint16_t id) {
    const Locked<Record> found = record(id);
    if (!found) return false;
    if (found->uses) return fail(call_, status::resourceInUse);
    const data::ResourceEntry *const entry = find(id);
    // Place and index are taken now, because erasing moves the entries behind this one forward.
    const ObjRef place = entry->record;
    const auto at = static_cast<size_t>(entry - entries().data());
    // Frees the text of the name while the id can still be found.
    if (!setName(id, {})) return false;
    // Both arrays lose the same index, or the names behind it would belong to the wrong resources.
    // The count follows after, since it sets the length of both spans.
    eraseItem(entries(), at);
    eraseItem(names(), at);
    --table_->count;
    OBJTOUCH(table_.get());
    drop(place);
    return true;
}

bool ResourceDirectory::use(uint16_t id) {
    const Locked<Record> found = record(id);
    if (!found) return false;
    // At 65535 one more would wrap to zero, and a resource in use would look free to remove.
    if (found->uses == UINT16_MAX) return fail(call_, status::numberOutOfRange);
    ++found->uses;
    OBJTOUCH(found.get());
    return true;
}
bool ResourceDirectory::release(uint16_t id) {
    const Locked<Record> found = record(id);
    if (!found) return false;
    // Stays at zero when released too often, and still reports success.
    if (found->uses) --found->uses;
    OBJTOUCH(found.get());
    return true;
}

} // namespace engine
