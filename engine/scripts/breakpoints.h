// Breakpoints: where a debugger wants scripts to stop. They are kept for it by object and handler, as offsets
// into the handler's byte code. Nobody in this system is told when one is reached, so scripts run past them.
//
// A handler is named by the hash of its name and kind. Breakpoints go with the script that has them.
#pragma once

#include "engine/call_record.h"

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

enum class Breakpoints : uint8_t { clear, arm, disarm };
bool CDBBREAKPOINTSTATE(Breakpoints wanted); // whether they are armed now

} // namespace engine
