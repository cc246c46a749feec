// The machine: what a message costs, within a task and between two, beside a pipe between two threads; and
// how long it takes until a machine can run its first task.
#include "benchmarks/measure.h"

#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/tasks.h"
#include "platform/windows.h"

#include <map>
#include <string>
#include <thread>

#include <unistd.h>

namespace {

using namespace platform;
using benchmarks::StopWatch;

constexpr int rounds = 100'000;

// Tiny and not visible, so that no painting gets into the figures.
Window makeWindow() {
    return CreateWindow("STATIC", "", WS_POPUP, 0, 0, 1, 1, {}, {}, {});
}

// Milliseconds for all rounds.
double postAndGet() {
    Machine machine;
    const TaskHere here(machine);
    const Window window = makeWindow();
    Message message;
    const StopWatch watch;
    // Takes each message before the next is posted, so the queue doesn't grow.
    for (int i = 0; i < rounds; ++i) {
        PostMessage(window, WM_USER);
        GetMessage(message);
    }
    return watch.milliseconds();
}

double sendToAnotherTask() {
    Machine machine;
    const TaskHere here(machine);
    // Filled in by the receiver, whose task must own the window, or the messages wouldn't pass
    // between tasks. The loop below relies on the receiver having made it by the time startTask
    // returns.
    Window window;
    startTask("receiver", [&] {
        window = makeWindow();
        Message message;
        while (GetMessage(message)) DispatchMessage(message);
        return 0;
    });
    const StopWatch watch;
    // Waits for each answer, so a round goes there and back, like one of the pipe's. Asking for
    // the length of an empty title leaves little other work.
    for (int i = 0; i < rounds; ++i) SendMessage(window, WM_GETTEXTLENGTH);
    return watch.milliseconds();
}

double pipeBetweenThreads() {
    int there[2], back[2];
    if (pipe(there) || pipe(back)) std::abort();
    std::thread answering([&] {
        // Sends each byte back and ends when read() finds the other end closed.
        for (char byte; read(there[0], &byte, 1) == 1;)
            if (write(back[1], &byte, 1) != 1) return;
    });
    const StopWatch watch;
    for (int i = 0; i < rounds; ++i)
        if (char byte = 0; write(there[1], &byte, 1) != 1 || read(back[0], &byte, 1) != 1) std::abort();
    const double time = watch.milliseconds();
    // Must come before join(): the thread waits in read() until this end is closed.
    close(there[1]);
    answering.join();
    return time;
}

double startMachine() {
    const StopWatch watch;
    Machine machine;
    const TaskHere here(machine);
    makeWindow();
    // The time is taken before the machine is destroyed, so only its start counts.
    return watch.milliseconds();
}

double startThread() {
    const StopWatch watch;
    // Includes the wait until the thread has run and ended.
    std::thread([] {}).join();
    return watch.milliseconds();
}

} // namespace

int main(int count, char **arguments) {
    const std::map<std::string, double (*)()> subjects = {{"post", postAndGet},
                                                          {"send", sendToAnotherTask},
                                                          {"pipe", pipeBetweenThreads},
                                                          {"machine", startMachine},
                                                          {"thread", startThread}};
    // This is how best() calls the program: with the name of one subject, for which it prints the
    // bare number that best() reads. An unknown name throws.
    if (count > 1) {
        std::printf("%f\n", subjects.at(arguments[1])());
        return 0;
    }
    // Measured once and set beside both kinds of messages. Like theirs, it is for all 100,000
    // rounds.
    const double pipes = benchmarks::best(5, "pipe");
    benchmarks::report("100,000 messages posted and taken", benchmarks::best(5, "post"), "pipe", pipes);
    benchmarks::report("100,000 messages sent to another task", benchmarks::best(5, "send"), "pipe", pipes);
    benchmarks::report("a machine with its first window", benchmarks::best(10, "machine"), "thread",
                       benchmarks::best(10, "thread"));
}
