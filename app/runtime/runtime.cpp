#include "app/runtime/runtime.h"

#include "app/runtime/compiler_binding.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/shell.h"
#include "engine/values/conversion.h"
#include "platform/fonts.h"
#include "utilities/texts.h"

#include <algorithm>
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

// Plain letters of ten points, as every display has them.
engine::TextDefaults firstDefaults() {
    constexpr uint8_t scalable = 6, ofDifferentWidths = 1;
    engine::TextDefaults text;
    text.font.face = "Arial";
    text.font.height = -200;
    text.font.pitchAndFamily = platform::FF_SWISS | scalable | ofDifferentWidths;
    return text;
}

} // namespace

Runtime::Runtime(Shell &shell, HandlerSource &handlers, std::span<const Feature *const> features)
    : space(&platform::farSpace()), stack(newStack(*space)), shell(shell), handlers(handlers),
      features(features), machine(std::make_unique<Machine>(*this)) {
    call.heap = engine::HEAPREGISTER(this);
    if (!call.heap) {
        space->release(space->addressOf(stack));
        throw std::bad_alloc();
    }
    call.settings = &settings;
    drawing.text = firstDefaults();
    constexpr uint16_t buttonCaption = 5751;
    drawing.caption = *utilities::LOADRESSTR(buttonCaption);
    setEvaluationStack(*call.heap, space->addressOf(stack));
}

Runtime::~Runtime() {
    systemBooks.leave(*this);
    UnloadCompiler();
    engine::HEAPDEREGISTER(call.heap);
    space->release(space->addressOf(stack));
}

bool Runtime::keepGlobal(Value &kept, Value value) {
    if (value == kept) return true;
    const engine::ProtectedSection section(*call.heap);
    const Value copy = copyOf(call, 0, value);
    if (!copy) return false;
    release(std::exchange(kept, copy));
    return true;
}

void Runtime::release(Value value) {
    if (!value.isHeapValue()) return;
    released_.push_back(value);
    constexpr size_t many = 256;
    if (released_.size() >= many) freeReleased();
}

void Runtime::freeReleased() {
    const std::vector<uint32_t> held = machine->heldWords();
    std::erase_if(released_, [&](Value value) {
        if (std::ranges::binary_search(held, value.word)) return false;
        VALUEFREE(call, value);
        return true;
    });
}

void Runtime::collect() {
    machine->collect();
}

void Runtime::collectWhenIdle() {
    constexpr size_t many = 32 << 10;
    if (machine->running() || growthOfFrame0(*call.heap) < many) return;
    released_.clear(); // nobody holds them now
    variables.mark(*this);
    VALUEMARK(*call.heap, 0, errors.text);
    VALUEMARK(*call.heap, 0, systemBooks.names);
    HEAPSWEEPFRAME(*call.heap, 0);
}

} // namespace app
