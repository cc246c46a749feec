#include "app/runtime/runtime.h"

#include "app/runtime/compiler_binding.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/shell.h"
#include "engine/values/conversion.h"
#include "platform/fonts.h"
#include "utilities/texts.h"

#include <new>

namespace app {

using engine::Value;

namespace {

constexpr uint32_t stackBytes = 0x10000, roomBehind = 16;

std::byte *newStack(platform::FarSpace &space) {
    const platform::FarAddress address =
        space.allocate(platform::SelectorKind::stack, stackBytes + roomBehind);
    if (!address) throw std::bad_alloc();
    return space.pointer(address);
}

// Plain letters of ten points, as every display has them, two pixels away from the border of their field.
engine::TextDefaults firstDefaults() {
    constexpr uint8_t scalable = 6, ofDifferentWidths = 1;
    engine::TextDefaults text;
    text.font.face = "Arial";
    text.font.height = -200;
    text.font.pitchAndFamily = platform::FF_SWISS | scalable | ofDifferentWidths;
    constexpr int16_t margin = 30;
    text.paragraph.firstIndent = text.paragraph.leftIndent = text.paragraph.rightIndent = margin;
    return text;
}

} // namespace

Runtime::Runtime(Shell &shell, HandlerSource &handlers, std::span<const Feature *const> features)
    : space(&platform::farSpace()), stack(newStack(*space)), shell(shell), handlers(handlers),
      features(features), machine(std::make_unique<Machine>(*this)) {
    call.heap = engine::HEAPREGISTER();
    if (!call.heap) {
        space->release(space->addressOf(stack));
        throw std::bad_alloc();
    }
    // For what C++ code makes while no handler runs. In frame 0 lies only what keepGlobal has put there.
    HEAPCREATEFRAME(*call.heap, {}, nullptr, 0);
    call.frame = newestFrame(*call.heap);
    call.settings = &settings;
    drawing.text = firstDefaults();
    constexpr uint16_t buttonCaption = 5751;
    drawing.caption = *utilities::LOADRESSTR(buttonCaption);
    setEvaluationStack(*call.heap, space->addressOf(stack));
}

Runtime::~Runtime() {
    UnloadCompiler();
    engine::HEAPDEREGISTER(call.heap);
    space->release(space->addressOf(stack));
}

bool Runtime::keepGlobal(Value &kept, Value value) {
    if (value == kept) return true;
    const Value copy = copyOf(call, 0, value);
    if (copy) kept = copy;
    return static_cast<bool>(copy);
}

} // namespace app
