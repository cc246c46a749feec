/*
 * Does the slower work of the script heap: finding room when the open area is too small, freeing
 * single blocks, emptying frames and holding engine references. A request tries the frame's open
 * area, then its holes, then new pages, and sets the heap's error if all fail. Where blocks go,
 * their bits in the starts map go too, because HeapCheckValue reads that map. The payload of a
 * reference datum also stands in its frame's references, and the engine gets its count back only
 * after the heap's own tables are in order.
 */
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
// Larger blocks leave the open area to the small ones, or they would use it up without filling it.
constexpr size_t largestSmallBlock = 1024;

using Area = ScriptHeap::Area;

struct Registry {
    std::vector<std::unique_ptr<ScriptHeap>> heaps;
};

// New pages for a frame, as many as it is likely to need. Empty: no memory is left.
Area takePages(ScriptHeap &heap, uint16_t frame, size_t least) {
    Holdings &own = holdingsOf(heap, frame);
    HeapPages &pages = heap.inside->pages;
    // The running frame takes 64 KB at once. Another takes about as much as it has already, so
    // small frames stay small and growing ones ask less and less often.
    const size_t usual =
        frame == heap.running ? largestArea : std::clamp(own.used + own.taken, smallestArea, largestArea);
    if (pages.take(std::max(least, usual), frame, own.chunks) == HeapPages::none) return {};
    return {pages.begin(own.chunks), pages.end(own.chunks)};
}

// Room for a block of this size in a frame; null when no memory is left.
std::byte *findRoom(ScriptHeap &heap, uint16_t frame, size_t whole) {
    // A small block that does not fit replaces the open area; a large one gets room of its own and
    // leaves the open area as it is.
    Area &open = areaOf(heap, frame);
    if (whole > open.size()) {
        const bool isLarge = whole > largestSmallBlock;
        Holdings &own = holdingsOf(heap, frame);
        Area room = isLarge ? own.holes.take(whole) : own.holes.takeLargest(whole);
        if (!room.top) room = takePages(heap, frame, whole);
        if (!room.top) return nullptr;
        own.taken += isLarge ? whole : room.size();
        heap.wantsCollection |= hasGrownMuch(heap, frame);
        if (isLarge) {
            own.holes.add({room.top + whole, room.limit});
            return room.top;
        }
        // What is left of the old area becomes a hole, or its bytes would stay unused until a
        // sweep.
        own.holes.add(open);
        open = room;
    }
    std::byte *at = open.top;
    open.top += whole;
    return at;
}

} // namespace

// ---- Making and releasing heaps ----

ScriptHeap::ScriptHeap() = default;

ScriptHeap::~ScriptHeap() {
    std::free(frames);
    std::free(starts);
    if (inside) std::free(inside->marks);
}

ScriptHeap *HEAPREGISTER(uint32_t capacity) {
    auto heap = std::make_unique<ScriptHeap>();
    heap->inside = std::make_unique<ScriptHeap::Inside>(platform::farSpace(), capacity);
    // One bit for each 8 bytes, 64 bits to a word: 64 MB need 131,072 words, or 1 MB. The extra
    // word covers a capacity that 512 does not divide.
    ScriptHeap::Inside &inside = *heap->inside;
    // calloc gives large tables without touching them.
    const size_t words = capacity / ScriptHeap::unit / 64 + 1;
    heap->capacity = capacity;
    heap->frames = static_cast<ScriptHeap::Frame *>(std::calloc(mostFrames, sizeof(ScriptHeap::Frame)));
    heap->starts = static_cast<uint64_t *>(std::calloc(words, sizeof(uint64_t)));
    inside.marks = static_cast<uint64_t *>(std::calloc(words, sizeof(uint64_t)));
    // The area in which frame 1 begins. It belongs to no frame and stays.
    uint16_t list = HeapPages::none;
    // On failure the local owner destroys the heap, which is not yet in the registry.
    if (!heap->frames || !heap->starts || !inside.marks || !inside.pages.base() ||
        inside.pages.take(largestArea, ScriptHeap::noFrame, list) == HeapPages::none)
        return nullptr;
    heap->space = &platform::farSpace();
    heap->base = inside.pages.base();
    heap->area = {inside.pages.begin(list), inside.pages.end(list)};
    // Free bytes stay forbidden until makeBlock allows those of one block.
    platform::forbidBytes(heap->area.top, largestArea);

    auto &heaps = platform::shared<Registry>().heaps;
    heaps.push_back(std::move(heap));
    return heaps.back().get();
}

void HEAPDEREGISTER(ScriptHeap *heap) {
    while (heap->newest) HEAPRELEASEFRAME(*heap);
    // The loop stops at frame 0, which HEAPRELEASEFRAME cannot release because it needs a frame
    // below.
    if (heap->frames[0].holdsMore) heap->releaseHoldings(0);
    std::erase_if(platform::shared<Registry>().heaps, [heap](const auto &own) { return own.get() == heap; });
}

// ---- Blocks ----

void *ScriptHeap::allocateElsewhere(uint16_t frame, size_t size, TypeCode tag) {
    const size_t whole = wholeSize(size);
    // The size as asked for is compared, not the whole one: close to the largest size_t, wholeSize
    // would wrap round to a few bytes.
    std::byte *at = size <= inside->pages.capacity() ? findRoom(*this, frame, whole) : nullptr;
    if (at) return makeBlock(at, frame, size, tag);
    inside->error = size > inside->pages.capacity() ? errorNumber::textTooLong : errorNumber::noMemory;
    ++inside->refused;
    wantsCollection |= inside->isWorthSweepingAll();
    return nullptr;
}

