// The calls on records.
#include "engine/status.h"
#include "engine/store/store_data.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace engine {
namespace {

using Loaded = Segments::Loaded;

Loaded *holding(CallRecord &call, const void *inSegment) {
    call.status = 0;
    Loaded *const loaded = storeData().segments.holding(inSegment);
    if (!loaded) call.status = status::noSegment;
    return loaded;
}

// Brings the segment into memory without locking it. Placing another segment may drop it again, so
// callers lock it or finish with it first.
Loaded *load(CallRecord &call, OpenBook *book, uint16_t number) {
    Directory::Segment *const segment = book ? book->directory.find(call, number) : nullptr;
    return segment ? storeData().segments.load(call, *book, number, *segment) : nullptr;
}

std::byte *addressIn(const Loaded &loaded, uint32_t offset) {
    return Segments::bytes(loaded) + offset;
}

// Segments begin at multiples of 64 KB, so the low 16 bits are the offset: 0x12340014 gives
// 0x12340000, and 0x14 is offset 20.
std::byte *startOf(const void *inSegment) {
    const auto address = reinterpret_cast<uintptr_t>(inSegment);
    return reinterpret_cast<std::byte *>(address & ~uintptr_t{0xFFFF});
}

// The default size of 1 turns down an offset for which the arena reports size 0.
bool requireRecord(CallRecord &call, const Arena &arena, uint32_t offset, uint32_t size = 1) {
    return arena.sizeOf(offset) >= size || fail(call, status::damaged);
}

// Gives the segment back to both files.
void freeSegment(OpenBook &book, uint16_t number, Directory::Segment &segment) {
    // Memory goes first, as drop still writes to the directory's entry. The places in the files
    // are read from that entry too, so it is removed last.
    if (Loaded *loaded = storeData().segments.of(segment)) storeData().segments.drop(*loaded);
    book.files.leave(segment.position, segment.workPosition, segment.length);
    book.directory.remove(number);
    book.changed = true;
}

// The last record takes its segment with it, and loaded.book is null afterwards. Callers that go
// on must look at it again.
bool freeRecord(CallRecord &call, Loaded &loaded, uint32_t offset) {
    Arena arena = Segments::arena(loaded);
    if (!requireRecord(call, arena, offset)) return false;
    arena.remove(offset);
    if (arena.records() == 0)
        freeSegment(*loaded.book, loaded.number, *loaded.segment);
    else
        Segments::touch(loaded);
    return true;
}

// Waits while more than one lock is held. Failures go to a call record of its own, so the caller's
// status stays as it was. The book is checked again for each record, because freeing the last one
// drops the segment.
void freeDead(Loaded &loaded) {
    if (loaded.dead.empty() || loaded.locks > 1 || !loaded.book) return;
    CallRecord own;
    for (const uint16_t record : std::exchange(loaded.dead, {}))
        if (loaded.book) freeRecord(own, loaded, record);
}

bool unlock(Loaded &loaded) {
    const bool wasLocked = storeData().segments.unlock(loaded);
    freeDead(loaded);
    return wasLocked;
}

// A new segment of a book, with an empty arena up to `end`.
Loaded *newSegment(CallRecord &call, OpenBook &book, uint32_t end) {
    uint16_t number;
    Directory::Segment *const segment = book.directory.add(call, number);
    if (!segment) return nullptr;
    Loaded *const loaded = storeData().segments.create(call, book, number, *segment, end);
    if (!loaded) book.directory.remove(number);
    return loaded;
}

} // namespace

// ---- Segments ----

ObjRef OBJNEWSEG(CallRecord &call, StoreFile file, uint16_t classId, uint32_t size) {
    OpenBook *const book = bookOf(call, file);
    if (!book) return {};
    if (size > largestRecord) return call.status = status::recordTooLarge, ObjRef();
    Loaded *const loaded = newSegment(call, *book, Arena::endFor(size));
    if (!loaded) return {};
    Segments::arena(*loaded).add(size, classId);
    // A segment read from a file gets its class in load. A new one gets it here, or kept() would
    // compare the wrong class.
    loaded->segment->classId = classId;
    return {loaded->number, principalOffset};
}

bool OBJFREE(CallRecord &call, StoreFile file, ObjRef record) {
    Loaded *const loaded = load(call, bookOf(call, file), record.segment);
    return loaded && freeRecord(call, *loaded, record.offset);
}

// Works from the directory without reading the segment in. If it is locked, its memory stays until
// the last unlock.
bool OBJFREESEG(CallRecord &call, StoreFile file, uint16_t number) {
    OpenBook *const book = bookOf(call, file);
    Directory::Segment *const segment = book ? book->directory.find(call, number) : nullptr;
    if (segment) freeSegment(*book, number, *segment);
    return segment != nullptr;
}

