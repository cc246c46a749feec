// Scenarios: text files that use a program as a person would, one step a line, on a headless machine with a
// clock of its own. docs/scenarios.md lists the steps.
#pragma once

#include <functional>
#include <string>

namespace platform {

class Stage; // platform/scenario/stage.h

// What a program that runs scripts adds. Both functions run in the program's task, as the request of another
// program would, and may open dialogs that the following steps answer. Texts are Windows-1252.
struct ScenarioScripts {
    std::function<void(const std::string &statements)> run;
    std::function<std::string(const std::string &expression)> evaluate;
    // For tests that look at the program after each step. It runs in the scenario's own task, and answers
    // whether the scenario goes on.
    std::function<bool(Stage &stage)> afterStep = {};
};
// Thrown by them when a script fails.
struct ScriptFailure {
    std::string message;
};

// Starts a program of ours with a file, or none, and plays the scenario in a host file. Answers 0
// when all went well, 1 after the first failure, 2 when the scenario cannot be read; the standard error
// stream tells why. At the end all tasks are ended where they stand, so nothing is saved.
int playScenario(const std::string &path, const std::string &program, const std::string &file,
                 const ScenarioScripts &scripts);

} // namespace platform
