#include "app/runtime/machine/stack_forms.h"

#include "app/runtime/machine/machine.h"
#include "app/runtime/runtime.h"
#include "engine/values/strings.h"

namespace app {

namespace {

// The evaluation stack grows down. What lies below the running handler belongs to nobody any more.
bool isLeftOnStack(const Runtime &runtime, const std::byte *at) {
    if (at < runtime.stack || at >= runtime.stack + 0x10000) return false;
    const Activation *const running = runtime.machine->running();
    return !running || at < running->frame - running->code->room;
}

} // namespace

std::string_view textAt(const Runtime &runtime, platform::FarAddress address) {
    if (!address) return {};
    // The datum of a text value begins with the length.
    constexpr uint32_t lengthSize = offsetof(engine::TextDatum, characters);
    const std::byte *const datum = runtime.space->pointer(address) - lengthSize;
    const int64_t place = datum - runtime.call.heap->base;
    if (place > 0 && place <= engine::Value::payloadMask) {
        const engine::Value text(engine::valueType::string, static_cast<uint32_t>(place));
        if (engine::HeapCheckValue(*runtime.call.heap, text)) return engine::textOf(runtime.call, text);
    }
    return isLeftOnStack(runtime, runtime.space->pointer(address)) ? std::string_view()
                                                                   : runtime.space->resolveText(address);
}

} // namespace app