void QVHEAPFREE(ScriptHeap &heap, void *block) {
    std::byte *at = static_cast<std::byte *>(block) - ScriptHeap::unit;
    // A copy, because forgetBlocks forbids the bytes of the header.
    const ScriptHeap::Header header = ScriptHeap::headerOf(block);
    const size_t whole = ScriptHeap::wholeSize(header.size);
    heap.forgetBlocks(at, at + whole);

    // The last block that was made gives its room back to the area.
    Area &open = areaOf(heap, header.frame);
    // A block can end where the open area begins and still lie in the chunk before. Joining them
    // would make an area across two chunks that are given back separately, so the limit must lie
    // in the block's own chunk.
    const HeapPages &pages = heap.inside->pages;
    if (at + whole == open.top && open.limit <= pages.end(pages.chunkAt(static_cast<size_t>(at - heap.base))))
        open.top = at;
    else if (heap.frames[header.frame].holdsMore) // else a sweep will find it, or the end of the frame
        holdingsOf(heap, header.frame).holes.add({at, at + whole});
}

void beginCollection(ScriptHeap &heap) {
    heap.wantsCollection = false;
    ScriptHeap::Inside &inside = *heap.inside;
    inside.sweepsAll = inside.isWorthSweepingAll();
    if (inside.sweepsAll) inside.refused = inside.left = 0;
}

void recordHeapError(CallRecord &call) {
    CDBSETPLERR(call, heapError(*call.heap));
}

platform::FarAddress addressInPlace(const ScriptHeap &heap, Value value) {
    // Both kinds stay within their segment.
    const auto offset = static_cast<uint16_t>(value.word);
    if (value.type() != valueType::handlerText && value.type() != valueType::handlerReal)
        return {heap.stack.selector(), offset};
    // The payload's upper half is the frame, the lower half a distance from the handler's first
    // instruction. The sum wraps at 16 bits, so 0xFFFD means three bytes before it.
    const platform::FarAddress handler = heap.frames[value.payload() >> 16].handler;
    return {handler.selector(), static_cast<uint16_t>(handler.offset() + offset)};
}

uint16_t heapError(const ScriptHeap &heap) {
    return heap.inside->error;
}

// ---- Frames ----

void ScriptHeap::forgetManyBlocks(size_t first, size_t last) {
    // Clears the bits from first to last, both included, which must lie in different words. For 70
    // to 200, word 1 keeps bits 0 to 5, word 2 is cleared and word 3 keeps bits 9 to 63.
    starts[first / 64] &= ~(~uint64_t{0} << first % 64);
    std::fill(starts + first / 64 + 1, starts + last / 64, uint64_t{0});
    starts[last / 64] &= ~(~uint64_t{0} >> (63 - last % 64));
}

void ScriptHeap::releaseHoldings(uint16_t frame) {
    Holdings &own = holdingsOf(*this, frame);
    // The references are read out now, because their data are forbidden and their pages given back
    // below.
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
    own.used = own.taken = own.keptReferences = 0;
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
    // Above frame 0 a reference has one datum in a frame, so asking again gives the same value and
    // adds no count.
    const auto known = own.known.find(reference.word);
    if (known != own.known.end()) return HEAPPOINTERTOVALUE(heap, heap.base + known->second);
    const auto type = static_cast<TypeCode>(reference.type() - valueType::bookReference + valueType::book);
    void *block = newBlock(call, sizeof(ReferenceDatum), type);
    if (!block) return noValue;
    const Value value = HEAPPOINTERTOVALUE(heap, block);
    new (block) ReferenceDatum{reference, static_cast<uint32_t>(own.references.size())};
    own.references.push_back(value.payload());
    heap.wantsCollection |= own.hasManyNewReferences();
    // Values of frame 0 are freed one by one, so each has a count of its own.
    if (call.frame) own.known.emplace(reference.word, value.payload());
    // Counted only once the datum exists, so a full heap leaves the engine's count as it was.
    engineReferences().add(reference);
    return value;
}

Value referenceOf(const CallRecord &call, Value object) {
    return reinterpret_cast<const ReferenceDatum *>(HEAPVALUETOPOINTER(*call.heap, object))->reference;
}

void freeReference(ScriptHeap &heap, Value object) {
    // In higher frames other values may share the datum; it goes with a sweep or with the frame.
    if (HEAPVALUETOFRAME(heap, object) != 0) return;
    auto *datum = reinterpret_cast<ReferenceDatum *>(HEAPVALUETOPOINTER(heap, object));
    const Value reference = datum->reference;
    std::vector<uint32_t> &references = holdingsOf(heap, 0).references;
    // The last entry fills the gap, and its datum learns the new place. With entries 0 to 2,
    // freeing entry 0 moves entry 2 there and sets its place to 0. This also holds when the freed
    // entry is the last.
    references[datum->place] = references.back();
    reinterpret_cast<ReferenceDatum *>(heap.base + references.back())->place = datum->place;
    references.pop_back();
    QVHEAPFREE(heap, datum);
    engineReferences().release(reference);
}

HeapFigures heapFigures(const ScriptHeap &heap) {
    HeapFigures figures{heap.inside->pages.held(), heap.inside->pages.size(), 0};
    // Each block has one bit in the map, so counting bits counts blocks.
    for (size_t word = 0; word < heap.inside->pages.size() / ScriptHeap::unit / 64; ++word)
        figures.blocks += static_cast<size_t>(std::popcount(heap.starts[word]));
    return figures;
}

} // namespace engine
