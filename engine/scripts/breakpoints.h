// Breakpoints: where a debugger wants scripts to stop. They are kept for it by object and handler, as offsets
// into the handler's byte code. While they are armed, who has asked for it is told whenever a script reaches
// one; the script goes on when that has returned. A handler that runs already learns of new ones when it is
// called again.
//
// A handler is named by the hash of its name and kind. Breakpoints go with the script that has them.
#pragma once

#include "engine/call_record.h"
#include "platform/callback.h"

#include <cstdint>
#include <span>
#include <vector>

namespace engine {

inline constexpr size_t mostHandlersWithBreaks = 100;

// No positions: none any more. False: too many handlers have some.
bool CDBSETHANDLERBREAKS(CallRecord &call, Value object, uint16_t handler,
                         std::span<const uint16_t> positions);
std::vector<uint16_t> CDBGETHANDLERBREAKS(CallRecord &call, Value object, uint16_t handler);
size_t CDBGETHANDLERBREAKCOUNT(CallRecord &call, Value object, uint16_t handler);
void CDBCLEAROBJECTBREAKS(Value object);
void dropBreakpoints(const void *object); // the same for a locked record
// The instruction at a position, without breakpoints; that of a breakpoint when there is no such handler.
uint8_t CDBGETBREAKOPCODE(CallRecord &call, Value object, uint16_t handler, uint16_t position);

// One for all: a new listener takes the place of the old.
using BreakpointListener = platform::Callback<void(Value object, uint16_t handler, uint16_t position)>;
void whenBreakpointIsReached(BreakpointListener listener);

enum class Breakpoints : uint8_t { clear, arm, disarm };
bool CDBBREAKPOINTSTATE(Breakpoints wanted); // whether they are armed now

// ---- For the script machine ----

std::vector<uint16_t> armedBreakpoints(Value object, uint16_t handler); // in their order in the code
void tellBreakpoint(Value object, uint16_t handler, uint16_t position);

} // namespace engine
