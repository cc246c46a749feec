/*
 * Removes holes from segments by having the compactor copy the records of a segment into a fresh
 * one. A Packing object spans one round: its constructor begins it, pack and packInPlace build and
 * exchange segments, and its destructor ends it. References are mended after the packing but
 * within the same round, since the compactor has to know by then what has moved. packForSave does
 * this for what a save will write, joinFreeRoom for the single segment noted in storeData().full.
 */
#include "engine/store/compaction.h"

#include "engine/status.h"
#include "engine/store/store_data.h"

namespace engine {

Packing::Packing(OpenBook &book, bool inPlace) : book_(book), inPlace_(inPlace) {
    // Without a compactor the round is neither active nor refused, which packForSave takes as
    // success.
    if (!storeData().compactor) return;
    active_ = storeData().compactor->begin(book.number, inPlace);
    refused_ = !active_;
}

Packing::~Packing() {
    if (active_) storeData().compactor->end();
}

// The images share packed_, so one must be replaced or forgotten before the next call.
Segments::Loaded *Packing::pack(Segments::Loaded &loaded) {
    const Arena arena = Segments::arena(loaded);
    const uint32_t holes = arena.freeBytes(), used = arena.end() - Arena::start - holes;
    // In place, 400 bytes of holes beside 1500 used are worth the work (a fifth is 300), beside
    // 3000 they are not. For a copy, 50 bytes are enough.
    if (inPlace_ ? holes < 512 && holes < used / 5 : holes < 50) return nullptr;

    Segments &segments = storeData().segments;
    Compactor &compactor = *storeData().compactor;
    std::byte *const principal = Segments::bytes(loaded) + Arena::principal;
    if (inPlace_ && !compactor.mayMove(principal, loaded.locks)) {
        loaded.segment->isLoose = true; // for the next save
        return nullptr;
    }
    const bool changed = book_.changed;
    const uint32_t size = arena.sizeOf(Arena::principal);
    CallRecord call;
    segments.lockAgain(loaded); // or it could go while room is made for the new one
    Segments::Loaded *const packed =
        segments.create(call, book_, loaded.number, packed_, Arena::endFor(size));
    if (!packed) {
        segments.unlock(loaded);
        return nullptr;
    }
    segments.lockAgain(*packed);
    const uint16_t classId = arena.classOf(Arena::principal);
    packed_.classId = classId;
    // The principal record is added first so that it stands at Arena::principal, where copyRecords
    // is told to find it.
    Segments::arena(*packed).add(size, classId);
    const bool done = compactor.copyRecords(principal, Segments::bytes(*packed) + Arena::principal);
    segments.unlock(*packed);
    segments.unlock(loaded);
    book_.changed = changed; // the new segment is not part of the book yet
    // An image that did not get shorter is dropped like one that failed.
    if (done && packed_.length < loaded.segment->length) return packed;
    forget(*packed);
    return nullptr;
}

bool Packing::packInPlace(Segments::Loaded &loaded) {
    Segments::Loaded *const packed = pack(loaded);
    if (!packed) return false;
    storeData().segments.replace(loaded, *packed);
    storeData().compactor->moved(Segments::bytes(loaded) + Arena::principal);
    return true;
}

void Packing::forget(Segments::Loaded &packed) {
    storeData().segments.drop(packed);
}

bool Packing::mendReferences(CallRecord &call, OpenBook &book) {
    const auto mend = [&](ObjRef record) {
        // An offset of 0 marks an empty entry, which is no failure.
        if (!record.offset) return true;
        const Locked<> principal(call, book.number, ObjRef(record.segment, principalOffset));
        if (!principal) return false;
        if (storeData().compactor->mendReferences(book.number, principal.get())) OBJTOUCH(principal.get());
        return true;
    };
    for (const ObjRef record : book.area.resourceTables)
        if (!mend(record)) return false;
    for (const ObjRef record : book.area.roots)
        if (!mend(record)) return false;
    return true;
}

bool packForSave(CallRecord &call, OpenBook &book) {
    Packing packing(book, true);
    if (packing.refused()) return fail(call, status::noMemory);
    if (!packing.active()) return true;
    Segments &segments = storeData().segments;
    return book.directory.forEachKnown([&](uint16_t number, Directory::Segment &segment) {
        // The mark of a saved segment is cleared before packing, because pack sets it again if the
        // segment still may not move.
        if (!segment.unsaved() && !std::exchange(segment.isLoose, false)) return true;
        Segments::Loaded *const loaded = segments.load(call, book, number, segment);
        if (!loaded) return false;
        // The result is not needed: a segment that could not be packed is saved with its holes.
        packing.packInPlace(*loaded);
        return true;
    }) && packing.mendReferences(call, book);
}

bool joinFreeRoom(CallRecord &call) {
    // Taken out at once, so that one note leads to one attempt, whether it succeeds or not.
    const auto full = std::exchange(storeData().full, {});
    OpenBook *const book = full.book ? bookOf(call, full.book) : nullptr;
    Directory::Segment *const segment = book ? book->directory.find(call, full.segment) : nullptr;
    Segments::Loaded *const loaded =
        segment ? storeData().segments.load(call, *book, full.segment, *segment) : nullptr;
    if (!loaded) return false;
    Packing packing(*book, true);
    return packing.active() && packing.packInPlace(*loaded) && packing.mendReferences(call, *book);
}

} // namespace engine
