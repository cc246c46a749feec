// The sub-commands of `velaxis`: one file each, one row each in main.cpp.
#pragma once

#include "compiler/compiler.h"
#include "tools/console.h"

#include <string>
#include <string_view>

namespace velaxis {

using console::Arguments;
using console::CommandFailure;
using console::readFile, console::readScript;

// As CommandFailure tells it.
std::string placeIn(std::string_view script, compiler::Span place);

void tree(const Arguments &arguments);
void code(const Arguments &arguments);
void pack(const Arguments &arguments);
void unpack(const Arguments &arguments);
void value(const Arguments &arguments);
void eval(const Arguments &arguments);
void run(const Arguments &arguments);

} // namespace velaxis