// A percentage of largestGrown: the larger of the biggest hole and the room behind the used end.
// Were largestGrown 60000, a used end of 45000 and a hole of 6000 would give 15000 * 100 / 60000 =
// 25.
int freeRoom(CallRecord &call, StoreFile file, ObjRef record) {
    const Loaded *const loaded = load(call, bookOf(call, file), record.segment);
    if (!loaded) return 0;
    const Arena arena = Segments::arena(*loaded);
    const uint32_t behind = Segments::largestGrown - std::min(arena.usedEnd(), Segments::largestGrown);
    return static_cast<int>(std::max(arena.largestFree(), behind) * 100 / Segments::largestGrown);
}

// ---- Locks ----

std::byte *lockRecord(CallRecord &call, StoreFile file, ObjRef record, uint32_t size) {
    Loaded *const loaded = load(call, bookOf(call, file), record.segment);
    // The record is checked before locking, so a failure leaves no lock behind.
    if (!loaded || !requireRecord(call, Segments::arena(*loaded), record.offset, size)) return nullptr;
    return storeData().segments.lock(call, *loaded) ? addressIn(*loaded, record.offset) : nullptr;
}

std::byte *OBJLOCK(CallRecord &call, StoreFile file, ObjRef record) {
    return lockRecord(call, file, record, 1);
}

std::byte *OBJLOCKSEG(CallRecord &call, StoreFile file, uint16_t segment) {
    return lockRecord(call, file, {segment, principalOffset}, 1);
}

std::byte *OBJLOCKNEAR(CallRecord &call, const void *inSegment, Near<void> record) {
    Loaded *const loaded = holding(call, inSegment);
    if (!loaded || !requireRecord(call, Segments::arena(*loaded), record.offset)) return nullptr;
    return storeData().segments.lock(call, *loaded) ? addressIn(*loaded, record.offset) : nullptr;
}

// Takes any address in the segment, as locks count per segment. It also finds a segment freed
// while locked, because lockedAt doesn't ask for a book.
void unlockRecord(const void *record) {
    if (Loaded *loaded = storeData().segments.lockedAt(record)) unlock(*loaded);
}

bool OBJUNLOCK(CallRecord &call, const void *record) {
    call.status = 0;
    Loaded *const loaded = storeData().segments.lockedAt(record);
    return loaded ? unlock(*loaded) : fault(call, status::badLockCount);
}

KeepInMemory::KeepInMemory(const void *inSegment) {
    Segments &segments = storeData().segments;
    Loaded *const loaded = segments.holding(inSegment);
    // lockAgain has no upper limit, so only a missing segment leaves this object without a lock.
    if (loaded) segments.lockAgain(*loaded);
    segment_ = loaded;
}
KeepInMemory::~KeepInMemory() {
    if (segment_) unlock(*static_cast<Loaded *>(segment_));
}

// ---- Records beside a locked one ----

static Near<void> findNoRoom(CallRecord &call, const Loaded &loaded) {
    storeData().full = {loaded.book->number, loaded.number};
    call.status = status::recordTooLarge;
    return {};
}

Near<void> OBJNEWNEAR(CallRecord &call, const void *inSegment, uint32_t size, uint16_t classId) {
    Loaded *const loaded = holding(call, inSegment);
    if (!loaded) return {};
    Arena arena = Segments::arena(*loaded);
    const uint32_t end = size > largestRecord ? Arena::tooFar : arena.endWith(size);
    uint32_t record = end == Arena::tooFar ? 0 : arena.add(size, classId);
    if (!record) {
        if (end > Segments::largestGrown) return findNoRoom(call, *loaded);
        // Memory grows before the arena, which must not reach past it. The arena object is used
        // again afterwards, so growing has to leave the segment at its address.
        if (!storeData().segments.grow(call, *loaded, end)) return {};
        arena.grow(end);
        record = arena.add(size, classId);
    }
    Segments::touch(*loaded);
    return Near<void>(static_cast<uint16_t>(record));
}

Near<void> OBJREALLOCNEAR(CallRecord &call, const void *inSegment, Near<void> old, uint32_t size) {
    Loaded *const loaded = holding(call, inSegment);
    if (!loaded || !requireRecord(call, Segments::arena(*loaded), old.offset)) return {};
    Arena arena = Segments::arena(*loaded);
    // Worked out before resize touches the arena. Unlike in OBJNEWNEAR, a result of tooFar doesn't
    // keep resize from being tried.
    const uint32_t end = size > largestRecord ? Arena::tooFar : arena.endWithLonger(old.offset, size);
    uint32_t record = size > largestRecord ? 0 : arena.resize(old.offset, size);
    if (!record) {
        if (end > Segments::largestGrown) return findNoRoom(call, *loaded);
        if (!storeData().segments.grow(call, *loaded, end)) return {};
        arena.grow(end, old.offset);
        record = arena.resize(old.offset, size);
    }
    Segments::touch(*loaded);
    return Near<void>(static_cast<uint16_t>(record));
}

bool OBJFREENEAR(CallRecord &call, const void *inSegment, Near<void> record) {
    Loaded *const loaded = holding(call, inSegment);
    return loaded && freeRecord(call, *loaded, record.offset);
}

