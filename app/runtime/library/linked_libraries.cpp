/*
 * Loads libraries for scripts, works out from compiled call instructions how their functions are
 * called, and calls them by the names that scripts give. One list of libraries and one map of
 * functions carry everything: linking fills both, unlinking takes entries out again, and a call
 * looks only in the map. The routines for scripts at the end measure a declaration in the script's
 * memory, copy it and hand the copy to the class. The list holds one reference to each module,
 * however often it was linked, and gives it back when the last link goes or the object dies.
 */
#include "app/runtime/library/linked_libraries.h"
#include "app/runtime/error_numbers.h"

#include "app/runtime/builtin.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/machine/raw_values.h"
#include "app/runtime/runtime.h"
#include "data/byte_code.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/strings.h"
#include "platform/format.h"
#include "platform/script_messages.h"
#include "utilities/texts.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <functional>
#include <ranges>

namespace app {

using engine::CDBSETPLERR;
using engine::Value;
using platform::Entry, platform::Module;
using utilities::LOADRESSTR;

namespace {

constexpr uint16_t cannotLink = 8327;
constexpr uint16_t notLoaded = 8168, noOrdinal = 8170; // texts

// As it lies in the code of the script that links.
struct StoredFunction {
    data::Stored<uint16_t> exported; // offset of the name in the library; without bit 15 the ordinal counts
    data::Stored<uint16_t> name;     // offset of the one for scripts
    data::Stored<uint16_t> ordinal, call;
    uint8_t callLength, addressPlace;
};
// Entries are copied out byte for byte and found at 2 + i * 10, so padding between the members
// would shift what is read.
static_assert(sizeof(StoredFunction) == 10);

// The text ends at its zero byte or at the end of the declaration, so one without a zero can't run
// past it. An offset beyond the end gives an empty text. The view points into the declaration and
// must not outlive it.
std::string_view textIn(std::span<const uint8_t> declaration, size_t at) {
    if (at >= declaration.size()) return {};
    const auto rest = declaration.subspan(at);
    const auto end = std::ranges::find(rest, 0);
    return {reinterpret_cast<const char *>(rest.data()), static_cast<size_t>(end - rest.begin())};
}

// The system's own libraries are always there, and never freed.
bool isSystem(Module module) {
    static constexpr const char *names[] = {"USER", "GDI", "KERNEL"};
    return std::ranges::any_of(names,
                               [&](const char *name) { return platform::GetModuleHandle(name) == module; });
}
// A null module means failure. For a library that is not the system's, the caller now owns one
// reference and owes one release().
Module load(std::string_view name) {
    const Module there = platform::GetModuleHandle(name);
    if (there && isSystem(there)) return there;
    const Module loaded = name.empty() ? Module() : platform::LoadLibrary(name);
    // LoadLibrary reports failure as a number below the lowest module, so such a number must not
    // be kept as one.
    return loaded.number() < platform::lowestModule ? Module() : loaded;
}
// The counterpart of load(), which took no reference to a system library, so none is given back
// here.
void release(Module module) {
    if (!isSystem(module)) platform::FreeLibrary(module);
}

} // namespace

// One release for each library is enough, whatever its count of links, because link() gives back
// the extra reference of a repeated link at once.
LinkedLibraries::~LinkedLibraries() {
    for (const Library &library : libraries_) release(library.module);
}

// Compares modules, not names, so two spellings that load the same module find the same entry.
// Loading is only the way to learn the module; the list's own reference keeps a linked one in
// memory after the release. The pointer leads into libraries_ and is void once an entry is
// inserted or erased.
LinkedLibraries::Library *LinkedLibraries::find(std::string_view name) {
    const Module module = load(name);
    if (module) release(module);
    const auto found = std::ranges::find(libraries_, module, &Library::module);
    return module && found != libraries_.end() ? &*found : nullptr;
}

// The instructions of a call: push each argument and convert it, call, convert the result.
std::optional<LinkedLibraries::Function> LinkedLibraries::read(std::span<const uint8_t> call) {
    using data::Opcode;
    // One OP_VALUE_TO_RAW, then OP_CALL_LINKED_WORD, OP_RAW16_TO_VALUE and OP_END give a function
    // with one argument and Result::word.
    Function function;
    bool isCalled = false;
    for (data::CodeStep step = data::stepAt(call, 0); step; step = data::stepAt(call, step.next)) {
        const auto type = static_cast<engine::TypeCode>(step.operands[0]);
        const auto answers = [&](Result result) {
            function.result = result;
            function.type = type;
        };
        switch (step.opcode()) {
        // The order of these instructions is the order of the arguments; call() pairs them with
        // the script's values by index.
        case Opcode::OP_VALUE_TO_RAW: function.arguments.push_back(type); break;
        case Opcode::OP_CALL_LINKED_WORD:
        case Opcode::OP_CALL_LINKED_DWORD: isCalled = true; break;
        case Opcode::OP_RAW8_TO_VALUE: answers(Result::byte); break;
        case Opcode::OP_RAW16_TO_VALUE: answers(Result::word); break;
        case Opcode::OP_RAW32_TO_VALUE: answers(Result::dword); break;
        case Opcode::OP_FLOAT_TO_VALUE: answers(Result::float_); break;
        case Opcode::OP_DOUBLE_TO_VALUE: answers(Result::double_); break;
        case Opcode::OP_HANDLE_TO_STRING: answers(Result::text); break;
        case Opcode::OP_END: return isCalled ? std::optional(std::move(function)) : std::nullopt;
        // Other instructions say nothing about types. Without a conversion after the call, the
        // result stays Result::none.
        default: break;
        }
    }
    // The instructions stopped before an OP_END, so the description may be cut off and is refused.
    return std::nullopt;
}

// The declaration begins with the count of entries, followed by the entries; names and calls lie
// at offsets from its start. The library is entered and counted before the entries are read, so
// even after a faulty entry it needs an unlink.
void LinkedLibraries::link(Runtime &runtime, std::string_view name, std::span<const uint8_t> declaration) {
    engine::CallRecord &call = runtime.call;
    const Module module = load(name);
    if (!module) return CDBSETPLERR(call, errorNumber::cannotLoad, name);
    // If the module is in the list already, load() has taken a second reference, which is given
    // back below. A new entry keeps the reference from load().
    auto library = std::ranges::find(libraries_, module, &Library::module);
    if (library == libraries_.end())
        library = libraries_.insert(library, {module});
    else
        release(module);
    // Two links of one library need two unlinks before it goes.
    ++library->links;

    // The low byte comes first: 3, 0 means three entries. With fewer than two bytes the library is
    // linked without functions.
    const size_t count = declaration.size() < 2 ? 0 : declaration[0] | declaration[1] << 8;
    for (size_t i = 0; i < count; ++i) {
        // The entry with i = 2 starts at 22 and needs a declaration of at least 32 bytes.
        const size_t at = 2 + i * sizeof(StoredFunction);
        if (at + sizeof(StoredFunction) > declaration.size()) return CDBSETPLERR(call, cannotLink, name);
        StoredFunction stored;
        std::memcpy(&stored, &declaration[at], sizeof stored);
        // 0x8012 means a name at offset 0x12; 0x0012 has the bit clear, so the function is looked
        // up by its ordinal.
        constexpr uint16_t byName = 0x8000;
        const std::string_view exported = textIn(declaration, stored.exported & ~byName),
                               known = textIn(declaration, stored.name);
        const bool isNamed = stored.exported & byName;
        const Entry *const entry =
            isNamed ? GetProcAddress(module, exported) : GetProcAddress(module, uint16_t{stored.ordinal});
        if (!entry) {
            const std::string file = platform::GetModuleFileName(module);
            return CDBSETPLERR(
                call, errorNumber::inOtherWords,
                isNamed ? platform::wsprintf(*LOADRESSTR(errorNumber::noSuchFunction), exported, file)
                        : platform::wsprintf(*LOADRESSTR(noOrdinal), int{stored.ordinal}, file));
        }
        // Added in full width: 65530 + 200 is 65730 and can't wrap round to a small offset that
        // seems to fit.
        const bool fits = size_t{stored.call} + stored.callLength <= declaration.size();
        std::optional<Function> function =
            fits ? read(declaration.subspan(stored.call, stored.callLength)) : std::nullopt;
        // A name offset beyond the declaration ends here too, since textIn() makes an empty text
        // of it.
        if (!function || known.empty()) return CDBSETPLERR(call, cannotLink, known);
        function->library = module;
        function->entry = entry;
        // Counts across all libraries and never goes back, so functionsOf() can sort by it.
        function->number = ++lastNumber_;
        // The map ignores case, so "F" replaces "f", and the key keeps its first spelling. A name
        // linked twice has 1 + 1 = 2 uses, even if the earlier function came from another library.
        const auto [place, isNew] = functions_.try_emplace(std::string(known));
        if (!isNew) function->uses += place->second.uses; // the newest declaration of a name counts
        place->second = std::move(*function);
    }
}

void LinkedLibraries::unlink(Runtime &runtime, std::string_view name) {
    Library *const library = find(name);
    if (!library) {
        // Only the text is kept for the script to look at, while the other unlink() sets an error.
        const std::string text = platform::wsprintf(*LOADRESSTR(notLoaded), name);
        runtime.keepGlobal(runtime.errors.text, TextToValue(runtime.call, text));
        return;
    }
    if (--library->links > 0) return;
    // Kept in a variable, because erasing the entry makes `library` void. The functions go before
    // the module is released, as their entries belong to it.
    const Module module = library->module;
    std::erase_if(functions_, [&](const auto &each) { return each.second.library == module; });
    libraries_.erase(libraries_.begin() + (library - libraries_.data()));
    release(module);
}

// Stops at the first name that doesn't fit; those before it stay unlinked. The library itself
// remains linked, even without functions.
void LinkedLibraries::unlink(Runtime &runtime, std::span<const std::string> names, std::string_view name) {
    const Library *const library = find(name);
    if (!library) return CDBSETPLERR(runtime.call, notLoaded, name);
    for (const std::string &each : names) {
        const auto function = functions_.find(each);
        // Another library may have a function of that name.
        if (function == functions_.end() || function->second.library != library->module)
            return CDBSETPLERR(runtime.call, errorNumber::inOtherWords,
                               platform::wsprintf(*LOADRESSTR(errorNumber::noSuchFunction), each, name));
        // link() adds up the uses of a name declared again, so each unlink takes back one
        // declaration.
        if (--function->second.uses == 0) functions_.erase(function);
    }
}

std::vector<std::string> LinkedLibraries::functionsOf(std::string_view name) const {
    // Highest number first. The numbers are unique, so no function pushes out another.
    std::map<int, std::string, std::greater<>> found;
    // find() is not const because it hands out an entry that can be changed; here it is only read.
    const Library *const library = const_cast<LinkedLibraries *>(this)->find(name);
    for (const auto &[known, function] : functions_)
        if (library && function.library == library->module) found.emplace(function.number, known);
    const auto names = std::views::values(found);
    return {names.begin(), names.end()};
}

std::vector<std::string> LinkedLibraries::files() const {
    std::vector<std::string> files;
    for (const Library &library : libraries_) files.push_back(platform::GetModuleFileName(library.module));
    // A library linked again keeps its old place, because link() only raises its count.
    std::ranges::reverse(files);
    return files;
}

// ---- Calling ----

// What a value is for a library, in one word.
static int64_t wordOf(Runtime &runtime, Value value, engine::TypeCode type) {
    namespace constraint = engine::constraintType;
    if (type == engine::valueType::string) return textAddress(runtime, value).value;
    // Zeroed, so that a type shorter than a word leaves no stray bytes above it.
    std::byte raw[16] = {};
    valueToRaw(runtime, value, type, raw);
    int64_t word = 0;
    std::memcpy(&word, raw, sizeof word);
    // Signed types must be widened with their sign: INT -5 lies there as FFFB, which would
    // otherwise arrive as 65531.
    return type == constraint::int_    ? static_cast<int16_t>(word)
           : type == constraint::long_ ? static_cast<int32_t>(word)
                                       : word;
}

std::optional<Value> LinkedLibraries::call(Runtime &runtime, std::string_view name,
                                           std::span<const Value> arguments) {
    const auto found = functions_.find(name);
    if (found == functions_.end()) return std::nullopt;
    const Function function = found->second; // a call may unlink it
    engine::CallRecord &call = runtime.call;
    std::vector<int64_t> words;
    // The declaration decides how many words are passed: missing arguments go as null, surplus
    // ones are ignored. The first failed conversion ends the loop, and the library is not called.
    for (size_t i = 0; i < function.arguments.size() && !call.error; ++i)
        words.push_back(
            wordOf(runtime, i < arguments.size() ? arguments[i] : engine::nullValue, function.arguments[i]));
    if (call.error) return engine::nullValue;
    runtime.machine->showChanges(); // it may draw
    // The zero stands while a system question is open. The entry is skipped then, and the zero is
    // converted like any other answer.
    std::optional<int64_t> answer = 0;
    // An exception of the entry must not leave through the script's machine; it becomes a script
    // error that starts with the function's name.
    try {
        if (!platform::SystemQuestion::isOpen()) answer = function.entry->call(words);
    } catch (const std::exception &failure) {
        CDBSETPLERR(call, errorNumber::inOtherWords, std::string(name) + ": " + failure.what());
        return engine::nullValue;
    }
    if (!answer) return CDBSETPLERR(call, cannotLink, name), engine::nullValue;

    // All results but double_ fit in the low 32 bits.
    const auto raw = static_cast<uint32_t>(*answer);
    switch (function.result) {
    case Result::none: return engine::nullValue;
    case Result::byte: return byteToValue(runtime, static_cast<uint16_t>(raw), function.type);
    case Result::word: return RawToValue16(runtime, static_cast<uint16_t>(raw), function.type);
    case Result::dword: return RawToValue32(runtime, raw, function.type);
    case Result::text: return RawToValue32(runtime, raw, engine::valueType::string);
    // The bits are the number, so they are reinterpreted, not converted: BE800000 is -0.25. A
    // double needs all 64 bits of the answer.
    case Result::float_: return VALUENEWFROMDOUBLE(call, std::bit_cast<float>(raw));
    case Result::double_: return VALUENEWFROMDOUBLE(call, std::bit_cast<double>(*answer));
    }
    return engine::nullValue;
}

// ---- As scripts say it ----

namespace {

void link(Runtime &runtime, std::string_view library, uint32_t declaration) {
    // It ends with the last call in it; how long it is, only its entries tell.
    const platform::FarAddress place(declaration);
    // Resolved three times from the same place, each time for a longer stretch, because only bytes
    // already resolved tell how far the next stretch reaches.
    const std::byte *const head = runtime.space->resolve(place, 2);
    if (!head) return CDBSETPLERR(runtime.call, cannotLink, library);
    uint32_t size = 2;
    const auto grow = [&](uint32_t end) { size = std::max(size, end); };
    const auto count =
        static_cast<uint32_t>(std::to_integer<int>(head[0]) | std::to_integer<int>(head[1]) << 8);
    // At most 2 + 65535 * 10, which fits in 32 bits.
    grow(2 + count * static_cast<uint32_t>(sizeof(StoredFunction)));
    const std::byte *const entries = runtime.space->resolve(place, size);
    if (!entries) return CDBSETPLERR(runtime.call, cannotLink, library);
    for (uint32_t i = 0; i < count; ++i) {
        StoredFunction stored;
        std::memcpy(&stored, entries + 2 + i * sizeof stored, sizeof stored);
        // A call at 40 with 20 bytes makes the size at least 60. A smaller end changes nothing, so
        // the calls may lie in any order.
        grow(uint32_t{stored.call} + stored.callLength);
    }
    const std::byte *const all = runtime.space->resolve(place, size);
    if (!all) return CDBSETPLERR(runtime.call, cannotLink, library);
    const std::vector<uint8_t> copy(reinterpret_cast<const uint8_t *>(all),
                                    reinterpret_cast<const uint8_t *>(all) + size);
    runtime.libraries.link(runtime, std::string(library), copy);
}

void unlink(Runtime &runtime, std::string_view library) {
    runtime.libraries.unlink(runtime, std::string(library));
}
// All names are converted before the first is unlinked, so an item that is no text leaves every
// function linked.
void unlinkFunctions(Runtime &runtime, Value names, std::string_view library) {
    std::vector<std::string> texts;
    for (uint32_t i = 0; i < STACKGETSIZE(runtime.call, names); ++i) {
        const Value text =
            VALUEAS(runtime.call, engine::valueType::string, STACKELEMENT(runtime.call, names, i));
        if (!text) return;
        texts.emplace_back(textOf(runtime.call, text));
    }
    runtime.libraries.unlink(runtime, texts, std::string(library));
}

// No texts give null, not an empty list.
Value listOf(engine::CallRecord &call, const std::vector<std::string> &texts) {
    if (texts.empty()) return engine::nullValue;
    std::vector<Value> values;
    for (const std::string &text : texts) values.push_back(VALUENEWSTRING(call, text));
    return ValuesToList(call, values);
}
Value functions(Runtime &runtime, std::string_view library) {
    return listOf(runtime.call, runtime.libraries.functionsOf(std::string(library)));
}

constexpr Binding list[] = {
    {"linkDLL", bind<link>},
    {"unlinkDLL", bind<unlink>},
    {"unlinkDLLFunction", bind<unlinkFunctions>},
    {"DLLfunctions", bind<functions>},
};

} // namespace

// Without extern a const object would be visible in this source alone; constinit has it ready
// before any dynamic initialization.
extern constinit const std::span<const Binding> linkingRoutines = list;

Value linkedFiles(Runtime &runtime) {
    return listOf(runtime.call, runtime.libraries.files());
}

} // namespace app
