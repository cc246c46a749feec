// A new book from a script: the program itself runs it, without a window, in the folder of the script.
#include "tools/bookfile/command.h"

#include "app/runtime/shell.h"
#include "app/shell/program.h"
#include "app/shell/scripts_from_outside.h"
#include "platform/program.h"
#include "platform/text.h"

#include <filesystem>
#include <fstream>
#include <sstream>

#include <unistd.h>

namespace bookfile {
namespace {

std::string readHostFile(const std::filesystem::path &path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw CommandFailure{73, "File not found: " + platform::fromUtf8(path.string())};
    std::ostringstream content;
    content << file.rdbuf();
    return platform::fromUtf8(content.str());
}

} // namespace

void make(const Arguments &arguments) {
    const std::filesystem::path script = std::filesystem::absolute(arguments[1]);
    const std::filesystem::path target = std::filesystem::absolute(arguments[0]);
    const std::string statements = readHostFile(script);
    std::filesystem::current_path(script.parent_path());

    // The book is made beside its place and takes it when it is complete.
    std::filesystem::path unfinished = target;
    unfinished += ".making";
    std::filesystem::remove(unfinished);
    platform::ScenarioScripts scripts = app::scenarioScripts();
    scripts.run = [&, run = scripts.run](const std::string &) {
        run(statements);
        app::Program &program = app::program();
        if (!program.saveBookAs(program.runtime, platform::asArgument(unfinished.string()), {}))
            throw platform::ScriptFailure{program.runtime.call.error.message};
    };
    const std::filesystem::path steps =
        std::filesystem::temp_directory_path() / ("bookfile-" + std::to_string(getpid()) + ".scenario");
    std::ofstream(steps) << "script make\n";
    const int result = platform::playScenario(steps.string(), "QV40RUN", {}, scripts);
    std::filesystem::remove(steps);
    if (result != 0) {
        std::filesystem::remove(unfinished);
        throw console::Quiet();
    }
    std::filesystem::rename(unfinished, target);
}

} // namespace bookfile
