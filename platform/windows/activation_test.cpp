/*
 * Checks which messages activation and focus send, in which order, and who ends up with the
 * keyboard when handlers, hooks or other tasks interfere. Most tests make a few windows, change
 * something and compare the message log or the resulting active and focused windows. Window
 * procedures here are plain functions without captures, so what they need from a test lies in
 * static variables.
 */
#include "platform/hooks.h"
#include "platform/host.h"
#include "platform/tasks.h"
#include "platform/windows/tree.h"
#include "platform/windows/window_test_fixture.h"

namespace platform {
namespace {

class ActivationTest : public WindowTest {};

TEST_F(ActivationTest, TheActiveWindowChangesInThisOrder) {
    const Window a = popup("a", {0, 0, 50, 50}), b = popup("b", {40, 40, 90, 90});
    EXPECT_EQ(GetActiveWindow(), b);
    EXPECT_EQ(GetFocus(), b);
    MessageLog log;
    EXPECT_EQ(SetActiveWindow(a), b);
    // The old window hears everything about losing activation before the new one hears of gaining
    // it. The focus messages come last, because the focus moves only while the new window handles
    // WM_ACTIVATE.
    EXPECT_EQ(story(log), "b WM_NCACTIVATE 0, b WM_ACTIVATE 0, a WM_NCACTIVATE 1, a WM_ACTIVATE 1, "
                          "b WM_KILLFOCUS, a WM_SETFOCUS");
    EXPECT_EQ(GetWindow({}, GW_CHILD), a);
}

TEST_F(ActivationTest, AShownWindowIsActivatedBeforeItIsPainted) {
    // The style 0 leaves b hidden, so a stays active until ShowWindow.
    const Window a = popup("a", {0, 0, 50, 50}), b = popup("b", {0, 0, 50, 50}, 0);
    settle();
    MessageLog log;
    EXPECT_FALSE(ShowWindow(b, SW_SHOW));
    EXPECT_EQ(story(log), "b WM_SHOWWINDOW 1, b WM_WINDOWPOSCHANGING, a WM_NCACTIVATE 0, a WM_ACTIVATE 0, "
                          "b WM_NCACTIVATE 1, b WM_ACTIVATE 1, a WM_KILLFOCUS, b WM_SETFOCUS, "
                          "b WM_WINDOWPOSCHANGED");
    // The whole client area still waits to be painted, although activation is complete.
    EXPECT_EQ(GetUpdateRect(b), (Rect{0, 0, 50, 50}));
    log.clear();
    EXPECT_TRUE(ShowWindow(b, SW_HIDE));
    // Hiding runs the other way round: the window's position change is finished before activation
    // leaves it.
    EXPECT_EQ(story(log),
              "b WM_SHOWWINDOW 0, b WM_WINDOWPOSCHANGING, b WM_WINDOWPOSCHANGED, b WM_NCACTIVATE 0, "
              "b WM_ACTIVATE 0, a WM_NCACTIVATE 1, a WM_ACTIVATE 1, b WM_KILLFOCUS, a WM_SETFOCUS");
    EXPECT_EQ(GetActiveWindow(), a);
}

TEST_F(ActivationTest, AHandlerMayMoveTheFocusElsewhere) {
    static Window elsewhere;
    RegisterClass(
        {.name = "stubborn", .procedure = [](Window window, unsigned message, WParam w, LParam l) -> LResult {
             // Without the check for `elsewhere` the handler would also ask for a focus that is
             // already on its way there.
             if (message == WM_KILLFOCUS && Window(w.lo()) != elsewhere) SetFocus(elsewhere);
             return DefWindowProc(window, message, w, l);
         }});
    const Window top = popup("top", {0, 0, 100, 100});
    const Window a = make("a", WS_CHILD | WS_VISIBLE, {0, 0, 9, 9}, top, "stubborn");
    const Window b = make("b", WS_CHILD | WS_VISIBLE, {0, 0, 9, 9}, top);
    elsewhere = make("c", WS_CHILD | WS_VISIBLE, {0, 0, 9, 9}, top);
    SetFocus(a);
    MessageLog log;
    SetFocus(b);
    // When a's handler runs, the tree already names b. Moving on to c therefore sends b
    // WM_KILLFOCUS, though b never got WM_SETFOCUS; the outer call then sees that the focus is no
    // longer at b and stays silent.
    EXPECT_EQ(story(log), "a WM_KILLFOCUS, b WM_KILLFOCUS, c WM_SETFOCUS");
    EXPECT_EQ(GetFocus(), elsewhere);
}

TEST_F(ActivationTest, WhoMayBecomeActive) {
    const Window shown = popup("shown", {0, 0, 9, 9});
    const Window hidden = popup("hidden", {0, 0, 9, 9}, 0);
    const Window disabled = popup("disabled", {0, 0, 9, 9}, WS_VISIBLE | WS_DISABLED);
    EXPECT_EQ(GetActiveWindow(), shown);
    // Hidden, disabled, unknown and 0: each is turned down before any message or hook.
    for (const Window other : {hidden, disabled, Window(0xFFF0), Window()})
        EXPECT_FALSE(SetActiveWindow(other));
    EXPECT_EQ(GetActiveWindow(), shown);
    // The answer tells whether the window was disabled before, so false is right here.
    EXPECT_FALSE(EnableWindow(shown, false));
    EXPECT_FALSE(GetFocus()) << "a disabled window gets no keys";
}

TEST_F(ActivationTest, TheOwnerFollowsItsPopup) {
    const Window owner = popup("owner", {0, 0, 50, 50}), other = popup("other", {0, 0, 50, 50});
    const Window dialog = make("dialog", WS_POPUP | WS_VISIBLE, {0, 0, 20, 20}, owner);
    EXPECT_EQ(GetLastActivePopup(owner), dialog);
    SetActiveWindow(other);
    // Activating the owner brings it forward, yet its popup must stay in front of it.
    SetActiveWindow(owner);
    EXPECT_EQ(GetWindow({}, GW_CHILD), dialog) << "a popup stays before its owner";
    EXPECT_EQ(GetWindow(dialog, GW_HWNDNEXT), owner);
    // The dialog has to be active when it is destroyed; only then does activation look for a
    // successor, which is the owner and not `other`.
    SetActiveWindow(dialog);
    DestroyWindow(dialog);
    EXPECT_EQ(GetActiveWindow(), owner);
    EXPECT_EQ(GetLastActivePopup(owner), owner);
}

// Numbers come back after a long time.
TEST_F(ActivationTest, AClosedPopupIsNotTakenForALaterWindow) {
    const Window owner = popup("owner", {0, 0, 50, 50});
    const Window dialog = make("dialog", WS_POPUP | WS_VISIBLE, {0, 0, 20, 20}, owner);
    DestroyWindow(dialog);
    Window later;
    // Adds bare records until the table hands out the dialog's old number again. Each one that
    // does not match is removed before the next is added, so they do not pile up.
    while (later != dialog) {
        if (later) tree().windows.remove(later.number());
        later = Window(tree().windows.add(std::make_unique<WindowRecord>()));
    }
    // Visible, the new record could pass for a popup that is still open; the owner must not take
    // it for its dialog just because the number is the same.
    findWindow(later)->style = WS_VISIBLE;
    EXPECT_EQ(GetLastActivePopup(owner), owner);
    // The record was put into the table by hand, so it is taken out the same way.
    tree().windows.remove(later.number());
}

TEST_F(ActivationTest, AWindowThatComesBackWhileItGoesKeepsTheKeyboard) {
    static Window going; // the procedure is a plain function
    RegisterClass({.name = "polite", .procedure = [](Window window, unsigned message, WParam w, LParam l) {
                       const LResult answer = DefWindowProc(window, message, w, l);
                       // Runs in the middle of hiding `going`: the next window receives the focus
                       // and at once shows the other again.
                       if (message == WM_SETFOCUS) ShowWindow(going, SW_SHOW);
                       return answer;
                   }});
    CreateWindow("polite", "", WS_POPUP | WS_VISIBLE, 0, 0, 50, 50, {}, 0, {});
    going = popup("going", {0, 0, 9, 9});
    ShowWindow(going, SW_HIDE);
    EXPECT_TRUE(IsWindowVisible(going));
    EXPECT_EQ(GetActiveWindow(), going);
    // leaveWindow() finds `going` active once more and returns early; otherwise its last step
    // would take the focus away from it.
    EXPECT_EQ(GetFocus(), going);
}

TEST_F(ActivationTest, WhoEndsAnActivationKeepsTheKeyboard) {
    static std::function<void()> answer;
    RegisterClass({.name = "jealous", .procedure = [](Window window, unsigned message, WParam w, LParam l) {
                       // A wParam of 0 is WA_INACTIVE, so this runs while the window is losing
                       // activation and the new one has not got it yet.
                       if (message == WM_ACTIVATE && !w) answer();
                       return DefWindowProc(window, message, w, l);
                   }});
    const Window jealous = make("jealous", WS_POPUP | WS_VISIBLE, {0, 0, 50, 50}, {}, "jealous");
    Window other;
    // Three ways to make the new window unusable in the middle of its activation. In each case
    // activate() must fall back to the old window and answer false.
    const std::function<void()> answers[] = {[&] { ShowWindow(other, SW_HIDE); },
                                             [&] { EnableWindow(other, false); },
                                             [&] { DestroyWindow(other); }};
    // It starts as a function that does nothing, since calling an empty std::function throws, and
    // the first popup already deactivates the jealous window.
    for (answer = [] {}; const auto &each : answers) {
        other = popup("other", {0, 0, 9, 9});
        SetActiveWindow(jealous);
        // Set only once the jealous window is active again, so that it acts in the call under test
        // and not during the preparation.
        answer = each;
        EXPECT_FALSE(SetActiveWindow(other));
        EXPECT_EQ(GetActiveWindow(), jealous);
        EXPECT_EQ(GetFocus(), jealous);
        // The next round's popup deactivates the jealous window too and must not set off the old
        // answer. After the last round it also keeps later messages from using captured locals
        // that are gone.
        answer = [] {};
    }
}

TEST_F(ActivationTest, AHiddenWindowGetsNoKeysWhenAHookRefusesTheNextOne) {
    popup("next", {0, 0, 9, 9});
    const Window window = popup("window", {0, 0, 9, 9});
    // Answers 1 to each activation and 0 to all other codes, so focus changes are not refused.
    const Hook hook = SetWindowsHookEx(
        WH_CBT, [](int code, WParam, LParam) -> LResult { return code == HCBT_ACTIVATE; }, {}, {});
    ShowWindow(window, SW_HIDE);
    // The successor is refused, so leaveWindow() activates nothing at all, which the hook is not
    // asked about. That in turn takes the focus from the hidden window.
    EXPECT_FALSE(GetActiveWindow());
    EXPECT_FALSE(GetFocus());
    UnhookWindowsHookEx(hook);
}

TEST_F(ActivationTest, DialogsComeBackWithTheirOwner) {
    const Window owner = popup("owner", {0, 0, 50, 50});
    const Window dialog = make("dialog", WS_POPUP | WS_VISIBLE, {0, 0, 20, 20}, owner);
    const Window question = make("question", WS_POPUP | WS_VISIBLE, {0, 0, 20, 20}, dialog);
    // With owner and dialog disabled, as under nested modal dialogs, only the question can be
    // active.
    EnableWindow(owner, false);
    EnableWindow(dialog, false);
    ShowWindow(owner, SW_MINIMIZE);
    EXPECT_FALSE(IsWindowVisible(question));
    // Nobody is left: the question is hidden along with its owners, and those are disabled.
    EXPECT_FALSE(GetActiveWindow());
    ShowWindow(owner, SW_RESTORE);
    EXPECT_TRUE(IsWindowVisible(dialog));
    EXPECT_EQ(GetActiveWindow(), question);
    ShowWindow(owner, SW_MINIMIZE);
    DestroyWindow(question);
    // With the question gone the dialog must be enabled again, or no window could become active on
    // restoring.
    EnableWindow(dialog, true);
    ShowWindow(owner, SW_RESTORE);
    EXPECT_EQ(GetActiveWindow(), dialog);
}

// A program with one window, which runs until it is told to quit.
Task startProgram(const char *name, Window &window) {
    // The new task writes the handle through the reference, so the caller's variable must live at
    // least until the window has been made.
    return startTask(name, [&window] {
        window = CreateWindow("plain", "", WS_POPUP | WS_VISIBLE, 100, 0, 50, 50, {}, 0, {});
        Message message;
        while (GetMessage(message)) DispatchMessage(message);
        return 0;
    });
}

TEST_F(ActivationTest, TwoTasksTellEachOtherWhoIsActive) {
    Window theirs;
    const Task task = startProgram("other", theirs);
    // This window was made with CreateWindow directly, so the log is given its name by hand.
    names_[theirs] = "theirs";
    EXPECT_EQ(GetWindowTask(theirs), task);
    const Window mine = popup("mine", {0, 0, 50, 50});
    MessageLog log;
    SetActiveWindow(theirs);
    // WM_ACTIVATEAPP goes out only because the tasks differ. It comes between the old window's
    // last activation message and the new one's first.
    EXPECT_EQ(story(log),
              "mine WM_NCACTIVATE 0, mine WM_ACTIVATE 0, mine WM_ACTIVATEAPP 0, theirs WM_ACTIVATEAPP 1, "
              "theirs WM_NCACTIVATE 1, theirs WM_ACTIVATE 1, mine WM_KILLFOCUS, theirs WM_SETFOCUS");

    // When the other program ends, its window goes with its last messages and this one is active again.
    log.clear();
    // The quit message has to be posted from within the other task, as it ends the loop of the
    // task that posts it.
    runInTask(task, [] { PostQuitMessage(0); });
    runUntilIdle();
    EXPECT_FALSE(IsTask(task));
    EXPECT_FALSE(IsWindow(theirs));
    EXPECT_EQ(GetActiveWindow(), mine);
    EXPECT_EQ(SendMessage(theirs, WM_GETTEXTLENGTH), 0) << "a dead window is noticed";
    EXPECT_FALSE(PostMessage(theirs, WM_USER));
    EXPECT_TRUE(story(log).ends_with("theirs WM_DESTROY, theirs WM_NCDESTROY")) << story(log);
}

TEST_F(ActivationTest, TheUserComesBackToAWindowThatCanBeUsed) {
    const Window owner = popup("owner", {0, 0, 50, 50});
    const Window tool = make("tool", WS_POPUP | WS_VISIBLE, {0, 0, 20, 20}, owner);
    popup("other", {0, 0, 50, 50});
    // Leaves with the tool window active, lets something happen while no window is, and answers
    // who is active after the return.
    const auto leaveAndComeBack = [&](const std::function<void()> &meanwhile) {
        SetActiveWindow(tool);
        takeInput({.kind = InputEvent::left});
        settle();
        EXPECT_FALSE(GetActiveWindow());
        meanwhile();
        takeInput({.kind = InputEvent::windowChange});
        settle();
        return GetActiveWindow();
    };
    EXPECT_EQ(leaveAndComeBack([] {}), tool);
    // The remembered window still exists but is hidden, so its owner is the first choice.
    EXPECT_EQ(leaveAndComeBack([&] { ShowWindow(tool, SW_HIDE); }), owner);
    ShowWindow(tool, SW_SHOW);
    // A destroyed window has no record and thus no known owner; the test asks only that some
    // window becomes active.
    EXPECT_TRUE(leaveAndComeBack([&] { DestroyWindow(tool); }));
}

TEST_F(ActivationTest, WhatIsTypedAtOnceAfterComingBackArrives) {
    const Window window = popup("window", {0, 0, 50, 50});
    takeInput({.kind = InputEvent::left});
    settle();
    // The return and the keys are queued without a pause between them. The keys can reach the
    // window only if it is active again before they are given out.
    takeInput({.kind = InputEvent::windowChange, .window = window});
    takeInput({.kind = InputEvent::keyDown, .key = 'V'});
    takeInput({.kind = InputEvent::keyUp, .key = 'V'});
    // A program may look for keys before all else.
    Message message;
    // The filter lets only keys through and removes nothing, so this call meets the keys while the
    // return may still be waiting.
    PeekMessage(message, {}, WM_KEYFIRST, WM_KEYLAST, PM_NOREMOVE);
    MessageLog log;
    settle();
    EXPECT_TRUE(story(log).ends_with("window WM_KEYDOWN, window WM_KEYUP")) << story(log);
}

TEST_F(ActivationTest, AProgramThatFailsInsideAMessageLeavesTheSenderAlive) {
    RegisterClass(
        {.name = "failing", .procedure = [](Window window, unsigned message, WParam w, LParam l) -> LResult {
             if (message == WM_USER) throw std::runtime_error("out of luck");
             return DefWindowProc(window, message, w, l);
         }});
    Window window;
    const Task task = startTask("failing", [&] {
        // Not visible, so that it takes no part in activation.
        window = CreateWindow("failing", "", WS_POPUP, 0, 0, 9, 9, {}, 0, {});
        Message message;
        while (GetMessage(message)) DispatchMessage(message);
        return 0;
    });
    // The exception must not cross over to the sender, which gets 0 as if from a dead window. The
    // task that failed ends, and its window goes with it.
    EXPECT_EQ(SendMessage(window, WM_USER), 0);
    runUntilIdle();
    EXPECT_FALSE(IsTask(task));
    EXPECT_FALSE(IsWindow(window));
}

} // namespace
} // namespace platform
