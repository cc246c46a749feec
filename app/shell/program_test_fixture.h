// For tests of the program as a whole.
#pragma once

#include "app/runtime/messages/object_handlers.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "app/shell/program.h"
#include "app/shell/scripts_from_outside.h"
#include "engine/objects/page_test_fixture.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>

namespace app {

// A book that writes down which messages it gets, shown by the program and used as a person would.
class ProgramTest : public engine::PageTest, protected Shell {
protected:
    ProgramTest() {
        runtime.call.client = client;
        // Each message is answered by its name; the list is read by `told()`.
        giveScript(bookReference(),
                   readsNotes + notes("EnterSystem EnterApplication OpenWindow EnterBook EnterBackground "
                                      "EnterPage LeavePage LeaveBackground LeaveBook CloseWindow "
                                      "LeaveApplication"));
    }

    // Handlers that write down the name of their message, and its first argument where it is wanted.
    static std::string notes(const std::string &names, bool withArgument = false) {
        std::istringstream words(names);
        std::string script;
        for (std::string name; words >> name;)
            script += "to handle " + name + (withArgument ? " what" : "") +
                      "\n system STRING told\n told = told & \"" + name + " \"" +
                      (withArgument ? " & what & \" \"" : "") + "\nend\n";
        return script;
    }
    // For the script of the book: reads what has been written down since the last time.
    static inline const std::string readsNotes =
        "to get told\n system STRING told\n local was\n was = told\n told = null\n return was\nend\n";

    void giveScript(engine::Value object, std::string_view text) {
        ASSERT_TRUE(StoreScriptText(runtime, object, text)) << runtime.call.error.message;
    }
    engine::Reference referenceTo(const engine::PageObject &object) {
        return engine::Reference(ReferenceFromObject(call, &object));
    }

    // Saves the book and plays a scenario with it, on a machine whose drive C: is the test's folder, too.
    // What the program has written to the error stream.
    std::string play(const std::string &steps) {
        EXPECT_TRUE(CDBFILESAVEAS(call, client, "C:\\book.qvn", {.overwrite = true})) << int{call.status};
        return play(steps, "book.qvn");
    }
    // The same with another file of the test's folder, where all files that scripts name without a path lie.
    std::string play(const std::string &steps, const std::string &file) {
        const std::string scenario = folder() + "/steps.scenario";
        std::ofstream(settings() + "/host.ini") << "[drives]\nC=" << folder() << '\n';
        std::ofstream(scenario) << "size 800 600\nsettings \"" << settings() << "\"\n" << steps;
        testing::internal::CaptureStderr();
        platform::ScenarioScripts scripts = scenarioScripts();
        scripts.run = [&, run = scripts.run](const std::string &statements) {
            statements == "act" ? act(program()) : run(statements);
        };
        const std::filesystem::path before = std::filesystem::current_path();
        std::filesystem::current_path(folder());
        const int result = platform::playScenario(scenario, "QV40RUN", folder() + "/" + file, scripts);
        std::filesystem::current_path(before);
        const std::string errors = testing::internal::GetCapturedStderr();
        EXPECT_EQ(result == 0, errors.empty()) << errors;
        return errors;
    }

    std::function<void(Program &)> act; // what the step `script act` does
    ObjectHandlers handlers;
    Runtime runtime{*this, handlers};
};

} // namespace app
