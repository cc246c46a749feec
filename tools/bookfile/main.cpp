// bookfile: book files at the console, for people who work on the system and for its tests.
#include "tools/bookfile/command.h"

namespace {

constexpr console::Command commands[] = {
    {"check", "FILE", bookfile::check, 1, 1},       {"list", "FILE", bookfile::list, 1, 1},
    {"dump", "FILE SEGMENT", bookfile::dump, 2, 2}, {"tree", "FILE", bookfile::tree, 1, 1},
    {"make", "FILE SCRIPT", bookfile::make, 2, 2},
};

} // namespace

int main(int count, char **words) {
    return console::run("bookfile", commands, count, words);
}
