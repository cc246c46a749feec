// The inside of the script heap, as far as the fast ways need it: opening and releasing a frame and making a
// block in the running one are a few instructions each. Include script_heap.h; only the heap's own functions
// touch these members.
//
// Layout. The heap is one far block that grows in place. Frames hold pieces of it; the running frame makes
// its blocks from `top` up to `limit`, and a new frame simply goes on from there. Frame 0 and the frames
// below the running one make theirs elsewhere. Each block has a header, and begins at a multiple of 8 bytes;
// a map of the beginnings, one bit for each 8 bytes, tells at once whether any number names a block.
#pragma once

#include "engine/values/script_heap.h"

#include <vector>

namespace engine {

class ScriptHeap {
public:
    static constexpr uint32_t unit = 8;
    static constexpr uint16_t noFrame = 0xFFFF;

    struct Header {
        uint32_t size; // as it was asked for
        uint16_t tag;
        uint16_t frame;
    };
    static_assert(sizeof(Header) == unit);

    struct Frame {
        platform::FarAddress handler;
        uint32_t activation = 0;
        CodePointer code;
        std::byte *start = nullptr;         // where it began; the frame below goes on from here
        std::byte *top = nullptr;           // while newer frames run: where this one stopped,
        std::byte *limit = nullptr;         // and how far it might have gone
        std::byte *protectedFrom = nullptr; // likewise
        size_t ranges = 0;                  // protected ranges that are older than the frame
        bool holdsMore = false;             // than the bytes from start to top: see Holdings
    };

    struct Range {
        std::byte *begin, *end;
        uint16_t frame;
    };

    static Header &headerOf(const void *block) {
        return *reinterpret_cast<Header *>(const_cast<std::byte *>(static_cast<const std::byte *>(block)) -
                                           unit);
    }
    size_t unitOf(const std::byte *at) const { return static_cast<size_t>(at - base) / unit; }

    void *makeBlock(std::byte *at, uint16_t frame, size_t size, ValueType tag) {
        const size_t place = unitOf(at);
        starts[place / 64] |= uint64_t{1} << place % 64;
        new (at) Header{static_cast<uint32_t>(size), static_cast<uint16_t>(tag), frame};
        return at + unit;
    }
    void forgetBlocks(std::byte *from, std::byte *to) {
        const size_t first = unitOf(from), last = unitOf(to) - 1;
        if (first / 64 == last / 64)
            starts[first / 64] &= ~(~uint64_t{0} << first % 64 & ~uint64_t{0} >> (63 - last % 64));
        else
            forgetManyBlocks(first, last);
    }

    // The slow ways.
    void *allocateElsewhere(uint16_t frame, size_t size, ValueType tag);
    void forgetManyBlocks(size_t first, size_t last);
    void suspendProtection();
    void releaseHoldings(Frame &frame);

    std::byte *top = nullptr, *limit = nullptr;
    std::byte *base = nullptr;
    uint64_t *starts = nullptr;
    uint16_t running = noFrame; // the newest frame, or none while there is only frame 0
    uint16_t newest = 0;
    std::byte *protectedFrom = nullptr; // blocks of the running frame from here on survive; null: no section
    Frame *frames = nullptr;
    std::vector<Range> protectedRanges; // what else survives
    platform::FarAddress start, stack;

    // What the slow ways need.
    struct Inside;
    std::unique_ptr<Inside> inside;

    ScriptHeap();
    ~ScriptHeap();
};

inline bool HEAPCREATEFRAME(ScriptHeap &heap, platform::FarAddress handler, CodeImage *code,
                            uint32_t activation) {
    if (heap.newest + 1 == mostFrames) return false;
    const size_t ranges = heap.protectedRanges.size();
    ScriptHeap::Frame &below = heap.frames[heap.newest];
    below.top = heap.top;
    below.limit = heap.limit;
    below.protectedFrom = heap.protectedFrom;
    if (heap.protectedFrom) heap.suspendProtection();

    ScriptHeap::Frame &frame = heap.frames[++heap.newest];
    frame.handler = handler;
    frame.activation = activation;
    frame.code = CodePointer(code);
    frame.start = heap.top;
    frame.ranges = ranges;
    heap.running = heap.newest;
    return true;
}

inline void HEAPRELEASEFRAME(ScriptHeap &heap) {
    ScriptHeap::Frame &frame = heap.frames[heap.newest];
    const ScriptHeap::Frame &below = heap.frames[heap.newest - 1];
    if (frame.holdsMore)
        heap.releaseHoldings(frame);
    else if (heap.top != frame.start)
        heap.forgetBlocks(frame.start, heap.top);
    frame.code = CodePointer();
    heap.protectedRanges.resize(frame.ranges);
    heap.top = below.top;
    heap.limit = below.limit;
    heap.protectedFrom = below.protectedFrom;
    --heap.newest;
    heap.running = heap.newest ? heap.newest : ScriptHeap::noFrame;
}

inline void *QVHEAPALLOC(ScriptHeap &heap, uint16_t frame, size_t size, ValueType tag) {
    const size_t whole = (size + 2 * ScriptHeap::unit - 1) & ~size_t{ScriptHeap::unit - 1};
    if (frame == heap.running && whole <= static_cast<size_t>(heap.limit - heap.top)) {
        std::byte *at = heap.top;
        heap.top += whole;
        return heap.makeBlock(at, frame, size, tag);
    }
    return heap.allocateElsewhere(frame, size, tag);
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

inline Value HEAPPOINTERTOVALUE(const ScriptHeap &heap, const void *block) {
    return {static_cast<ValueType>(ScriptHeap::headerOf(block).tag),
            static_cast<uint32_t>(static_cast<const std::byte *>(block) - heap.base)};
}
inline std::byte *HEAPVALUETOPOINTER(const ScriptHeap &heap, Value value) {
    return heap.base + value.payload();
}
inline uint16_t HEAPVALUETOFRAME(const ScriptHeap &heap, Value value) {
    return ScriptHeap::headerOf(HEAPVALUETOPOINTER(heap, value)).frame;
}

inline ProtectedSection::ProtectedSection(ScriptHeap &heap)
    : heap_(heap), frame_(heap.newest), inner_(heap.protectedFrom != nullptr),
      ranges_(heap.protectedRanges.size()) {
    if (!inner_) heap.protectedFrom = heap.top;
}
inline ProtectedSection::~ProtectedSection() {
    // The end of a run may already have released the frame, and the section with it.
    if (inner_ || heap_.newest != frame_) return;
    heap_.protectedFrom = nullptr;
    heap_.protectedRanges.resize(ranges_);
}

} // namespace engine
