// Starting: from nothing to the first picture, in a window and without one, beside a process that does
// nothing; and what a window costs while nobody uses it. Windows need a desktop, or
// `xvfb-run build/bin/start_benchmark`.
#include "benchmarks/measure.h"

#include "platform/messages.h"
#include "platform/modules.h"
#include "platform/program.h"
#include "platform/windows.h"

#include <filesystem>
#include <fstream>

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

namespace {

using namespace platform;

LResult procedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_TIMER || message == WM_DESTROY) PostQuitMessage(0);
    return DefWindowProc(window, message, wParam, lParam);
}

// Shows a window. It ends when that has been painted, or stays when it is told so.
int showPicture(const ProgramStart &start) {
    RegisterClass(
        {.name = "picture", .procedure = procedure, .module = start.instance, .background = Brush(6)});
    const Window window = CreateWindow("picture", "Picture", WS_OVERLAPPEDWINDOW | WS_VISIBLE, CW_USEDEFAULT,
                                       SW_SHOW, CW_USEDEFAULT, 0, {}, {}, start.instance);
    // Timers come when all has been painted.
    if (start.commandLine.empty()) SetTimer(window, 1, 1);
    for (Message message; GetMessage(message);) DispatchMessage(message);
    return 0;
}

const ModuleRegistration program({.name = "PICTURE", .fileName = "PICTURE.EXE", .main = showPicture});

pid_t start(std::vector<const char *> words) {
    words.push_back(nullptr);
    pid_t process;
    if (posix_spawnp(&process, words[0], nullptr, nullptr, const_cast<char **>(words.data()), environ))
        std::exit(1);
    return process;
}

double timeOfRun(const std::vector<const char *> &words) {
    return benchmarks::timeOf(1, [&] {
        int result = 1;
        waitpid(start(words), &result, 0);
        if (result) std::exit(1); // it has said why
    });
}

// Processor time of all threads so far, in milliseconds.
double processorTime(pid_t process) {
    double sum = 0;
    for (const auto &thread :
         std::filesystem::directory_iterator("/proc/" + std::to_string(process) + "/task")) {
        double nanoseconds = 0;
        std::ifstream(thread.path() / "schedstat") >> nanoseconds;
        sum += nanoseconds / 1e6;
    }
    return sum;
}

} // namespace

int main(int count, char **words) {
    if (count > 1) return runProgram({.module = "PICTURE", .argument = "stay"}, count - 1, words + 1);
    constexpr const char *self = "/proc/self/exe";
    const double nothing = timeOfRun({"true"});
    benchmarks::report("start to first picture, in a scenario",
                       timeOfRun({self, "", "--scenario", "/dev/null"}), "true", nothing);
    benchmarks::report("start to first picture, in a window", timeOfRun({self, ""}), "true", nothing);

    const pid_t idle = start({self, "", "stay"});
    sleep(2);
    const double before = processorTime(idle);
    sleep(10);
    std::printf("processor time of an idle window in 10 seconds       %10.3f ms\n",
                processorTime(idle) - before);
    kill(idle, SIGTERM);
}
