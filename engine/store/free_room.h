// Pages that are full only because their free room lies in pieces.
#pragma once

#include "engine/call_record.h"
#include "engine/status.h"
#include "engine/store/store.h"

namespace engine {

// Makes the call, which leaves its status in `record`; when it finds such a page, once more with the pieces
// joined.
template<class Call>
auto callWithRoom(const CallRecord &record, const Call &call) {
    auto answer = call();
    CallRecord own;
    const bool isFull = record.status == status::recordTooLarge;
    return isFull && joinFreeRoom(own) ? call() : std::move(answer);
}

} // namespace engine
