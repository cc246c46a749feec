/*
 * Checks the frame through the public window calls: its measures, hit tests, dragging, keys,
 * painting and the titles of icons. Most cases start from one window at 100, 100 with a size of
 * 300 by 200, and the expected numbers are screen coordinates that follow from it. Input for the
 * key loops is given before the command that starts them.
 */
#include "platform/controls/user_test_fixture.h"
#include "platform/machine.h"
#include "platform/menus.h"
#include "platform/metrics.h"

namespace platform {
namespace {

struct FrameTest : UserTest {
    static constexpr uint32_t usual = WS_OVERLAPPEDWINDOW | WS_VISIBLE;

    Window window(uint32_t style = usual, Menu menu = {}) {
        const Window made = CreateWindow("plain", "w", style, 100, 100, 300, 200, {}, menu, {});
        settle();
        return made;
    }
};

Rect clientOnScreen(Window window) {
    // An empty window as the target stands for the screen.
    return MapWindowPoints(window, {}, GetClientRect(window));
}

TEST_F(FrameTest, CallersCountOnItsSums) {
    const Menu menu = CreateMenu();
    AppendMenu(menu, MF_STRING, 1, "File");
    const Window bare = window();
    // The frame takes 4 at the left, right and bottom, and 23 at the top with the caption: 100 +
    // 23 = 123 and 300 - 4 = 296.
    EXPECT_EQ(clientOnScreen(bare), (Rect{104, 123, 396, 296}));
    SetMenu(bare, menu);
    // One row of menu moves the top by 19, from 123 to 142. The second row further down adds 18.
    EXPECT_EQ(clientOnScreen(bare), (Rect{104, 142, 396, 296}));
    for (int i = 0; i < 5; ++i) AppendMenu(menu, MF_STRING, 1, "Items");
    DrawMenuBar(bare); // wraps
    EXPECT_EQ(clientOnScreen(bare).top, 142 + 18);

    const Window bars = window(WS_POPUP | WS_VISIBLE | WS_BORDER | WS_VSCROLL | WS_HSCROLL);
    // The border takes 1 on each side and the bars 17. A bar is painted one wider, but that line
    // is the border's and costs the client area nothing.
    EXPECT_EQ(clientOnScreen(bars), (Rect{101, 101, 399 - 17, 299 - 17}));
    SetScrollRange(bars, SB_VERT, 0, 0, true); // takes the bar away
    EXPECT_EQ(clientOnScreen(bars), (Rect{101, 101, 399, 299 - 17}));
}

TEST_F(FrameTest, EachPartSaysWhatItIs) {
    const Window window = this->window(usual | WS_VSCROLL | WS_HSCROLL);
    const struct {
        Point point;
        int hit;
    } places[] = {{{110, 110}, HTSYSMENU},     {{250, 110}, HTCAPTION},  {{370, 110}, HTREDUCE},
                  {{390, 110}, HTZOOM},        {{250, 200}, HTCLIENT},   {{388, 200}, HTVSCROLL},
                  {{250, 288}, HTHSCROLL},     {{388, 288}, HTSIZE},     {{101, 200}, HTLEFT},
                  {{398, 200}, HTRIGHT},       {{250, 101}, HTTOP},      {{250, 298}, HTBOTTOM},
                  {{101, 105}, HTTOPLEFT},     {{395, 101}, HTTOPRIGHT}, {{101, 290}, HTBOTTOMLEFT},
                  {{398, 290}, HTBOTTOMRIGHT}, {{50, 50}, HTNOWHERE}};
    for (const auto &place : places)
        EXPECT_EQ(SendMessage(window, WM_NCHITTEST, 0, pack(place.point)), place.hit)
            << place.point.x << " " << place.point.y;
}

TEST_F(FrameTest, TheMouseMovesSizesAndPressesBoxes) {
    const Window window = this->window();
    // The way is -50, 20, so the corner goes from 100, 100 to 50, 120.
    drag({250, 110}, {200, 130});
    settle();
    EXPECT_EQ(GetWindowRect(window), (Rect{50, 120, 350, 320}));
    // 349 is the last column of a window that ends at 350. The way of 51 makes the right edge 401,
    // and the 50 downwards have no effect on it.
    drag({349, 200}, {400, 250}); // the right edge
    settle();
    EXPECT_EQ(GetWindowRect(window), (Rect{50, 120, 401, 320}));
    // Pulls the top left corner almost onto the opposite one, where the least size stops it.
    drag({51, 121}, {390, 310}); // not smaller than allowed
    settle();
    EXPECT_EQ(GetWindowRect(window).size(),
              (Size{GetSystemMetrics(SM_CXMINTRACK), GetSystemMetrics(SM_CYMINTRACK)}));
    // Back to the known place, so that the maximise box is at 390, 110 again.
    MoveWindow(window, 100, 100, 300, 200, true);
    drag({390, 110}, {250, 200}); // let go beside the box
    settle();
    EXPECT_FALSE(IsZoomed(window));
    click({390, 110});
    settle();
    EXPECT_TRUE(IsZoomed(window));
    // The client area begins at the screen's edge, so the maximised window's frame lies outside
    // it.
    EXPECT_EQ(clientOnScreen(window).left, 0);
    click({500, 10});
    click({500, 10}); // a double click on the caption
    settle();
    EXPECT_EQ(GetWindowRect(window), (Rect{100, 100, 400, 300}));
}

TEST_F(FrameTest, KeysMoveAndSize) {
    const Window window = this->window();
    // The keys go first because SendMessage returns when the loop has ended; they have to be
    // waiting by then.
    keys({VK_RIGHT});
    keys({VK_DOWN});
    keys({VK_RETURN});
    SendMessage(window, WM_SYSCOMMAND, SC_MOVE);
    // Without Ctrl an arrow moves by 8, here once right and once down.
    EXPECT_EQ(GetWindowRect(window), (Rect{108, 108, 408, 308}));
    keys({VK_LEFT}); // the left edge
    keys({VK_LEFT});
    keys({VK_RETURN});
    SendMessage(window, WM_SYSCOMMAND, SC_SIZE);
    // Two steps of 8 move the left edge from 108 to 92 while the right one stays.
    EXPECT_EQ(GetWindowRect(window), (Rect{92, 108, 408, 308}));
    keys({VK_UP});
    keys({VK_ESCAPE});
    SendMessage(window, WM_SYSCOMMAND, SC_MOVE);
    // The step up was undone by Escape.
    EXPECT_EQ(GetWindowRect(window), (Rect{92, 108, 408, 308}));
    keys({VK_MENU, VK_F4});
    settle();
    EXPECT_FALSE(IsWindow(window));
}

TEST_F(FrameTest, AWindowMayPaintItsOwnFrame) {
    struct Painted {
        int times = 0;
    };
    const Window window = this->window();
    SetWindowLong(
        window, GWL_WNDPROC,
        WindowProcedure([](Window window, unsigned message, WParam wParam, LParam lParam) -> LResult {
            if (message != WM_NCPAINT) return DefWindowProc(window, message, wParam, lParam);
            // The procedure captures nothing, so the count lives in shared state. The message is
            // not passed on, which leaves the painting to the window itself.
            ++shared<Painted>().times;
            return 0;
        }));
    SetWindowText(window, "new"); // asks for it instead of painting behind its back
    EXPECT_EQ(shared<Painted>().times, 1);
}

// Numbers come back after a long time: what is remembered of a dead icon would close a window of today.
TEST_F(FrameTest, TheTitleOfAnIconIsForgottenWithIt) {
    const Window outer = window();
    const Window icon =
        CreateWindow("plain", "icon", WS_CHILD | WS_VISIBLE | WS_MINIMIZE, 0, 0, 50, 50, outer, 1, {});
    // The title is a window of its own, next to the icon among its siblings.
    const Window title = GetWindow(icon, GW_HWNDNEXT);
    ASSERT_EQ(GetClassName(title), "#32772");
    DestroyWindow(outer);

    // Makes and destroys windows until one gets the wanted number, and so relies on numbers being
    // given out again.
    const auto take = [&](Window wanted) {
        for (;;) {
            const Window made = CreateWindow("plain", "", WS_POPUP, 0, 0, 9, 9, {}, 0, {});
            if (made == wanted) return made;
            DestroyWindow(made);
        }
    };
    // The first window is kept while the second number is sought, so both old numbers end up in
    // use at the same time.
    const Window sooner = take(std::min(icon, title)), later = take(std::max(icon, title));
    // Moves the new window that has the icon's number. A title still remembered for it would be
    // taken away, and with it the other new window.
    MoveWindow(icon, 5, 5, 20, 20, false);
    EXPECT_TRUE(IsWindow(sooner));
    EXPECT_TRUE(IsWindow(later));
}

} // namespace
} // namespace platform
