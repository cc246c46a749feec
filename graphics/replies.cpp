/*
 * Copies a text into a zeroed, shareable block and answers the block's number, or an error in the
 * upper half when there is no memory.
 */
#include "graphics/replies.h"

#include "platform/memory.h"

#include <algorithm>

namespace graphics {

Reply reply(std::string_view text, size_t zeros) {
    const platform::Block block = platform::GlobalAlloc(
        platform::GMEM_MOVEABLE | platform::GMEM_DDESHARE | platform::GMEM_ZEROINIT, text.size() + zeros);
    if (!block) return failure(noMemory);
    std::ranges::copy(std::as_bytes(std::span(text)), platform::blockBytes(block).begin());
    return block.number();
}

} // namespace graphics
