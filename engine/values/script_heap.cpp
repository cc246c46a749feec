#include "engine/values/script_heap.h"

#include "engine/call_record.h"
#include "engine/values/datum.h"
#include "engine/values/heap_holdings.h"
#include "engine/values/objects.h"
#include "platform/machine.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace engine {
namespace {

constexpr size_t smallestArea = HeapPages::pageSize, largestArea = 64 << 10;
// Larger blocks do not go through the holes, or they would use them up without filling them. They get pages
// of their own when the open area still has much room.
constexpr size_t largestSharedBlock = 1024;

using Area = ScriptHeap::Area;

struct Registry {
    std::vector<std::unique_ptr<ScriptHeap>> heaps;
    bool asking = false;
};

// The open area of a frame, whether it runs or not.
Area &areaOf(ScriptHeap &heap, uint16_t frame) {
    return frame == heap.running ? heap.area : holdingsOf(heap, frame).area;
}

// Pages for a frame; null when there are none.
std::byte *takePages(ScriptHeap &heap, uint16_t frame, size_t size, bool single) {
    Holdings &own = holdingsOf(heap, frame);
    HeapPages &pages = heap.inside->pages;
    const uint16_t chunk = pages.take(size, frame, single, own.chunks);
    if (chunk == HeapPages::none) return nullptr;
    const auto bytes = static_cast<size_t>(pages.end(chunk) - pages.begin(chunk));
    own.held += bytes;
    if (single) heap.inside->taken += bytes;
    if (frame == 0) heap.inside->growthOfFrame0 += bytes;
    return pages.begin(chunk);
}

// Room for a block of this size in a frame; null when no memory is left.
std::byte *findRoom(ScriptHeap &heap, uint16_t frame, size_t whole) {
    Area &area = areaOf(heap, frame);
    if (!area.has(whole)) {
        const auto left = static_cast<size_t>(area.limit - area.top);
        const bool large = whole > largestSharedBlock;
        if (large && (left > smallestArea || whole > largestArea / 4))
            return takePages(heap, frame, whole, true);
        Holdings &own = holdingsOf(heap, frame);
        if (own.holes.empty() && own.freed >= std::max(smallestArea, own.held / 4)) findHoles(heap, frame);
        while (!large && !area.has(whole) && !own.holes.empty()) {
            openArea(heap, frame, own.holes.back());
            own.holes.pop_back();
        }
        if (!area.has(whole)) {
            const size_t least = std::max(smallestArea, whole);
            const size_t size =
                frame == heap.running ? largestArea : std::clamp(own.held, least, largestArea);
            std::byte *bytes = takePages(heap, frame, size, false);
            if (!bytes) return nullptr;
            openArea(heap, frame, {bytes, heap.inside->pages.end(own.chunks)});
        }
    }
    std::byte *at = area.top;
    area.top += whole;
    return at;
}

void askToCollect(ScriptHeap &heap) {
    ScriptHeap::Inside &inside = *heap.inside;
    inside.taken = 0;
    if (!inside.collect || std::exchange(inside.collecting, true)) return;
    ++inside.requests;
    inside.collect();
    inside.collecting = false;
}

} // namespace

void openArea(ScriptHeap &heap, uint16_t frame, Area area) {
    heap.inside->taken += static_cast<size_t>(area.limit - area.top);
    if (frame != heap.running) {
        holdingsOf(heap, frame).area = area;
        return;
    }
    if (heap.protectedFrom) {
        if (heap.protectedFrom != heap.area.top)
            heap.protectedRanges.add({heap.protectedFrom, heap.area.top, frame});
        heap.protectedFrom = area.top;
    }
    heap.area = area;
}

// ---- Making and releasing heaps ----

ScriptHeap::ScriptHeap() = default;

ScriptHeap::~ScriptHeap() {
    std::free(frames);
    std::free(starts);
    if (inside) std::free(inside->marks);
}

