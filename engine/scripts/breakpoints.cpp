/*
 * Keeps the breakpoints in one shared table: a list by object and handler, whether they are armed,
 * and the listener. Setting positions or changing the state purges the handler cache, so that
 * handlers already known are looked at again. The script machine gets its positions from
 * armedBreakpoints and reports through tellBreakpoint, which calls the listener. The scripts
 * themselves aren't changed here, so CDBGETBREAKOPCODE can read the instruction from the object's
 * script.
 */
#include "engine/scripts/breakpoints.h"

#include "data/opcodes.h"
#include "data/records.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/scripts/compiled_script.h"
#include "engine/scripts/handler_cache.h"
#include "engine/scripts/object_scripts.h"
#include "engine/status.h"
#include "platform/machine.h"

#include <algorithm>

namespace engine {
namespace {

// There is one entry for each object and handler, and its positions are never empty, because
// setting none removes it. The entry owns one count of the object, taken when it is added and
// given back in removeIf, so entries must leave the table only that way.
struct HandlerBreaks {
    Value object; // counted
    uint16_t handler = 0;
    std::vector<uint16_t> positions;
};
struct BreakpointTable {
    std::vector<HandlerBreaks> handlers;
    bool isArmed = false;
    BreakpointListener listener;
};
BreakpointTable &table() {
    return platform::shared<BreakpointTable>();
}

// The result no longer holds once an entry is added or removed.
auto find(Value object, uint16_t handler) {
    return std::ranges::find_if(table().handlers, [&](const HandlerBreaks &breaks) {
        return breaks.object == object && breaks.handler == handler;
    });
}

template<class Matches>
void removeIf(Matches matches) {
    // The test runs once for each entry, so each count is given back once. It has to come before
    // the count is given back, since it looks at the object.
    std::erase_if(table().handlers, [&](const HandlerBreaks &breaks) {
        const bool goes = matches(breaks);
        if (goes) CDBDEREFVALUE(breaks.object);
        return goes;
    });
}

} // namespace

bool CDBSETHANDLERBREAKS(CallRecord &call, Value object, uint16_t handler,
                         std::span<const uint16_t> positions) {
    call.status = 0;
    HCACHEPURGE(); // a known handler is looked at again before it runs
    std::vector<HandlerBreaks> &handlers = table().handlers;
    auto found = find(object, handler);
    if (positions.empty()) {
        removeIf([&](const HandlerBreaks &breaks) {
            return breaks.object == object && breaks.handler == handler;
        });
        return true;
    }
    if (found == handlers.end()) {
        // Only a new handler can be refused: with 100 in the table, those already there can still
        // get other positions. The status stays 0, so the result alone tells of it.
        if (handlers.size() == mostHandlersWithBreaks) return false;
        handlers.push_back({CDBREFVALUE(object), handler, {}});
        // Adding may have moved the list, so the entry is looked up again.
        found = handlers.end() - 1;
    }
    found->positions.assign(positions.begin(), positions.end());
    return true;
}

std::vector<uint16_t> CDBGETHANDLERBREAKS(CallRecord &call, Value object, uint16_t handler) {
    call.status = 0;
    const auto found = find(object, handler);
    return found == table().handlers.end() ? std::vector<uint16_t>() : found->positions;
}

size_t CDBGETHANDLERBREAKCOUNT(CallRecord &call, Value object, uint16_t handler) {
    return CDBGETHANDLERBREAKS(call, object, handler).size();
}

void CDBCLEAROBJECTBREAKS(Value object) {
    removeIf([&](const HandlerBreaks &breaks) { return breaks.object == object; });
}

void dropBreakpoints(const void *object) {
    CallRecord own;
    // With an empty table no reference has to be made. Otherwise it is held until the entries are
    // gone.
    if (!table().handlers.empty()) CDBCLEAROBJECTBREAKS(Reference(ReferenceFromObject(own, object)));
}

uint8_t CDBGETBREAKOPCODE(CallRecord &call, Value object, uint16_t handler, uint16_t position) {
    const Target target(call, object);
    const std::vector<std::byte> block =
        target ? GetObjectScript(call, target.record()).compiled : std::vector<std::byte>();
    for (size_t i = 0; i < handlerCount(block); ++i) {
        const HandlerInScript found = handlerAt(block, i);
        // Positions count from the end of the handler's image: for a handler at 200, position 5 is
        // byte 205 plus the size of the image.
        const size_t at = found.offset + sizeof(data::HandlerImage) + position;
        if (found && found.hash == handler && at < block.size()) return std::to_integer<uint8_t>(block[at]);
    }
    return static_cast<uint8_t>(data::Opcode::OP_BREAKPOINT);
}

bool CDBBREAKPOINTSTATE(Breakpoints wanted) {
    // Clearing also disarms, since only arming gives true below. Disarming keeps the positions for
    // the next time.
    if (wanted == Breakpoints::clear) removeIf([](const HandlerBreaks &) { return true; });
    HCACHEPURGE();
    return table().isArmed = wanted == Breakpoints::arm;
}

void whenBreakpointIsReached(BreakpointListener listener) {
    table().listener = std::move(listener);
}

std::vector<uint16_t> armedBreakpoints(Value object, uint16_t handler) {
    const BreakpointTable &breakpoints = table();
    // Without a listener nothing is given, even when armed, so scripts run on as if there were no
    // breakpoints.
    if (!breakpoints.isArmed || breakpoints.handlers.empty() || !breakpoints.listener) return {};
    const auto found = std::ranges::find_if(breakpoints.handlers, [&](const HandlerBreaks &breaks) {
        return breaks.handler == handler && CDBSAMEVALUEP(breaks.object, object, Sameness::object);
    });
    std::vector<uint16_t> positions;
    // A copy is sorted: positions set as 9, 3 are given as 3, 9, while CDBGETHANDLERBREAKS still
    // gives them as they were set.
    if (found != breakpoints.handlers.end()) positions = found->positions;
    std::ranges::sort(positions);
    return positions;
}

void tellBreakpoint(Value object, uint16_t handler, uint16_t position) {
    // The copy lets a listener set another one while it runs, without replacing itself in the
    // middle of the call.
    const BreakpointListener listener = table().listener;
    if (listener) listener(object, handler, position);
}

} // namespace engine
