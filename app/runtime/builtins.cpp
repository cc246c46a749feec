#include "app/runtime/builtins.h"

#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/text_chunks.h"

#include <algorithm>

namespace app {

// One line for each family; its file says what belongs to it.
extern const std::span<const Binding> arithmeticRoutines, arrayRoutines, commandRoutines, controlRoutines,
    descriptionRoutines, drawingRoutines, fileRoutines, financialRoutines, formatRoutines,
    handlerTextRoutines, leavingRoutines, linkingRoutines, listRoutines, mathematicalRoutines, memoryRoutines,
    objectPropertyRoutines, objectTextRoutines, operatorRoutines, questionRoutines, referenceRoutines,
    resourceRoutines, selectingRoutines, showingRoutines, sortingRoutines, systemPropertyRoutines,
    textLookRoutines, textRoutines, textRunningRoutines, userPropertyRoutines;

namespace {

constexpr uint16_t onlyWithMultimedia = 248;
constexpr uint16_t onlyInMultimedia[] = {
    builtin::installFontResource,
    builtin::clip,
    builtin::mmYield,
    builtin::mmOpen,
    builtin::mmClose,
    builtin::mmSeek,
    builtin::mmStep,
    builtin::mmPlay,
    builtin::mmResume,
    builtin::mmStop,
    builtin::mmRewind,
    builtin::mmPause,
    builtin::mmCue,
    builtin::mmShow,
    builtin::mmHide,
    builtin::callMCI,
    builtin::ImageCommand,
    builtin::MixerCommand,
    builtin::TimerCapability,
    builtin::TimerStart,
    builtin::TimerStop,
    builtin::importPhoto,
    builtin::mmViewerCreate,
    builtin::mmViewerDestroy,
};

template<uint16_t error>
uint32_t refuse(Runtime &runtime, const std::byte *, unsigned) {
    engine::CDBSETPLERR(runtime.call, error);
    return engine::nullValue.word;
}

// Animation belongs to a library that doesn't come with the system.
uint32_t refuseAnimation(Runtime &runtime, const std::byte *, unsigned) {
    engine::CDBSETPLERR(runtime.call, errorNumber::cannotLoad, std::string_view("QV40ANX.QVX"));
    return engine::nullValue.word;
}

} // namespace

std::vector<Adapter *> routineTable(std::span<const Feature *const> features) {
    std::vector<Adapter *> table(std::size(data::builtins), refuse<errorNumber::notInRuntimeVersion>);
    for (const uint16_t slot : onlyInMultimedia) table[slot] = refuse<onlyWithMultimedia>;
    for (uint16_t slot = builtin::anxGetProperty; slot <= builtin::anxErrorString; ++slot)
        table[slot] = refuseAnimation;
    const auto add = [&](std::span<const Binding> family) {
        for (const Binding &routine : family) table[routine.slot] = routine.adapter;
    };
    for (const auto family :
         {arithmeticRoutines, arrayRoutines,        commandRoutines,     drawingRoutines,
          fileRoutines,       financialRoutines,    formatRoutines,      leavingRoutines,
          listRoutines,       mathematicalRoutines, memoryRoutines,      objectPropertyRoutines,
          objectTextRoutines, operatorRoutines,     questionRoutines,    referenceRoutines,
          selectingRoutines,  showingRoutines,      sortingRoutines,     systemPropertyRoutines,
          textLookRoutines,   textRoutines,         textRunningRoutines, userPropertyRoutines,
          resourceRoutines,   controlRoutines,      descriptionRoutines, handlerTextRoutines,
          linkingRoutines})
        add(family);
    for (const Feature *const feature : features) add(feature->routines);
    return table;
}

std::vector<Adapter *> routinesThatOnlyChange() {
    constexpr uint16_t showing[] = {builtin::show, builtin::hide, builtin::moveTo, builtin::moveBy};
    std::vector<Adapter *> routines;
    for (const auto family :
         {arithmeticRoutines, arrayRoutines, formatRoutines, listRoutines, mathematicalRoutines,
          objectPropertyRoutines, objectTextRoutines, operatorRoutines, referenceRoutines, textLookRoutines,
          textRoutines, userPropertyRoutines})
        for (const Binding &routine : family) routines.push_back(routine.adapter);
    routines.push_back(itemCountOfValue);
    routines.insert(routines.end(), std::begin(chunksOfValues), std::end(chunksOfValues));
    for (const Binding &routine : showingRoutines)
        if (std::ranges::find(showing, routine.slot) != std::end(showing))
            routines.push_back(routine.adapter);
    std::ranges::sort(routines);
    return routines;
}

} // namespace app
