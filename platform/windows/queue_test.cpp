/*
 * Checks the message queue from a program's side: what is taken first, when posting fails, how
 * timers fire and what ends a wait. Most tests make a window, let `settle` deal with the messages
 * of its creation, and then take messages one at a time with `next`. Time passes by `advance` or
 * by a jumping clock, which makes exact tick counts possible. Where two tasks are needed,
 * `startTask` runs a second message loop beside the test.
 */
#include "platform/tasks.h"
#include "platform/windows/window_test_fixture.h"

namespace platform {
namespace {

class QueueTest : public WindowTest {
protected:
    // The number of the next message, 0 when there is none.
    static unsigned next(Window window = {}, unsigned first = 0, unsigned last = 0) {
        // Removes what it finds. A message whose number is 0 would look the same as none.
        Message message;
        return PeekMessage(message, window, first, last, PM_REMOVE) ? message.number : 0;
    }
};

TEST_F(QueueTest, MessagesAreTakenByKindAndThenInOrder) {
    const Window window = popup("window", {10, 10, 60, 60}), other = popup("other", {10, 10, 60, 60});
    settle();
    SetTimer(window, 1, 10);
    advance(10);
    InvalidateRect(window);
    InvalidateRect(other);
    // Called before the two posts, and yet WM_QUIT comes after them: the exit code is looked at
    // only when no posted message fits.
    PostQuitMessage(3);
    PostMessage(window, WM_USER);
    PostMessage(other, WM_USER + 1);
    EXPECT_EQ(next(other), WM_USER + 1) << "a filter passes over what does not fit";
    EXPECT_EQ(next({}, WM_USER + 5, WM_USER + 9), 0u) << "and does not see WM_QUIT unless it asks for it";
    EXPECT_EQ(next(), WM_USER);
    Message message;
    // No WM_USER is left, and GetMessage takes WM_QUIT whatever its filter says. Hence the false,
    // with the exit code 3 in `wParam`.
    EXPECT_FALSE(GetMessage(message, window, WM_USER, WM_USER));
    EXPECT_EQ(message.wParam, 3);
    EXPECT_EQ(next(), WM_PAINT);
    // WM_PAINT comes again as long as a window is damaged, so both must be made valid before the
    // timer gets its turn.
    ValidateRect(other);
    ValidateRect(window);
    EXPECT_EQ(next(), WM_TIMER);
    EXPECT_EQ(next(), 0u);
}

TEST_F(QueueTest, AMessageCanBeLookedAtAndPostedAgain) {
    const Window window = popup("window", {10, 10, 60, 60});
    settle();
    for (const int value : {1, 2}) PostMessage(window, WM_USER, value);
    Message message;
    // Looking without removing leaves the message at the front, so the next call finds 1 again.
    // The 3 posted later goes behind the 2.
    ASSERT_TRUE(PeekMessage(message, {}, 0, 0, PM_NOREMOVE));
    ASSERT_TRUE(PeekMessage(message, {}, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.wParam, 1);
    PostMessage(window, WM_USER, 3);
    for (const int expected : {2, 3}) {
        ASSERT_TRUE(PeekMessage(message, {}, WM_USER, WM_USER, PM_REMOVE));
        EXPECT_EQ(message.wParam, expected);
    }
}

TEST_F(QueueTest, PostingFailsWhereNobodyCanTakeTheMessage) {
    const Window window = popup("window", {10, 10, 60, 60});
    settle();
    setQueueLimit(1);
    EXPECT_TRUE(PostMessage(window, WM_USER));
    EXPECT_FALSE(PostMessage(window, WM_USER));
    setQueueLimit(10);
    // The limit is 10 again, so this post succeeds and the message must vanish with the window,
    // while the WM_USER of the other one stays.
    const Window gone = popup("gone", {}, 0);
    EXPECT_TRUE(PostMessage(gone, WM_USER + 1));
    DestroyWindow(gone);
    EXPECT_FALSE(PostMessage(gone, WM_USER));
    EXPECT_EQ(next(), WM_USER);
    EXPECT_EQ(next(), 0u) << "messages go with their window";
    EXPECT_EQ(DispatchMessage({gone, WM_USER}), 0);
}

TEST_F(QueueTest, TimersHaveOneMessageEach) {
    static std::vector<unsigned> called;
    called.clear();
    const Window window = popup("window", {10, 10, 60, 60});
    settle();
    EXPECT_EQ(SetTimer(window, 7, 100), 7u);
    // Without a window the 7 that is passed doesn't count; the id that is returned names the
    // timer.
    const unsigned own = SetTimer({}, 7, 30, [](Window, unsigned message, unsigned id, uint32_t ticks) {
        EXPECT_EQ(message, WM_TIMER);
        called = {id, ticks};
    });
    EXPECT_NE(own, 0u);
    EXPECT_EQ(next(), 0u);
    // The periods of 30 have passed eight times and those of 100 twice, but each timer gives one
    // message. The one without a window was due first, at 30 against 100, and so comes first.
    advance(250); // both are over; missed periods are not made up
    Message message;
    ASSERT_TRUE(PeekMessage(message, {}, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.window, Window());
    DispatchMessage(message);
    EXPECT_EQ(called, (std::vector{own, GetTickCount()}));
    ASSERT_TRUE(PeekMessage(message, {}, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.wParam, 7);
    EXPECT_EQ(next(), 0u);

    // A timer that is killed leaves no message behind, not even one that was posted again.
    advance(100);
    ASSERT_TRUE(PeekMessage(message, window, 0, 0, PM_REMOVE));
    // What a program does when it puts back a message it doesn't want yet: it now lies among the
    // posted ones, where KillTimer has to find it.
    PostMessage(window, message.number, message.wParam, message.lParam);
    EXPECT_TRUE(KillTimer(window, 7));
    EXPECT_FALSE(KillTimer(window, 7));
    EXPECT_EQ(next(window), 0u);
    called.clear();
    // Stands for a message that a loop took out before the timer was killed. Dispatching it must
    // not call the procedure any more.
    const Message late{{}, WM_TIMER, own, 2};
    EXPECT_TRUE(KillTimer({}, own));
    DispatchMessage(late);
    EXPECT_TRUE(called.empty());
}

TEST_F(QueueTest, WaitingEndsWithTheNextThingThatComes) {
    const Window window = popup("window", {10, 10, 60, 60});
    settle();
    setClockJumps(true);
    SetTimer(window, 1, 530);
    const uint32_t before = GetTickCount();
    WaitMessage();
    // Nothing but the timer can end this wait, so it lasts exactly one period.
    EXPECT_EQ(GetTickCount() - before, 530u);
    EXPECT_EQ(next(), WM_TIMER);
    KillTimer(window, 1);

    // One message may hide another: the wait after it must not miss that.
    PostMessage(window, WM_USER);
    // Two arrivals, of which the next look takes one. WaitMessage must return for the other, since
    // no timer is left to end the wait.
    PostMessage(window, WM_USER);
    EXPECT_EQ(next(), WM_USER);
    WaitMessage();
    EXPECT_EQ(next(), WM_USER);
}

TEST_F(QueueTest, ATimerThatSentWorkSetsIsNotMissed) {
    int rings = 0;
    const Task task = startTask("sleeper", [] {
        Message message;
        while (GetMessage(message)) DispatchMessage(message);
        return 0;
    });
    // The task already waits without a time limit when the timer is set from inside it, and no
    // message arrives to wake its loop. It has to notice the new timer itself; then 350 holds the
    // three periods that end at 100, 200 and 300.
    runInTask(task, [&] { SetTimer({}, 0, 100, [&](Window, unsigned, unsigned, uint32_t) { ++rings; }); });
    advance(350);
    EXPECT_EQ(rings, 3);
}

TEST_F(QueueTest, TasksPostToEachOther) {
    // Static, so that the other task's function can use it without a capture.
    static Window first;
    first = popup("first", {10, 10, 60, 60});
    settle();
    const Task task = startTask("echo", [] {
        const Window own = CreateWindow("plain", "", WS_POPUP, 0, 0, 9, 9, {}, 0, {});
        // Tells the test its window; below, the handle is read from the low word of `wParam`.
        PostMessage(first, WM_USER, own);
        Message message;
        while (GetMessage(message)) {
            if (message.number == WM_USER) PostMessage(first, WM_USER, message.wParam + 1);
        }
        return 0;
    });
    Message message;
    ASSERT_TRUE(GetMessage(message, first, WM_USER, WM_USER));
    const Window echo(message.wParam.lo());
    // Each round needs both tasks to run in turn: the test waits in GetMessage until the echo has
    // added 1 and posted back.
    for (int i = 0; i < 100; ++i) {
        ASSERT_TRUE(PostMessage(echo, WM_USER, i));
        ASSERT_TRUE(GetMessage(message, {}, WM_USER, WM_USER));
        EXPECT_EQ(message.wParam, i + 1);
    }
    // An ordinary posted message, not PostQuitMessage, which would reach the test's own queue.
    // GetMessage returns false for it, and the task's function ends.
    PostMessage(echo, WM_QUIT);
    runUntilIdle();
    EXPECT_FALSE(IsTask(task));
}

TEST_F(QueueTest, RegisteredNumbersAreTheSameForAllSpellings) {
    const unsigned number = RegisterWindowMessage("QvnNet IO Message");
    // Registered messages have numbers from 0xC000 up, clear of WM_USER and what programs count
    // from it. Names are compared without regard to case.
    EXPECT_GE(number, 0xC000u);
    EXPECT_EQ(RegisterWindowMessage("QVNNET io message"), number);
    EXPECT_NE(RegisterWindowMessage("another"), number);
}

} // namespace
} // namespace platform
