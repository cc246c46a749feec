// The status codes that the engine's calls leave, by the names of data/status-codes.tsv.
#pragma once

#include "data/status-codes.h"
#include "engine/call_record.h"

#include <cstdint>

namespace engine {

namespace status {
using namespace data::status;
inline constexpr uint8_t noPath = 18;       // a book without a file has none
inline constexpr uint8_t badLockCount = 44; // more locks than there can be, or fewer
} // namespace status

// For `return fail(call, status::damaged);` in a function that answers false or 0 when it fails.
inline bool fail(CallRecord &call, uint8_t status) {
    call.status = status;
    return false;
}

} // namespace engine
