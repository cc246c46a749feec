// The names of a record in a book. All of them are plain numbers, so they can be stored, copied and compared;
// none of them keeps a record alive or in memory.
//
// ObjRef names a record in a book for as long as it exists: across saves, and wherever its segment is loaded.
// Near names a record from within its own segment; records link to their neighbours in this way. Only the
// first (the principal) record of a segment is sure to keep its name when a save packs the segment.
#pragma once

#include "platform/handles.h"

#include <compare>
#include <cstddef>
#include <cstdint>

namespace engine {

struct StoreFileKind {};
using StoreFile = platform::Handle<StoreFileKind>; // an open book, or a new one that has no file yet

// The principal record of a segment always stands here.
inline constexpr uint16_t principalOffset = 20;

// A store reference. Stored as 32 bits: the segment number in the high word, the offset in the low one.
struct ObjRef {
    uint16_t segment = 0;
    uint16_t offset = 0; // 0: no record

    constexpr ObjRef() = default;
    constexpr ObjRef(uint16_t segmentNumber, uint16_t recordOffset)
        : segment(segmentNumber), offset(recordOffset) {}
    constexpr explicit ObjRef(uint32_t stored)
        : segment(static_cast<uint16_t>(stored >> 16)), offset(static_cast<uint16_t>(stored)) {}

    constexpr uint32_t stored() const { return uint32_t{segment} << 16 | offset; }
    constexpr explicit operator bool() const { return offset != 0; }
    friend constexpr auto operator<=>(ObjRef, ObjRef) = default;
};

// A near handle: the offset of a record in the segment of whoever holds the handle. 0 is "none".
template<class T = std::byte>
struct Near {
    uint16_t offset = 0;

    constexpr Near() = default;
    constexpr explicit Near(uint16_t recordOffset) : offset(recordOffset) {}
    constexpr explicit operator bool() const { return offset != 0; }
    friend constexpr auto operator<=>(Near, Near) = default;
};

} // namespace engine
