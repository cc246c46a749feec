// velaxis: the script language at the console, for people who work on the system and for its tests.
#include "tools/velaxis/command.h"

#include "data/lookup.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <iterator>

namespace velaxis {
namespace {

struct Command {
    std::string_view name, arguments;
    void (*run)(const Arguments &arguments);
    size_t least, most; // number of arguments
};

constexpr Command commands[] = {
    {"tree", "FILE", tree, 1, 1},
    {"pack", "FILE", pack, 1, 1},
    {"unpack", "FILE", unpack, 1, 1},
    {"value", "", value, 0, 0},
};

int explain() {
    for (const Command &command : commands)
        std::cerr << "velaxis " << command.name << " " << command.arguments << "\n";
    return 2;
}

int run(const Command &command, const Arguments &arguments) {
    platform::MachineOptions options;
    options.headless = false; // what it has to tell goes to standard error
    platform::Machine machine(options);
    const platform::TaskHere task(machine);
    try {
        command.run(arguments);
        return 0;
    } catch (const CommandFailure &failure) {
        std::cerr << "error " << failure.number << ": " << platform::toUtf8(failure.message) << failure.place
                  << "\n";
        return 1;
    }
}

} // namespace

std::string readFile(const std::string &path) {
    std::ifstream file(path, std::ios::binary);
    constexpr uint16_t NOT_FOUND = 73;
    if (!file)
        throw CommandFailure{NOT_FOUND, std::string(*data::findText(data::TextBlock::status, NOT_FOUND))};
    return {std::istreambuf_iterator<char>(file), {}};
}

std::string readScript(const std::string &path) {
    return platform::fromUtf8(readFile(path));
}

std::string placeIn(std::string_view script, compiler::Span place) {
    const std::string_view before = script.substr(0, place.start);
    const size_t line = std::count(before.begin(), before.end(), '\n') + 1;
    const size_t column = before.size() - (before.rfind('\n') + 1) + 1; // npos + 1 is 0
    return " (line " + std::to_string(line) + ", column " + std::to_string(column) + ")";
}

} // namespace velaxis

int main(int count, char **words) {
    const velaxis::Arguments arguments(words + std::min(count, 2), words + count);
    const std::string_view name = count > 1 ? words[1] : "";
    for (const velaxis::Command &command : velaxis::commands)
        if (command.name == name && arguments.size() >= command.least && arguments.size() <= command.most)
            return velaxis::run(command, arguments);
    return velaxis::explain();
}
