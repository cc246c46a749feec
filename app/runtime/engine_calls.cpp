/*
 * Looks up the status of a failed engine call in data::statusCodes to decide whether the shell
 * tells the user, and whether the call is made again.
 */
#include "app/runtime/engine_calls.h"

#include "app/runtime/shell.h"
#include "data/status-codes.h"

#include <algorithm>

namespace app {

bool offerRetry(Runtime &runtime, uint8_t status, CallKind kind) {
    using data::StatusReport;
    const auto *const code = std::ranges::find(data::statusCodes, status, &data::StatusCode::number);
    if (code == std::end(data::statusCodes)) return false;
    const bool mayRetry = code->report == StatusReport::retry;
    if (!mayRetry && code->report != StatusReport::box) return false;
    // For instance, a row that lists 16 stays quiet for CallKind::general.
    if (std::ranges::count(code->expected, static_cast<uint8_t>(kind))) return false;

    const AfterFailure next = runtime.shell.tellFailure(status, mayRetry);
    if (next == AfterFailure::stop) engine::setSilentError(runtime.call);
    return next == AfterFailure::retry;
}

} // namespace app
