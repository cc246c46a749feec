/*
 * Packs flags, format and data into one global memory block and unpacks them again. Both
 * directions rely on the same layout: two 16-bit words, then the bytes.
 */
#include "platform/dde.h"

#include "platform/memory.h"

#include <cstring>

namespace platform {

Block makeDdeBlock(const DdeData &data) {
    const uint16_t head[] = {data.flags, data.format};
    const Block block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, sizeof head + data.bytes.size());
    if (!block) return block;
    std::memcpy(blockBytes(block).data(), head, sizeof head);
    std::memcpy(blockBytes(block).data() + sizeof head, data.bytes.data(), data.bytes.size());
    return block;
}

std::optional<DdeData> readDdeBlock(Block block) {
    const std::span<const std::byte> bytes = blockBytes(block);
    uint16_t head[2];
    // A block without a whole head, such as one of three bytes, gives nothing; one of exactly four
    // gives empty data.
    if (bytes.size() < sizeof head) return std::nullopt;
    std::memcpy(head, bytes.data(), sizeof head);
    const std::span<const std::byte> rest = bytes.subspan(sizeof head);
    return DdeData{head[0], head[1], {reinterpret_cast<const char *>(rest.data()), rest.size()}};
}

} // namespace platform
