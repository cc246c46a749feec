// What a book holds, as text: its backgrounds and pages with their objects, and its viewers, with their
// properties and scripts.
#pragma once

#include "engine/call_record.h"

#include <string>

namespace engine {

struct BookTree {
    std::string text;    // UTF-8
    uint8_t missing = 0; // why something is not in it; 0: it is whole
};

// The values of properties are made in the frame of the call.
BookTree bookTree(CallRecord &call, Value book);

} // namespace engine
