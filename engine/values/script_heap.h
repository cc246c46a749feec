// The script heap: the memory in which one client keeps its script values.
//
// It is a stack of frames. Frame 0 lives as long as the heap and holds global values; each running handler
// has a frame above it. Releasing a frame drops everything in it at once, so nothing needs to be freed one by
// one, and opening one costs the same however much the frames below hold.
//
// Blocks never move. A value names its datum by the distance from the start of the heap, so the way from a
// value to its datum is one addition, and the data lie in the far space, where scripts can name them too.
//
// Collection. Nothing is collected while C++ code runs, so it may hold values in its variables. When a frame
// has grown much, the heap only wants to be collected (wantsCollection). The script machine looks at that
// between two steps of a script: then every value that is needed lies on its stack or in a variable. It marks
// these (VALUEMARK, markWord) and sweeps the frame. A heap that nobody sweeps just grows.
#pragma once

#include "engine/values/code_image.h"
#include "engine/values/value.h"
#include "platform/far_space.h"

#include <cstddef>
#include <cstdint>

namespace engine {

struct CallRecord;

class ScriptHeap;

inline constexpr uint16_t mostFrames = 1024; // frame 0 among them
inline constexpr uint32_t mostHeapBytes = 64 << 20;

// Null when no memory is left. A compiler, which needs little, asks for less address space.
ScriptHeap *HEAPREGISTER(uint32_t capacity = mostHeapBytes);
// Releases all frames with what they refer to.
void HEAPDEREGISTER(ScriptHeap *heap);

// ---- Frames ----

// Opens a frame for a handler: where its code begins, the image that it lies in (may be null; the frame keeps
// it alive), and a number by which the script machine finds the handler's variables. False: 1,024 are open.
bool HEAPCREATEFRAME(ScriptHeap &heap, platform::FarAddress handler, CodeImage *code, uint32_t activation);
// Releases the newest frame.
void HEAPRELEASEFRAME(ScriptHeap &heap);
// The same at the end of a handler that answers something: the result moves into the frame below, which
// becomes the call record's. noValue: no memory is left, and the error is recorded.
Value releaseFrameKeeping(CallRecord &call, Value result);

// A frame for C++ code that answers an event: the values that it makes go with it.
class TemporaryValues {
public:
    explicit TemporaryValues(CallRecord &call);
    ~TemporaryValues();
    TemporaryValues(const TemporaryValues &) = delete;
    TemporaryValues &operator=(const TemporaryValues &) = delete;

private:
    CallRecord &call_;
    const uint16_t before_;
    const bool isOpen_; // not when too many are
};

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

// Whether some frame has grown by much since beginCollection. Costs next to nothing.
bool wantsCollection(const ScriptHeap &heap);
void beginCollection(ScriptHeap &heap);
// Bytes that a frame has taken since it was last swept; and whether they are many, beside what it holds and
// what is left for others. In a collection that begins because there was no room, every frame counts.
size_t growthOf(const ScriptHeap &heap, uint16_t frame);
bool hasGrownMuch(const ScriptHeap &heap, uint16_t frame);

// Marks, for the sweep of one frame, a value with all that it holds. What lies in other frames is ignored.
void VALUEMARK(ScriptHeap &heap, uint16_t frame, Value value);
// Marks whatever a word may mean: a value, or an address anywhere inside a block. For scanning memory in
// which both lie among plain numbers. Costs the same for any word.
void markWord(ScriptHeap &heap, uint16_t frame, uint32_t word);
void HEAPMARKFRAME(ScriptHeap &heap, const void *block); // one block that no value names
// Frees all blocks of the frame that are not marked, and gives back the engine references that only they
// held.
void HEAPSWEEPFRAME(ScriptHeap &heap, uint16_t frame);

// What benchmarks and tests want to know.
struct HeapFigures {
    size_t held = 0;   // bytes of memory that frames hold
    size_t most = 0;   // that they have ever held, and somewhat more
    size_t blocks = 0; // that exist
};
HeapFigures heapFigures(const ScriptHeap &heap);

} // namespace engine

#include "engine/values/script_heap_inside.h" // the fast ways through the heap, inline
