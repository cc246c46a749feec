/*
 * Checks the tracking messages with windows 100 wide, side by side, and a simulated mouse. The
 * window procedure writes each message down as a sign, the receiver and the other window, so "-ab"
 * means that a was left for b. The tests move the mouse, let messages be handled and compare the
 * text gathered since the last look. The second test spreads the windows over two tasks and ends
 * one of them.
 */
#include "platform/host.h"
#include "platform/machine_test_fixture.h"
#include "platform/messages.h"
#include "platform/tasks.h"
#include "platform/windows.h"
#include "support/mouse_tracking.h"

namespace support {
namespace {

using namespace platform;

class MouseTracking : public MachineTest {
protected:
    Window makeWindow(int x) {
        // A window procedure is a plain function and its lambda can capture nothing, so it reaches
        // the fixture through this static pointer.
        test = this;
        RegisterClass({.name = "tracked",
                       .procedure = [](Window window, unsigned message, WParam w, LParam l) -> LResult {
                           const TrackingMessages known = trackingMessages();
                           if (message == known.enter || message == known.leave)
                               test->told += (message == known.enter ? "+" : "-") + test->nameOf(window) +
                                             test->nameOf(Window(w.lo())) + " ";
                           return DefWindowProc(window, message, w, l);
                       }});
        const Window made = CreateWindow("tracked", "", WS_POPUP | WS_VISIBLE, x, 0, 100, 100, {}, {}, {});
        windows.push_back(made);
        return made;
    }
    // Letters follow the order of creation; null and unknown windows are "?".
    std::string nameOf(Window window) const {
        const auto found = std::ranges::find(windows, window);
        return found == windows.end() ? "?"
                                      : std::string(1, static_cast<char>('a' + (found - windows.begin())));
    }
    // Mouse hooks run when a mouse message is taken from the queue, so the move has no effect
    // until the loop has fetched it.
    void moveTo(int x) {
        takeInput({.kind = InputEvent::move, .point = {x, 50}});
        for (Message message; PeekMessage(message, {}, 0, 0, PM_REMOVE);) DispatchMessage(message);
    }
    std::string take() { return std::exchange(told, {}); }

    std::vector<Window> windows;
    std::string told;
    inline static MouseTracking *test = nullptr; // for the window procedure
};

TEST_F(MouseTracking, TellsWhoIsLeftAndWhoIsEntered) {
    const Window a = makeWindow(0), b = makeWindow(100), c = makeWindow(200);
    moveTo(50);
    EXPECT_EQ(take(), "");
    ZORVMTRKHOOK(a), ZORVMTRKHOOK(a), ZORVMTRKHOOK(b);
    moveTo(60);
    EXPECT_EQ(take(), "+a? ") << "nobody has followed the mouse until now";
    moveTo(150);
    EXPECT_EQ(take(), "-ab +ba ");
    moveTo(160);
    EXPECT_EQ(take(), "");
    moveTo(250);
    // Nothing is told to c, which is not tracked.
    EXPECT_EQ(take(), "-bc ");
    ZORVMTRKHOOKONBEHALFOF(b, c);
    moveTo(150);
    // Hooking b again replaced its entry. Now c is told as well, and as wParam names the window
    // left, which is c itself, it writes "+cc".
    EXPECT_EQ(take(), "+bc +cc ");
    DestroyWindow(b);
    moveTo(50);
    EXPECT_EQ(take().substr(0, 2), "+a") << "a window that has gone is told nothing";
    ZORVMTRKUNHOOK(a);
    moveTo(250);
    EXPECT_EQ(take(), "");
}

TEST_F(MouseTracking, GoesOnWhenTheProgramThatBeganItEnds) {
    // The other task has to run to take its own messages, and only then does its hook see the
    // move.
    const auto letOthersWork = [] {
        for (int turn = 0; turn < 5; ++turn) Yield();
    };
    const auto moveOver = [&](int x) {
        moveTo(x);
        letOthersWork();
        return take();
    };
    // The first task must have made its window before b is made, since the letters and
    // `windows[0]` depend on that order.
    const Task first = startTask("first", [this] {
        makeWindow(0);
        ZORVMTRKHOOK(windows[0]);
        for (Message message; GetMessage(message) && message.number != WM_USER;) DispatchMessage(message);
        return 0;
    });
    const Window b = makeWindow(100);
    makeWindow(200);
    ZORVMTRKHOOK(b);
    moveOver(250);
    EXPECT_EQ(moveOver(50), "+ac ");
    EXPECT_EQ(moveOver(150), "-ab +ba ") << "each is told once, although both programs watch";
    EXPECT_EQ(moveOver(50), "-ba +ab ");
    // The message ends the loop of the first task, and its hook ends with it; b must still be told
    // through the hook of this task.
    PostMessage(windows[0], WM_USER, 0, 0);
    letOthersWork();
    EXPECT_FALSE(IsTask(first));
    EXPECT_EQ(moveOver(150).substr(0, 2), "+b");
    EXPECT_EQ(moveOver(250), "-bc ");
    EXPECT_EQ(moveOver(150), "+bc ");
    // A window that is hidden under the mouse learns of it when the mouse moves on.
    ShowWindow(b, SW_HIDE);
    // Leaving needs only a window that exists, not a visible one; visibility is asked of the
    // window entered.
    EXPECT_EQ(moveOver(250), "-bc ");
}

} // namespace
} // namespace support
