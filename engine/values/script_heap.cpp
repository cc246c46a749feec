#include "engine/values/script_heap.h"

#include "engine/call_record.h"
#include "engine/values/datum.h"
#include "engine/values/heap_pages.h"
#include "engine/values/objects.h"
#include "platform/callback.h"
#include "platform/machine.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <unordered_map>

namespace engine {
namespace {

constexpr size_t smallestArea = HeapPages::pageSize, largestArea = 64 << 10;
// Free room that is shorter waits until its neighbours are free as well.
constexpr size_t smallestHole = 64;
// Larger blocks do not go through the holes, or they would use them up without filling them. They get pages
// of their own when the open area still has much room.
constexpr size_t largestSharedBlock = 1024;
// The client is asked to collect when as much has been taken, or half as much as lives if that is more.
constexpr size_t collectionStep = 256 << 10;

using Area = ScriptHeap::Area;

// What a frame holds beyond its part of the areas of older frames.
struct Holdings {
    uint16_t chunks = HeapPages::none;
    Area area{};                      // where the frame makes blocks while it is not the running one
    std::vector<Area> holes;          // found among its blocks
    size_t held = 0;                  // bytes of its chunks
    size_t freed = 0;                 // bytes of blocks that were freed since the holes were looked for
    std::vector<uint32_t> references; // payloads of its ReferenceDatum blocks
    std::unordered_map<uint32_t, uint32_t> known; // from the word of a reference to its place there; not in 0
};

struct Registry {
    std::vector<std::unique_ptr<ScriptHeap>> heaps;
    bool asking = false;
};

// Calls visit(place) for each bit that is set between two places, in rising order.
template<class Visit>
void forEachBit(const uint64_t *bits, size_t from, size_t to, Visit visit) {
    for (size_t word = from / 64; word * 64 < to; ++word) {
        uint64_t rest = bits[word];
        if (word == from / 64) rest &= ~uint64_t{0} << from % 64;
        if (to - word * 64 < 64) rest &= (uint64_t{1} << (to - word * 64)) - 1;
        for (; rest; rest &= rest - 1) visit(word * 64 + static_cast<size_t>(std::countr_zero(rest)));
    }
}

} // namespace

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

namespace {

Holdings &holdingsOf(ScriptHeap &heap, uint16_t frame) {
    std::deque<Holdings> &all = heap.inside->holdings;
    if (frame >= all.size()) all.resize(frame + 1u);
    heap.frames[frame].holdsMore = true;
    return all[frame];
}

bool beginsBlock(const ScriptHeap &heap, const std::byte *at) {
    const size_t place = heap.unitOf(at);
    return heap.starts[place / 64] >> place % 64 & 1;
}

// The open area of a frame, whether it runs or not.
Area &areaOf(ScriptHeap &heap, uint16_t frame) {
    return frame == heap.running ? heap.area : holdingsOf(heap, frame).area;
}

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

// Calls visit(begin, end) for each piece of memory in which blocks of a frame may lie.
template<class Visit>
void forEachPiece(ScriptHeap &heap, uint16_t frame, Visit visit) {
    // What lies open while newer frames run belongs to them.
    const Area lent = frame && frame != heap.running ? heap.frames[frame].area : Area{};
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

// Makes all free room of a frame available again, and answers the bytes in use. A block begins where a bit of
// `starts` says so; nothing else tells free room from blocks.
size_t findHoles(ScriptHeap &heap, uint16_t frame) {
    Holdings &own = holdingsOf(heap, frame);
    HeapPages &pages = heap.inside->pages;
    own.area = {};
    openArea(heap, frame, {heap.base, heap.base});
    own.holes.clear();
    own.freed = 0;
    size_t used = 0;
    forEachPiece(heap, frame, [&](std::byte *begin, std::byte *end) {
        const uint16_t chunk = pages.chunkAt(static_cast<size_t>(begin - heap.base));
        if (pages.chunk(chunk).single && beginsBlock(heap, begin)) {
            used += static_cast<size_t>(end - begin);
            return;
        }
        std::byte *free = begin;
        const auto hole = [&](std::byte *until) {
            if (until > free) platform::forbidBytes(free, static_cast<size_t>(until - free));
            if (until - free >= static_cast<ptrdiff_t>(smallestHole)) own.holes.push_back({free, until});
        };
        forEachBit(heap.starts, heap.unitOf(begin), heap.unitOf(end), [&](size_t place) {
            std::byte *at = heap.base + place * ScriptHeap::unit;
            hole(at);
            free = at + ScriptHeap::wholeSize(reinterpret_cast<ScriptHeap::Header *>(at)->size);
            used += static_cast<size_t>(free - at);
        });
        if (free == begin && begin == pages.begin(chunk) && end == pages.end(chunk) &&
            pages.chunk(chunk).frame == frame) {
            own.held -= static_cast<size_t>(end - begin);
            pages.giveBack(chunk, own.chunks);
        } else {
            hole(end);
        }
    });
    // The first holes are the first to be used.
    std::reverse(own.holes.begin(), own.holes.end());
    if (!own.holes.empty()) {
        openArea(heap, frame, own.holes.back());
        own.holes.pop_back();
    }
    return used;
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
            openArea(heap, frame, {bytes, bytes + size});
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

// ---- Marking ----

bool isMarked(const ScriptHeap &heap, const void *block) {
    const size_t place = heap.unitOf(static_cast<const std::byte *>(block)) - 1;
    return heap.inside->marks[place / 64] >> place % 64 & 1;
}

void mark(ScriptHeap &heap, std::byte *block) {
    if (isMarked(heap, block)) return;
    const size_t place = heap.unitOf(block) - 1;
    heap.inside->marks[place / 64] |= uint64_t{1} << place % 64;
    const TypeCode tag = ScriptHeap::headerOf(block).tag;
    if (tag == valueType::stack || tag == valueType::array) heap.inside->unvisited.push_back(block);
}

void markPayload(ScriptHeap &heap, uint32_t payload) {
    if (payload) mark(heap, heap.base + payload);
}

// An element lies in the frame of the list or array that owns it.
void markElements(ScriptHeap &heap, const uint32_t *words, size_t count) {
    for (size_t i = 0; i < count; ++i) {
        const Value element(words[i]);
        if (element.isHeapValue() || element.type() == valueType::propertyEnumeration)
            markPayload(heap, element.payload());
    }
}

void markLevel(ScriptHeap &heap, const ArrayDatum &array, uint32_t payload, unsigned dimension) {
    if (!payload) return;
    markPayload(heap, payload);
    const auto &level = *reinterpret_cast<const ArrayLevel *>(heap.base + payload);
    const auto *elements = reinterpret_cast<const uint32_t *>(&level + 1);
    if (dimension < array.dimensions)
        for (uint32_t i = 0; i < level.used; ++i) markLevel(heap, array, elements[i], dimension + 1);
    else if (array.holdsValues)
        markElements(heap, elements, level.used);
}

// Marks what the marked lists and arrays hold. Lists may be nested to any depth.
void finishMarking(ScriptHeap &heap) {
    std::vector<std::byte *> &unvisited = heap.inside->unvisited;
    while (!unvisited.empty()) {
        std::byte *block = unvisited.back();
        unvisited.pop_back();
        if (ScriptHeap::headerOf(block).tag == valueType::stack) {
            const auto &list = *reinterpret_cast<const ListDatum *>(block);
            markPayload(heap, list.slots);
            markElements(heap, reinterpret_cast<const uint32_t *>(heap.base + list.slots) + list.first,
                         list.count);
            continue;
        }
        const auto &array = *reinterpret_cast<const ArrayDatum *>(block);
        if (array.open) {
            markLevel(heap, array, array.elements, 1);
        } else if (array.elements) {
            markPayload(heap, array.elements);
            if (array.holdsValues)
                markElements(heap, reinterpret_cast<const uint32_t *>(heap.base + array.elements),
                             ScriptHeap::headerOf(heap.base + array.elements).size / sizeof(uint32_t));
        }
    }
}

// The block that holds a byte of the heap, its header excepted; null when there is none.
std::byte *blockAround(const ScriptHeap &heap, size_t offset) {
    const HeapPages &pages = heap.inside->pages;
    if (offset >= pages.size()) return nullptr;
    const uint16_t chunk = pages.chunkAt(offset);
    if (chunk == HeapPages::none) return nullptr;
    size_t place = offset / ScriptHeap::unit;
    const size_t lowest = heap.unitOf(pages.begin(chunk));
    if (pages.chunk(chunk).single) place = lowest;
    // Back to the nearest beginning of a block.
    for (size_t word = place / 64;; --word) {
        uint64_t bits = heap.starts[word];
        if (word == place / 64) bits &= ~uint64_t{0} >> (63 - place % 64);
        if (bits) {
            place = word * 64 + 63 - static_cast<size_t>(std::countl_zero(bits));
            break;
        }
        if (word * 64 <= lowest) return nullptr;
    }
    if (place < lowest) return nullptr;
    std::byte *block = heap.base + (place + 1) * ScriptHeap::unit;
    const size_t begin = static_cast<size_t>(block - heap.base);
    return offset >= begin && offset < begin + std::max(ScriptHeap::headerOf(block).size, 1u) ? block
                                                                                              : nullptr;
}

} // namespace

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
        inside->error = 8191;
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
        inside->error = 8058;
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

bool HeapCheckValue(const ScriptHeap &heap, Value value) {
    const bool enumeration = value.type() == valueType::propertyEnumeration;
    if (!value.isHeapValue() && !enumeration) return false;
    const uint32_t payload = value.payload();
    if (payload % ScriptHeap::unit || payload < ScriptHeap::unit || payload >= heap.inside->pages.size())
        return false;
    return beginsBlock(heap, heap.base + payload - ScriptHeap::unit) &&
           ScriptHeap::headerOf(heap.base + payload).tag == (enumeration ? valueType::stack : value.type());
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
    const auto type = static_cast<TypeCode>(static_cast<uint16_t>(reference.type()) - 6);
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

// ---- Collection ----

void VALUEMARK(ScriptHeap &heap, uint16_t frame, Value value) {
    if (!HeapCheckValue(heap, value) || HEAPVALUETOFRAME(heap, value) != frame) return;
    mark(heap, heap.base + value.payload());
    finishMarking(heap);
}

void HEAPMARKFRAME(ScriptHeap &heap, const void *block) {
    mark(heap, static_cast<std::byte *>(const_cast<void *>(block)));
    finishMarking(heap);
}

void markWord(ScriptHeap &heap, uint16_t frame, uint32_t word) {
    VALUEMARK(heap, frame, Value(word));
    const uint32_t offset = word - heap.inside->pages.start().value;
    std::byte *block = blockAround(heap, offset);
    if (block && ScriptHeap::headerOf(block).frame == frame) HEAPMARKFRAME(heap, block);
}

void HEAPSWEEPFRAME(ScriptHeap &heap, uint16_t frame) {
    ScriptHeap::Inside &inside = *heap.inside;
    Holdings &own = holdingsOf(heap, frame);

    openArea(heap, frame, {heap.base, heap.base}); // turns what is protected into ranges
    for (const ScriptHeap::Range &range : heap.protectedRanges.list())
        if (range.frame == frame)
            forEachBit(heap.starts, heap.unitOf(range.begin), heap.unitOf(range.end), [&](size_t place) {
                std::byte *block = heap.base + (place + 1) * ScriptHeap::unit;
                // The room may have gone to another frame since.
                if (ScriptHeap::headerOf(block).frame == frame) mark(heap, block);
            });
    finishMarking(heap);

    std::vector<Value> dropped;
    std::erase_if(own.references, [&](uint32_t payload) {
        const auto &datum = *reinterpret_cast<const ReferenceDatum *>(heap.base + payload);
        if (isMarked(heap, &datum)) return false;
        dropped.push_back(datum.reference);
        own.known.erase(datum.reference.word);
        return true;
    });
    for (uint32_t i = 0; i < own.references.size(); ++i)
        reinterpret_cast<ReferenceDatum *>(heap.base + own.references[i])->place = i;

    forEachPiece(heap, frame, [&](std::byte *begin, std::byte *end) {
        const size_t first = heap.unitOf(begin), last = heap.unitOf(end) - 1;
        for (size_t word = first / 64; word <= last / 64; ++word) {
            uint64_t piece = ~uint64_t{0};
            if (word == first / 64) piece &= ~uint64_t{0} << first % 64;
            if (word == last / 64) piece &= ~uint64_t{0} >> (63 - last % 64);
            heap.starts[word] &= inside.marks[word] | ~piece;
            inside.marks[word] &= ~piece;
        }
    });
    const size_t used = findHoles(heap, frame);
    if (frame == 0) inside.growthOfFrame0 = 0;
    if (frame == heap.running) inside.allowance = std::max(collectionStep, used / 2);
    // Last, because the engine may do anything now, and ask for values.
    for (const Value reference : dropped) engineReferences().release(reference);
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
