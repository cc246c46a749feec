// A new book from a script: the program itself runs it, without a window, in the folder of the script.
#include "tools/bookfile/command.h"

#include "app/shell/books/saving.h"
#include "app/shell/scripts_from_outside.h"
#include "engine/status.h"
#include "platform/clock.h"
#include "platform/files/file_system.h"
#include "platform/machine.h"
#include "platform/program.h"
#include "platform/scenario/stage.h"

#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>
#include <utility>

#include <unistd.h>

namespace bookfile {
namespace {

// Whoever names a folder here may write there, also among the files from which this program is built.
void openFolderOf(const std::filesystem::path &target) {
    platform::shared<platform::FileSystem>().places().add(platform::HostPlaces::open,
                                                          {target.parent_path().string()});
}

// A book that is there already is replaced, but not one that is protected or open elsewhere.
void expectReplaceable(const std::string &target) {
    const std::string path = platform::fromHostPath(target);
    const auto facts = platform::fileFacts(path);
    if (!facts) return;
    if (facts->attributes & platform::readOnlyFile)
        throw console::statusFailure(engine::status::readOnlyFile, target);
    const platform::File file = platform::_lopen(path, platform::OF_READWRITE | platform::OF_SHARE_EXCLUSIVE);
    if (file == platform::noFile)
        throw CommandFailure{engine::status::fileNotOpened, "The book is open. Close it everywhere first.",
                             " (" + target + ")"};
    platform::_lclose(file);
}

// The time of a book ends with this part of a second until somebody saves it. Sticks keep whole seconds only:
// books that are made there are all of one old day, as those were that were made long ago.
constexpr std::chrono::microseconds endOfMade{271828};
const auto oldDay = std::chrono::file_clock::from_sys(
    std::chrono::sys_seconds{std::chrono::sys_days{std::chrono::year{2000} / 1 / 1}});

std::filesystem::file_time_type wholeSeconds(std::filesystem::file_time_type time) {
    return std::chrono::floor<std::chrono::seconds>(time);
}
bool isAsMade(const std::filesystem::path &book) {
    const auto time = std::filesystem::last_write_time(book);
    return time == oldDay || time == wholeSeconds(time) + endOfMade;
}
void dateAsMade(const std::filesystem::path &book) {
    std::filesystem::last_write_time(book, wholeSeconds(std::chrono::file_clock::now()) + endOfMade);
    if (!isAsMade(book)) std::filesystem::last_write_time(book, oldDay);
}

// What readers have written into a book stays, when it is made anew from its text.
void keepSaved(const std::filesystem::path &book) {
    if (!std::filesystem::exists(book) || isAsMade(book)) return;
    std::filesystem::path kept;
    for (int number = 1; kept.empty() || std::filesystem::exists(kept); ++number)
        kept = book.parent_path() / (book.stem().string() + "-saved-" + std::to_string(number) + ".qvn");
    std::filesystem::rename(book, kept);
    std::cout << book.filename().string() << " has been saved since it was made. It is kept as "
              << kept.filename().string() << ".\n";
}

// A book that is changed stays the same file to others: behind its links, and for those who may read it.
void putInPlace(const std::filesystem::path &made, const std::filesystem::path &target) {
    if (!std::filesystem::exists(target)) return std::filesystem::rename(made, target);
    if (!platform::ReplaceFile(platform::fromHostPath(made.string()),
                               platform::fromHostPath(target.string())))
        throw console::statusFailure(engine::status::readWriteFailure, target.string());
}

// A file that goes when the work ends, unless it has got its place by then.
struct Unfinished {
    explicit Unfinished(std::filesystem::path path) : path(std::move(path)) { remove(); }
    ~Unfinished() { remove(); }
    Unfinished(const Unfinished &) = delete;
    Unfinished &operator=(const Unfinished &) = delete;

    const std::filesystem::path path;

private:
    void remove() const {
        std::error_code ignored;
        std::filesystem::remove(path, ignored);
    }
};

// Nobody could answer a box that tells why it fails: the call record has the reason.
bool saveWithoutBoxes(app::Program &program, app::Viewer &viewer, const std::filesystem::path &target) {
    std::string untold;
    std::string *const before = std::exchange(program.errorInstead, &untold);
    const bool isSaved = saveViewerBook(program, viewer, platform::fromHostPath(target.string()));
    program.errorInstead = before;
    return isSaved;
}

} // namespace

void make(const Arguments &arguments) {
    const std::filesystem::path script = std::filesystem::absolute(arguments[1]);
    const std::filesystem::path target = std::filesystem::absolute(arguments[0]);
    const std::string statements = console::readScript(script.string());
    if (!std::filesystem::is_directory(target.parent_path()))
        throw console::statusFailure(engine::status::fileNotFound, target.parent_path().string());
    openFolderOf(target);
    expectReplaceable(target.string());
    std::filesystem::current_path(script.parent_path());

    // The book is made beside its place and takes it when it is complete. The system gives new files names in
    // lower case, the target's own may have capitals.
    const std::string process = std::to_string(getpid());
    const Unfinished made(target.parent_path() / ("bookfile-" + process + ".new"));
    std::error_code ignored;
    bool isOver = false, isMade = false;
    bool isUpdate = false; // the script has opened the book itself, and changes it
    std::optional<CommandFailure> failure;
    platform::ScenarioScripts scripts = app::scenarioScripts();
    scripts.run = [&, run = scripts.run](const std::string &) {
        app::Runtime &runtime = app::program().runtime;
        runtime.files.maybeUtf8 = true;
        openFolderOf(target);
        platform::setDate(platform::fromHostTime(std::time(nullptr))); // scenarios begin in 2000
        try {
            run(statements);
            app::Viewer &viewer = app::program().viewers.current();
            engine::CallRecord own;
            const std::string shown = platform::hostPath(CDBFILEPATH(own, viewer.instance));
            isUpdate = !shown.empty() && std::filesystem::equivalent(shown, target, ignored);
            isMade = saveWithoutBoxes(app::program(), viewer, made.path);
            if (!isMade) failure = {runtime.call.error.number, runtime.call.error.message};
        } catch (const platform::ScriptFailure &error) {
            failure = {runtime.errors.number, error.message};
        }
        isOver = true;
    };
    // Transitions and pauses have an hour, which takes no time here. What the book does by itself must not go
    // on.
    scripts.afterStep = [&](platform::Stage &stage) {
        constexpr int hour = 3600000, moment = 100;
        for (int time = 0; time < hour && !isOver; time += moment) {
            platform::advance(moment);
            stage.settle();
        }
        return true;
    };
    const Unfinished steps(std::filesystem::temp_directory_path() / ("bookfile-" + process + ".scenario"));
    std::ofstream(steps.path) << "script make\n";
    platform::playScenario(steps.path.string(), "QV40RUN", {}, scripts);
    if (isMade) {
        expectReplaceable(target.string()); // somebody may have opened it meanwhile
        if (isUpdate) {
            std::filesystem::last_write_time(made.path, std::chrono::file_clock::now());
        } else {
            keepSaved(target);
            dateAsMade(made.path);
        }
        return putInPlace(made.path, target);
    }
    if (failure) throw *failure;
    std::cerr << "The script waits for something, such as an answer, and nobody is there.\n";
    throw console::Quiet();
}

} // namespace bookfile
