/*
 * Splits a command into a file and its arguments, finds the line that opens such a file and hands
 * it to WinExec. StartProgram supplies a missing extension first, since lineThatStarts chooses by
 * the extension. An empty line from there means that the error is already set, so StartProgram
 * just returns. The result of WinExec ends as an outcome or as a script error.
 */
#include "app/runtime/library/programs.h"

#include "app/runtime/error_numbers.h"
#include "app/runtime/runtime.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/modules.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"

namespace app {
namespace {

using std::string_view;

constexpr uint16_t cannotRun = 8070, noMemoryToRun = 8072;

std::string inQuotes(string_view word) {
    return '"' + std::string(word) + '"';
}

// The line that starts a file: a program itself, or the program that WIN.INI names for such files. Books
// belong to this system where nobody has said otherwise. Empty, with the error recorded: nothing does.
std::string lineThatStarts(engine::CallRecord &call, const std::string &file) {
    // Needs a file with an extension: substr(1) drops the dot and would throw on an empty text.
    const std::string extension = platform::AnsiLower(utilities::extensionOf(file)).substr(1);
    const std::string opener =
        platform::GetProfileString("extensions", extension, extension == "qvn" ? "QV40RUN.EXE ^.qvn" : "");
    if (!opener.empty()) {
        const std::string found = utilities::FILEINWINPATH(file);
        const size_t place = opener.find('^');
        // What stands before the ^ is kept and the rest dropped: "notepad.exe ^.txt" leaves
        // "notepad.exe ", and the quoted path follows.
        const std::string_view before = string_view(opener).substr(0, place);
        if (!found.empty()) return std::string(before) + (before.ends_with(' ') ? "" : " ") + inQuotes(found);
        CDBSETPLERR(call, cannotRun, string_view(file));
        return {};
    }
    for (const string_view program : {"exe", "com", "pif", "bat"})
        if (extension == program) return inQuotes(file);
    CDBSETPLERR(call, errorNumber::notAFileName, string_view(file));
    return {};
}

} // namespace

void StartProgram(Runtime &runtime, string_view command, uint16_t minimized) {
    engine::CallRecord &call = runtime.call;
    command.remove_prefix(std::min(command.find_first_not_of(' '), command.size()));
    const bool isQuoted = command.starts_with('"');
    // In "my book" /x the closing quote is at 8: the file is my book, and the rest, with its
    // blank, goes behind the finished line.
    const size_t end = std::min(command.find(isQuoted ? '"' : ' ', 1), command.size());
    std::string file(command.substr(isQuoted, end - isQuoted));
    if (file.empty()) return CDBSETPLERR(call, errorNumber::notAFileName, command);
    if (utilities::extensionOf(file).empty()) file += ".qvn";

    std::string line = lineThatStarts(call, file);
    if (line.empty()) return;
    line += command.substr(std::min(end + isQuoted, command.size()));
    constexpr unsigned lowestTask = 33, outOfMemory = 8;
    const unsigned result =
        platform::WinExec(line, minimized ? platform::SW_SHOWMINNOACTIVE : platform::SW_SHOWNORMAL);
    // A missing file only sets an outcome word; other failures are script errors.
    if (result >= lowestTask)
        keepOutcome(runtime);
    else if (result == platform::fileNotFound || result == platform::pathNotFound)
        keepOutcome(runtime, outcomeWord::noSuchFile);
    else
        CDBSETPLERR(call, result == outOfMemory ? noMemoryToRun : cannotRun, string_view(file));
}

} // namespace app
