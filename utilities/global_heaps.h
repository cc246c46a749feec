// Heaps of many small blocks whose numbers serve as ids: a menu's items, for example. The blocks are made
// with platform::LocalAlloc and its relatives in the selector that is answered here.
#pragma once

#include <cstdint>

namespace utilities {

// 0 when there is no memory. The first 16 bytes are the system's, then come `header` bytes for the caller,
// all zero, then the heap.
uint16_t GHEAPCREATE(uint16_t header, uint16_t size, unsigned flags);
bool GHEAPDELETE(uint16_t heap); // with all its blocks

} // namespace utilities
