// What the interpreter shares with the operators of the script language.
#pragma once

#include "engine/call_record.h"
#include "engine/values/value.h"

#include <compare>

namespace app {

// The order of two values to an author: by their numbers when both are or read as numbers, else by their
// texts. Unordered, with the error recorded: one of them has no text.
std::partial_ordering orderOf(engine::CallRecord &call, engine::Value a, engine::Value b);

} // namespace app
