/*
 * Feeds in events as the host would, then checks both the windows and what is reported back about
 * them. takeInput puts a change in the queue, and the task of the window carries it out when it
 * takes its messages, so change() settles before it returns. Results are read through the ordinary
 * window functions and through topWindows, which lists the frontmost window first. The shown boxes
 * in that list follow what has been painted, not the window order of the moment.
 */
#include "platform/host.h"
#include "platform/tasks.h"

#include "platform/windows/window_test_fixture.h"

namespace platform {
namespace {

class HostWorkTest : public WindowTest {
protected:
    using enum InputEvent::Change;
    static void change(Window window, InputEvent::Change what, const Rect &place = {}) {
        takeInput({.kind = InputEvent::windowChange, .change = what, .window = window, .place = place});
        settle();
    }
    static TopWindow described(Window window) {
        for (const TopWindow &top : topWindows())
            if (top.window == window) return top;
        // A window that is not listed yields an empty TopWindow, which looks like one that shows
        // nothing.
        return {};
    }
};

TEST_F(HostWorkTest, TheDesktopLearnsWhatShowsOfEachWindow) {
    const Window back = make("Caf\xE9", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {10, 20, 210, 120});
    const Window front = make("front", WS_POPUP | WS_VISIBLE, {110, 20, 310, 120}, back);
    EXPECT_TRUE(described(front).shown.empty()) << "nothing has been painted yet";
    settle();
    const std::vector<TopWindow> tops = topWindows();
    ASSERT_EQ(tops.size(), 2u);
    EXPECT_EQ(tops[0].window, front);
    EXPECT_EQ(tops[0].owner, back);
    EXPECT_EQ(tops[0].shown, Boxes({110, 20, 310, 120}));
    // The front window begins at x = 110, so of the back one's 10 to 210 only 10 to 110 is left.
    EXPECT_EQ(tops[1].shown, Boxes({10, 20, 110, 120}));
    // The frame takes 4 pixels at the left, right and bottom, and 23 at the top together with the
    // caption: 20 + 23 = 43.
    EXPECT_EQ(tops[1].inside, (Rect{14, 43, 206, 116}));
    EXPECT_EQ(tops[1].title, "Café");
    ShowWindow(front, SW_HIDE);
    EXPECT_EQ(described(back).shown, Boxes({10, 20, 110, 120})) << "the rest waits to be painted";
}

TEST_F(HostWorkTest, WhatTheDesktopDoesToAWindowHappensToIt) {
    const Window window = make("window", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {10, 20, 210, 120});
    const Window other = make("other", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {50, 20, 250, 120});
    settle();
    // Placing and raising must leave the active window alone. The other window was made last and
    // stays active until the explicit activation below.
    change(window, placed, {300, 40, 500, 200});
    EXPECT_EQ(GetWindowRect(window), (Rect{300, 40, 500, 200}));
    EXPECT_EQ(GetActiveWindow(), other);
    change(window, raised);
    EXPECT_EQ(GetWindow({}, GW_CHILD), window);
    EXPECT_EQ(GetActiveWindow(), other);
    change(window, activated);
    EXPECT_EQ(GetActiveWindow(), window);
    change(window, maximised);
    EXPECT_TRUE(IsZoomed(window));
    change(window, placed, {0, 30, 800, 600});
    // The host names the area to fill, and the window grows by its 4 pixel frame on each side: 0 -
    // 4 = -4, 30 - 4 = 26, 800 + 4 = 804. The report takes the frame off again.
    EXPECT_EQ(GetWindowRect(window), (Rect{-4, 26, 804, 604})) << "its frame stays outside";
    EXPECT_EQ(described(window).place, (Rect{0, 30, 800, 600}));
    change(window, minimised);
    EXPECT_TRUE(described(window).isIcon);
    EXPECT_TRUE(described(window).isMaximised) << "it will be so again";
    EXPECT_EQ(described(window).openPlace, (Rect{300, 40, 500, 200}));
    // The first restore turns the icon back into a maximised window, and only the second brings
    // back the place it had before that.
    change(window, restored);
    change(window, restored);
    EXPECT_EQ(GetWindowRect(window), (Rect{300, 40, 500, 200}));
    change(window, closed);
    EXPECT_FALSE(IsWindow(window));
    EXPECT_TRUE(IsWindow(other));
    const Window side = make("side", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {60, 30, 160, 90}, other);
    change(side, minimised);
    change(side, restored);
    EXPECT_FALSE(IsIconic(side));
    EXPECT_EQ(GetActiveWindow(), other) << "it may have come back with its owner";
}

TEST_F(HostWorkTest, TheDesktopMayPutOthersBeforeTopmostWindows) {
    const Window slide = popup("slide", {0, 0, 200, 100}), clock = popup("clock", {10, 10, 50, 50});
    const auto order = [&] {
        std::string names;
        for (const TopWindow &top : topWindows()) names += top.title + " ";
        return names;
    };
    SetWindowPos(clock, HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);
    // order() reads titles, so both windows need one.
    for (const Window window : {slide, clock}) SetWindowText(window, window == slide ? "slide" : "clock");
    settle();
    change(slide, activated);
    // Activation alone keeps a window behind the topmost ones; raising it, as below, does not.
    EXPECT_EQ(order(), "clock slide ");
    change(slide, raised);
    EXPECT_EQ(order(), "slide clock ");
    EXPECT_EQ(described(slide).shown, Boxes({0, 0, 200, 100})) << "it is painted where the clock was";
    SetWindowText(popup("next", {20, 20, 60, 60}), "next");
    EXPECT_EQ(order(), "next slide clock ");
    change(clock, activated);
    EXPECT_EQ(order(), "clock next slide ");
}

TEST_F(HostWorkTest, AWindowThatWaitsForItsDialogHandsOverToIt) {
    const Window owner = make("owner", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {10, 20, 210, 120});
    const Window dialog = make("dialog", WS_POPUP | WS_VISIBLE, {50, 50, 90, 90}, owner);
    EnableWindow(owner, false);
    for (const InputEvent::Change what : {activated, closed}) {
        // Takes what earlier steps left behind, so that the active window checked below comes from
        // this change.
        takeHostWork();
        change(owner, what);
        EXPECT_EQ(GetActiveWindow(), dialog);
        EXPECT_EQ(takeHostWork().active, dialog) << "the desktop has given the keyboard to its owner";
        EXPECT_TRUE(IsWindow(owner));
    }
}

TEST_F(HostWorkTest, AProgramThatHasJustBeenStartedKeepsTheKeyboard) {
    const Window before = make("before", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {10, 20, 210, 120});
    Window started;
    startTask("started", [&] {
        started = CreateWindow("plain", "", WS_POPUP | WS_VISIBLE, 100, 0, 50, 50, {}, 0, {});
        // Only placed changes replace older ones of their kind in the queue, so both activations
        // wait in this order. The first belongs to the test's own task, which must take it before
        // the new task can get at the second.
        for (const Window window : {before, started}) // the first one when its dialog has closed
            takeInput({.kind = InputEvent::windowChange, .change = activated, .window = window});
        Message message;
        while (GetMessage(message)) DispatchMessage(message);
        return 0;
    });
    settle();
    runUntilIdle();
    EXPECT_EQ(GetActiveWindow(), started);
}

TEST_F(HostWorkTest, APressBelongsToTheWindowOnWhichItCame) {
    const Window back = popup("back", {0, 0, 50, 50});
    popup("front", {0, 0, 50, 50});
    settle();
    MessageLog log;
    // Both popups cover the point, and the front one would win by position. The window named in
    // the event decides instead.
    takeInput({.kind = InputEvent::press, .point = {20, 20}, .window = back});
    settle();
    EXPECT_NE(story(log).find("back WM_LBUTTONDOWN"), std::string::npos) << story(log);
}

} // namespace
} // namespace platform
