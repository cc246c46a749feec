// Finding out which blocks of a frame are still needed, and using the room of the others again.
//
// A block begins where a bit of `starts` says so; nothing else tells blocks from free room. So a sweep is one
// operation on 64 bits for each 512 bytes, and blocks that are gone cost nothing.
#include "engine/values/datum.h"
#include "engine/values/heap_holdings.h"
#include "engine/values/objects.h"

#include <algorithm>

namespace engine {
namespace {

// Between two places only the marked blocks are left. Calls visit(place) for each of them, in rising order.
template<class Visit>
void forgetUnmarked(ScriptHeap &heap, size_t from, size_t to, Visit visit) {
    uint64_t *const starts = heap.starts, *const marks = heap.inside->marks;
    heap.soundArray = {};
    const auto forgetIn = [&](size_t word, uint64_t between) {
        uint64_t left = marks[word] & between;
        starts[word] = (starts[word] & ~between) | left;
        marks[word] &= ~between;
        for (; left; left &= left - 1) visit(word * 64 + static_cast<size_t>(std::countr_zero(left)));
    };
    const size_t first = from / 64, last = (to - 1) / 64;
    const uint64_t fromFirst = ~uint64_t{0} << from % 64, toLast = ~uint64_t{0} >> (63 - (to - 1) % 64);
    forgetIn(first, first == last ? fromFirst & toLast : fromFirst);
    for (size_t word = first + 1; word < last; ++word) {
        if (marks[word])
            forgetIn(word, ~uint64_t{0});
        else
            starts[word] = 0;
    }
    if (first != last) forgetIn(last, toLast);
}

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

// Makes the room of all blocks of a frame available again that are not marked. Answers the bytes in use.
size_t sweep(ScriptHeap &heap, uint16_t frame) {
    Holdings &own = holdingsOf(heap, frame);
    HeapPages &pages = heap.inside->pages;
    if (frame == heap.running) heap.area = {};
    own.area = {};
    own.holes.clear();
    size_t used = 0;
    forEachPiece(heap, frame, [&](std::byte *begin, std::byte *end) {
        std::byte *free = begin;
        const auto hole = [&](std::byte *until) {
            if (until > free) platform::forbidBytes(free, static_cast<size_t>(until - free));
            own.holes.add({free, until});
        };
        forgetUnmarked(heap, heap.unitOf(begin), heap.unitOf(end), [&](size_t place) {
            std::byte *at = heap.base + place * ScriptHeap::unit;
            hole(at);
            free = at + ScriptHeap::wholeSize(reinterpret_cast<ScriptHeap::Header *>(at)->size);
            used += static_cast<size_t>(free - at);
            heap.inside->left += heap.inside->sweepsAll;
        });
        const uint16_t chunk = pages.chunkAt(static_cast<size_t>(begin - heap.base));
        const bool isWhole = begin == pages.begin(chunk) && end == pages.end(chunk);
        if (free == begin && isWhole && pages.chunk(chunk).frame == frame)
            pages.giveBack(chunk, own.chunks);
        else
            hole(end);
    });
    // Frames of handlers that are called begin in the open area.
    if (frame == heap.running) heap.area = own.holes.takeLargest(HeapPages::pageSize);
    return used;
}

} // namespace

size_t growthOf(const ScriptHeap &heap, uint16_t frame) {
    return heap.frames[frame].holdsMore ? heap.inside->holdings[frame].taken : 0;
}

bool hasGrownMuch(const ScriptHeap &heap, uint16_t frame) {
    if (heap.inside->sweepsAll) return heap.frames[frame].holdsMore;
    // As the heap fills up, garbage must not keep what is left. But a sweep of much takes its time.
    constexpr size_t step = 256 << 10;
    if (!heap.frames[frame].holdsMore) return false;
    const Holdings &own = heap.inside->holdings[frame];
    if (own.hasManyNewReferences()) return true;
    const size_t grown = own.taken, used = own.used;
    const HeapPages &pages = heap.inside->pages;
    return grown > std::clamp((pages.capacity() - pages.held()) / 4, used / 256, std::max(step, used / 2));
}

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
    Holdings &own = holdingsOf(heap, frame);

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

    own.keptReferences = own.references.size();
    own.used = sweep(heap, frame);
    own.taken = 0;
    // Last, because the engine may do anything now, and ask for values.
    for (const Value reference : dropped) engineReferences().release(reference);
}

} // namespace engine
