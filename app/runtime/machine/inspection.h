// What runs just now, for whoever shows it to an author: each handler with its object, its statement and its
// variables. Also while a routine runs, or a dialog is open, for which scripts wait.
#pragma once

#include "compiler/compiler.h"
#include "compiler/debugger.h"
#include "engine/clients/references.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace app {

struct Activation;
struct Runtime;

struct RunningHandler {
    std::string_view name;    // as long as the handler runs
    engine::Reference object; // in whose script it stands; empty at the console
    uint16_t codeOffset = 0;  // of the instruction where it is, in its stored code
    // The statement as its author has written it, and the variables. They are empty when the script's text is
    // gone or has changed since, or when the book has a password for its authors that the user has not given.
    std::string statement;
    std::vector<compiler::VariableRow> variables;
};

// Handlers are counted from 1, the outermost one. While one of them runs a text, its statement is that which
// runs it.
size_t runningHandlers(const Runtime &runtime);
RunningHandler inspectHandler(Runtime &runtime, size_t depth);
// Where it is in its stored code, also while it runs a text.
uint16_t codeOffsetOf(const Activation &running);
// Where the innermost handler is in its script. Of no length: it stands in another one.
compiler::Span runningStatement(Runtime &runtime, std::string_view script);

// As texts with a line for each: the variables of the innermost handler, and where all of them are.
std::string variablesText(Runtime &runtime);
std::string traceText(Runtime &runtime);

} // namespace app
