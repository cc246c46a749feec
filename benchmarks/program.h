// For measurements in the program as users have it.
#pragma once

#include "app/shell/program.h"
#include "app/shell/scripts_from_outside.h"

#include <filesystem>
#include <fstream>
#include <string>

#include <unistd.h>

namespace benchmarks {

// Plays a scenario (docs/scenarios.md) whose steps `script measure` are done by this function.
template<class Measure>
int playProgram(const std::string &scenario, Measure measure) {
    platform::ScenarioScripts scripts = app::scenarioScripts();
    scripts.run = [&, run = scripts.run](const std::string &statements) {
        statements == "measure" ? measure(app::program()) : run(statements);
    };
    const std::filesystem::path steps =
        std::filesystem::temp_directory_path() / (std::to_string(getpid()) + ".scenario");
    std::ofstream(steps) << scenario;
    const int result = platform::playScenario(steps, "QV40RUN", "", scripts);
    std::filesystem::remove(steps);
    return result;
}

} // namespace benchmarks
