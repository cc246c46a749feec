// Messages within a task and between two, beside a byte that goes through a pipe to another thread and back,
// and the way from the start of the program to its first picture, beside a program that does nothing.
#include "benchmarks/measure.h"

#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/tasks.h"
#include "platform/windows.h"

#include <thread>

using namespace platform;

namespace {

constexpr int thousand = 1000;

// Answers WM_USER with its own wParam, so a sent message brings back the number that went with it.
LResult echo(Window window, unsigned message, WParam wParam, LParam lParam) {
    return message == WM_USER ? LResult(wParam) : DefWindowProc(window, message, wParam, lParam);
}

Window makeEcho() {
    return CreateWindow("echo", "", WS_POPUP, 0, 0, 10, 10, {}, 0, {});
}

// A thousand round trips of one byte.
double pipes() {
    int there[2], back[2];
    if (pipe(there) || pipe(back)) std::abort();
    // The thread returns each byte until it reads a zero, or until a read or write fails.
    std::thread other([&] {
        for (char byte; read(there[0], &byte, 1) == 1 && byte;)
            if (write(back[1], &byte, 1) != 1) return;
    });
    const auto send = [&](char byte) {
        if (write(there[1], &byte, 1) != 1) std::abort();
    };
    const double time = benchmarks::timeOf(3, [&] {
        for (int i = 0; i < thousand; ++i) {
            send(1);
            if (char byte; read(back[0], &byte, 1) != 1) std::abort();
        }
    });
    // The zero ends the other thread's loop; without it, join would wait forever.
    send(0);
    other.join();
    return time;
}

void showFirstPicture() {
    Machine machine;
    const TaskHere here(machine);
    RegisterClass({.name = "main", .procedure = DefWindowProc, .background = Brush(6)});
    CreateWindow("main", "First", WS_OVERLAPPEDWINDOW | WS_VISIBLE, CW_USEDEFAULT, CW_USEDEFAULT,
                 CW_USEDEFAULT, 0, {}, 0, {});
    // PeekMessage gives false once nothing waits, so the function returns where GetMessage would
    // go on waiting.
    for (Message message; PeekMessage(message, {}, 0, 0, PM_REMOVE);) DispatchMessage(message);
}

double start(const std::string &command) {
    return benchmarks::timeOf(1, [&] {
        if (std::system(command.c_str())) std::abort();
    });
}

} // namespace

int main(int count, char **arguments) {
    // Any argument turns the process into the one that is measured: it shows its window and ends.
    // The last report starts this same program with "first" for that.
    if (count > 1) {
        showFirstPicture();
        return 0;
    }
    Machine machine;
    const TaskHere here(machine);
    RegisterClass({.name = "echo", .procedure = echo});
    const Window mine = makeEcho();
    // Static, because the task's function captures nothing and still has to store its window here.
    static Window theirs;
    // Each message taken here is answered by a WM_USER to the window whose handle came in wParam.
    // The loop ends when GetMessage gives false.
    const Task task = startTask("echo", [] {
        theirs = makeEcho();
        Message message;
        while (GetMessage(message)) PostMessage(Window(message.wParam.lo()), WM_USER);
        return 0;
    });

    // Taken once; the same number stands beside all four kinds of messages.
    const double other = pipes();
    const auto measure = [&](const char *subject, auto work) {
        const double ours = benchmarks::timeOf(3, [&] {
            for (int i = 0; i < thousand; ++i) work(i);
        });
        benchmarks::report(subject, ours, "pipes there and back", other);
    };
    Message message;
    measure("1,000 messages sent within a task", [&](int i) { SendMessage(mine, WM_USER, i); });
    measure("1,000 messages posted and taken within a task", [&](int i) {
        PostMessage(mine, WM_USER, i);
        GetMessage(message);
    });
    measure("1,000 messages sent to another task, answered", [&](int i) { SendMessage(theirs, WM_USER, i); });
    // The handle of this task's window travels as wParam, so the other task knows where to answer.
    // The filter takes nothing but a WM_USER for that window.
    measure("1,000 messages posted to another task and back", [&](int) {
        PostMessage(theirs, WM_USER, mine);
        GetMessage(message, mine, WM_USER, WM_USER);
    });
    // PostQuitMessage concerns the task that calls it, so it has to run in the other one, whose
    // loop then ends.
    runInTask(task, [] { PostQuitMessage(0); });
    benchmarks::report("from the start to the first picture", start(std::string(arguments[0]) + " first"),
                       "a program that does nothing", start("true"));
}
