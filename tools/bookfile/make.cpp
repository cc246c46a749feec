// A new book from a script: the program itself runs it, without a window, in the folder of the script.
#include "tools/bookfile/command.h"

#include "app/shell/books/saving.h"
#include "app/shell/scripts_from_outside.h"
#include "engine/status.h"
#include "platform/files.h"
#include "platform/program.h"
#include "platform/text.h"

#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>

#include <unistd.h>

namespace bookfile {
namespace {

// A book that is there already is replaced, but not one that is protected or open elsewhere.
void expectReplaceable(const std::string &path) {
    const auto facts = platform::fileFacts(path);
    if (!facts) return;
    if (facts->attributes & platform::readOnlyFile)
        throw console::statusFailure(engine::status::readOnlyFile);
    const platform::File file = platform::_lopen(path, platform::OF_READWRITE | platform::OF_SHARE_EXCLUSIVE);
    if (file == platform::noFile) throw console::statusFailure(engine::status::fileNotOpened);
    platform::_lclose(file);
}

} // namespace

void make(const Arguments &arguments) {
    const std::filesystem::path script = std::filesystem::absolute(arguments[1]);
    const std::filesystem::path target = std::filesystem::absolute(arguments[0]);
    const std::string statements = console::readScript(script.string());
    if (!std::filesystem::is_directory(target.parent_path()))
        throw console::statusFailure(engine::status::fileNotFound);
    expectReplaceable(platform::fromHostPath(target.string()));
    std::filesystem::current_path(script.parent_path());

    // The book is made beside its place and takes it when it is complete. The system gives new files names in
    // lower case, the target's own may have capitals.
    const std::string process = std::to_string(getpid());
    const std::filesystem::path unfinished = target.parent_path() / ("bookfile-" + process + ".making");
    std::filesystem::remove(unfinished);
    bool isMade = false;
    std::optional<CommandFailure> failure;
    platform::ScenarioScripts scripts = app::scenarioScripts();
    scripts.run = [&, run = scripts.run](const std::string &) {
        app::Runtime &runtime = app::program().runtime;
        runtime.files.maybeUtf8 = true;
        try {
            run(statements);
            isMade = saveViewerBook(app::program(), app::program().viewers.current(),
                                    platform::fromHostPath(unfinished.string()));
            if (!isMade) failure = {runtime.call.error.number, runtime.call.error.message};
        } catch (const platform::ScriptFailure &error) {
            failure = {runtime.errors.number, error.message};
        }
    };
    const std::filesystem::path steps =
        std::filesystem::temp_directory_path() / ("bookfile-" + process + ".scenario");
    std::ofstream(steps) << "script make\n";
    platform::playScenario(steps.string(), "QV40RUN", {}, scripts);
    std::filesystem::remove(steps);
    if (isMade) return std::filesystem::rename(unfinished, target);
    std::filesystem::remove(unfinished);
    if (failure) throw *failure;
    std::cerr << "The script has asked a question, and nobody is there to answer.\n";
    throw console::Quiet();
}

} // namespace bookfile
