// Room for long texts. A text that grows needs a longer block, and other texts may lie in the way although
// the page has enough free bytes in all.
#pragma once

#include "engine/store/store.h"

namespace engine {

// Makes a block of characters or runs longer, or a new one for 0, by giving all texts of the page or
// background other places. No text may be open but the one that the block belongs to. False, with status 16:
// there is no room; then all is as it was.
bool MoveTextsForRoom(CallRecord &call, const void *inSegment, data::Stored<uint16_t> &block, uint32_t size);

} // namespace engine
