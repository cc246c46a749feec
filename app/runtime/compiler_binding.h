// The way to the script compiler: a library that is loaded when it is first needed.
//
// When it cannot be loaded, or lacks an entry, the user is told each time and the call fails like a compile
// that has failed.
#pragma once

#include "compiler/compiler.h"
#include "compiler/debugger.h"

#include <string_view>

namespace app {

struct Runtime;

bool compileText(Runtime &runtime, compiler::CompileRequest &request, std::string_view text, uint16_t flags);
// Records the script error of a text that does not compile, and where in the text the fault is.
void refuseText(Runtime &runtime, const compiler::CompileRequest &request, std::string_view text);
bool expandText(Runtime &runtime, std::string &text, std::string_view packed);
void UnloadCompiler();

// Where in its text the statement stands to which an instruction belongs; the text begins with the handler.
compiler::Span statementAt(Runtime &runtime, std::span<const uint8_t> debugEntries, uint16_t codeOffset);
void listVariables(Runtime &runtime, compiler::InspectedHandler &handler,
                   std::vector<compiler::VariableRow> &rows);

} // namespace app
