/*
 * Reaches the compiler through a library that is loaded by the first call that needs it and kept
 * until UnloadCompiler. Each call looks up its function by name again, so that no pointer is held
 * after the library has gone. If the library or the function is missing, the script error is
 * recorded and the caller gets false, an empty span or unchanged rows.
 */
#include "app/runtime/compiler_binding.h"

#include "app/runtime/error_numbers.h"
#include "app/runtime/runtime.h"
#include "platform/format.h"
#include "platform/modules.h"

#include <algorithm>

namespace app {
namespace {

constexpr std::string_view fileName = "QV40CMP.DLL";

struct Compiler {
    platform::Module library;
};

// Null: the error is recorded.
template<class Signature>
Signature *entry(Runtime &runtime, std::string_view name) {
    platform::Module &library = platform::own<Compiler>().library;
    if (!library) {
        const platform::Module loaded = platform::LoadLibrary(fileName);
        // A number below lowestModule is a failure, not a module. It isn't kept, so the next call
        // tries to load again.
        if (loaded.number() < platform::lowestModule) {
            engine::CDBSETPLERR(runtime.call, errorNumber::cannotLoad, fileName);
            return nullptr;
        }
        library = loaded;
    }
    const platform::Entry *const found = platform::GetProcAddress(library, name);
    Signature *const function = found ? found->as<Signature>() : nullptr;
    if (!function) {
        // Drops the library too, so that the next call starts by loading it anew.
        UnloadCompiler();
        engine::CDBSETPLERR(runtime.call, errorNumber::noSuchFunction, name);
    }
    return function;
}

} // namespace

bool compileText(Runtime &runtime, compiler::CompileRequest &request, std::string_view text, uint16_t flags) {
    const auto compile =
        entry<bool(compiler::CompileRequest &, std::string_view, uint16_t)>(runtime, "CompilerCompileText");
    // False can mean two things: there is no compiler, and the error is recorded, or the text was
    // refused, which records nothing here. refuseText does that from the request.
    return compile && compile(request, text, flags);
}

void refuseText(Runtime &runtime, const compiler::CompileRequest &request, std::string_view text) {
    engine::CDBSETPLERR(runtime.call, errorNumber::doesNotCompile, std::string_view(request.message));
    const std::string_view before = text.substr(0, request.place.start);
    const size_t lineStart = before.rfind('\n') + 1; // npos + 1 is 0
    const auto line = static_cast<int>(std::ranges::count(before, '\n')) + 1;
    const auto column = static_cast<int>(before.size() - lineStart) + 1;
    runtime.errors.faultyText = platform::wsprintf("line %d, column %d", line, column);
    const std::string_view rest = text.substr(lineStart);
    runtime.errors.faultyLine =
        platform::wsprintf("Line %d: %.100s", line, rest.substr(0, rest.find_first_of("\r\n")));
}

bool expandText(Runtime &runtime, std::string &text, std::string_view packed) {
    const auto expand = entry<bool(std::string &, std::string_view)>(runtime, "CompilerExpandText");
    return expand && expand(text, packed);
}

compiler::Span statementAt(Runtime &runtime, std::span<const uint8_t> debugEntries, uint16_t codeOffset) {
    using compiler::DebugEntry;
    const auto find = entry<const DebugEntry *(std::span<const uint8_t>, uint16_t, uint16_t)>(
        runtime, "CompilerDebugEntryFromPCOffset");
    // The walk back below needs a pointer into debugEntries itself, where the entries follow a
    // uint16_t. With entries of the kinds 0, 1, 1, a hit on the third leads back to the first.
    const DebugEntry *found = find ? find(debugEntries, codeOffset, 0) : nullptr;
    if (!found) return {};
    // Entries of its parts follow that of the statement; the first of all is the head of the handler.
    while (found->kind != 0 &&
           reinterpret_cast<const uint8_t *>(found) > debugEntries.data() + sizeof(uint16_t))
        --found;
    return {found->textStart, found->textLength};
}

void listVariables(Runtime &runtime, compiler::InspectedHandler &handler,
                   std::vector<compiler::VariableRow> &rows) {
    const auto list = entry<void(compiler::InspectedHandler &, std::vector<compiler::VariableRow> &)>(
        runtime, "CompilerGetVariables");
    if (list) list(handler, rows);
}

void UnloadCompiler() {
    platform::Module &library = platform::own<Compiler>().library;
    // The stored handle is emptied before the library is freed, so a second call does nothing and
    // the next use loads it again.
    if (library) platform::FreeLibrary(std::exchange(library, {}));
}

} // namespace app
