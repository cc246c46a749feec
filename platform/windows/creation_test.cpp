/*
 * Checks the life of windows mostly by the exact order of their messages, which a MessageLog
 * gathers and story turns into text. The tests refuse creation at each stage, destroy a window in
 * the middle of its own messages, and make new windows while others end. Procedures are lambdas
 * without captures, so what a test wants to tell them stands in static variables. Those keep their
 * values between rounds and must be set before each use.
 */
#include "platform/hooks.h"
#include "platform/tasks.h"
#include "platform/windows/window_test_fixture.h"

namespace platform {
namespace {

class CreationTest : public WindowTest {};

TEST_F(CreationTest, AWindowIsMadeShownAndDestroyedInThisOrder) {
    const Window parent = make("parent", WS_POPUP, {0, 0, 200, 200});
    MessageLog log;
    const Window child = make("child", WS_CHILD | WS_VISIBLE, {10, 10, 50, 50}, parent);
    // The parent hears of the child only after WM_MOVE, when the child is complete. Showing comes
    // last, because the window is made without its WS_VISIBLE.
    EXPECT_EQ(story(log),
              "child WM_NCCREATE, child WM_NCCALCSIZE, child WM_CREATE, child WM_SIZE, child WM_MOVE, "
              "parent WM_PARENTNOTIFY, child WM_SHOWWINDOW 1, child WM_WINDOWPOSCHANGING, "
              "child WM_WINDOWPOSCHANGED");
    const Window inner = make("inner", WS_CHILD, {0, 0, 10, 10}, child);
    // The messages from making the inner window would otherwise stand before those of the
    // destruction.
    log.clear();
    EXPECT_TRUE(DestroyWindow(child));
    // WM_DESTROY runs from child to inner, WM_NCDESTROY back from inner to child. Only the window
    // that DestroyWindow was called for is reported to the parent; inner goes without a
    // WM_PARENTNOTIFY.
    EXPECT_EQ(story(log),
              "parent WM_PARENTNOTIFY, child WM_SHOWWINDOW 0, child WM_WINDOWPOSCHANGING, "
              "child WM_WINDOWPOSCHANGED, child WM_DESTROY, inner WM_DESTROY, inner WM_NCDESTROY, "
              "child WM_NCDESTROY");
    EXPECT_FALSE(IsWindow(child));
    EXPECT_FALSE(IsWindow(inner));
    EXPECT_TRUE(IsWindow(parent));
}

TEST_F(CreationTest, OwnedWindowsGoFirst) {
    const Window owner = make("owner", WS_POPUP, {0, 0, 200, 200});
    make("owned", WS_POPUP, {0, 0, 20, 20}, owner);
    make("child", WS_CHILD, {0, 0, 10, 10}, owner);
    MessageLog log;
    DestroyWindow(owner);
    // The owned window is gone altogether before the owner hears WM_DESTROY, while the messages of
    // the child lie between the two of the owner.
    EXPECT_EQ(story(log), "owned WM_DESTROY, owned WM_NCDESTROY, owner WM_DESTROY, child WM_DESTROY, "
                          "child WM_NCDESTROY, owner WM_NCDESTROY");
}

TEST_F(CreationTest, CreationCanBeRefusedOnTheWay) {
    static unsigned refusedBy; // the procedure is a plain function
    RegisterClass({.name = "unwilling",
                   .procedure = [](Window window, unsigned message, WParam w, LParam l) -> LResult {
                       // The two messages refuse with different values: WM_CREATE with -1,
                       // WM_NCCREATE with 0.
                       if (message == refusedBy) return message == WM_CREATE ? -1 : 0;
                       return DefWindowProc(window, message, w, l);
                   }});
    // A window refused at WM_NCCREATE gets no WM_DESTROY; one refused at WM_CREATE has been
    // created as far as it knows, and gets both last messages.
    const std::pair<unsigned, const char *> cases[] = {
        {WM_NCCREATE, "new WM_NCCREATE, new WM_NCDESTROY"},
        {WM_CREATE, "new WM_NCCREATE, new WM_NCCALCSIZE, new WM_CREATE, new WM_DESTROY, new WM_NCDESTROY"},
    };
    for (const auto &[message, expected] : cases) {
        refusedBy = message;
        MessageLog log;
        EXPECT_FALSE(CreateWindow("unwilling", "", WS_POPUP | WS_VISIBLE, 0, 0, 10, 10, {}, 0, {}));
        EXPECT_EQ(story(log), expected);
    }

    // A hook is asked before the window hears anything.
    const Hook hook = SetWindowsHookEx(WH_CBT,
                                       [](int code, WParam window, LParam data) -> LResult {
                                           EXPECT_EQ(code, HCBT_CREATEWND);
                                           EXPECT_EQ(GetClassName(Window(window.lo())), "plain");
                                           // The answer is non-zero just for children, so the
                                           // popup that serves as parent below still comes to life
                                           // with the hook in place.
                                           return data.to<CreateData>()->style & WS_CHILD;
                                       },
                                       {}, {});
    MessageLog log;
    const Window parent = popup("parent", {0, 0, 10, 10}, 0);
    log.clear();
    EXPECT_FALSE(make("child", WS_CHILD, {0, 0, 10, 10}, parent));
    // Neither the refused child nor its parent has heard anything.
    EXPECT_EQ(story(log), "");
    UnhookWindowsHookEx(hook);
    // The same call succeeds without the hook, so it was the hook that refused.
    EXPECT_TRUE(make("child", WS_CHILD, {0, 0, 10, 10}, parent));
}

TEST_F(CreationTest, AWindowMayGoDuringAnyOfItsMessages) {
    static int countdown;
    RegisterClass(
        {.name = "suicidal", .procedure = [](Window window, unsigned message, WParam w, LParam l) -> LResult {
             // With a countdown of 2 the third message destroys the window. After that the count
             // is negative and never hits zero again in this round, so it happens once.
             // WM_NCDESTROY is not counted, as the window is already on its way out then.
             if (message != WM_NCDESTROY && !countdown--) DestroyWindow(window);
             return DefWindowProc(window, message, w, l);
         }});
    // Each round moves the end one message further, through creation, painting, moving, minimising
    // and destruction. In many rounds the calls below therefore get a handle that is 0 or no
    // longer valid, and have to bear it.
    for (int at = 0; at < 60; ++at) {
        countdown = at;
        const Window owner = popup("owner", {0, 0, 100, 100});
        const Window window = CreateWindow("suicidal", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE | WS_VSCROLL, 0,
                                           0, 90, 90, owner, 0, {});
        // With 0 as parent the child would hang on the screen, and would not go with the owner at
        // the end of the round.
        if (window) CreateWindow("plain", "", WS_CHILD | WS_VISIBLE, 0, 0, 10, 10, window, 0, {});
        SetFocus(window);
        UpdateWindow(window);
        MoveWindow(window, 5, 5, 50, 60, true);
        ShowWindow(window, SW_MINIMIZE);
        ShowWindow(window, SW_RESTORE);
        EnableWindow(window, false);
        settle();
        // Switches the countdown off, so that destroying the owner runs undisturbed.
        countdown = -1;
        DestroyWindow(owner);
        EXPECT_FALSE(IsWindow(window));
        // No top-level window at all may be left, neither the owner nor one that lost its way.
        EXPECT_FALSE(GetWindow({}, GW_CHILD)) << at;
        EXPECT_FALSE(GetActiveWindow());
        EXPECT_FALSE(GetFocus());
    }
}

TEST_F(CreationTest, ATaskCanBeEndedWhileItsWindowAsksSomethingAtItsEnd) {
    RegisterClass({.name = "asking", .procedure = [](Window window, unsigned message, WParam w, LParam l) {
                       // The wait keeps the task inside its WM_DESTROY, so that it can be ended
                       // there.
                       if (message == WM_DESTROY) WaitMessage();
                       return DefWindowProc(window, message, w, l);
                   }});
    startTask("asking", [] {
        const struct Owner {
            // Destructors are noexcept by default: an exception that got out of DestroyWindow here
            // would terminate the whole program.
            ~Owner() { DestroyWindow(window); }
            Window window = CreateWindow("asking", "", WS_POPUP, 0, 0, 9, 9, {}, 0, {});
        } owner;
        return 0;
    });
    // The machine ends it behind the test.
}

TEST_F(CreationTest, WhatIsMadeInAnswerToTheEndGoesToo) {
    static Window late;
    static bool isOwned;
    RegisterClass({.name = "late", .procedure = [](Window window, unsigned message, WParam w, LParam l) {
                       if (message == WM_DESTROY)
                           late = CreateWindow("plain", "", WS_POPUP | WS_VISIBLE, 0, 0, 9, 9,
                                               isOwned ? window : Window(), 0, {});
                       return DefWindowProc(window, message, w, l);
                   }});
    // The owned windows are destroyed once before WM_DESTROY, when this one doesn't exist yet; it
    // takes the second pass after the message to find it.
    isOwned = true;
    DestroyWindow(make("owner", WS_POPUP, {}, {}, "late"));
    EXPECT_TRUE(late);
    EXPECT_FALSE(IsWindow(late));

    // Without an owner nothing ties the late window to the one being destroyed. It is the end of
    // the task that has to clear it away, with a second look at the windows it has by then.
    isOwned = false;
    startTask("short", [] { return !CreateWindow("late", "", WS_POPUP, 0, 0, 9, 9, {}, 0, {}); });
    EXPECT_FALSE(IsWindow(late)) << "its program has ended";
}

TEST_F(CreationTest, NewWindowsHaveTheirPlaceInTheOrder) {
    const Window first = popup("first", {0, 0, 10, 10}), second = popup("second", {0, 0, 10, 10});
    EXPECT_EQ(GetWindow(first, GW_HWNDPREV), second) << "a top-level window comes in front";
    const Window one = make("one", WS_CHILD, {}, first), two = make("two", WS_CHILD, {}, first);
    // New children go behind their siblings, the opposite of top-level windows.
    EXPECT_EQ(GetWindow(first, GW_CHILD), one) << "controls stand in the order of their template";
    EXPECT_EQ(GetWindow(one, GW_HWNDNEXT), two);
}

TEST_F(CreationTest, ValuesOfAnySizeLiveInTheExtraBytes) {
    RegisterClass({.name = "large", .procedure = DefWindowProc, .windowExtra = 12});
    const Window window = make("large", WS_POPUP, {}, {}, "large");
    int here;
    EXPECT_EQ(SetWindowLong(window, 0, -2), 0);
    EXPECT_EQ(SetWindowLong(window, 4, &here), 0);
    // A pointer comes back whole from offset 4, and the value at offset 0 is untouched by it.
    EXPECT_EQ(GetWindowLong(window, 4).to<int>(), &here);
    EXPECT_EQ(GetWindowLong(window, 0), -2);
    EXPECT_EQ(SetWindowWord(window, 4, 7), static_cast<uint16_t>(reinterpret_cast<intptr_t>(&here)));
    EXPECT_EQ(GetWindowWord(window, 4), 7);
    // Writing a word replaces only the low 16 bits; the next 16 are still those of the pointer.
    EXPECT_EQ(GetWindowLong(window, 4).hi(), static_cast<uint16_t>(reinterpret_cast<intptr_t>(&here) >> 16));
    // A long takes four of the twelve bytes, so 8 is the last offset that fits; at 9 it would end
    // at 13.
    for (const int outside : {-1, 9, 12, 1 << 30}) {
        EXPECT_EQ(SetWindowLong(window, outside, 1), 0);
        EXPECT_EQ(GetWindowLong(window, outside), 0);
    }

    EXPECT_TRUE(SetProp(window, "Owner", 5));
    // Names of properties are compared without regard to case.
    EXPECT_EQ(GetProp(window, "OWNER"), 5);
    EXPECT_EQ(RemoveProp(window, "owner"), 5);
    EXPECT_EQ(GetProp(window, "Owner"), 0);
}

} // namespace
} // namespace platform
