// What other programs of this machine ask for by messages: running statements, and the value of an
// expression. They name texts and records by far addresses; one that leads nowhere answers 0, as every
// failure does.
#pragma once

#include "engine/call_record.h"
#include "engine/values/value.h"
#include "platform/far_space.h"

#include <cstdint>
#include <optional>
#include <string>

namespace app {

struct Runtime;

// `goesOn`: a script error is kept for scripts to read and shows no box.

// 1: the statements have run to their end.
int ExecuteRequest(Runtime &runtime, bool goesOn, platform::FarAddress statements);

// The record of a question, 12 bytes without gaps:
//
//   0   far address of the expression
//   4   form of the answer: 0 char, 1 byte, 2 int, 3 word, 4 long, 5 dword, 6 float, 7 double, 8 pointer,
//       9 text; 10 and above: none is wanted
//   6   far address where the answer goes
//   10  its room there; only for a text, which is cut to it and ends with a NUL
int EvaluateRequest(Runtime &runtime, bool goesOn, platform::FarAddress question);

// The bytes of a value in one of these forms; nothing, with the error recorded, when it has none.
std::optional<std::string> ValueToCType(engine::CallRecord &call, engine::Value value, uint16_t form);

} // namespace app
