// Commands that act on the world around a book: other programs, time, and the files of books.
#include "app/runtime/builtin.h"
#include "app/runtime/engine_calls.h"
#include "app/runtime/library/programs.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/script_texts.h"
#include "app/runtime/shell.h"
#include "engine/core/books.h"
#include "engine/core/reference_table.h"
#include "engine/status.h"
#include "engine/store/store.h"
#include "engine/values/strings.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/input.h"
#include "platform/modules.h"
#include "platform/tasks.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"

namespace app {
namespace {

using engine::Value;
using std::string_view;

constexpr uint16_t notAFileName = 8057, cannotRun = 8070, noMemoryToRun = 8072, isUntitled = 8177;

// Outcomes that scripts are expected to test in `syserror`.
constexpr uint16_t noSuchFile = 559, readOnly = 560, fileExists = 627;
void tellOutcome(Runtime &runtime, uint16_t word = 0) {
    keepScriptError(runtime, word, word ? Value(engine::valueType::name, word) : engine::nullValue);
}

// ---- Time ----

void beep(uint16_t count) {
    for (; count > 0; --count) platform::MessageBeep();
}

template<uint64_t milliseconds>
void pause(uint32_t count) {
    if (count) platform::standStill(count * milliseconds + 1);
}

// ---- Programs ----

// In lower case, without the point; empty when a name has none.
std::string extensionOf(string_view path) {
    const size_t last = path.find_last_of(".:\\/");
    return last != path.npos && path[last] == '.' ? platform::AnsiLower(path.substr(last + 1)) : "";
}

std::string quoted(string_view word) {
    return '"' + std::string(word) + '"';
}

// The line that starts a file: a program itself, or the program that WIN.INI names for such files. Books
// belong to this system where nobody has said otherwise. Empty, with the error recorded: nothing does.
std::string lineThatStarts(engine::CallRecord &call, const std::string &file) {
    const std::string extension = extensionOf(file);
    const std::string opener =
        platform::GetProfileString("extensions", extension, extension == "qvn" ? "QV40RUN.EXE ^.qvn" : "");
    if (!opener.empty()) {
        const std::string found = utilities::FILEINWINPATH(file);
        const size_t place = opener.find('^');
        const std::string_view before = string_view(opener).substr(0, place);
        if (!found.empty()) return std::string(before) + (before.ends_with(' ') ? "" : " ") + quoted(found);
        CDBSETPLERR(call, cannotRun, string_view(file));
        return {};
    }
    for (const string_view program : {"exe", "com", "pif", "bat"})
        if (extension == program) return quoted(file);
    CDBSETPLERR(call, notAFileName, string_view(file));
    return {};
}

} // namespace

void StartProgram(Runtime &runtime, string_view command, uint16_t minimized) {
    engine::CallRecord &call = runtime.call;
    command.remove_prefix(std::min(command.find_first_not_of(' '), command.size()));
    const bool isQuoted = command.starts_with('"');
    const size_t end = std::min(command.find(isQuoted ? '"' : ' ', 1), command.size());
    std::string file(command.substr(isQuoted, end - isQuoted));
    if (file.empty()) return CDBSETPLERR(call, notAFileName, command);
    if (extensionOf(file).empty()) file += ".qvn";

    std::string line = lineThatStarts(call, file);
    if (line.empty()) return;
    line += command.substr(std::min(end + isQuoted, command.size()));
    constexpr unsigned lowestTask = 33, outOfMemory = 8;
    const unsigned result =
        platform::WinExec(line, minimized ? platform::SW_SHOWMINNOACTIVE : platform::SW_SHOWNORMAL);
    if (result >= lowestTask)
        tellOutcome(runtime);
    else if (result == platform::fileNotFound || result == platform::pathNotFound)
        tellOutcome(runtime, noSuchFile);
    else
        CDBSETPLERR(call, result == outOfMemory ? noMemoryToRun : cannotRun, string_view(file));
}

namespace {

// ---- Saving ----

void save(Runtime &runtime, Value value) {
    engine::CallRecord &call = runtime.call;
    const Value book = objectBehind(runtime, value);
    if (!book) return;
    if (CDBQUERYFILEPATH(call, book).empty()) return CDBSETPLERR(call, isUntitled);
    if (!KnowsBookPassword(runtime, book, BookPassword::save)) return;
    engine::BookFile *const file = engine::bookOfReference(book);
    const auto saveFile = [&] { return saveBookFile(call, *file); };
    if (file && !callWithRetry(runtime, call, CallKind::saveBook, saveFile)) CDBSETPLERR(call, call.status);
}

void saveAs(Runtime &runtime, string_view name, bool replaces, bool asProgram) {
    engine::CallRecord &call = runtime.call;
    platform::OpenFileRecord parsed;
    if (name.empty() || OpenFile(name, parsed, platform::OF_PARSE) == platform::noFile)
        return CDBSETPLERR(call, notAFileName, name);
    std::string path = parsed.path;
    if (extensionOf(path).empty()) path += asProgram ? ".exe" : ".qvn";
    const BookCopy how{replaces ? BookCopy::Existing::replace : BookCopy::Existing::keep, asProgram};
    if (runtime.shell.saveBookAs(runtime, path, how)) return tellOutcome(runtime);
    const uint16_t error = call.error.number;
    const bool isNoPlace = error == engine::status::notFound; // for a file
    if (!isNoPlace && error != engine::status::fileExists && error != engine::status::readOnlyFile) return;
    CDBRESETPLERR(call);
    if (isNoPlace) return CDBSETPLERR(call, notAFileName, name);
    tellOutcome(runtime, error == engine::status::fileExists ? fileExists : readOnly);
}

// ---- Book files ----

// Which version of the system wrote a book; null for those that it doesn't tell of.
Value bookVersion(engine::CallRecord &call, string_view name) {
    static constexpr struct {
        uint32_t type;
        string_view version;
    } versions[] = {{0x1C421371, "1.0"},
                    {0x1C421372, "1.5"},
                    {0x02000003, "3.0"},
                    {0x03000001, "3.0 MM"},
                    {engine::currentBookType, "4.0"}};
    const uint32_t type = name.empty() ? 0 : OBJBOOKVERSION(call, name);
    call.status = 0; // whatever else it is, it is no book
    for (const auto &known : versions)
        if (known.type == type) return VALUENEWSTRING(call, known.version);
    return engine::nullValue;
}

constexpr Binding list[] = {
    bind<builtin::beep, beep>,
    bind<builtin::pause, pause<1000>>,
    bind<builtin::pauseTicks, pause<10>>,
    bind<builtin::run, StartProgram>,
    bind<builtin::save, save>,
    bind<builtin::saveAs, saveAs>,
    bind<builtin::bookVersion, bookVersion>,
};

} // namespace

extern constinit const std::span<const Binding> commandRoutines = list;

} // namespace app
