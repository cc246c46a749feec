// Arrays: 1 to 255 dimensions, indexed from 1. A fixed array has all its elements from the start; an open one
// grows in every dimension as elements are written. Elements are values, or data of one type in C++ form (the
// raw sizes 1, 2, 4, 8 and 10 bytes). An element is reached in constant time for each dimension.
//
// An array owns its values: they are copies in its own frame.
#pragma once

#include "engine/call_record.h"
#include "engine/values/datum.h"
#include "engine/values/script_heap.h"

#include <cstdint>
#include <cstring>
#include <span>

namespace engine {

inline constexpr size_t mostDimensions = 255;
inline constexpr size_t largestElement = 16; // in bytes: whoever copies elements has room for that

struct ArrayInfo {
    bool open = false;
    bool holdsValues = false;
    TypeCode elementType;
    uint16_t elementSize = 0;
    std::span<const uint16_t> sizes; // of an open array: the highest indexes used. Valid as long as the array
};

// First dimension first. A size of 0 makes the whole array open: write {{0, 0}} for two open dimensions.
Value VALUENEWARRAY(CallRecord &call, TypeCode elementType, uint16_t elementSize,
                    std::span<const uint16_t> sizes);
bool VALUEARRAYINFO(CallRecord &call, Value array, ArrayInfo &info);

// With `bounded`, elements that an open array does not have yet are an error instead of empty.
struct ArrayIndex {
    std::span<const uint16_t> numbers;
    bool bounded = false;
};
// The element in the form in which the array holds it: a Value, or elementSize bytes.
bool VALUEARRAYGET(CallRecord &call, void *element, Value array, ArrayIndex index);
bool VALUEARRAYSET(CallRecord &call, Value array, ArrayIndex index, const void *element);
Value VALUEARRAYGETVALUE(CallRecord &call, Value array, ArrayIndex index); // always as a value

// Whether an array has this shape; a size of 0 fits any. Error 8312 when not.
bool VALUEARRAYCHKDIMS(CallRecord &call, Value array, TypeCode elementType, ArrayIndex sizes);
// Takes all elements out of an open array; leaves a fixed one as it is.
bool emptyArray(CallRecord &call, Value array);

// ---- Inline ----

// An element in its place, for loops that run through an array of one dimension. Null: the calls above have
// to look.
inline std::byte *elementInPlace(const CallRecord &call, Value array, uint16_t number, size_t size,
                                 bool isValue = false) {
    const ScriptHeap &heap = *call.heap;
    if (array.type() != valueType::array) return nullptr;
    if (array != heap.soundArray) {
        if (!HeapCheckValue(heap, array)) return nullptr;
        heap.soundArray = array;
    }
    const auto &datum = *reinterpret_cast<const ArrayDatum *>(HEAPVALUETOPOINTER(heap, array));
    // One comparison tells that all three are as expected: holdsValues, elementSize and dimensions.
    constexpr uint64_t compared = 0xFFFF'FFFF'00FF'0000;
    const uint64_t expected = uint64_t{isValue} << 16 | uint64_t{size} << 32 | uint64_t{1} << 48;
    uint64_t shape;
    std::memcpy(&shape, &datum, sizeof shape);
    if ((shape & compared) != expected || number - 1u >= datum.sizes[0]) return nullptr;
    const size_t before = datum.open ? sizeof(ArrayLevel) : 0;
    return heap.base + datum.elements + before + (number - 1u) * size;
}

} // namespace engine
