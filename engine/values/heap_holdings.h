// What the frames of a script heap hold, for the slow ways: script_heap.cpp makes room for blocks,
// heap_collection.cpp finds out what is free again.
#pragma once

#include "engine/values/heap_pages.h"
#include "engine/values/script_heap.h"
#include "platform/callback.h"

#include <bit>
#include <deque>
#include <unordered_map>
#include <vector>

namespace engine {

// The client is asked to collect when as much has been taken, or half as much as lives if that is more.
inline constexpr size_t collectionStep = 256 << 10;

// What a frame holds beyond its part of the areas of older frames.
struct Holdings {
    uint16_t chunks = HeapPages::none;
    ScriptHeap::Area area{};             // where the frame makes blocks while it is not the running one
    std::vector<ScriptHeap::Area> holes; // found among its blocks
    size_t held = 0;                     // bytes of its chunks
    size_t freed = 0;                    // bytes of blocks that were freed since the holes were looked for
    std::vector<uint32_t> references;    // payloads of its ReferenceDatum blocks
    std::unordered_map<uint32_t, uint32_t> known; // by the word of the reference; not in frame 0
};

struct ScriptHeap::Inside {
    Inside(platform::FarSpace &space, size_t capacity) : pages(space, capacity) {}

    HeapPages pages;
    platform::Callback<void()> collect;
    uint64_t *marks = nullptr; // like `starts`: the blocks that the coming sweep spares
    std::deque<Holdings> holdings;
    std::vector<std::byte *> unvisited; // marked lists and arrays whose elements are not yet marked
    size_t taken = 0;                   // bytes of areas and large blocks since the last request to collect
    size_t allowance = collectionStep;
    size_t growthOfFrame0 = 0;
    bool collecting = false;
    uint32_t requests = 0;
    uint16_t error = 0;
};

inline Holdings &holdingsOf(ScriptHeap &heap, uint16_t frame) {
    std::deque<Holdings> &all = heap.inside->holdings;
    if (frame >= all.size()) all.resize(frame + 1u);
    heap.frames[frame].holdsMore = true;
    return all[frame];
}

inline bool beginsBlock(const ScriptHeap &heap, const std::byte *at) {
    const size_t place = heap.unitOf(at);
    return heap.starts[place / 64] >> place % 64 & 1;
}

// Where a frame makes its blocks from now on.
void openArea(ScriptHeap &heap, uint16_t frame, ScriptHeap::Area area);
// Makes all free room of a frame available again, and answers the bytes in use.
size_t findHoles(ScriptHeap &heap, uint16_t frame);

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
