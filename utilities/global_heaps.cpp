/*
 * Makes a local heap inside a zeroed global block of its own and answers its selector, by which
 * GHEAPDELETE later finds the whole block again to free it.
 */
#include "utilities/global_heaps.h"

#include "platform/memory.h"

namespace utilities {

uint16_t GHEAPCREATE(uint16_t header, uint16_t size, unsigned flags) {
    using namespace platform;
    constexpr uint32_t reserved = 16;
    // Summed in 32 bits, so that large arguments can't wrap around before the comparison below.
    const uint32_t first = reserved + header, end = first + size;
    if (end >= selectorSize) return 0;
    const Block block = GlobalAlloc(flags | GMEM_ZEROINIT, end);
    const uint16_t selector = GlobalLock(block).selector();
    if (selector && LocalInit(selector, static_cast<uint16_t>(first), static_cast<uint16_t>(end - 1)))
        return selector;
    GlobalFree(block);
    return 0;
}

bool GHEAPDELETE(uint16_t heap) {
    const platform::Block block = platform::blockAt(platform::FarAddress(heap, 0));
    return block && !platform::GlobalFree(block);
}

} // namespace utilities