ScriptHeap *HEAPREGISTER(HeapClient *client, uint32_t capacity) {
    auto heap = std::make_unique<ScriptHeap>();
    heap->inside = std::make_unique<ScriptHeap::Inside>(platform::farSpace(), capacity);
    ScriptHeap::Inside &inside = *heap->inside;
    // calloc gives large tables without touching them.
    const size_t words = capacity / ScriptHeap::unit / 64 + 1;
    heap->capacity = capacity;
    heap->frames = static_cast<ScriptHeap::Frame *>(std::calloc(mostFrames, sizeof(ScriptHeap::Frame)));
    heap->starts = static_cast<uint64_t *>(std::calloc(words, sizeof(uint64_t)));
    inside.marks = static_cast<uint64_t *>(std::calloc(words, sizeof(uint64_t)));
    // The area in which frame 1 begins. It belongs to no frame and stays.
    uint16_t list = HeapPages::none;
    if (!heap->frames || !heap->starts || !inside.marks || !inside.pages.base() ||
        inside.pages.take(largestArea, ScriptHeap::noFrame, false, list) == HeapPages::none)
        return nullptr;
    heap->space = &platform::farSpace();
    heap->base = inside.pages.base();
    heap->area = {inside.pages.begin(list), inside.pages.end(list)};
    platform::forbidBytes(heap->area.top, largestArea);
    if (client) inside.collect = [client] { client->collect(); };

    auto &heaps = platform::shared<Registry>().heaps;
    heaps.push_back(std::move(heap));
    return heaps.back().get();
}

void HEAPDEREGISTER(ScriptHeap *heap) {
    heap->inside->collect = {};
    while (heap->newest) HEAPRELEASEFRAME(*heap);
    if (heap->frames[0].holdsMore) heap->releaseHoldings(0);
    std::erase_if(platform::shared<Registry>().heaps, [heap](const auto &own) { return own.get() == heap; });
}

void HeapRequestCollection() {
    Registry &registry = platform::shared<Registry>();
    if (std::exchange(registry.asking, true)) return;
    for (size_t i = 0; i < registry.heaps.size(); ++i) askToCollect(*registry.heaps[i]);
    registry.asking = false;
}

// ---- Blocks ----

void *ScriptHeap::allocateElsewhere(uint16_t frame, size_t size, TypeCode tag) {
    if (size > inside->pages.capacity()) {
        inside->error = errorNumber::textTooLong;
        return nullptr;
    }
    if (inside->taken > inside->allowance) askToCollect(*this);
    const size_t whole = wholeSize(size);
    std::byte *at = findRoom(*this, frame, whole);
    if (!at) {
        HeapRequestCollection();
        at = findRoom(*this, frame, whole);
    }
    if (!at) {
        inside->error = errorNumber::noMemory;
        return nullptr;
    }
    if (protectedFrom && frame != running) {
        const std::span<Range> ranges = protectedRanges.list();
        if (!ranges.empty() && ranges.back().end == at && ranges.back().frame == frame)
            ranges.back().end = at + whole;
        else
            protectedRanges.add({at, at + whole, frame});
    }
    return makeBlock(at, frame, size, tag);
}

void QVHEAPFREE(ScriptHeap &heap, void *block) {
    std::byte *at = static_cast<std::byte *>(block) - ScriptHeap::unit;
    const ScriptHeap::Header header = ScriptHeap::headerOf(block);
    const size_t whole = ScriptHeap::wholeSize(header.size);
    heap.forgetBlocks(at, at + whole);

    Area &area = areaOf(heap, header.frame);
    HeapPages &pages = heap.inside->pages;
    const uint16_t chunk = pages.chunkAt(static_cast<size_t>(at - heap.base));
    // The last block that was made gives its room back at once, unless a protected section is younger.
    const bool isLast = at + whole == area.top && area.limit <= pages.end(chunk);
    if (isLast && !(header.frame == heap.running && at < heap.protectedFrom)) {
        area.top = at;
        return;
    }
    if (!heap.frames[header.frame].holdsMore) return; // a sweep will find it, or the end of the frame
    Holdings &own = holdingsOf(heap, header.frame);
    if (pages.chunk(chunk).single) {
        own.held -= static_cast<size_t>(pages.end(chunk) - at);
        pages.giveBack(chunk, own.chunks);
    } else {
        own.freed += whole;
    }
}

void recordHeapError(CallRecord &call) {
    CDBSETPLERR(call, heapError(*call.heap));
}

platform::FarAddress addressInPlace(const ScriptHeap &heap, Value value) {
    // Both kinds stay within their segment.
    const auto offset = static_cast<uint16_t>(value.word);
    if (value.type() != valueType::handlerText && value.type() != valueType::handlerReal)
        return {heap.stack.selector(), offset};
    const platform::FarAddress handler = heap.frames[value.payload() >> 16].handler;
    return {handler.selector(), static_cast<uint16_t>(handler.offset() + offset)};
}

