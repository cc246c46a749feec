// Finding the script that answers a message: that of the object itself, then those of the group, page,
// background and book that it belongs to, then those of the system books. Behind its own script each of them
// may have one that it shares with others.
#pragma once

#include "engine/call_record.h"
#include "engine/clients/references.h"
#include "engine/scripts/compiled_script.h"

#include <cstddef>
#include <span>
#include <vector>

namespace engine {

struct ScriptSearch {
    HandlerName wanted;
    Value target; // where the search begins; null: only in the system books
    std::span<const Value> systemBooks;
    // The target's own script has passed the message on: its shared one is next.
    bool isPassedOn = false;
    // Objects whose scripts are passed over as long as they can neither run nor be compiled.
    std::span<const Reference> dead;
};
struct FoundScript {
    Reference holder;      // whose script it is; none: nobody answers
    bool isShared = false; // it is the one that the holder shares with others
    std::vector<std::byte> script;
    uint16_t offset = 0; // of the handler's image in it
    uint16_t textStart = 0, textLength = 0;

    explicit operator bool() const { return offset != 0; }
};
// Status 121: the script of `holder` must be compiled first. Then search again.
FoundScript CDBSCRIPTSEARCH(CallRecord &call, const ScriptSearch &search);

} // namespace engine
