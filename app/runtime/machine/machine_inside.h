// What the files share in which the functions of Machine stand. Nobody else includes it.
#pragma once

#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/machine/raw_values.h"
#include "app/runtime/runtime.h"
#include "app/runtime/shell.h"
#include "compiler/compiler.h"
#include "engine/values/objects.h"

namespace app {

inline constexpr int32_t linkBytes = 8; // between the frame base and the first argument
inline constexpr int32_t valueBytes = 4;

// The texts that `execute` and `evaluate` have run in one frame. Their variables stay for the next text.
struct TextsInFrame {
    struct Running {
        engine::CodePointer script;
        std::unique_ptr<DecodedHandler> code;
        const Cell *host; // the jump by which the run came here, in the code around it
    };

    compiler::SuspendedHandler handler;
    std::vector<std::byte> storage; // the block beside the frame
    std::vector<Running> running;   // the innermost last
};

// From any thread: the running script soon calls heedUser.
void interruptScripts();
// What stands in the code at a breakpoint: a call of this routine.
Adapter reachBreakpoint;

[[gnu::always_inline]] inline bool Machine::enter(const DecodedHandler &handler, std::byte *arguments,
                                                  unsigned bytes, const Cell *caller) {
    engine::CallRecord &call = runtime_.call;
    std::byte *frame = arguments - linkBytes;
    if (bytes < handler.parameterBytes) {
        // What the caller has not given is null. It lies above the other arguments.
        frame -= handler.parameterBytes - bytes;
        std::memmove(frame + linkBytes, arguments, bytes);
        for (unsigned at = bytes; at < handler.parameterBytes; at += valueBytes)
            put(frame + linkBytes + at, engine::nullValue);
    }
    if (frame - runtime_.stack < handler.neededRoom) [[unlikely]]
        return refuseCall(errorNumber::tooDeeplyNested);
    if (!HEAPCREATEFRAME(*call.heap, handler.start, handler.image, 0)) [[unlikely]]
        return refuseCall(newestFrame(*call.heap) + 1 == engine::mostFrames ? errorNumber::tooDeeplyNested
                                                                            : engine::errorNumber::noMemory);
    call.frame = newestFrame(*call.heap);
    // Statements that fail leave some of it as it is, the end of a loop for example.
    if (handler.frameBytes)
        std::memset(frame - handler.frameBytes, 0, static_cast<size_t>(handler.frameBytes));
    Activation &made = *++top_;
    made.heapFrame = call.frame;
    made.handler = made.code = &handler;
    made.frame = frame;
    made.caller = caller;
    made.argumentBytes = static_cast<uint16_t>(bytes);
    made.origin = Origin::script;
    return true;
}

[[gnu::always_inline]] inline engine::Value Machine::leave(engine::Value answer) {
    engine::CallRecord &call = runtime_.call;
    if (top_->texts) [[unlikely]]
        top_->texts.reset();
    if (answer.isHeapValue() || answer.type() == engine::valueType::handlerText ||
        answer.type() == engine::valueType::handlerReal) {
        answer = releaseFrameKeeping(call, sound(runtime_, answer));
        return answer ? answer : engine::nullValue;
    }
    HEAPRELEASEFRAME(*call.heap);
    call.frame = newestFrame(*call.heap);
    return answer;
}

inline engine::Value Machine::referenceBehind(engine::Value value) const {
    if (!value.isObject()) return value;
    value = sound(runtime_, value);
    return value.isObject() ? referenceOf(runtime_.call, value) : value;
}

// Handlers that need it keep it in their frame, below the object whose script they stand in.
inline engine::Value Machine::targetOf(const Activation &handler) const {
    const int place = handler.handler->selfPlace;
    return place ? referenceBehind(get<engine::Value>(handler.frame + place - valueBytes))
                 : systemValues[systemValue::target];
}

inline engine::Value Machine::systemValueAt(int index) const {
    switch (index) {
    case systemValue::book: return runtime_.call.book;
    case systemValue::background: return runtime_.call.background;
    case systemValue::page: return runtime_.call.page;
    case systemValue::window:
    case systemValue::context: return runtime_.shell.currentViewer();
    default: return systemValues[index];
    }
}

inline void Machine::setSystemValue(int index, engine::Value value) {
    if (systemValues[index] != value) changeSystemValue(index, value);
}

} // namespace app
