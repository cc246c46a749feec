// The main function of every program with windows:
//
//     NAME [--scenario FILE] [ARGUMENT]
//
// It opens a window on the user's desktop and runs the program there; or it plays a scenario, for which
// nobody needs a desktop.
#pragma once

#include "platform/scenario.h"

#include <string>

namespace platform {

struct ProgramCall {
    std::string module;      // the program's name as a module, "QV40RUN"
    std::string argument;    // what its one argument is, "BOOK", a host path; empty: it takes none
    ScenarioScripts scripts; // what it adds to scenarios
};

// The exit code: the program's own; 1 when it cannot run; of a scenario as playScenario says; 2 for a wrong
// call. Whatever goes wrong is told in one sentence on the standard error stream.
int runProgram(const ProgramCall &call, int count, char **words);

// A file of the host as the argument of a program of ours: its canonical spelling, in quotes when there are
// blanks in it.
std::string asArgument(const std::string &hostPath);

} // namespace platform
