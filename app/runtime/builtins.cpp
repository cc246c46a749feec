#include "app/runtime/builtins.h"

#include <array>

namespace app {

// One line for each family; its file says what belongs to it.
extern const std::span<const Binding> arithmeticRoutines, arrayRoutines, commandRoutines, drawingRoutines,
    fileRoutines, financialRoutines, formatRoutines, leavingRoutines, listRoutines, mathematicalRoutines,
    memoryRoutines, objectPropertyRoutines, objectTextRoutines, operatorRoutines, questionRoutines,
    referenceRoutines, screenRoutines, selectingRoutines, showingRoutines, systemPropertyRoutines,
    textLookRoutines, textRoutines, textRunningRoutines, userPropertyRoutines;

namespace {

uint32_t unavailable(Runtime &runtime, const std::byte *, unsigned) {
    engine::CDBSETPLERR(runtime.call, 8274);
    return engine::nullValue.word;
}

const auto table = [] {
    std::array<Adapter *, std::size(data::builtins)> table;
    table.fill(unavailable);
    for (const auto family :
         {arithmeticRoutines, arrayRoutines,        commandRoutines,     drawingRoutines,
          fileRoutines,       financialRoutines,    formatRoutines,      leavingRoutines,
          listRoutines,       mathematicalRoutines, memoryRoutines,      objectPropertyRoutines,
          objectTextRoutines, operatorRoutines,     questionRoutines,    referenceRoutines,
          screenRoutines,     selectingRoutines,    showingRoutines,     systemPropertyRoutines,
          textLookRoutines,   textRoutines,         textRunningRoutines, userPropertyRoutines})
        for (const Binding &routine : family) table[routine.slot] = routine.adapter;
    return table;
}();

} // namespace

Adapter *builtinRoutine(uint16_t slot) {
    return slot < table.size() ? table[slot] : unavailable;
}

} // namespace app
