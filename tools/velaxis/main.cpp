// velaxis: the script language at the console, for people who work on the system and for its tests.
#include "tools/velaxis/command.h"

#include <algorithm>

namespace velaxis {
namespace {

constexpr console::Command commands[] = {
    {"tree", "FILE", tree, 1, 1},
    {"code", "[--hex] FILE", code, 1, 2},
    {"pack", "FILE", pack, 1, 1},
    {"unpack", "FILE", unpack, 1, 1},
    {"value", "", value, 0, 0},
    {"eval", "EXPRESSION", eval, 1, 1},
    {"run", "FILE [ARGUMENT...]", run, 1, 64},
};

} // namespace

std::string placeIn(std::string_view script, compiler::Span place) {
    const std::string_view before = script.substr(0, place.start);
    const size_t line = std::count(before.begin(), before.end(), '\n') + 1;
    const size_t column = before.size() - (before.rfind('\n') + 1) + 1; // npos + 1 is 0
    return " (line " + std::to_string(line) + ", column " + std::to_string(column) + ")";
}

} // namespace velaxis

int main(int count, char **words) {
    return console::run("velaxis", velaxis::commands, count, words);
}
