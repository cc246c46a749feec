// What the console programs have in common: a table of sub-commands, and how they fail.
//
// Results go to standard output, errors to standard error. Outside, texts are UTF-8; inside they are
// Windows-1252.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace console {

using Arguments = std::vector<std::string>;

struct Command {
    std::string_view name, arguments;
    void (*run)(const Arguments &arguments);
    size_t least, most; // number of arguments
};

// Ends the command with "error 8144: Not a number: abc." and exit code 1.
struct CommandFailure {
    int number;
    std::string message;    // Windows-1252
    std::string place = {}; // " (line 3, column 7)"
};

// The failure for a status of the engine, with its text and the file that it is about.
CommandFailure statusFailure(uint16_t status, const std::string &path = {});

std::string readFile(const std::string &path);
std::string readScript(const std::string &path); // as Windows-1252

// Ends the command with exit code 1 when everything has been said.
struct Quiet {};

// For arguments that no call of the command has: the program explains its calls.
struct WrongCall {};

// The whole program: runs the command that the words name, as a task of a machine. Exit code 2: a wrong call.
int run(std::string_view program, std::span<const Command> commands, int count, char **words);

} // namespace console
