// Calls of the engine that may fail for a reason which the user can mend, like a full disk, or has to know,
// like a damaged book.
//
// data/status-codes.tsv says for which status the user is asked to retry and for which a box tells them,
// unless the kind of call expects the status. Every other status is the caller's business.
#pragma once

#include "app/runtime/runtime.h"
#include "engine/store/free_room.h"

namespace app {

// The numbers are those of the column `expected`.
enum class CallKind : uint8_t {
    general = 16,
    openBook = 17,
    saveBook = 18,
    saveBookAs = 19,
    viewPage = 23,
    setProperty = 24,
    sendMessage = 25,
    getProperty = 33,
    newBook = 34,
    toSelection = 37,
    toFocus = 38, // an editing command
};

// Whether the user wants a failed call to be made again. When they have been told and don't, a silent script
// error is recorded, so that whatever the caller records for the status is not told a second time.
bool offerRetry(Runtime &runtime, uint8_t status, CallKind kind);

// Makes the call, which leaves its status in `record`, until it succeeds or the user gives up.
template<class Call>
auto callWithRetry(Runtime &runtime, const engine::CallRecord &record, CallKind kind, const Call &call) {
    for (;;) {
        auto answer = callWithRoom(record, call);
        if (!record.status || !offerRetry(runtime, record.status, kind)) return answer;
    }
}
// The same for a call whose status nobody asks for afterwards.
template<class Call>
auto callWithRetry(Runtime &runtime, CallKind kind, const Call &call) {
    engine::CallRecord record;
    return callWithRetry(runtime, record, kind, [&] { return call(record); });
}

} // namespace app
