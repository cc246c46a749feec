/*
 * Keeps segments of books in far memory, within a limit of bytes, and brings them back from the
 * files when they are asked for. Each one in memory has an entry in loaded_ under its selector,
 * and the directory's segment holds the same selector, or 0 when it is not in memory. Unlocked
 * entries form a list from oldest to newest use, from which room is made; the first lock takes an
 * entry out and the last unlock puts it back as the newest. Changed segments are written to the
 * work file before they are evicted, and later loads prefer that copy.
 */
#include "engine/store/segments.h"

#include "engine/status.h"
#include "engine/store/read_records.h"
#include "engine/store/store_data.h"
#include "platform/far_space.h"

#include <algorithm>
#include <cstring>

namespace engine {

using platform::FarAddress;
using platform::farSpace;

namespace {

// The work file has the newer copy, if any.
bool readStored(CallRecord &call, BookFiles &files, const Directory::Segment &segment, std::byte *bytes) {
    return segment.workPosition ? files.work.read(call, segment.workPosition, bytes, segment.length)
                                : files.book.read(call, segment.position, bytes, segment.length);
}

} // namespace

std::byte *Segments::bytes(const Loaded &loaded) {
    return farSpace().pointer(FarAddress(loaded.selector, 0));
}

// The result points either into far memory or into the buffer, so it holds only until the segment
// is dropped or the buffer is used again. Null means that the read failed.
const std::byte *Segments::stored(CallRecord &call, BookFiles &files, const Directory::Segment &segment,
                                  std::vector<std::byte> &buffer) {
    if (segment.selector) return farSpace().pointer(FarAddress(segment.selector, imageStart));
    buffer.resize(segment.length);
    return readStored(call, files, segment, buffer.data()) ? buffer.data() : nullptr;
}

Segments::Loaded *Segments::at(const void *pointer) {
    const platform::FarSpace &space = farSpace();
    if (!space.contains(pointer)) return nullptr;
    const uint16_t selector = space.addressOf(pointer).selector();
    return selector < loaded_.size() ? &loaded_[selector] : nullptr;
}
Segments::Loaded *Segments::holding(const void *pointer) {
    Loaded *const loaded = at(pointer);
    return loaded && loaded->book ? loaded : nullptr;
}
// Unlike holding, this also finds an entry whose segment was dropped under a lock: it has locks
// but no book.
Segments::Loaded *Segments::lockedAt(const void *pointer) {
    Loaded *const loaded = at(pointer);
    return loaded && loaded->locks ? loaded : nullptr;
}

// ---- The order of use ----

void Segments::enter(Loaded &loaded) {
    // The links are selectors and not pointers, with 0 for none.
    loaded.older = newest_;
    loaded.newer = 0;
    (newest_ ? loaded_[newest_].newer : oldest_) = loaded.selector;
    newest_ = loaded.selector;
}

void Segments::leave(Loaded &loaded) {
    (loaded.older ? loaded_[loaded.older].newer : oldest_) = loaded.newer;
    (loaded.newer ? loaded_[loaded.newer].older : newest_) = loaded.older;
}

bool Segments::lock(CallRecord &call, Loaded &loaded) {
    if (loaded.locks >= mostLocks) return fault(call, status::badLockCount);
    lockAgain(loaded);
    return true;
}
void Segments::lockAgain(Loaded &loaded) {
    if (loaded.locks++ == 0) leave(loaded);
}

bool Segments::unlock(Loaded &loaded) {
    if (loaded.locks == 0) return false;
    if (--loaded.locks) return true;
    // Without a book the segment was dropped while locked. Its memory was kept for the holders of
    // the locks, and the last of them releases it here.
    if (loaded.book)
        enter(loaded);
    else
        farSpace().release(FarAddress(loaded.selector, 0));
    return true;
}

void Segments::touch(Loaded &loaded) {
    loaded.segment->changed = loaded.book->changed = true;
}

// ---- Making room ----

void Segments::keepClasses(std::span<const uint16_t> classes) {
    keptClasses_.assign(classes.begin(), classes.end());
}

bool Segments::kept(const Loaded &loaded) const {
    return std::find(keptClasses_.begin(), keptClasses_.end(), loaded.segment->classId) != keptClasses_.end();
}

bool Segments::spill(Loaded &loaded) {
    Directory::Segment &segment = *loaded.segment;
    BookFiles &files = loaded.book->files;
    CallRecord call;
    const uint32_t position =
        segment.workPosition ? segment.workPosition : files.workSpace.take(segment.length);
    if (!position || !files.work.write(call, position, bytes(loaded) + imageStart, segment.length)) {
        // Only a place taken just now is given back. An older one still belongs to the segment.
        if (position && !segment.workPosition) files.workSpace.giveBack(position, segment.length);
        return false;
    }
    segment.workPosition = position;
    // The book's file still lacks the change; workPosition is what tells of it from now on.
    segment.changed = false;
    ++counters_.spilled;
    return true;
}

// Memory that has been in use is much cheaper than fresh memory, and the host's cache holds the file anyway.
// So only the newest of the segments that could be read again stay.
void Segments::dropUnchanged() {
    // Changed segments and kept classes don't count towards the limit. With a limit of 2 and, from
    // the newest, unchanged A, changed B, unchanged C and D, only D is dropped. After a walk over
    // 1600 entries the next comes 100 placings later, after one over 100 it comes 16 later.
    uint32_t unchanged = 0, seen = 0;
    for (uint16_t next = newest_; next; ++seen) {
        Loaded &loaded = loaded_[next];
        next = loaded.older;
        if (!loaded.segment->changed && !kept(loaded) && ++unchanged > limits_.unchanged) drop(loaded);
    }
    // Where thousands have been changed, it takes long to go through them all.
    nextDrop_ = placed_ + std::max(16u, seen / 16);
}

// Removes segments, the longest unused first, until no more than these bytes are left. False when that cannot
// be had.
bool Segments::evict(Pass pass, uint64_t bytes) {
    for (uint16_t next = oldest_; next && bytes_ > bytes;) {
        Loaded &loaded = loaded_[next];
        next = loaded.newer;
        if (pass != Pass::all && kept(loaded)) continue;
        // The first pass skips changed segments without writing them. One that can't be spilled
        // stays in memory in every pass, as dropping it would lose its changes.
        if (loaded.segment->changed && (pass == Pass::unchanged || !spill(loaded))) continue;
        drop(loaded);
    }
    return bytes_ <= bytes;
}

void Segments::makeRoom(uint32_t size) {
    if (++placed_ >= nextDrop_) dropUnchanged();
    if (bytes_ + size <= limits_.bytes) return;
    // An eighth more than needed, so that the next ones find room without a search.
    const uint64_t bytes = limits_.bytes - std::min<uint64_t>(limits_.bytes, size + limits_.bytes / 8);
    // Cheapest first: segments that need no writing, then changed ones, and kept classes only when
    // both fall short. With a limit of 800 and a size of 100, the target is 800 - (100 + 100) =
    // 600.
    if (evict(Pass::unchanged, bytes) || evict(Pass::changed, bytes)) return;
    // The result is not asked for: the limit may be exceeded, and place goes on to allocate.
    evict(Pass::all, bytes);
}

// ---- Bringing in and dropping ----

Segments::Loaded *Segments::place(OpenBook &book, uint16_t number, Directory::Segment &segment,
                                  uint32_t size) {
    makeRoom(size);
    FarAddress address = farSpace().allocate(platform::SelectorKind::segment, size);
    if (!address) {
        // Everything unlocked that can go is given up before the one further try.
        evict(Pass::all, 0);
        address = farSpace().allocate(platform::SelectorKind::segment, size);
        if (!address) return nullptr;
    }
    // Scripts may look at records, but only the engine writes them.
    farSpace().setAccess(address, platform::Access::read);
    if (loaded_.size() <= address.selector()) loaded_.resize(address.selector() + 1u);
    // Assigning the whole entry also clears locks and links left by an earlier segment with this
    // selector.
    Loaded &loaded = loaded_[address.selector()] = {&book, &segment, number, address.selector()};
    segment.selector = address.selector();
    bytes_ += size;
    enter(loaded);
    return &loaded;
}

// Writes nothing, so changes must have been spilled before if they are to last. A locked segment
// is in no list, and its memory stays until the last unlock.
void Segments::drop(Loaded &loaded) {
    if (loaded.locks == 0) leave(loaded);
    bytes_ -= sizeOf(loaded);
    loaded.segment->selector = 0;
    loaded.segment = nullptr;
    loaded.book = nullptr;
    if (loaded.locks == 0) farSpace().release(FarAddress(loaded.selector, 0));
}

void Segments::dropAll(OpenBook &book) {
    for (Loaded &loaded : loaded_)
        if (loaded.book == &book) drop(loaded);
}

Segments::Loaded *Segments::load(CallRecord &call, OpenBook &book, uint16_t number,
                                 Directory::Segment &segment) {
    // Being found doesn't make a segment newer in the order of use; only locking and unlocking do.
    if (segment.selector) {
        ++counters_.found;
        return &loaded_[segment.selector];
    }
    ++counters_.loaded;
    Loaded *const loaded = place(book, number, segment, imageStart + segment.length);
    if (!loaded) {
        call.status = status::noLocalMemory;
        return nullptr;
    }
    std::byte *const image = bytes(*loaded);
    const bool done = readStored(call, book.files, segment, image + imageStart);
    if (done && segment.workPosition) return loaded; // it left memory as it is now

    Arena arena(image);
    const auto *stored = reinterpret_cast<const data::StoredSegment *>(image + imageStart);
    if (done && stored->number == number && !arena.mend(imageStart + segment.length) &&
        arena.hasPrincipal()) {
        // The directory's entry keeps the class, so that kept() can ask for it without looking
        // into the arena.
        segment.classId = arena.classOf(Arena::principal);
        prepareRecords(image);
        return loaded;
    }
    // A failed read keeps the status it set; only bytes that were read can be called damaged.
    if (done) call.status = status::damaged;
    drop(*loaded);
    return nullptr;
}

Segments::Loaded *Segments::create(CallRecord &call, OpenBook &book, uint16_t number,
                                   Directory::Segment &segment, uint32_t end) {
    // Clears the places in the files as well. Marked as changed, the segment is spilled before
    // eviction, as no file has a copy yet.
    segment = {};
    segment.length = end - imageStart;
    segment.changed = true;
    Loaded *const loaded = place(book, number, segment, end);
    if (!loaded) {
        call.status = status::noLocalMemory;
        segment = {};
        return nullptr;
    }
    reinterpret_cast<data::StoredSegment *>(bytes(*loaded) + imageStart)->number = number;
    arena(*loaded).create(end);
    book.changed = true;
    return loaded;
}

// The places in the files are too small for it now, or too large.
void Segments::setLength(Loaded &loaded, uint32_t length) {
    Directory::Segment &segment = *loaded.segment;
    // Must come before the length is overwritten, since the old places are given back with the old
    // length.
    loaded.book->files.leave(segment.position, segment.workPosition, segment.length);
    bytes_ += length;
    bytes_ -= segment.length;
    segment.position = segment.workPosition = 0;
    segment.length = length;
    touch(loaded);
}

bool Segments::grow(CallRecord &call, Loaded &loaded, uint32_t end) {
    // Memory comes first, so a failure leaves length, places and arena as they were.
    if (!farSpace().resize(FarAddress(loaded.selector, 0), end)) return fail(call, status::noLocalMemory);
    setLength(loaded, end - imageStart);
    return true;
}

// Takes over the contents but keeps the selector, so addresses and locks of `loaded` stay good.
// The copy is made before resizing, so `by` must not be the longer one.
void Segments::replace(Loaded &loaded, Loaded &by) {
    const uint32_t length = by.segment->length;
    std::memcpy(bytes(loaded) + imageStart, bytes(by) + imageStart, length);
    farSpace().resize(FarAddress(loaded.selector, 0), imageStart + length);
    setLength(loaded, length);
    drop(by);
}

} // namespace engine
