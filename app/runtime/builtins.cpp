#include "app/runtime/builtins.h"
#include "app/runtime/error_numbers.h"

#include <array>

namespace app {

// One line for each family; its file says what belongs to it.
extern const std::span<const Binding> arithmeticRoutines, arrayRoutines, commandRoutines, drawingRoutines,
    fileRoutines, financialRoutines, formatRoutines, leavingRoutines, listRoutines, mathematicalRoutines,
    memoryRoutines, objectPropertyRoutines, objectTextRoutines, operatorRoutines, questionRoutines,
    referenceRoutines, screenRoutines, selectingRoutines, showingRoutines, sortingRoutines,
    systemPropertyRoutines, textLookRoutines, textRoutines, textRunningRoutines, userPropertyRoutines;

namespace {

constexpr uint16_t onlyWithMultimedia = 248;

template<uint16_t error>
uint32_t refuse(Runtime &runtime, const std::byte *, unsigned) {
    engine::CDBSETPLERR(runtime.call, error);
    return engine::nullValue.word;
}

const auto table = [] {
    std::array<Adapter *, std::size(data::builtins)> table;
    table.fill(refuse<errorNumber::notInRuntimeVersion>);
    for (const uint16_t slot : {builtin::installFontResource, builtin::clip, builtin::mmYield})
        table[slot] = refuse<onlyWithMultimedia>;
    for (const auto family :
         {arithmeticRoutines,     arrayRoutines,        commandRoutines,  drawingRoutines,
          fileRoutines,           financialRoutines,    formatRoutines,   leavingRoutines,
          listRoutines,           mathematicalRoutines, memoryRoutines,   objectPropertyRoutines,
          objectTextRoutines,     operatorRoutines,     questionRoutines, referenceRoutines,
          screenRoutines,         selectingRoutines,    showingRoutines,  sortingRoutines,
          systemPropertyRoutines, textLookRoutines,     textRoutines,     textRunningRoutines,
          userPropertyRoutines})
        for (const Binding &routine : family) table[routine.slot] = routine.adapter;
    return table;
}();

} // namespace

Adapter *builtinRoutine(uint16_t slot) {
    return slot < table.size() ? table[slot] : refuse<errorNumber::notInRuntimeVersion>;
}

} // namespace app
