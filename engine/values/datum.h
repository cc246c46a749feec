// What lies behind a heap value. Only the calls on values look at it; callers never see these structures.
#pragma once

#include "engine/values/value.h"

#include <cstdint>

namespace engine {

struct TextDatum {
    uint16_t length;
    char characters[1]; // and a NUL behind the last one

    static size_t size(size_t length) { return sizeof(TextDatum) + length; }
};

// The elements stand in a block of their own, from the last element up to element 0, with room at both ends.
struct ListDatum {
    uint32_t count;
    uint32_t first;    // where the last element stands
    uint32_t capacity; // of the block
    uint32_t slots;    // the block, as payload of a value; 0: none yet
    uint32_t plain; // so many elements, from the last one up, are known to be single items in the list's text
};

// A fixed array has one block with all elements, the last index varying fastest. An open one has a block for
// each index that was used, dimension by dimension, as an ArrayLevel.
struct ArrayDatum {
    TypeCode elementType;
    bool open, holdsValues;
    uint16_t elementSize;
    uint16_t dimensions;
    uint32_t elements; // payload of the block, or of the first level; 0: none
    uint16_t sizes[1]; // one for each dimension

    static size_t size(size_t dimensions) { return sizeof(ArrayDatum) + (dimensions - 1) * sizeof(uint16_t); }
};
struct ArrayLevel {
    uint32_t used,
        capacity; // in elements, which follow. Above the last dimension they are payloads of levels
};

// One counted reference of the engine.
struct ReferenceDatum {
    Value reference;
    uint32_t place; // in the frame's list of references
};

class ScriptHeap;
// Gives a reference back at once when its value lies in frame 0. Values of other frames share references.
void freeReference(ScriptHeap &heap, Value object);

} // namespace engine
