/*
 * Starts a program from the command line of the host. runProgram checks the words, then either
 * plays a scenario or opens a desktop from a module loaded at run time and runs the machine on it.
 * Failures end as a line on stderr and the result 1, wrong words as 2.
 */
#include "platform/program.h"

#include "platform/desktop/desktop.h"
#include "platform/files.h"
#include "platform/host.h"
#include "platform/ini.h"
#include "platform/machine.h"
#include "platform/machine/end_signals.h"
#include "platform/modules.h"
#include "platform/text.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <memory>
#include <new>
#include <stdexcept>
#include <vector>

#include <dlfcn.h>

namespace platform {
namespace {

constexpr char noMemory[] = "error: There is not enough memory.\n";

// Memory can also run out while what has failed is given back, and then nothing can go on.
void endWithoutMemory() {
    try {
        // Throwing it again is the way to learn its type.
        if (const auto failure = std::current_exception()) std::rethrow_exception(failure);
    } catch (const std::bad_alloc &) {
        std::fputs(noMemory, stderr);
        // Ends at once, without destructors or exit handlers, which might need memory again.
        std::_Exit(1);
    } catch (...) {
    }
    __gnu_cxx::__verbose_terminate_handler();
}

// The module stays loaded: SDL does not bear to be loaded twice.
std::unique_ptr<Host> openDesktop(const std::string &title, bool inOneWindow,
                                  std::vector<Monitor> &monitors) {
    void *const library = dlopen((programFolder() + "/QVDESKTOP.so").c_str(), RTLD_NOW);
    const auto open = library ? reinterpret_cast<OpenDesktop *>(dlsym(library, "openDesktop")) : nullptr;
    if (!open) throw std::runtime_error(std::string("No window can be opened: ") + dlerror());
    return std::unique_ptr<Host>(open(title, inOneWindow, monitors));
}

int runOnDesktop(const ProgramCall &call, const std::string &file) {
    // Declared before the signals, which use it until they are gone. While it is null, a request
    // to close is answered with false.
    std::atomic<Host *> host = nullptr;
    const EndSignals signals([&] {
        // Read once, so that the test and the call see the same pointer.
        Host *const asked = host;
        return asked && asked->askToClose();
    });
    Machine machine({.headless = false});
    std::string argument;
    bool inOneWindow;
    {
        const TaskHere here(machine);
        argument = asArgument(file);
        inOneWindow =
            lstrcmpi(GetPrivateProfileString(settingsSection, "desktop", "", settingsFile), "window") == 0;
    }
    std::vector<Monitor> monitors;
    const std::unique_ptr<Host> desktop = openDesktop(call.module, inOneWindow, monitors);
    // Stands after the desktop and so is destroyed before it: the pointer is null again by the
    // time the desktop goes.
    const struct Shown {
        explicit Shown(std::atomic<Host *> &host, Host *desktop) : host(host) { host = desktop; }
        ~Shown() { host = nullptr; }
        std::atomic<Host *> &host;
    } shown(host, desktop.get()); // signals may come until the end
    {
        const TaskHere here(machine);
        setMonitors(std::move(monitors));
    }
    return machine.run(call.module, argument, 1, desktop.get());
}

int explain(const ProgramCall &call, const char *name) {
    std::fprintf(stderr, "%s [--scenario FILE]%s\n", name,
                 call.argument.empty() ? "" : (" [" + call.argument + "]").c_str());
    return 2;
}

} // namespace

std::string asArgument(const std::string &hostPath) {
    if (hostPath.empty()) return "";
    const std::string path = fromHostPath(hostPath);
    // Quotes keep a path with a blank together as one argument.
    return path.find(' ') == path.npos ? path : '"' + path + '"';
}

int runProgram(const ProgramCall &call, int count, char **words) {
    const std::vector<std::string> arguments(words + 1, words + count);
    size_t at = 0;
    const bool plays = !arguments.empty() && arguments[0] == "--scenario";
    if (plays) at = 2;
    // With a scenario and a program that takes a file, at is 2 and most is 3. "--scenario" alone
    // is one word, fewer than 2, and gets the explanation.
    const size_t most = at + !call.argument.empty();
    if (arguments.size() < at || arguments.size() > most ||
        (arguments.size() > at && arguments[at].starts_with("--")))
        return explain(call, words[0]);
    const std::string file = arguments.size() > at ? arguments[at] : "";
    // For failures that the handlers below can't catch, such as an exception thrown during
    // unwinding.
    std::set_terminate(endWithoutMemory);
    try {
        return plays ? playScenario(arguments[1], call.module, file, call.scripts) : runOnDesktop(call, file);
    } catch (const std::bad_alloc &) {
        std::fputs(noMemory, stderr);
        return 1;
    } catch (const std::exception &failure) {
        std::fprintf(stderr, "error: %s\n", failure.what());
        return 1;
    }
}

} // namespace platform
