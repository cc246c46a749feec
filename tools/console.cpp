/*
 * Finds the sub-command that fits the words, runs it inside a machine and turns its outcome into
 * an exit code. Commands report failure by throwing: the inner run prints the reason and gives 1,
 * while a wrong call passes through it to the outer run, which lists the calls and gives 2.
 */
#include "tools/console.h"

#include "data/lookup.h"
#include "platform/files/file_system.h"
#include "platform/machine.h"
#include "platform/machine/end_signals.h"
#include "platform/system.h"
#include "platform/text.h"

#include <algorithm>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

namespace console {
namespace {

int run(const Command &command, const Arguments &arguments) {
    const platform::EndSignals signals;
    platform::MachineOptions options;
    options.headless = false; // what it has to tell goes to standard error
    platform::Machine machine(options);
    const platform::TaskHere task(machine);
    // Also among the files from which this program is built: whoever works there does so on purpose.
    platform::shared<platform::FileSystem>().places().add(platform::HostPlaces::open, {"."});
    try {
        command.run(arguments);
        // Commands write with std::cout or with printf, so both are flushed before success is
        // reported. A full disk may show only here.
        std::cout.flush();
        if (std::fflush(stdout) == 0 && !std::ferror(stdout)) return 0;
        std::cerr << "error: The result cannot be written.\n";
    } catch (const CommandFailure &failure) {
        std::cerr << "error " << failure.number << ": " << platform::toUtf8(failure.message) << failure.place
                  << "\n";
    } catch (const std::exception &failure) { // of the system, such as a name that is too long
        std::cerr << "error: " << failure.what() << "\n";
    } catch (const Quiet &) {
    } catch (const platform::TaskEnds &) { // a fatal fault, which has been told
    }
    return 1;
}

} // namespace

// A status without a text gives an empty message, but its number is still told. Without a path the
// place stays empty too, so no bare brackets are printed.
CommandFailure statusFailure(uint16_t status, const std::string &path) {
    return {status, std::string(data::findText(data::TextBlock::status, status).value_or("")),
            path.empty() ? path : " (" + path + ")"};
}

std::string readFile(const std::string &path) {
    std::ifstream file(path, std::ios::binary);
    // On some systems a directory opens like a file and fails only when it is read, so it is
    // refused here by name.
    if (!file || std::filesystem::is_directory(path)) throw statusFailure(73, path);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::string readScript(const std::string &path) {
    return platform::fromTextFile(readFile(path));
}

int run(std::string_view program, std::span<const Command> commands, int count, char **words) {
    // The first two words are the program and the sub-command. "bookfile dump a 3" has a count of
    // 4 and leaves "a" and "3"; a count of 1 leaves nothing, as both ends are then the same.
    const Arguments arguments(words + std::min(count, 2), words + count);
    const std::string_view name = count > 1 ? words[1] : "";
    for (const Command &command : commands) {
        if (command.name != name || arguments.size() < command.least || arguments.size() > command.most)
            continue;
        try {
            return run(command, arguments);
        } catch (const WrongCall &) {
        }
    }
    for (const Command &command : commands)
        std::cerr << program << " " << command.name << " " << command.arguments << "\n";
    return 2;
}

} // namespace console
