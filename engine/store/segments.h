// The segments that are in memory, of all open books.
//
// Each fills a selector of the far space: its bytes stand there as in the file, behind 6 that are not stored.
// A segment with a lock stays. When it is freed, or its book closed, it is no longer part of any book, but
// its memory waits for the last lock: whoever works with a record can finish. The others are kept in order of
// their last use: a number of those that equal their file, and the changed ones until all together reach the
// limit. Then they make room: first what need not be written, then changed ones, which go to the work file,
// at last those of the classes to be kept. When not even that helps, the limit gives way.
#pragma once

#include "engine/store/arena.h"
#include "engine/store/open_book.h"

#include <cstdint>
#include <deque>
#include <span>
#include <vector>

namespace engine {

class Segments {
public:
    static constexpr uint32_t mostLocks = 255;
    static constexpr uint32_t imageStart = 6; // the stored bytes begin with the segment's number
    static constexpr uint32_t largestGrown = 0xFFF0;

    struct Loaded {
        OpenBook *book = nullptr; // null: nothing here, or only memory that is still locked
        Directory::Segment *segment = nullptr;
        uint16_t number = 0;
        uint16_t selector = 0;
        uint16_t older = 0, newer = 0; // unlocked neighbours by last use
        uint32_t locks = 0;
        std::vector<uint16_t> dead; // records that are freed when nobody is at work any more
    };

    // The segment that holds an address; null for any other address.
    Loaded *holding(const void *pointer);
    // The same, also when it has gone.
    Loaded *lockedAt(const void *pointer);
    Loaded *of(const Directory::Segment &segment) {
        return segment.selector ? &loaded_[segment.selector] : nullptr;
    }
    static std::byte *bytes(const Loaded &loaded);
    static Arena arena(const Loaded &loaded) { return Arena(bytes(loaded)); }
    // The current stored bytes of a segment, loaded or not; then they are read into the buffer. Null with a
    // status.
    static const std::byte *stored(CallRecord &call, BookFiles &files, const Directory::Segment &segment,
                                   std::vector<std::byte> &buffer);

    // Null with a status when it cannot be brought into memory.
    Loaded *load(CallRecord &call, OpenBook &book, uint16_t number, Directory::Segment &segment);
    // A new one, with an empty arena up to `end`.
    Loaded *create(CallRecord &call, OpenBook &book, uint16_t number, Directory::Segment &segment,
                   uint32_t end);
    // Makes room for an arena up to `end`. The segment stays where it is.
    bool grow(CallRecord &call, Loaded &loaded, uint32_t end);
    // Puts another image of the same segment, a smaller one, in the place of this one.
    void replace(Loaded &loaded, Loaded &by);
    // Forgets it, changed or not. Its place in the files stays as it is.
    void drop(Loaded &loaded);
    void dropAll(OpenBook &book);

    bool lock(CallRecord &call, Loaded &loaded);
    void lockAgain(Loaded &loaded); // without a limit
    bool unlock(Loaded &loaded);    // false: it was not locked
    // Its bytes have changed.
    static void touch(Loaded &loaded);

    void setLimits(const StoreLimits &limits) { limits_ = limits; }
    void keepClasses(std::span<const uint16_t> classes);
    const StoreCounters &counters() const { return counters_; }

private:
    Loaded *at(const void *pointer);
    enum class Pass { unchanged, changed, all };

    Loaded *place(OpenBook &book, uint16_t number, Directory::Segment &segment, uint32_t size);
    void setLength(Loaded &loaded, uint32_t length);
    void makeRoom(uint32_t size);
    void dropUnchanged();
    bool evict(Pass pass, uint64_t bytes);
    static uint32_t sizeOf(const Loaded &loaded) { return imageStart + loaded.segment->length; }
    bool spill(Loaded &loaded);
    bool kept(const Loaded &loaded) const;
    void enter(Loaded &loaded);
    void leave(Loaded &loaded);

    std::deque<Loaded> loaded_; // by selector; entries keep their places
    uint16_t oldest_ = 0, newest_ = 0;
    uint64_t bytes_ = 0;
    uint32_t placed_ = 0, nextDrop_ = 16; // all in all, and when to look for what can go
    StoreLimits limits_;
    std::vector<uint16_t> keptClasses_;
    StoreCounters counters_;
};

} // namespace engine
