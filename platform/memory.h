// Global blocks and the small heaps inside selectors: memory that scripts, messages and files name by
// numbers. What only C++ code sees belongs into ordinary C++ memory.
//
// A block never moves while it is locked. Up to 64 KB it never moves at all; a bigger one may have to when it
// grows unlocked. A task's blocks go with it, unless they are marked shareable.
#pragma once

#include "platform/far_space.h"
#include "platform/handles.h"

#include <cstddef>
#include <cstdint>
#include <span>

namespace platform {

inline constexpr unsigned GMEM_FIXED = 0, GMEM_MOVEABLE = 2, GMEM_NOCOMPACT = 0x10, GMEM_NODISCARD = 0x20,
                          GMEM_ZEROINIT = 0x40, GMEM_MODIFY = 0x80, GMEM_DISCARDABLE = 0x100,
                          GMEM_DDESHARE = 0x2000;

// 0 when there is no memory. Size 0 gives a valid empty block.
Block GlobalAlloc(unsigned flags, uint64_t size);
// The same handle; 0 when it cannot be done, and the block is unchanged. Clears the added bytes when
// GMEM_ZEROINIT is given; GMEM_MODIFY changes only flags.
Block GlobalReAlloc(Block block, uint64_t size, unsigned flags);
FarAddress GlobalLock(Block block);          // counted; its offset is 0
bool GlobalUnlock(Block block);              // true while still locked
uint64_t GlobalSize(Block block);            // exact; 0 for a stale one
Block GlobalFree(Block block);               // 0 when done, also for a locked one; else the handle
uint32_t GlobalCompact(uint32_t wanted = 0); // the largest block that could be had
uint32_t GetFreeSpace(unsigned flags = 0);

// All bytes of a block, without locking it; empty for a stale one.
std::span<std::byte> blockBytes(Block block);
// The block that begins at an address, as GlobalLock gave it.
Block blockAt(FarAddress address);

// From now on the block outlives the task, like one that was made shareable.
void keepBlock(Block block);

// A heap inside a selector. A handle is the offset of its bytes: even, above 512, below 61,440. The bytes lie
// at FarAddress(selector, handle).
inline constexpr unsigned LMEM_FIXED = 0, LMEM_MOVEABLE = 2, LMEM_ZEROINIT = 0x40;

// Makes the heap between two offsets of a selector. It goes with the selector.
bool LocalInit(uint16_t selector, uint16_t first, uint16_t last);
uint16_t LocalAlloc(uint16_t selector, unsigned flags, uint16_t size); // 0 when the heap is full
// Stays in place when it can; else moves, with a new handle, when LMEM_MOVEABLE is given. 0: nothing changed.
uint16_t LocalReAlloc(uint16_t selector, uint16_t handle, uint16_t size, unsigned flags);
uint16_t LocalFree(uint16_t selector, uint16_t handle); // 0 when done; the handle when it was not allocated
uint16_t LocalSize(uint16_t selector, uint16_t handle);

// True = bad. No bytes at all are never bad.
bool IsBadReadPtr(FarAddress address, uint32_t length);
bool IsBadWritePtr(FarAddress address, uint32_t length);
// Any length, across selectors, overlapping or not. False, and nothing is copied, when a part is out of
// reach.
bool hmemcpy(FarAddress to, FarAddress from, uint32_t length);

// For tests: the n-th allocation from now on fails, global or local (1 is the next; 0 ends it).
void failAllocation(unsigned n);

} // namespace platform