uint16_t heapError(const ScriptHeap &heap) {
    return heap.inside->error;
}

// ---- Frames ----

void ScriptHeap::forgetManyBlocks(size_t first, size_t last) {
    starts[first / 64] &= ~(~uint64_t{0} << first % 64);
    std::fill(starts + first / 64 + 1, starts + last / 64, uint64_t{0});
    starts[last / 64] &= ~(~uint64_t{0} >> (63 - last % 64));
}

void ScriptHeap::suspendProtection() {
    if (protectedFrom != area.top) protectedRanges.add({protectedFrom, area.top, newest});
    protectedFrom = nullptr;
}

void ScriptHeap::protect(Value value) {
    if (!protectedFrom || !HeapCheckValue(*this, value)) return;
    std::byte *block = base + value.payload();
    protectedRanges.add({block - unit, block, headerOf(block).frame});
}

void ScriptHeap::releaseHoldings(uint16_t frame) {
    Holdings &own = holdingsOf(*this, frame);
    const std::vector<uint32_t> references = std::move(own.references);
    std::vector<Value> held;
    for (const uint32_t payload : references)
        held.push_back(reinterpret_cast<const ReferenceDatum *>(base + payload)->reference);

    HeapPages &pages = inside->pages;
    forEachPiece(*this, frame, [&](std::byte *begin, std::byte *end) { forgetBlocks(begin, end); });
    while (own.chunks != HeapPages::none) pages.giveBack(own.chunks, own.chunks);
    // The vectors keep their memory for the next frame of this number.
    own.area = {};
    own.holes.clear();
    own.known.clear();
    own.held = own.freed = 0;
    frames[frame].holdsMore = false;
    // The engine may run scripts when an object goes, so the heap must be sound before that.
    if (frame) area = frames[frame - 1].area;
    for (const Value reference : held) engineReferences().release(reference);
}

// ---- References ----

Value VALUEFROMCDBVALUE(CallRecord &call, Value reference) {
    if (!reference.isEngineReference()) return noValue;
    ScriptHeap &heap = *call.heap;
    Holdings &own = holdingsOf(heap, call.frame);
    const auto known = own.known.find(reference.word);
    if (known != own.known.end()) {
        std::byte *block = heap.base + known->second;
        const Value value = HEAPPOINTERTOVALUE(heap, block);
        heap.protect(value);
        return value;
    }
    const auto type = static_cast<TypeCode>(reference.type() - valueType::bookReference + valueType::book);
    void *block = newBlock(call, sizeof(ReferenceDatum), type);
    if (!block) return noValue;
    const Value value = HEAPPOINTERTOVALUE(heap, block);
    new (block) ReferenceDatum{reference, static_cast<uint32_t>(own.references.size())};
    own.references.push_back(value.payload());
    // Values of frame 0 are freed one by one, so each has a count of its own.
    if (call.frame) own.known.emplace(reference.word, value.payload());
    engineReferences().add(reference);
    return value;
}

Value referenceOf(const CallRecord &call, Value object) {
    return reinterpret_cast<const ReferenceDatum *>(HEAPVALUETOPOINTER(*call.heap, object))->reference;
}

void freeReference(ScriptHeap &heap, Value object) {
    if (HEAPVALUETOFRAME(heap, object) != 0) return;
    auto *datum = reinterpret_cast<ReferenceDatum *>(HEAPVALUETOPOINTER(heap, object));
    const Value reference = datum->reference;
    std::vector<uint32_t> &references = holdingsOf(heap, 0).references;
    references[datum->place] = references.back();
    reinterpret_cast<ReferenceDatum *>(heap.base + references.back())->place = datum->place;
    references.pop_back();
    QVHEAPFREE(heap, datum);
    engineReferences().release(reference);
}

size_t growthOfFrame0(const ScriptHeap &heap) {
    return heap.inside->growthOfFrame0;
}

HeapFigures heapFigures(const ScriptHeap &heap) {
    HeapFigures figures{heap.inside->pages.held(), 0, heap.inside->requests};
    for (size_t word = 0; word < heap.inside->pages.size() / ScriptHeap::unit / 64; ++word)
        figures.blocks += static_cast<size_t>(std::popcount(heap.starts[word]));
    return figures;
}

} // namespace engine
