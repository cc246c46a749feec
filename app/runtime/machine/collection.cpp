// Which script values are still needed. This is the only place that tells it: C++ code may hold values as
// long as it runs, since nothing is collected until the machine goes on with the next step of a script.
#include "app/runtime/machine/machine_inside.h"

namespace app {

// Marks what the newest handlers hold, down to the one given. Values lie there among plain numbers, and raw
// texts are addresses somewhere inside of values.
void Machine::markHeld(uint16_t frame, const Activation &oldest) const {
    const auto markWords = [&](const std::byte *from, const std::byte *end) {
        for (; from + 4 <= end; from += 2) markWord(*runtime_.call.heap, frame, get<uint32_t>(from));
    };
    const unsigned arguments = std::max<unsigned>(oldest.argumentBytes, oldest.handler->parameterBytes);
    markWords(top_->frame - top_->code->room, oldest.frame + linkBytes + arguments);
    for (const Activation *handler = &oldest; handler <= top_; ++handler)
        if (handler->texts)
            markWords(handler->texts->storage.data(),
                      handler->texts->storage.data() + handler->texts->storage.size());
    for (const engine::Value value : systemValues) VALUEMARK(*runtime_.call.heap, frame, value);
}

void Machine::collect() {
    engine::ScriptHeap &heap = *runtime_.call.heap;
    beginCollection(heap);
    // A handler that was entered from C++ code ends the search: that code may hold values of those below.
    for (const Activation *handler = top_;; --handler) {
        if (hasGrownMuch(heap, handler->heapFrame)) {
            markHeld(handler->heapFrame, *handler);
            HEAPSWEEPFRAME(heap, handler->heapFrame);
        }
        if (!handler->caller) break;
    }
    if (hasGrownMuch(heap, 0)) collectGlobals();
}

void Machine::collectGlobals() {
    engine::ScriptHeap &heap = *runtime_.call.heap;
    if (running()) markHeld(0, activations_[1]);
    runtime_.variables.mark(heap);
    VALUEMARK(heap, 0, runtime_.errors.text);
    VALUEMARK(heap, 0, runtime_.systemBooks.names);
    HEAPSWEEPFRAME(heap, 0);
}

void Machine::collectWhenIdle() {
    constexpr size_t many = 32 << 10;
    if (!running() && growthOf(*runtime_.call.heap, 0) > many) collectGlobals();
}

} // namespace app
