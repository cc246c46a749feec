/*
 * Plays the host and the programs at once: takeInput feeds raw events in at one end, and the tests
 * read at the other end which window gets which message, in which order and with which parameters.
 * Most tests make windows, settle, queue some events, and then either take the messages off
 * undispatched with taken() or let them run under a MessageLog. Queued input has no effect on
 * activation, focus or GetKeyState until it is taken, so those checks come after taking. Some
 * tests start a second task to see input cross between programs.
 */
#include "platform/controls.h"
#include "platform/hooks.h"
#include "platform/host.h"
#include "platform/images.h"
#include "platform/ini.h"
#include "platform/input.h"
#include "platform/tasks.h"
#include "platform/wheel.h"
#include "platform/windows/window_test_fixture.h"

namespace platform {
namespace {

class InputTest : public WindowTest {
protected:
    // Queues a press and its release without delivering either. Button 0 is the left one and 1 the
    // right one, unless the user has swapped them.
    static void click(Point point, int button = 0) {
        takeInput({.kind = InputEvent::press, .point = point, .button = button});
        takeInput({.kind = InputEvent::release, .point = point, .button = button});
    }
    // The character has to follow its key down, since it travels with that key. Without one, no
    // character event is sent, and TranslateMessage works out by itself what the key makes, if
    // anything.
    static void key(int code, unsigned char character = 0) {
        takeInput({.kind = InputEvent::keyDown, .key = static_cast<uint16_t>(code)});
        if (character) takeInput({.kind = InputEvent::character, .character_ = character});
        takeInput({.kind = InputEvent::keyUp, .key = static_cast<uint16_t>(code)});
    }
    // All that waits, translated: "WM_KEYDOWN 65, WM_CHAR 97".
    static std::string taken() {
        std::string text;
        // TranslateMessage puts the character at the front of the posted messages, so the next
        // round finds it before the key up. Nothing is dispatched here: window procedures don't
        // see the messages that are listed.
        for (Message message; PeekMessage(message, {}, 0, 0, PM_REMOVE);) {
            TranslateMessage(message);
            // WM_PAINT comes back for as long as part of the window is invalid. Without this the
            // loop would not end.
            if (message.number == WM_PAINT) ValidateRect(message.window);
            if (message.number == WM_PAINT || message.number == WM_MOUSEMOVE) continue;
            text += (text.empty() ? "" : ", ") + messageName(message.number) + " " +
                    std::to_string(message.wParam);
        }
        return text;
    }
};

TEST_F(InputTest, AClickActivatesBeforeItArrives) {
    // The popup made last is the active one, so b has to lose the activation and the focus to a.
    const Window a = popup("a", {0, 0, 50, 50});
    popup("b", {100, 0, 150, 50});
    const Window child = make("child", WS_CHILD | WS_VISIBLE, {10, 10, 40, 40}, a);
    settle();
    MessageLog log;
    click({20, 15});
    settle();
    // The child is asked first about activation and its parent after it. The press reaches the
    // child only when a is active and has the focus, and a hears of it first through
    // WM_PARENTNOTIFY. The 2 in WM_ACTIVATE says that a click did it.
    EXPECT_EQ(story(log),
              "child WM_MOUSEACTIVATE, a WM_MOUSEACTIVATE, b WM_NCACTIVATE 0, b WM_ACTIVATE 0, "
              "a WM_NCACTIVATE 1, a WM_ACTIVATE 2, b WM_KILLFOCUS, a WM_SETFOCUS, a WM_PARENTNOTIFY, "
              "child WM_LBUTTONDOWN, child WM_LBUTTONUP");
    for (const LoggedMessage &message : log.messages()) {
        if (message.number == WM_LBUTTONDOWN) {
            // The child starts at (10, 10), so the screen point (20, 15) is (10, 5) to it.
            // WM_PARENTNOTIFY counts from the corner of a, which is that of the screen.
            EXPECT_EQ(message.lParam.point(), (Point{10, 5}));
        } else if (message.number == WM_PARENTNOTIFY) {
            EXPECT_EQ(message.lParam.point(), (Point{20, 15}));
        }
    }
    EXPECT_EQ(WindowFromPoint({20, 15}), child);
    EnableWindow(child, false);
    EXPECT_EQ(WindowFromPoint({20, 15}), a) << "a disabled child lets its parent answer";
}

TEST_F(InputTest, TheUserMaySwapTheButtons) {
    popup("a", {0, 0, 50, 50});
    settle();
    // The setting works from the next click on, with no window made anew. The left button then
    // counts as the right one in wParam too: 2 is MK_RBUTTON.
    WriteProfileString("windows", "SwapMouseButtons", "Yes");
    click({20, 15});
    EXPECT_EQ(taken(), "WM_RBUTTONDOWN 2, WM_RBUTTONUP 0");
    WriteProfileString("windows", "SwapMouseButtons", "N");
    click({20, 15});
    EXPECT_EQ(taken(), "WM_LBUTTONDOWN 1, WM_LBUTTONUP 0");
}

TEST_F(InputTest, TheSecondPressInTimeAndPlaceIsADoubleClick) {
    // Only a class with CS_DBLCLKS gets double clicks. The window "single" has none, so its second
    // press stays a plain one.
    RegisterClass({.name = "double", .procedure = DefWindowProc, .style = CS_DBLCLKS});
    make("double", WS_POPUP | WS_VISIBLE, {0, 0, 50, 50}, {}, "double");
    popup("single", {50, 0, 100, 50});
    settle();
    struct Case {
        int wait;
        Point point;
        int button;
        const char *press;
    };
    // Each row builds on the one before, and the wait is counted from there. A gap of 500 and a
    // distance of 4 each way still make a double click; 501, or 5 to the side, does not. The press
    // after a double click starts afresh, and so does another button.
    const Case cases[] = {
        {0, {10, 10}, 0, "WM_LBUTTONDOWN"},   {500, {14, 6}, 0, "WM_LBUTTONDBLCLK"},
        {0, {10, 10}, 0, "WM_LBUTTONDOWN"},   {501, {10, 10}, 0, "WM_LBUTTONDOWN"},
        {0, {15, 10}, 0, "WM_LBUTTONDOWN"},   {0, {15, 10}, 1, "WM_RBUTTONDOWN"},
        {0, {15, 10}, 1, "WM_RBUTTONDBLCLK"}, {0, {60, 10}, 0, "WM_LBUTTONDOWN"},
        {0, {60, 10}, 0, "WM_LBUTTONDOWN"},
    };
    for (const Case &expected : cases) {
        advance(static_cast<uint32_t>(expected.wait));
        click(expected.point, expected.button);
        // The release follows in the same text, so only its beginning is compared. Since taken()
        // empties the queue, each round sees its own click alone.
        EXPECT_TRUE(taken().starts_with(expected.press)) << expected.press << ' ' << expected.point.x;
    }
}

TEST_F(InputTest, TheWheelMovesTheNearestScrollBar) {
    // The bar is no ancestor of the page but a control beside it, from 0 to 80 down the right
    // edge. Its WM_VSCROLL goes to the frame, as the messages of a scroll bar control go to its
    // parent.
    const Window frame = popup("frame", {0, 0, 100, 100}),
                 page = make("page", WS_CHILD | WS_VISIBLE, {0, 0, 80, 80}, frame),
                 list = make("list", WS_CHILD | WS_VISIBLE | WS_VSCROLL, {0, 0, 40, 40}, page),
                 bar = make("bar", WS_CHILD | WS_VISIBLE | SBS_VERT, {80, 0, 100, 80}, frame, "SCROLLBAR");
    SetScrollRange(bar, SB_CTL, 0, 10, false);
    // A range from 0 to 0 leaves nothing to scroll, so the wheel passes over the list at first.
    SetScrollRange(list, SB_VERT, 0, 0, false);
    settle();
    // Dispatching the wheel messages is what makes the WM_VSCROLL ones, so they are fetched in a
    // second loop. A notch gives three lines or, where nothing scrolls, none; the first stands for
    // all three.
    const auto moved = [&](Point point, int notches) {
        turnWheel(point, notches);
        Message message;
        while (PeekMessage(message, {}, WM_MOUSEWHEEL, WM_MOUSEWHEEL, PM_REMOVE)) DispatchMessage(message);
        std::vector<std::pair<Window, int64_t>> lines;
        while (PeekMessage(message, {}, WM_VSCROLL, WM_VSCROLL, PM_REMOVE))
            lines.emplace_back(message.window, message.wParam);
        EXPECT_TRUE(lines.empty() || lines.size() == 3u);
        return lines.empty() ? std::pair<Window, int64_t>() : lines.front();
    };
    EXPECT_EQ(moved({50, 50}, -1), (std::pair<Window, int64_t>(frame, SB_LINEDOWN)));
    EXPECT_EQ(moved({20, 20}, 1), (std::pair<Window, int64_t>(frame, SB_LINEUP))) << "the list has no range";
    SetScrollRange(list, SB_VERT, 0, 10, false);
    EXPECT_EQ(moved({20, 20}, 1), (std::pair<Window, int64_t>(list, SB_LINEUP)));
    EXPECT_FALSE(moved({50, 90}, 1).first) << "below the bar";
    EnableWindow(frame, false);
    EXPECT_FALSE(moved({50, 50}, 1).first);
}

TEST_F(InputTest, OnlyTheNewestMoveIsKept) {
    popup("window", {0, 0, 100, 100});
    settle();
    takeInput({.kind = InputEvent::move, .point = {1, 1}});
    takeInput({.kind = InputEvent::press, .point = {2, 2}});
    takeInput({.kind = InputEvent::move, .point = {3, 3}});
    takeInput({.kind = InputEvent::move, .point = {4, 4}});
    Message message;
    std::vector<std::pair<unsigned, Point>> seen;
    while (PeekMessage(message, {}, WM_MOUSEFIRST, WM_MOUSELAST, PM_REMOVE))
        seen.emplace_back(message.number, message.lParam.point());
    // The move to (1, 1) is gone although a press came after it, and (3, 3) gave way to (4, 4).
    // Presses are never dropped for a move.
    EXPECT_EQ(seen,
              (std::vector<std::pair<unsigned, Point>>{{WM_LBUTTONDOWN, {2, 2}}, {WM_MOUSEMOVE, {4, 4}}}));
    // The message still holds the move, and no release came before it, so the left button counts
    // as held.
    EXPECT_EQ(message.wParam, MK_LBUTTON);
}

TEST_F(InputTest, KeysBecomeCharactersAsTheHostSays) {
    const Window window = popup("window", {0, 0, 100, 100});
    settle();
    // Holds one key down around another and takes the messages only at the end, so the key state
    // has to follow each message as it is taken.
    const auto with = [](int held, int code, unsigned char character = 0) {
        takeInput({.kind = InputEvent::keyDown, .key = static_cast<uint16_t>(held)});
        key(code, character);
        takeInput({.kind = InputEvent::keyUp, .key = static_cast<uint16_t>(held)});
        return taken();
    };
    key('A', 'a');
    EXPECT_EQ(taken(), "WM_KEYDOWN 65, WM_CHAR 97, WM_KEYUP 65");
    key(VK_RETURN);
    EXPECT_EQ(taken(), "WM_KEYDOWN 13, WM_CHAR 13, WM_KEYUP 13");
    takeInput({.kind = InputEvent::character, .character_ = 0xE9});
    EXPECT_EQ(taken(), "WM_CHAR 233") << "composed by the host from keys that it kept";
    // Ctrl needs no character from the host: 'C' - 'A' + 1 is 3.
    EXPECT_EQ(with(VK_CONTROL, 'C'), "WM_KEYDOWN 17, WM_KEYDOWN 67, WM_CHAR 3, WM_KEYUP 67, WM_KEYUP 17");
    EXPECT_EQ(with(VK_MENU, 'F', 'f'),
              "WM_SYSKEYDOWN 18, WM_SYSKEYDOWN 70, WM_SYSCHAR 102, WM_SYSKEYUP 70, WM_SYSKEYUP 18");
    // F10 is a system key even without Alt, and makes no character.
    key(VK_F10);
    EXPECT_EQ(taken(), "WM_SYSKEYDOWN 121, WM_SYSKEYUP 121");
    // With no focus the keys go to the active window, as system keys though Alt is up. Once that
    // window is disabled, they go to nobody.
    SetFocus({});
    key('A', 'a');
    EXPECT_EQ(taken(), "WM_SYSKEYDOWN 65, WM_SYSCHAR 97, WM_SYSKEYUP 65") << "nobody has the focus";
    EnableWindow(window, false);
    key('A', 'a');
    EXPECT_EQ(taken(), "");
}

TEST_F(InputTest, RepeatsThatWaitJoin) {
    popup("window", {0, 0, 100, 100});
    settle();
    // All 3000 rounds join into one WM_KEYDOWN with the count in the low word of lParam. The 'b'
    // is another character, so it stays apart. TranslateMessage makes a single WM_CHAR that keeps
    // the count.
    for (int i = 0; i < 3000; ++i) {
        takeInput({.kind = InputEvent::keyDown, .key = 'A'});
        takeInput({.kind = InputEvent::character, .character_ = 'a'});
    }
    takeInput({.kind = InputEvent::character, .character_ = 'b'});
    Message message;
    ASSERT_TRUE(PeekMessage(message, {}, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.lParam.lo(), 3000);
    TranslateMessage(message);
    EXPECT_EQ(taken(), "WM_CHAR 97, WM_CHAR 98");
}

TEST_F(InputTest, CtrlEscLeadsToTheNextWindow) {
    // This class keeps WM_KEYDOWN from DefWindowProc, so the change of window can't depend on the
    // default work for that message.
    RegisterClass({.name = "greedy", .procedure = [](Window window, unsigned message, WParam w, LParam l) {
                       return message == WM_KEYDOWN ? 0 : DefWindowProc(window, message, w, l);
                   }});
    const Window first = popup("first", {0, 0, 100, 100});
    make("greedy", WS_POPUP | WS_VISIBLE, {0, 0, 100, 100}, {}, "greedy");
    settle();
    takeInput({.kind = InputEvent::keyDown, .key = VK_CONTROL});
    key(VK_ESCAPE);
    takeInput({.kind = InputEvent::keyUp, .key = VK_CONTROL});
    settle();
    EXPECT_EQ(GetActiveWindow(), first);
}

TEST_F(InputTest, KeyStateIsThatOfTheLastMessageTaken) {
    popup("window", {0, 0, 100, 100});
    settle();
    takeInput({.kind = InputEvent::keyDown, .key = VK_SHIFT});
    // The press waits in the queue: GetKeyState doesn't know of it yet, while GetAsyncKeyState
    // already does.
    EXPECT_GE(GetKeyState(VK_SHIFT), 0);
    EXPECT_LT(GetAsyncKeyState(VK_SHIFT), 0);
    // The call before this one has used up the low bit, which tells of a press since the last
    // call.
    EXPECT_EQ(GetAsyncKeyState(VK_SHIFT) & 1, 0) << "it has not been pressed since";
    taken();
    EXPECT_LT(GetKeyState(VK_SHIFT), 0);
    // Here the low bit is the toggle, which turns with each press: one press makes it 1.
    EXPECT_EQ(GetKeyState(VK_SHIFT) & 1, 1);
}

TEST_F(InputTest, TheCaptureHolderGetsTheMouseEverywhere) {
    const Window a = popup("a", {0, 0, 50, 50});
    popup("b", {100, 0, 150, 50});
    settle();
    EXPECT_EQ(SetCapture(a), Window());
    // The point lies over b, but the capture sends it to a, in coordinates of a, even outside its
    // area. Hiding the holder ends the capture.
    takeInput({.kind = InputEvent::release, .point = {120, 20}});
    Message message;
    ASSERT_TRUE(PeekMessage(message, {}, WM_LBUTTONUP, WM_LBUTTONUP, PM_REMOVE));
    EXPECT_EQ(message.window, a);
    EXPECT_EQ(message.lParam.point(), (Point{120, 20}));
    ShowWindow(a, SW_HIDE);
    EXPECT_EQ(GetCapture(), Window());
}

TEST_F(InputTest, ADisabledWindowSendsForwardWhoItWaitsFor) {
    const Window owner = popup("owner", {0, 0, 50, 50});
    const Window dialog = make("dialog", WS_POPUP | WS_VISIBLE, {60, 0, 90, 50}, owner);
    popup("other", {100, 0, 150, 50});
    EnableWindow(owner, false);
    settle();
    click({10, 10});
    // Taking comes first, because the click activates the dialog only when its turn comes, though
    // no message results.
    EXPECT_EQ(taken(), "");
    EXPECT_EQ(GetActiveWindow(), dialog);
}

TEST_F(InputTest, HooksSeeInputFirstAndMaySwallowIt) {
    popup("window", {0, 0, 100, 100});
    settle();
    static std::vector<int> seen;
    seen.clear();
    // A hook that returns nonzero swallows the input. For the keyboard wParam is the key, for the
    // mouse the message number, so one lambda serves both kinds.
    const auto hook = [](int kind, int swallowed) {
        return SetWindowsHookEx(kind,
                                [swallowed](int code, WParam w, LParam) -> LResult {
                                    seen.push_back(code);
                                    return w == swallowed;
                                },
                                {}, {});
    };
    const Hook keys = hook(WH_KEYBOARD, 'A'), mouse = hook(WH_MOUSE, WM_LBUTTONUP);
    Message message;
    key('B');
    // Looking without removing asks the hook as well, but with HC_NOREMOVE, and leaves the key in
    // the queue.
    PeekMessage(message, {}, 0, 0, PM_NOREMOVE);
    EXPECT_EQ(seen, std::vector{HC_NOREMOVE});
    EXPECT_EQ(taken(), "WM_KEYDOWN 66, WM_KEYUP 66");
    key('A', 'a');
    click({10, 10});
    // Both the down and the up of 'A' are swallowed, and the character goes with its key. Of the
    // click only the release is lost.
    EXPECT_EQ(taken(), "WM_LBUTTONDOWN 1");
    UnhookWindowsHookEx(keys);
    UnhookWindowsHookEx(mouse);
    EXPECT_FALSE(SetWindowsHookEx(3, [](int, WParam, LParam) -> LResult { return 0; }, {}, {}));
}

TEST_F(InputTest, AnOlderHookIsAskedByTheNewerOne) {
    static Hook newer;
    static std::string order;
    order.clear();
    const Hook older =
        SetWindowsHookEx(WH_CBT, [](int, WParam, LParam) -> LResult { return order += "older ", 1; }, {}, {});
    newer = SetWindowsHookEx(WH_CBT,
                             [](int code, WParam w, LParam l) -> LResult {
                                 order += "newer ";
                                 // The newer hook removes itself while it runs, and CallNextHookEx
                                 // must still find the older one from its handle. The older
                                 // returns 1, which refuses the window. The second popup meets the
                                 // older hook alone.
                                 UnhookWindowsHookEx(newer);
                                 return CallNextHookEx(newer, code, w, l);
                             },
                             {}, {});
    EXPECT_FALSE(popup("refused", {}));
    EXPECT_FALSE(popup("refused", {}));
    EXPECT_EQ(order, "newer older older ");
    UnhookWindowsHookEx(older);
    EXPECT_TRUE(popup("made", {}));
}

TEST_F(InputTest, InputFindsTheTaskOfItsWindow) {
    static int presses;
    presses = 0;
    Window theirs;
    // The task writes to theirs by reference, so it has to end before the test does. The close
    // request sees to that: GetMessage returns false and the loop is left.
    const Task task = startTask("other", [&] {
        theirs = CreateWindow("plain", "", WS_POPUP | WS_VISIBLE, 100, 0, 50, 50, {}, 0, {});
        Message message;
        while (GetMessage(message)) {
            presses += message.number == WM_LBUTTONDOWN || message.number == WM_KEYDOWN;
            DispatchMessage(message);
        }
        return 0;
    });
    popup("mine", {0, 0, 50, 50});
    settle();
    // The key belongs to the window that the click before it makes active.
    click({110, 10});
    key('A', 'a');
    EXPECT_EQ(taken(), "");
    runUntilIdle();
    // One press and one key down, both taken by the other task. The test's own queue got neither.
    EXPECT_EQ(presses, 2);
    EXPECT_EQ(GetActiveWindow(), theirs);

    // The host asks all programs to end.
    takeInput({.kind = InputEvent::closeRequest});
    runUntilIdle();
    EXPECT_FALSE(IsTask(task));
    Message message;
    EXPECT_FALSE(GetMessage(message));
}

TEST_F(InputTest, AQuestionCanBeAnsweredWhileAnotherProgramWaitsForIt) {
    static Window theirs;
    static bool isAnswered, isHeld;
    isAnswered = false;
    RegisterClass({.name = "asked", .procedure = [](Window window, unsigned message, WParam w, LParam l) {
                       if (message == WM_COMMAND) isAnswered = true;
                       if (message == WM_USER) {
                           // The button covers (100, 0) to (120, 20) on the screen. The click at
                           // (140, 40) only meets the window around it; the one at (110, 10) gives
                           // the WM_COMMAND that ends the loop.
                           CreateWindow("BUTTON", "", WS_CHILD | WS_VISIBLE, 0, 0, 20, 20, window, 1, {});
                           Message next;
                           PeekMessage(next, {}, 0, 0, PM_NOREMOVE);
                           isHeld = GetKeyState(VK_LBUTTON) < 0;
                           while (!isAnswered && GetMessage(next)) DispatchMessage(next);
                       }
                       return DefWindowProc(window, message, w, l);
                   }});
    RegisterClass({.name = "waiting", .procedure = [](Window window, unsigned message, WParam w, LParam l) {
                       // SendMessage holds this task until the other has its answer, while the
                       // rest of its own clicks still lie in the queue ahead of that answer. Once
                       // answered, later presses don't ask again.
                       if (message == WM_LBUTTONDOWN && !isAnswered) SendMessage(theirs, WM_USER);
                       return DefWindowProc(window, message, w, l);
                   }});
    startTask("other", [] {
        theirs = CreateWindow("asked", "", WS_POPUP | WS_VISIBLE, 100, 0, 50, 50, {}, 0, {});
        Message message;
        while (GetMessage(message)) DispatchMessage(message);
        return 0;
    });
    make("waiting", WS_POPUP | WS_VISIBLE, {0, 0, 50, 50}, {}, "waiting");
    settle();
    for (int clicks = 0; clicks < 3; ++clicks) click({10, 10}); // nothing seems to happen
    takeInput({.kind = InputEvent::keyDown, .key = 'Y'});
    click({140, 40});
    takeInput({.kind = InputEvent::keyUp, .key = 'Y'});
    click({110, 10});
    MessageLog log;
    settle();
    runUntilIdle();
    EXPECT_TRUE(isAnswered);
    EXPECT_NE(story(log).find("waiting WM_KEYDOWN"), std::string::npos) << "it is no answer";
    EXPECT_GE(GetKeyState('Y'), 0);
    EXPECT_FALSE(isHeld) << "the one that waits has the press, and has yet to hear of the release";
}

TEST_F(InputTest, KeysGoUpQuietlyWhenAnotherProgramHasTheKeyboard) {
    popup("window", {0, 0, 50, 50});
    takeInput({.kind = InputEvent::keyDown, .key = VK_MENU});
    // Alt goes up without a WM_SYSKEYUP. The 'A' after it is therefore a plain WM_KEYDOWN.
    takeInput({.kind = InputEvent::keysLost});
    key('A');
    EXPECT_EQ(taken(), "WM_SYSKEYDOWN 18, WM_KEYDOWN 65, WM_KEYUP 65");
    EXPECT_GE(GetKeyState(VK_MENU), 0);
}

TEST_F(InputTest, UsersGoToOtherProgramsAndComeBack) {
    const Window window = make("Tour", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {10, 20, 210, 120});
    SetCapture(window);
    // Leaving for another program takes away the capture and the activation; the window change
    // brings back the same window with its focus.
    takeInput({.kind = InputEvent::left});
    settle();
    EXPECT_FALSE(GetCapture());
    EXPECT_FALSE(GetActiveWindow());
    takeInput({.kind = InputEvent::windowChange});
    settle();
    EXPECT_EQ(GetActiveWindow(), window);
    EXPECT_EQ(GetFocus(), window);
}

TEST_F(InputTest, LocksAreWhatTheHostSays) {
    popup("window", {0, 0, 50, 50});
    takeInput({.kind = InputEvent::locks, .capsLock = true});
    key('A');
    EXPECT_EQ(taken(), "WM_KEYDOWN 65, WM_KEYUP 65");
    // Exactly 1 means that the lock is on and the key is not held. Pressing the key turns it off,
    // once the press has been taken.
    EXPECT_EQ(GetKeyState(VK_CAPITAL), 1);
    key(VK_CAPITAL);
    taken();
    EXPECT_EQ(GetKeyState(VK_CAPITAL), 0);
}

TEST_F(InputTest, TheHostHearsOnlyWhatHasChanged) {
    SetCursor(LoadCursor({}, IDC_WAIT));
    SetCursorPos({2000, 30});
    // Taking the work also clears it, so what is absent next time has not changed. An empty cursor
    // is different from none: it tells the host to hide the pointer. The 2000 is held to 1023, the
    // last column.
    HostWork work = takeHostWork();
    EXPECT_EQ(work.cursor, LoadCursor({}, IDC_WAIT));
    EXPECT_EQ(work.pointer, (Point{1023, 30}));
    ShowCursor(false);
    nudgeCursor();
    work = takeHostWork();
    EXPECT_EQ(work.cursor, Cursor());
    EXPECT_EQ(work.pointer, std::nullopt);
    SetCursorPos(GetCursorPos());
    EXPECT_EQ(takeHostWork().pointer, GetCursorPos()) << "the user may have moved it meanwhile";
    EXPECT_EQ(takeHostWork().cursor, std::nullopt);
}

} // namespace
} // namespace platform
