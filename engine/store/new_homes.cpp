/*
 * Deals out places for one save from its own copy of the free space. What the save leaves is only
 * noted, not given back to `free_`, so the same save cannot write over the book as it was saved
 * before.
 */
#include "engine/store/new_homes.h"

#include "engine/status.h"

#include <algorithm>

namespace engine {

NewHomes::NewHomes(ServedFile &file, FreeSpace free) : file_(file), free_(std::move(free)) {
    constexpr uint64_t small = 64 << 10;
    const uint64_t end = free_.usedEnd(), used = end - free_.holes();
    // With 1024 KB in use, a file longer than 1600 KB is to shrink to 1344 KB. The gap between the
    // two keeps small changes from setting this off.
    if (end > used + used / 2 + small) wantedEnd_ = used + used / 4 + small;
}

uint32_t NewHomes::takeCloser(uint32_t oldPosition, uint64_t length) {
    if (!isFar(oldPosition) || !mayMove_) return 0;
    const uint32_t position = free_.take(length, wantedEnd_);
    if (!position) return 0;
    mayMove_ -= std::min(mayMove_, length); // something larger goes as well, alone
    taken_.push_back({position, length});
    return position;
}

uint32_t NewHomes::take(CallRecord &call, uint64_t length) {
    uint32_t position = free_.take(length, wantedEnd_);
    // Beyond the wanted end is still better than a save that fails.
    if (!position) position = free_.take(length);
    if (!position) return fail(call, status::noNumberLeft);
    taken_.push_back({position, length});
    return position;
}

uint32_t NewHomes::put(CallRecord &call, const void *bytes, uint64_t length) {
    const uint32_t position = take(call, length);
    return position && file_.write(call, position, bytes, length) ? position : 0;
}

uint32_t NewHomes::move(CallRecord &call, const void *bytes, uint64_t length, uint32_t oldPosition) {
    leave(oldPosition, length);
    return put(call, bytes, length);
}

void NewHomes::leave(uint32_t position, uint64_t length) {
    if (position) left_.push_back({position, length});
}

} // namespace engine
