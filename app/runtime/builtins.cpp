/*
 * Builds the table that leads from the slot of a built-in routine to the adapter that answers it.
 * Slots start with functions that only record a script error; the families replace these by name,
 * and the features come last, so that a later binding wins. Each name is looked up in
 * data::builtins and the C++ signature, where there is one, compared with the row; a disagreement
 * throws while the table is built. A second list collects the adapters of chosen routines, sorted
 * by address.
 */
#include "app/runtime/builtins.h"

#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/text_chunks.h"
#include "data/builtins.h"

#include <algorithm>
#include <stdexcept>
#include <string>
#include <unordered_map>

namespace app {

// One line for each family; its file says what belongs to it.
extern const std::span<const Binding> arithmeticRoutines, arrayRoutines, commandRoutines, controlRoutines,
    descriptionRoutines, drawingRoutines, fileRoutines, financialRoutines, formatRoutines,
    handlerTextRoutines, leavingRoutines, linkingRoutines, listRoutines, mathematicalRoutines, memoryRoutines,
    objectPropertyRoutines, objectTextRoutines, operatorRoutines, questionRoutines, referenceRoutines,
    resourceRoutines, selectingRoutines, showingRoutines, sortingRoutines, systemPropertyRoutines,
    textLookRoutines, textRoutines, textRunningRoutines, userPropertyRoutines;

namespace builtin = data::builtin;

namespace {

constexpr uint16_t onlyWithMultimedia = 248;
// These slots get their own error in place of the general one. A family or a feature that binds
// one of them still takes it over.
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

// The error number is a template argument because the table holds plain function pointers, which
// can carry no state. The arguments stay unread.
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

// ---- Whether functions are as the table says ----

StackForm argumentForm(int type) {
    constexpr int firstSpecial = 1000;
    if (type < firstSpecial) return formOf(type);
    // From 1000 on only the size matters, apart from the Value; a code without a case counts as a
    // word.
    switch (type) {
    case 1000: return StackForm::value;
    case 1002:
    case 1004:
    case 1005: return StackForm::dword;
    default: return StackForm::word;
    }
}

// A chunk descriptor stands for six arguments of the table.
constexpr size_t chunkArguments = 6;
// Five words and then one item of four bytes, whatever its form: 14 bytes. A shorter list is
// refused before its sixth type is read.
bool beginsWithChunk(std::span<const int16_t> types) {
    return types.size() >= chunkArguments && sizeOf(argumentForm(types[chunkArguments - 1])) == 4 &&
           std::ranges::all_of(types.first(chunkArguments - 1),
                               [](int type) { return argumentForm(type) == StackForm::word; });
}

bool isAsListed(const data::Builtin &routine, const Signature &function) {
    constexpr uint16_t continuesElsewhere = 0x100; // answers where the code begins that is to run
    const StackForm result = routine.flags & continuesElsewhere ? StackForm::pointer : formOf(routine.result);
    std::span<const int16_t> types = routine.arguments;
    // Only counted functions need the sum: a Value and a uint16_t before a Span<uint16_t> make 6,
    // so the row must have countedBase 6 and countedStep 2. The others must have used up all the
    // listed types.
    int bytes = 0;
    for (const StackForm form : function.arguments) {
        bytes += sizeOf(form);
        // Their number may stand before counted arguments without being listed.
        if (types.empty() && function.countedBytes) continue;
        const bool isChunk = form == StackForm::chunk;
        if (isChunk ? !beginsWithChunk(types) : types.empty() || form != argumentForm(types[0])) return false;
        types = types.subspan(isChunk ? chunkArguments : 1);
    }
    // A row with callKind 0 matches no signature, whatever its types.
    if (routine.callKind == 0 || function.result != result || function.countedBytes != routine.countedStep)
        return false;
    // The first of the counted ones may be listed, too.
    return function.countedBytes ? bytes == routine.countedBase : types.empty();
}

// By their names. Who has changed a function but not its row learns of it when a program starts.
class Rows {
public:
    Rows() {
        // The keys are views of the names in data::builtins, not copies. A slot must equal the
        // index of its row, since slotOf reads the row by it. Of two rows with the same name the
        // first would stay.
        for (const data::Builtin &routine : data::builtins) slots_.emplace(routine.name, routine.slot);
    }
    uint16_t slotOf(const Binding &binding) const {
        const auto found = slots_.find(binding.name);
        const Signature *const signature = binding.routine.signature;
        // A binding without a signature is found by its name alone; its types aren't compared.
        if (found == slots_.end() || (signature && !isAsListed(data::builtins[found->second], *signature)))
            throw std::logic_error("The function bound to \"" + std::string(binding.name) +
                                   "\" has other types in data/builtins.tsv, or none.");
        return found->second;
    }

private:
    std::unordered_map<std::string_view, uint16_t> slots_;
};

} // namespace

std::vector<Adapter *> routineTable(std::span<const Feature *const> features) {
    std::vector<Adapter *> table(std::size(data::builtins), refuse<errorNumber::notInRuntimeVersion>);
    for (const uint16_t slot : onlyInMultimedia) table[slot] = refuse<onlyWithMultimedia>;
    // Relies on the animation slots standing in one run between these two names, with no other
    // routine among them.
    for (uint16_t slot = builtin::anxGetProperty; slot <= builtin::anxErrorString; ++slot)
        table[slot] = refuseAnimation;
    const Rows rows;
    const auto add = [&](std::span<const Binding> family) {
        for (const Binding &binding : family) table[rows.slotOf(binding)] = binding.routine.adapter;
    };
    // A new family has to be named here as well as in the declaration above; otherwise its slots
    // go on refusing, and nothing reports it.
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
    constexpr std::string_view showing[] = {"show", "hide", "moveTo", "moveBy"};
    std::vector<Adapter *> routines;
    // A family belongs here only if all its functions keep the promise in the header. Where just
    // some do, they are picked by name, as from showingRoutines below.
    for (const auto family :
         {arithmeticRoutines, arrayRoutines, formatRoutines, listRoutines, mathematicalRoutines,
          objectPropertyRoutines, objectTextRoutines, operatorRoutines, referenceRoutines, textLookRoutines,
          textRoutines, userPropertyRoutines})
        for (const Binding &binding : family) routines.push_back(binding.routine.adapter);
    routines.push_back(itemCountOfValue);
    routines.insert(routines.end(), std::begin(chunksOfValues), std::end(chunksOfValues));
    for (const Binding &binding : showingRoutines)
        if (std::ranges::find(showing, binding.name) != std::end(showing))
            routines.push_back(binding.routine.adapter);
    // std::ranges::sort orders even pointers to unrelated functions consistently, which a plain <
    // doesn't promise. An adapter that was added twice stays in twice.
    std::ranges::sort(routines);
    return routines;
}

} // namespace app
