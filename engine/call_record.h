// The call record: the first argument of every call into the engine.
//
// A client (the script machine, a window, the compiler) keeps one and passes it to each call. It says for
// whom the engine works and takes back what went wrong. There are two ways to fail:
//
//   CDB, OBJ, RESMGR calls   leave a status, 0 for success, cleared when the call begins: test `status`.
//   VALUE, STACK, HEAP calls answer noValue, false or null and leave a script error: test the answer.
//
// The first script error stays until CDBRESETPLERR, since scripts and users need the cause, not what followed
// from it. A call made for the engine's own purposes uses a record of its own, with the same heap and frame.
#pragma once

#include "engine/values/script_error.h"
#include "engine/values/value.h"
#include "platform/handles.h"

#include <cstdint>

namespace engine {

class ScriptHeap;
struct ValueSettings;

// Whoever works with books: twice the index of an instance, and 1 more for a thread (clients/clients.h).
struct ClientNumber {};
using Client = platform::Handle<ClientNumber>;

struct CallRecord {
    uint8_t status = 0; // the number of a text in block 6

    // Where values are made. The frame is that of the running handler, 0 outside of handlers.
    ScriptHeap *heap = nullptr;
    uint16_t frame = 0;
    ValueSettings *settings = nullptr; // national conventions and formats (dates.h); null: the system's

    ScriptError error;
    bool errorsSuppressed = false; // CDBSETPLERR does nothing
    bool numberRefused = false;    // a text was no number: tells a failed conversion which error fits best
    bool integralOnly = false;     // reals with a fraction are refused where an integer is wanted

    // What "this book", "this background" and "this page" mean, as engine references, and whose call it is.
    Client client;
    Value book, background, page;
    bool editsBackground = false;
};

// While it lives, failing calls record nothing: for conversions that are only tried.
class TryOnly {
public:
    explicit TryOnly(CallRecord &call) : call_(call), before_(call.errorsSuppressed) {
        call.errorsSuppressed = true;
    }
    ~TryOnly() { call_.errorsSuppressed = before_; }
    TryOnly(const TryOnly &) = delete;
    TryOnly &operator=(const TryOnly &) = delete;

private:
    CallRecord &call_;
    bool before_;
};

} // namespace engine
