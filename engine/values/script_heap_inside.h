// The inside of the script heap, as far as the fast ways need it: opening and releasing a frame and making a
// block in the running one are a few instructions each. Include script_heap.h; only the heap's own functions
// touch these members.
//
// Layout. The heap is one far block that grows in place. Frames hold pieces of it. The running frame makes
// its blocks one behind the other in the open area, and a new frame simply goes on from there. Frame 0 and
// the frames below the running one make theirs elsewhere. Each block has a header and begins at a multiple of
// 8 bytes; a map of the beginnings, one bit for each 8 bytes, tells at once whether any number names a block.
#pragma once

#include "engine/call_record.h"
#include "engine/values/script_heap.h"
#include "platform/poison.h"

#include <memory>
#include <new>

namespace engine {

class ScriptHeap {
public:
    static constexpr uint32_t unit = 8;
    static constexpr uint16_t noFrame = 0xFFFF;

    struct Header {
        uint32_t size; // as it was asked for
        TypeCode tag;
        uint16_t frame;
    };
    static_assert(sizeof(Header) == unit);

    // Free bytes in which blocks are made one behind the other.
    struct Area {
        std::byte *top, *limit;

        size_t size() const { return static_cast<size_t>(limit - top); }
    };

    // All zero is a frame that was never used: the table of frames costs nothing before it is needed.
    struct Frame {
        platform::FarAddress handler;
        uint32_t activation;
        CodeImage *code;
        std::byte *start; // where it began in the area of the frame below
        Area area;        // while newer frames run: what was open when it stopped
        bool holdsMore;   // than the bytes from its start on
    };

    static constexpr size_t wholeSize(size_t size) {
        return (size + 2 * unit - 1) & ~static_cast<size_t>(unit - 1);
    }
    static Header &headerOf(const void *block) {
        return static_cast<Header *>(const_cast<void *>(block))[-1];
    }
    size_t unitOf(const std::byte *at) const { return static_cast<size_t>(at - base) / unit; }

    void *makeBlock(std::byte *at, uint16_t frame, size_t size, TypeCode tag) {
        const size_t place = unitOf(at);
        starts[place / 64] |= uint64_t{1} << place % 64;
        platform::allowBytes(at, unit + size);
        new (at) Header{static_cast<uint32_t>(size), tag, frame};
        return at + unit;
    }
    // After this no block begins from one place up to another.
    void forgetBlocks(std::byte *from, std::byte *to) {
        soundArray = {};
        const size_t first = unitOf(from), last = unitOf(to) - 1;
        if (first / 64 == last / 64)
            starts[first / 64] &= ~(~uint64_t{0} << first % 64 & ~uint64_t{0} >> (63 - last % 64));
        else
            forgetManyBlocks(first, last);
        platform::forbidBytes(from, static_cast<size_t>(to - from));
    }

    // The slow ways.
    void *allocateElsewhere(uint16_t frame, size_t size, TypeCode tag);
    void forgetManyBlocks(size_t first, size_t last);
    void releaseHoldings(uint16_t frame);

    Area area{};
    std::byte *base = nullptr;
    uint64_t *starts = nullptr;
    uint32_t capacity = 0;      // for so many bytes
    uint16_t running = noFrame; // the newest frame, or none while there is only frame 0
    uint16_t newest = 0;
    bool wantsCollection = false;
    mutable Value soundArray; // the array that was checked last, as long as no block goes
    Frame *frames = nullptr;
    platform::FarAddress stack;
    platform::FarSpace *space = nullptr;
    unsigned copyDepth = 0; // how many lists and arrays are being copied inside each other

    struct Inside; // what only the slow ways need
    std::unique_ptr<Inside> inside;

