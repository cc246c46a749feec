// The status codes that the engine itself sets, by name. Each is the number of a text in block 6 of
// data/texts.tsv.
#pragma once

#include "engine/call_record.h"

#include <cstdint>

namespace engine::status {

inline constexpr uint8_t badPath = 2, emptyLargeBlock = 2;
inline constexpr uint8_t notABook = 3;
inline constexpr uint8_t badHeaderOffset = 4;
inline constexpr uint8_t notAnOpenBook = 5;
inline constexpr uint8_t noSuchSegment = 6;
inline constexpr uint8_t otherType = 9;
inline constexpr uint8_t diskFull = 10;
inline constexpr uint8_t fileFailure = 11;
inline constexpr uint8_t bookFull = 12;
inline constexpr uint8_t noMemory = 13;
inline constexpr uint8_t noLocalMemory = 15;
inline constexpr uint8_t recordTooLarge = 16;
inline constexpr uint8_t neverSaved = 17;
inline constexpr uint8_t noPath = 18;
inline constexpr uint8_t readOnly = 34;
inline constexpr uint8_t targetExists = 43;
inline constexpr uint8_t badLockCount = 44;
inline constexpr uint8_t fileNotFound = 73;
inline constexpr uint8_t targetIsOpen = 77;
inline constexpr uint8_t targetIsWorkFile = 101;
inline constexpr uint8_t noWorkFile = 102;
inline constexpr uint8_t damaged = 116;
inline constexpr uint8_t cannotOpen = 119;
inline constexpr uint8_t noFileServer = 120;
inline constexpr uint8_t largeBlocksFull = 122;

} // namespace engine::status

namespace engine {

// For `return fail(call, status::damaged);` in a function that answers false or 0 when it fails.
inline bool fail(CallRecord &call, uint8_t status) {
    call.status = status;
    return false;
}

} // namespace engine
