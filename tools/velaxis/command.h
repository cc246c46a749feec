// The sub-commands of `velaxis`: one file each, one row each in main.cpp.
//
// Results go to standard output, errors to standard error. Outside, texts are UTF-8; inside they are
// Windows-1252.
#pragma once

#include "compiler/compiler.h"

#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace velaxis {

using Arguments = std::vector<std::string>;

// Ends the command with "error 8144: Not a number: abc." and exit code 1.
struct CommandFailure {
    int number;
    std::string message;    // Windows-1252
    std::string place = {}; // " (line 3, column 7)"
};

// The failure for a status of the engine, with its text.
CommandFailure statusFailure(uint16_t status);

std::string readFile(const std::string &path);
std::string readScript(const std::string &path); // as Windows-1252
std::string placeIn(std::string_view script, compiler::Span place);

void tree(const Arguments &arguments);
void pack(const Arguments &arguments);
void unpack(const Arguments &arguments);
void value(const Arguments &arguments);

} // namespace velaxis
