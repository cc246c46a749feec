// What the files behind memory.h share.
#pragma once

#include <cstdint>

namespace platform {

// Counts one more allocation; true for the one that a test wants to fail.
bool allocationFails();

// The selector's block goes, and its local heap with it.
void dropLocalHeap(uint16_t selector);

} // namespace platform
