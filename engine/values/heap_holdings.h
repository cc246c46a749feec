// What the frames of a script heap hold, for the slow ways: script_heap.cpp makes room for blocks,
// heap_collection.cpp finds out what is free again.
#pragma once

#include "engine/values/heap_pages.h"
#include "engine/values/script_heap.h"

#include <array>
#include <bit>
#include <deque>
#include <unordered_map>
#include <vector>

namespace engine {

// Free room between the blocks of a frame, by its size.
class Holes {
public:
    using Area = ScriptHeap::Area;

    // Room that is shorter waits until its neighbours are free as well.
    static constexpr size_t smallest = 64;

    void add(Area hole) {
        if (hole.size() < smallest) return;
        const size_t list = listFor(hole.size());
        lists_[list].push_back(hole);
        filled_ |= 1u << list;
    }
    // A hole that has room for so many bytes, and not much more where there is a choice. Empty: there is
    // none.
    Area take(size_t size) {
        const size_t list = listFor(std::max(size, smallest));
        // Some of the same order of size may be large enough; all of the next one are.
        constexpr size_t tries = 16;
        std::vector<Area> &same = lists_[list];
        for (size_t i = same.size(); i-- > 0 && i + tries >= same.size();)
            if (same[i].size() >= size) {
                std::swap(same[i], same.back());
                return takeLast(list);
            }
        const uint32_t larger = filled_ & ~uint32_t{1} << list;
        return larger ? takeLast(static_cast<size_t>(std::countr_zero(larger))) : Area{};
    }
    // One of the largest.
    Area takeLargest(size_t size) {
        const auto list = static_cast<size_t>(std::bit_width(filled_));
        return list > 0 && lists_[list - 1].back().size() >= size ? takeLast(list - 1) : Area{};
    }
    void clear() {
        for (; filled_; filled_ &= filled_ - 1)
            lists_[static_cast<size_t>(std::countr_zero(filled_))].clear();
    }

private:
    // List n has holes of 2^n times the smallest size and more.
    static size_t listFor(size_t size) { return static_cast<size_t>(std::bit_width(size / smallest)) - 1; }

    Area takeLast(size_t list) {
        const Area hole = lists_[list].back();
        lists_[list].pop_back();
        if (lists_[list].empty()) filled_ &= ~(1u << list);
        return hole;
    }

    std::array<std::vector<Area>, std::bit_width(mostHeapBytes / smallest)> lists_;
    uint32_t filled_ = 0; // a bit for each list that has any
};

// What a frame holds beyond its part of the areas of older frames.
struct Holdings {
    uint16_t chunks = HeapPages::none;
    ScriptHeap::Area area{}; // where the frame makes blocks while it is not the running one
    Holes holes;
    size_t used = 0;                              // bytes of blocks that the last sweep has left
    size_t taken = 0;                             // bytes of areas and large blocks since then
    std::vector<uint32_t> references;             // payloads of its ReferenceDatum blocks
    size_t keptReferences = 0;                    // so many of them has the last sweep left
    std::unordered_map<uint32_t, uint32_t> known; // by the word of the reference; not in frame 0

    // The engine has room for 32,767 references of all clients.
    bool hasManyNewReferences() const { return references.size() > keptReferences + 4096; }
};

struct ScriptHeap::Inside {
    Inside(platform::FarSpace &space, size_t capacity) : pages(space, capacity) {}

    HeapPages pages;
    uint64_t *marks = nullptr; // like `starts`: the blocks that the coming sweep spares
    std::deque<Holdings> holdings;
    std::vector<std::byte *> unvisited; // marked lists and arrays whose elements are not yet marked
    uint16_t error = 0;
    // When there is no room for a block, all frames are swept. The more blocks that has left, the longer it
    // takes, and the more requests are refused before it is tried again.
    bool sweepsAll = false;
    size_t refused = 0, left = 0;
    bool isWorthSweepingAll() const { return refused > left / 512; }
};

inline Holdings &holdingsOf(ScriptHeap &heap, uint16_t frame) {
    std::deque<Holdings> &all = heap.inside->holdings;
    if (frame >= all.size()) all.resize(frame + 1u);
    heap.frames[frame].holdsMore = true;
    return all[frame];
}

// The open area of a frame, whether it runs or not.
inline ScriptHeap::Area &areaOf(ScriptHeap &heap, uint16_t frame) {
    return frame == heap.running ? heap.area : holdingsOf(heap, frame).area;
}

// Calls visit(begin, end) for each piece of memory in which blocks of a frame may lie.
template<class Visit>
void forEachPiece(ScriptHeap &heap, uint16_t frame, Visit visit) {
    // What lies open while newer frames run belongs to them.
    const ScriptHeap::Area lent =
        frame && frame != heap.running ? heap.frames[frame].area : ScriptHeap::Area{};
    const auto piece = [&](std::byte *begin, std::byte *end) {
        if (lent.top && lent.top >= begin && lent.limit <= end) {
            if (begin < lent.top) visit(begin, lent.top);
            begin = lent.limit;
        }
        if (begin < end) visit(begin, end);
    };
    if (frame) piece(heap.frames[frame].start, heap.frames[frame - 1].area.limit);
    if (!heap.frames[frame].holdsMore) return;
    HeapPages &pages = heap.inside->pages;
    for (uint16_t chunk = holdingsOf(heap, frame).chunks; chunk != HeapPages::none;) {
        const uint16_t next = pages.chunk(chunk).next; // the visitor may give the chunk back
        piece(pages.begin(chunk), pages.end(chunk));
        chunk = next;
    }
}

} // namespace engine