// Undoes this segment only; what the change did to others stays. The caller must hold a lock, or
// the segment could be dropped during the change and leave these pointers stale.
bool changeTogether(CallRecord &call, const void *inSegment, const std::function<bool()> &change) {
    Loaded *const loaded = holding(call, inSegment);
    if (!loaded) return false;
    Arena arena = Segments::arena(*loaded);
    std::byte *const segment = Segments::bytes(*loaded);
    const uint32_t end = arena.end();
    const std::vector<std::byte> before(segment + Arena::start, segment + end);
    if (change()) return true;
    // It may have grown meanwhile, and stays as long.
    const uint32_t grown = arena.end();
    // This brings back the old end too, so the grown one was read before. If the end went from
    // 1000 to 1400, bytes 1000 to 1399 are cleared and the arena is stretched to 1400 again, to
    // match the segment's length.
    std::ranges::copy(before, segment + Arena::start);
    std::fill(segment + end, segment + grown, std::byte{0});
    if (grown > end) arena.grow(grown);
    return false;
}

// With three locks held, the record outlives the first unlock and goes at the second, when one is
// left. With one lock or none it goes at once.
void freeNearLater(const void *inSegment, Near<void> record) {
    Loaded *const loaded = storeData().segments.holding(inSegment);
    if (!loaded) return;
    loaded->dead.push_back(record.offset);
    freeDead(*loaded);
}

uint32_t recordSize(CallRecord &call, const void *inSegment, Near<void> record) {
    const Loaded *const loaded = holding(call, inSegment);
    if (!loaded || !requireRecord(call, Segments::arena(*loaded), record.offset)) return 0;
    return Segments::arena(*loaded).sizeOf(record.offset);
}

// Goes by the address alone and sets no status, so inSegment must point into a segment in memory.
// Size 0 counts as 1, so a place without a record gives null.
std::byte *nearRecord(const void *inSegment, uint16_t offset, uint32_t size) {
    std::byte *const segment = startOf(inSegment);
    return Arena(segment).sizeOf(offset) >= std::max(size, 1u) ? segment + offset : nullptr;
}

std::span<uint8_t> nearBytes(const void *inSegment, uint16_t offset) {
    std::byte *const segment = startOf(inSegment);
    return {reinterpret_cast<uint8_t *>(segment + offset), Arena(segment).sizeOf(offset)};
}

// ---- Facts about a locked record ----

void OBJTOUCH(const void *record) {
    // Must follow any direct write to a record. An unchanged segment is dropped without being
    // written anywhere, and the new bytes would be lost with it.
    if (Loaded *loaded = storeData().segments.holding(record)) Segments::touch(*loaded);
}

StoreFile OBJGETFILE(const void *inSegment) {
    const Loaded *const loaded = storeData().segments.holding(inSegment);
    return loaded ? loaded->book->number : StoreFile();
}

void *clientOf(const void *inSegment) {
    const Loaded *const loaded = storeData().segments.holding(inSegment);
    return loaded ? loaded->book->client : nullptr;
}

ObjRef OBJOPTOOH(CallRecord &call, const void *record) {
    const Loaded *const loaded = holding(call, record);
    if (!loaded) return {};
    return {loaded->number, static_cast<uint16_t>(reinterpret_cast<uintptr_t>(record))};
}

ObjRef OBJOOTOOH(CallRecord &call, const void *record) {
    return OBJOPTOOH(call, record);
}

// A segment without a principal record gives null with status 0; a missing segment sets noSegment.
std::byte *OBJPRINCIPALOO(CallRecord &call, const void *inSegment) {
    const Loaded *const loaded = holding(call, inSegment);
    return loaded && Segments::arena(*loaded).hasPrincipal() ? addressIn(*loaded, principalOffset) : nullptr;
}

// The class stands in the two bytes before the record: bytes 18 and 19 for one at offset 20. The
// pointer must be to a record's start.
uint16_t classOf(const void *record) {
    uint16_t classId;
    std::memcpy(&classId, static_cast<const std::byte *>(record) - sizeof classId, sizeof classId);
    return classId;
}

// False after a spill to the work file as well, though the book's own file still lacks the
// changes.
bool segmentChanged(CallRecord &call, const void *inSegment) {
    const Loaded *const loaded = holding(call, inSegment);
    return loaded && loaded->segment->changed;
}

bool OBJARENACHECK(CallRecord &call, const void *inSegment, uint16_t offset, uint32_t size) {
    const Loaded *const loaded = holding(call, inSegment);
    if (!loaded) return false;
    const Arena arena = Segments::arena(*loaded);
    // The whole arena is checked against the segment's length first, so the record is looked up
    // only in a sound one.
    if (arena.fault(Segments::imageStart + loaded->segment->length)) return fail(call, status::damaged);
    return requireRecord(call, arena, offset, std::max(size, 1u));
}

} // namespace engine
