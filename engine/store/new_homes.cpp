#include "engine/store/new_homes.h"

#include "engine/status.h"

namespace engine {

uint32_t NewHomes::take(CallRecord &call, uint64_t length) {
    const uint32_t position = free_.take(length);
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
