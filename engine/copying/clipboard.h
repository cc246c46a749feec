// The clipboard, as the engine uses it: bytes go there, and bytes come back, perhaps from another program.
// It is opened and closed by each call. Others learn that it changes, so anything may happen meanwhile.
#pragma once

#include "engine/call_record.h"

#include <cstddef>
#include <span>
#include <vector>

namespace engine {

struct ClipboardItem {
    unsigned format = 0;
    std::vector<std::byte> data;
};

// In place of all that is there. Status 13: there is no memory, 50: another program has the clipboard open.
// What was there then stays.
bool PutOnClipboard(CallRecord &call, std::span<const ClipboardItem> items);
// Empty, with status 50, when there is nothing in this format.
std::vector<std::byte> TakeFromClipboard(CallRecord &call, unsigned format);

} // namespace engine
