// The script heap: the memory in which one client keeps its script values.
//
// It is a stack of frames. Frame 0 lives as long as the heap and holds global values; each running handler
// has a frame above it. Releasing a frame drops everything in it at once, so nothing needs to be freed one by
// one, and opening one costs the same however much the frames below hold.
//
// Blocks never move. A value names its datum by the distance from the start of the heap, so the way from a
// value to its datum is one addition, and the data lie in the far space, where scripts can name them too.
//
// Collection. When a frame has grown, an allocation asks the client to collect: the client marks what its
// variables and its evaluation stack reach in one frame (VALUEMARK, markWord) and then sweeps that frame. C++
// code has no part in this: whoever calls out of the script machine puts a ProtectedSection around the call,
// and everything that is made until it ends survives. A heap without a client is never collected.
#pragma once

#include "engine/values/code_image.h"
#include "engine/values/value.h"
#include "platform/far_space.h"

#include <cstddef>
#include <cstdint>
#include <memory>

namespace engine {

struct CallRecord;

// What the heap asks of its client; always called in the client's own task.
class HeapClient {
public:
    virtual ~HeapClient() = default;
    // Mark and sweep what can be swept now. May be called inside any allocation, and may do nothing.
    virtual void collect() = 0;
};

class ScriptHeap;

inline constexpr uint16_t mostFrames = 1024; // frame 0 among them
inline constexpr uint32_t mostHeapBytes = 64 << 20;

// Null when no memory is left. A compiler, which needs little, asks for less address space.
ScriptHeap *HEAPREGISTER(HeapClient *client, uint32_t capacity = mostHeapBytes);
// Releases all frames with what they refer to.
void HEAPDEREGISTER(ScriptHeap *heap);
// Asks the clients of all heaps to collect, because memory is short.
void HeapRequestCollection();

// ---- Frames ----

// Opens a frame for a handler: where its code begins, the image that it lies in (may be null; the frame keeps
// it alive), and a number by which the script machine finds the handler's variables. False: 1,024 are open.
bool HEAPCREATEFRAME(ScriptHeap &heap, platform::FarAddress handler, CodeImage *code, uint32_t activation);
// Releases the newest frame.
void HEAPRELEASEFRAME(ScriptHeap &heap);
// The same at the end of a handler that answers something: the result moves into the frame below, which
// becomes the call record's. noValue: no memory is left, and the error is recorded.
Value releaseFrameKeeping(CallRecord &call, Value result);

uint16_t newestFrame(const ScriptHeap &heap);
platform::FarAddress HEAPGETHANDLER(const ScriptHeap &heap, uint16_t frame);
uint32_t HEAPGETBPFRAME(const ScriptHeap &heap, uint16_t frame); // the activation
// The evaluation stack, to which the values of types stackText, stackReal and stackPoint refer.
void setEvaluationStack(ScriptHeap &heap, platform::FarAddress segment);

// ---- Blocks ----

// Uninitialised bytes in a frame, aligned to 8. Null: no memory is left, or more was asked than ever fits;
// heapError then tells which, as the number of a script error. The tag is the type of the value that is to
// name the block, `any` for blocks that no value names.
void *QVHEAPALLOC(ScriptHeap &heap, uint16_t frame, size_t size, TypeCode tag = valueType::any);
void QVHEAPFREE(ScriptHeap &heap, void *block);
// A block in the call's frame. Null: the error is recorded.
void *newBlock(CallRecord &call, size_t size, TypeCode tag);
uint16_t heapError(const ScriptHeap &heap);

// Between a block and the value that names it.
Value HEAPPOINTERTOVALUE(const ScriptHeap &heap, const void *block);
std::byte *HEAPVALUETOPOINTER(const ScriptHeap &heap, Value value);
uint16_t HEAPVALUETOFRAME(const ScriptHeap &heap, Value value);
// Where a value of the types handlerText, handlerReal, stackText, stackReal or stackPoint has its datum. The
// address comes from a script: resolve it.
platform::FarAddress addressInPlace(const ScriptHeap &heap, Value value);
// Whether a heap value names a block of its type that is still there.
bool HeapCheckValue(const ScriptHeap &heap, Value value);

// ---- Collection ----

// Keeps everything that is made in its lifetime, for C++ code that holds values in its variables. Costs
// nothing for each block. Sections nest; frames that are opened inside belong to others and are not covered.
class ProtectedSection {
public:
    explicit ProtectedSection(ScriptHeap &heap);
    ~ProtectedSection();
    ProtectedSection(const ProtectedSection &) = delete;
    ProtectedSection &operator=(const ProtectedSection &) = delete;

private:
    ScriptHeap &heap_;
    uint16_t frame_;
    bool inner_;
    uint32_t ranges_;
};

// Marks, for the sweep of one frame, a value with all that it holds. What lies in other frames is ignored.
void VALUEMARK(ScriptHeap &heap, uint16_t frame, Value value);
// Marks whatever a word may mean: a value, or an address anywhere inside a block. For scanning memory in
// which both lie among plain numbers. Costs the same for any word.
void markWord(ScriptHeap &heap, uint16_t frame, uint32_t word);
void HEAPMARKFRAME(ScriptHeap &heap, const void *block); // one block that no value names
// Frees all blocks of the frame that are not marked, and gives back the engine references that only they
// held.
void HEAPSWEEPFRAME(ScriptHeap &heap, uint16_t frame);

// Bytes by which frame 0 has grown since it was last swept: a client without a running handler sweeps it when
// they exceed 32 KB.
size_t growthOfFrame0(const ScriptHeap &heap);

// What benchmarks and tests want to know.
struct HeapFigures {
    size_t held = 0;       // bytes of memory that frames hold
    size_t blocks = 0;     // blocks that exist
    uint32_t requests = 0; // how often the client was asked to collect
};
HeapFigures heapFigures(const ScriptHeap &heap);

} // namespace engine

#include "engine/values/script_heap_inside.h" // the fast ways through the heap, inline
