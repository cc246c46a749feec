#include "app/runtime/machine/stack_forms.h"

#include "engine/values/strings.h"

namespace app {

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
    return runtime.space->resolveText(address);
}

} // namespace app