    ScriptHeap();
    ~ScriptHeap();
};

inline bool HEAPCREATEFRAME(ScriptHeap &heap, platform::FarAddress handler, CodeImage *code,
                            uint32_t activation) {
    if (heap.newest + 1 == mostFrames) return false;
    heap.frames[heap.newest].area = heap.area;
    ScriptHeap::Frame &frame = heap.frames[++heap.newest];
    frame.handler = handler;
    frame.activation = activation;
    frame.code = CodePointer(code).release();
    frame.start = heap.area.top;
    heap.running = heap.newest;
    return true;
}

inline void HEAPRELEASEFRAME(ScriptHeap &heap) {
    ScriptHeap::Frame &frame = heap.frames[heap.newest];
    if (frame.holdsMore)
        heap.releaseHoldings(heap.newest);
    else if (heap.area.top != frame.start)
        heap.forgetBlocks(frame.start, heap.area.top);
    CodePointer::adopt(frame.code);
    heap.area = heap.frames[heap.newest - 1].area;
    heap.running = --heap.newest ? heap.newest : ScriptHeap::noFrame;
}

inline TemporaryValues::TemporaryValues(CallRecord &call)
    : call_(call), before_(call.frame), isOpen_(HEAPCREATEFRAME(*call.heap, {}, nullptr, 0)) {
    if (isOpen_) call.frame = call.heap->newest;
}
inline TemporaryValues::~TemporaryValues() {
    if (isOpen_) HEAPRELEASEFRAME(*call_.heap);
    call_.frame = before_;
}

inline void *QVHEAPALLOC(ScriptHeap &heap, uint16_t frame, size_t size, TypeCode tag) {
    const size_t whole = ScriptHeap::wholeSize(size);
    if (frame == heap.running && whole <= heap.area.size()) {
        std::byte *at = heap.area.top;
        heap.area.top += whole;
        return heap.makeBlock(at, frame, size, tag);
    }
    return heap.allocateElsewhere(frame, size, tag);
}

void recordHeapError(CallRecord &call);
inline void *newBlock(CallRecord &call, size_t size, TypeCode tag) {
    void *block = QVHEAPALLOC(*call.heap, call.frame, size, tag);
    if (!block) recordHeapError(call);
    return block;
}

inline uint16_t newestFrame(const ScriptHeap &heap) {
    return heap.newest;
}
inline platform::FarAddress HEAPGETHANDLER(const ScriptHeap &heap, uint16_t frame) {
    return heap.frames[frame].handler;
}
inline uint32_t HEAPGETBPFRAME(const ScriptHeap &heap, uint16_t frame) {
    return heap.frames[frame].activation;
}
inline void setEvaluationStack(ScriptHeap &heap, platform::FarAddress segment) {
    heap.stack = segment;
}
inline bool wantsCollection(const ScriptHeap &heap) {
    return heap.wantsCollection;
}

inline Value HEAPPOINTERTOVALUE(const ScriptHeap &heap, const void *block) {
    return {ScriptHeap::headerOf(block).tag,
            static_cast<uint32_t>(static_cast<const std::byte *>(block) - heap.base)};
}
inline std::byte *HEAPVALUETOPOINTER(const ScriptHeap &heap, Value value) {
    return heap.base + value.payload();
}
inline uint16_t HEAPVALUETOFRAME(const ScriptHeap &heap, Value value) {
    return ScriptHeap::headerOf(HEAPVALUETOPOINTER(heap, value)).frame;
}

inline bool HeapCheckValue(const ScriptHeap &heap, Value value) {
    const bool enumeration = value.type() == valueType::propertyEnumeration;
    if (!value.isHeapValue() && !enumeration) return false;
    const uint32_t payload = value.payload();
    if (payload % ScriptHeap::unit || payload < ScriptHeap::unit || payload >= heap.capacity) return false;
    const uint32_t place = payload / ScriptHeap::unit - 1; // of the header
    return heap.starts[place / 64] >> place % 64 & 1 &&
           ScriptHeap::headerOf(heap.base + payload).tag == (enumeration ? valueType::stack : value.type());
}

} // namespace engine
