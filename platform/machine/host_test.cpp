/*
 * Tests how Machine::run deals with its Host, using two small programs that register themselves by
 * name. SHOWN opens a window and ends when a key comes, and BUSY waits for messages and does some
 * work on its way out. The hosts are fakes: one counts its turns and presses the key, the other
 * throws at its first turn.
 */
#include "platform/host.h"

#include "platform/input.h"
#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/modules.h"
#include "platform/windows.h"

#include <gtest/gtest.h>

#include <chrono>
#include <new>
#include <thread>

namespace platform {
namespace {

// The code of the key becomes the exit code of the program, which is how the test sees that the
// key has arrived.
LResult procedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_KEYDOWN) PostQuitMessage(static_cast<int>(wParam));
    return DefWindowProc(window, message, wParam, lParam);
}

const ModuleRegistration program{
    {.name = "SHOWN", .fileName = "SHOWN.EXE", .main = [](const ProgramStart &start) {
         WindowClass windowClass;
         windowClass.procedure = procedure;
         windowClass.module = start.instance;
         windowClass.name = "shown";
         RegisterClass(windowClass);
         ShowWindow(CreateWindow("shown", "", WS_POPUP, 10, 20, 30, 40, {}, {}, start.instance, 0),
                    start.show);
         Message message;
         while (GetMessage(message)) DispatchMessage(message);
         // GetMessage has answered false for the quit message, whose wParam holds the number given
         // to PostQuitMessage.
         return static_cast<int>(message.wParam);
     }}};

// Presses a key when everybody waits for one.
struct FakeHost : Host {
    Boxes shown;
    int served = 0;
    bool stays = true;

    void show(const Surface &, const Boxes &changed) override { shown |= changed; }
    bool serve(std::optional<uint64_t> until) override {
        if (until) return true; // the program has work and only lets us look
        ++served;
        // The window lies at 10, 20 and is 30 wide and 40 high, so it ends at 40, 60. All of it
        // must have been shown before the host is asked to wait.
        EXPECT_TRUE(shown.covers({10, 20, 40, 60}));
        takeInput({.kind = InputEvent::keyDown, .key = 65});
        return stays;
    }
};

TEST(Host, ServesWhenAllTasksWait) {
    Machine machine;
    FakeHost host;
    EXPECT_EQ(machine.run("SHOWN", "", 1, &host), 65);
    // One turn is enough: the key pressed in it ends the program.
    EXPECT_EQ(host.served, 1);
    host.stays = false; // the user's session ends
    machine.run("SHOWN", "", 1, &host);
    // Only one more turn. Once serve has answered false, it is not asked again, and the tasks are
    // ended.
    EXPECT_EQ(host.served, 2);
}

// It looks after the host even when it ends.
const ModuleRegistration busyProgram{
    {.name = "BUSY", .fileName = "BUSY.EXE", .main = [](const ProgramStart &) {
         struct Work {
             ~Work() {
                 // Longer than the 16 ms of hostPeriod, so a turn of the host is overdue when
                 // takeInterruption is called.
                 std::this_thread::sleep_for(std::chrono::milliseconds(20));
                 takeInterruption();
             }
         } work;
         Message message;
         while (GetMessage(message)) DispatchMessage(message);
         return 0;
     }}};

// What serve throws must come out of run, and the host must not be served again, not even by a
// task that is still ending.
TEST(Host, IsLeftAloneAfterAFailure) {
    struct FailingHost : Host {
        void show(const Surface &, const Boxes &) override {}
        bool serve(std::optional<uint64_t>) override {
            if (std::exchange(hasFailed, true)) ADD_FAILURE();
            throw std::bad_alloc();
        }
        bool hasFailed = false;
    } host;
    // Declared after the host, so it goes first, and BUSY ends while the host object still exists.
    Machine machine;
    EXPECT_THROW(machine.run("BUSY", "", 1, &host), std::bad_alloc);
}

} // namespace
} // namespace platform
