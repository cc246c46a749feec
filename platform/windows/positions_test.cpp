/*
 * Drives the calls that place, order, show and re-parent windows, and compares the outcome with
 * literal rectangles, orders and message stories. Tests build windows with the fixture's `popup`
 * and `make`, call the platform as a program would, then read back through `GetWindowRect`,
 * `GetClientRect` or the walk over the screen's children. Tables of cases run on one window or one
 * set of windows, so a row in them often starts from what the row before left. Where earlier
 * damage or input would blur a result, `settle` runs first.
 */
#include "platform/host.h"
#include "platform/menus.h"
#include "platform/metrics.h"
#include "platform/windows/window_test_fixture.h"

namespace platform {
namespace {

class PositionsTest : public WindowTest {
protected:
    // Names of the windows on the screen, front to back.
    std::string order() const {
        // Walks the screen's children from the first one, which is the frontmost. Each name is
        // followed by a space, so the expected strings end with one too. `at` throws for a window
        // that has no name.
        std::string text;
        for (Window window = GetWindow({}, GW_CHILD); window; window = GetWindow(window, GW_HWNDNEXT))
            text += names_.at(window) + " ";
        return text;
    }
};

// Sums that leave the range of int stop at its end instead of wrapping. From INT_MIN to INT_MAX
// the true width is 4294967295, and INT_MAX is reported. Moving `far` right by 5 shifts only its
// left side, since the right one is already at the limit, so the width shrinks from 10 to 5.
// Inflating by INT_MIN puts the top at 0 + 2147483648, which becomes INT_MAX.
TEST(Geometry, StaysWithin32Bits) {
    constexpr int most = INT_MAX, least = INT_MIN;
    EXPECT_EQ((Point{most, least} + Point{1, -1}), (Point{most, least}));
    EXPECT_EQ((Rect{least, 0, most, 10}.size()), (Size{most, 10}));
    Rect far{most - 10, 0, most, 10};
    OffsetRect(far, 5, 0);
    EXPECT_EQ(far, (Rect{most - 5, 0, most, 10}));
    InflateRect(far, -5, least);
    EXPECT_EQ(far.top, most);
}

TEST_F(PositionsTest, TheOrderKeepsItsRules) {
    const Window a = popup("a", {0, 0, 9, 9}), b = popup("b", {0, 0, 9, 9}), c = popup("c", {0, 0, 9, 9});
    const Window owned = make("owned", WS_POPUP | WS_VISIBLE, {0, 0, 9, 9}, a);
    const Window top = popup("top", {0, 0, 9, 9});
    // New windows come to the front, so the order is already "top owned c b a"; this call changes
    // the kind of `top` and not its place.
    SetWindowPos(top, HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    struct Case {
        Window window, after;
        const char *order;
    };
    // Read the rows from the top: each begins with the order of the row before. Putting `c` behind
    // itself changes nothing. HWND_TOP takes `b` only as far as the place behind `top`, which is
    // topmost. Being put behind the topmost `top` makes `c` the first of the ordinary windows.
    // HWND_NOTOPMOST leaves `top` where it is, as the first ordinary one, and the next row shows
    // that `c` can now pass it. HWND_BOTTOM takes `b` behind the ordinary windows, so it is
    // topmost no longer.
    const Case cases[] = {
        {c, c, "top owned c b a "},
        {b, HWND_TOP, "top b owned c a "},
        {a, HWND_TOP, "top owned a b c "},        // brings its popup along
        {owned, HWND_BOTTOM, "top owned a b c "}, // which stays before it
        {a, HWND_BOTTOM, "top owned b c a "},
        {c, top, "top c owned b a "},
        {b, HWND_TOPMOST, "b top c owned a "},
        {top, HWND_NOTOPMOST, "b top c owned a "},
        {c, HWND_TOP, "b c top owned a "},
        {b, c, "b c top owned a "}, // topmost windows stay before all others
        {b, HWND_BOTTOM, "c top owned a b "},
    };
    for (const Case &expected : cases) {
        EXPECT_TRUE(SetWindowPos(expected.window, expected.after, 0, 0, 0, 0,
                                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE));
        EXPECT_EQ(order(), expected.order);
    }
    // No flag excludes the order here, so the sibling has to be looked up and the whole call
    // fails.
    EXPECT_FALSE(SetWindowPos(a, Window(0x7000), 0, 0, 0, 0, 0)) << "no such sibling";
}

TEST_F(PositionsTest, AWindowStaysWhereItIsWhenTheOneBeforeItGoes) {
    // Static, so that the procedure can use it without a capture.
    static Window before;
    RegisterClass({.name = "hasty", .procedure = [](Window window, unsigned message, WParam w, LParam l) {
                       // This runs inside SetWindowPos, after the caller has named `before` and
                       // before the move is carried out. The order was "b before a hasty"; with
                       // its reference gone, `hasty` must neither jump to an end nor land next to
                       // something else, which leaves "b a hasty".
                       if (message == WM_WINDOWPOSCHANGING) DestroyWindow(before);
                       return DefWindowProc(window, message, w, l);
                   }});
    const Window hasty = make("hasty", WS_POPUP, {0, 0, 9, 9}, {}, "hasty");
    popup("a", {0, 0, 9, 9}), before = popup("before", {0, 0, 9, 9}), popup("b", {0, 0, 9, 9});
    SetWindowPos(hasty, before, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    EXPECT_EQ(order(), "b a hasty ");
}

TEST_F(PositionsTest, OnlyRealChangesAreTold) {
    const Window window = popup("window", {10, 10, 60, 60});
    struct Case {
        Rect place;
        unsigned flags;
        const char *story;
    };
    const std::string size = "window WM_WINDOWPOSCHANGING, window WM_NCCALCSIZE, window WM_WINDOWPOSCHANGED";
    const std::string both = size + ", window WM_MOVE, window WM_SIZE", sized = size + ", window WM_SIZE";
    // The places add up from row to row. From 10 to 20 only the left side moves and the size stays
    // 50 by 50, so the client area isn't computed again. A width of 60 instead of 50 brings
    // WM_NCCALCSIZE and WM_SIZE. With SWP_NOMOVE and SWP_NOSIZE the 99 is ignored and nothing is
    // sent. SWP_FRAMECHANGED asks for WM_NCCALCSIZE even so, but the client area comes out the
    // same and neither WM_MOVE nor WM_SIZE follows.
    const Case cases[] = {
        {{10, 10, 60, 60}, 0, ""},
        {{20, 10, 70, 60}, 0, "window WM_WINDOWPOSCHANGING, window WM_WINDOWPOSCHANGED, window WM_MOVE"},
        {{20, 10, 80, 60}, 0, sized.c_str()},
        {{0, 0, 50, 50}, 0, both.c_str()},
        {{0, 0, 99, 99}, SWP_NOMOVE | SWP_NOSIZE, ""},
        {{}, SWP_NOMOVE | SWP_NOSIZE | SWP_FRAMECHANGED, size.c_str()},
    };
    for (const Case &expected : cases) {
        // A new log for each row, so that its story holds the messages of this call alone.
        MessageLog log;
        const Rect &to = expected.place;
        SetWindowPos(window, {}, to.left, to.top, to.width(), to.height(),
                     expected.flags | SWP_NOZORDER | SWP_NOACTIVATE | SWP_NOREDRAW);
        EXPECT_EQ(story(log), expected.story);
    }
}

TEST_F(PositionsTest, AWindowMayTakeAnotherPlaceWhileItIsShown) {
    RegisterClass({.name = "growing",
                   .procedure = [](Window window, unsigned number, WParam wParam, LParam lParam) -> LResult {
                       // Moves the window from within ShowWindow, which has not returned yet. The
                       // outer call must not put the old rectangle back: 5 + 70 and 6 + 80 give
                       // the right and bottom sides 75 and 86. A zero `wParam` means that the
                       // window is being deactivated.
                       if (number == WM_ACTIVATE && wParam) MoveWindow(window, 5, 6, 70, 80, true);
                       return DefWindowProc(window, number, wParam, lParam);
                   }});
    const Window window = make("window", WS_POPUP, {10, 10, 60, 60}, {}, "growing");
    ShowWindow(window, SW_SHOW);
    EXPECT_EQ(GetWindowRect(window), (Rect{5, 6, 75, 86}));
    EXPECT_EQ(GetClientRect(window), (Rect{0, 0, 70, 80}));
}

TEST_F(PositionsTest, CallersComputeTheFrameExactly) {
    const Menu menu = CreateMenu();
    AppendMenu(menu, MF_STRING, 1, "File");
    struct Case {
        uint32_t style, extended;
        Menu menu;
        Rect grown;
    };
    // The rows differ by one part at a time. The menu accounts for 42 - 23 = 19 rows at the top,
    // and the caption for 20 - 1 = 19 beyond the thin border. A dialog frame makes each side 5
    // wide, with or without a caption: 5 + 19 = 24.
    const Case cases[] = {
        {WS_OVERLAPPEDWINDOW, 0, menu, {-4, -42, 104, 104}},
        {WS_OVERLAPPEDWINDOW, 0, {}, {-4, -23, 104, 104}},
        {WS_POPUP, 0, {}, {0, 0, 100, 100}},
        {WS_POPUP | WS_BORDER, 0, {}, {-1, -1, 101, 101}},
        {WS_POPUP | WS_CAPTION, 0, {}, {-1, -20, 101, 101}},
        {WS_POPUP | WS_CAPTION, WS_EX_DLGMODALFRAME, {}, {-5, -24, 105, 105}},
        {WS_POPUP | WS_DLGFRAME, 0, {}, {-5, -5, 105, 105}},
    };
    for (const Case &expected : cases) {
        Rect rect{0, 0, 100, 100};
        AdjustWindowRectEx(rect, expected.style, bool(expected.menu), expected.extended);
        EXPECT_EQ(rect, expected.grown) << expected.style;
        // The way back: a window of the grown size, 108 by 146 in the first row, must have a
        // client area of exactly 100 by 100.
        const Window window = CreateWindowEx(expected.extended, "plain", "", expected.style, 0, 0,
                                             rect.width(), rect.height(), {}, expected.menu, {});
        EXPECT_EQ(GetClientRect(window), (Rect{0, 0, 100, 100})) << expected.style;
        // A window takes its menu with it when it is destroyed, so the menu is detached first.
        SetMenu(window, {});
        DestroyWindow(window);
    }
}

TEST_F(PositionsTest, AMinimisedWindowRemembersWhereItWas) {
    const Window window = make("window", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {10, 20, 310, 220});
    const Window popup = make("popup", WS_POPUP | WS_VISIBLE, {0, 0, 9, 9}, window);
    ShowWindow(window, SW_SHOWMAXIMIZED);
    // The frame, 4 wide, lies outside the screen of 1024 by 768 on all sides.
    EXPECT_EQ(GetWindowRect(window), (Rect{-4, -4, 1028, 772}));
    MessageLog log;
    ShowWindow(window, SW_MINIMIZE);
    EXPECT_EQ(GetWindowRect(window).size(), (Size{36, 36}));
    EXPECT_EQ(GetClientRect(window), Rect());
    EXPECT_TRUE(IsIconic(window));
    EXPECT_FALSE(IsWindowVisible(popup)) << "what it owns goes with it";
    EXPECT_NE(GetActiveWindow(), window);
    // Two steps lead back. The icon was made from a maximised window and becomes that again; only
    // the second SW_RESTORE brings the rectangle from before the maximising.
    ShowWindow(window, SW_RESTORE);
    EXPECT_TRUE(IsZoomed(window));
    EXPECT_TRUE(IsWindowVisible(popup));
    ShowWindow(window, SW_RESTORE);
    EXPECT_EQ(GetWindowRect(window), (Rect{10, 20, 310, 220}));
}

TEST_F(PositionsTest, WindowsKeepTheirOrderWhenTheirOwnerComesForward) {
    const Window owner = popup("owner", {0, 0, 99, 99});
    for (const char *const name : {"back", "middle", "front"})
        make(name, WS_POPUP | WS_VISIBLE, {0, 0, 9, 9}, owner);
    popup("another", {0, 0, 99, 99});
    const auto order = [&] {
        std::string text;
        for (Window top = GetWindow({}, GW_CHILD); top; top = GetWindow(top, GW_HWNDNEXT))
            text += names_[top] + " ";
        return text;
    };
    // The second round is the point: bringing the owned windows forward one by one could reverse
    // them each time, which a single click might hide.
    for (int clicks = 0; clicks < 2; ++clicks) {
        SetActiveWindow(owner);
        EXPECT_EQ(order(), "front middle back owner another ");
    }

    // While they wait for a dialog, those that stay on top don't cover it.
    const Window above = GetWindow({}, GW_CHILD);
    const unsigned stays = SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE;
    // The one behind goes first, so that `above` ends before it and their order stays.
    SetWindowPos(GetWindow(above, GW_HWNDNEXT), HWND_TOPMOST, 0, 0, 0, 0, stays);
    SetWindowPos(above, HWND_TOPMOST, 0, 0, 0, 0, stays);
    const std::vector<Window> waiting{above, GetWindow(above, GW_HWNDNEXT)};
    for (const Window window : waiting) EnableWindow(window, false);
    const Window dialog = make("dialog", WS_POPUP | WS_VISIBLE, {0, 0, 9, 9}, owner);
    EXPECT_EQ(order(), "dialog front middle back owner another ");
    // Enabled again, both return before the dialog, and in their old order although `above` is the
    // first to be enabled.
    for (const Window window : waiting) EnableWindow(window, true);
    EXPECT_EQ(order(), "front middle dialog back owner another ");
    DestroyWindow(dialog);
}

TEST_F(PositionsTest, WindowsStayInReachWhenTheScreenGetsSmaller) {
    const Window full = popup("full", {0, 0, 1024, 768});
    const Window box = popup("box", {500, 400, 700, 500}), big = popup("big", {200, 300, 800, 700});
    const Window edge = popup("edge", {900, 20, 1200, 100}), hidden = popup("hidden", {-99, 0, -9, 9});
    const Window icon = make("icon", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {600, 500, 800, 600});
    ShowWindow(icon, SW_MINIMIZE);
    MoveWindow(icon, 30, 650, 300, 200, true);
    EXPECT_EQ(GetWindowRect(icon).size(), (Size{36, 36})) << "whatever size it is given";
    settle();
    SetCapture(box); // as open menus do
    // A window of 200 by 100 moves to 420 - 200 = 220 and 300 - 100 = 200. `big` fits in neither
    // direction and begins at the corner. Of `edge` 1024 - 900 = 124 columns could be seen, so it
    // now begins at 420 - 124 = 296. `hidden` was out of sight before and stays there.
    const Rect smaller{0, 0, 420, 300};
    takeInput({.kind = InputEvent::newMonitors, .monitors = {{smaller, smaller}}});
    settle();
    EXPECT_FALSE(GetCapture());
    EXPECT_EQ(GetWindowRect({}), (Rect{0, 0, 420, 300}));
    EXPECT_EQ(GetWindowRect(full), (Rect{0, 0, 420, 300}));
    EXPECT_EQ(GetWindowRect(box), (Rect{220, 200, 420, 300}));
    EXPECT_EQ(GetWindowRect(big), (Rect{0, 0, 600, 400}));
    EXPECT_EQ(GetWindowRect(edge), (Rect{296, 20, 596, 100})) << "no less of it shows than before";
    EXPECT_EQ(GetWindowRect(hidden).left, -99);
    EXPECT_LT(GetWindowRect(icon).bottom, 300);
    ShowWindow(icon, SW_RESTORE);
    // The place to return to is moved too, and still has the size from before: the 300 by 200
    // given to the icon did not replace it.
    EXPECT_EQ(GetWindowRect(icon), (Rect{220, 200, 420, 300}));
}

TEST_F(PositionsTest, AnOpenedIconIsPaintedAnewAndHasTheKeyboard) {
    const Window window = make("window", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {10, 20, 310, 220});
    const Window child = make("child", WS_CHILD | WS_VISIBLE, {0, 0, 50, 50}, window);
    ShowWindow(window, SW_MINIMIZE);
    SetActiveWindow(window);
    settle();
    // An active icon leaves the keyboard without a focus; restoring it must give the focus to the
    // window itself.
    EXPECT_EQ(GetFocus(), Window());
    ShowWindow(window, SW_RESTORE);
    EXPECT_EQ(GetFocus(), window);
    EXPECT_EQ(GetUpdateRect(child), (Rect{0, 0, 50, 50}));
}

TEST_F(PositionsTest, AControlMayLeaveItsDialog) {
    const Window dialog = popup("dialog", {100, 100, 200, 200}), other = popup("other", {300, 0, 400, 100});
    const Window control = make("control", WS_CHILD | WS_VISIBLE, {10, 10, 30, 30}, dialog);
    settle();
    EXPECT_EQ(SetParent(control, other), dialog);
    // The offset 10, 10 is kept and now counts from 300, 0 instead of 100, 100. The control is
    // damaged as a whole, and the old parent only where the control used to lie.
    EXPECT_EQ(GetWindowRect(control), (Rect{310, 10, 330, 30})) << "its place counts from the new parent";
    EXPECT_EQ(GetUpdateRect(control), (Rect{0, 0, 20, 20}));
    EXPECT_EQ(GetUpdateRect(dialog), (Rect{10, 10, 30, 30}));
    EXPECT_FALSE(SetParent(other, control)) << "nobody lies in himself";
    DestroyWindow(dialog);
    // Destroying a window destroys its children, so this shows that the control belongs to
    // `dialog` no longer.
    EXPECT_TRUE(IsWindow(control));
}

} // namespace
} // namespace platform
