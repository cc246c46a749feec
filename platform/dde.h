// Conversations between programs of the machine. They are messages between two windows (WM_DDE_ in
// message_numbers.h); names travel as atoms, and data in blocks that belong to both sides.
#pragma once

#include "platform/handles.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// In the status word of WM_DDE_ACK. Its low byte is the program's own code.
constexpr uint16_t DDE_ACCEPTED = 0x8000, DDE_BUSY = 0x4000;
// In the first word of a block.
constexpr uint16_t DDE_WANTSACK = 0x8000;  // the receiver is to answer with WM_DDE_ACK
constexpr uint16_t DDE_NODATA = 0x4000;    // WM_DDE_ADVISE: only tell me that something has changed
constexpr uint16_t DDE_RELEASE = 0x2000;   // WM_DDE_DATA, WM_DDE_POKE: the receiver frees the block
constexpr uint16_t DDE_REQUESTED = 0x1000; // WM_DDE_DATA: the answer to WM_DDE_REQUEST

// What a block of WM_DDE_ADVISE, WM_DDE_DATA and WM_DDE_POKE holds. Advice has no data.
struct DdeData {
    uint16_t flags = 0, format = 0;
    std::string bytes;

    std::string_view text() const { return std::string_view(bytes).substr(0, bytes.find('\0')); }
};
Block makeDdeBlock(const DdeData &data);          // 0 when there is no memory
std::optional<DdeData> readDdeBlock(Block block); // nothing for a stale or short one

} // namespace platform
