/*
 * Checks places, pixels and the choice of a monitor when part of the screen has negative
 * coordinates, and what happens to a window whose monitor goes away.
 */
#include "platform/monitors.h"

#include "platform/dialogs.h"
#include "platform/host.h"
#include "platform/metrics.h"
#include "platform/surface.h"
#include "platform/windows/window_test_fixture.h"

namespace platform {
namespace {

// The main monitor has a panel above it; another one lies left of it, a bit lower.
class MonitorsTest : public WindowTest {
protected:
    MonitorsTest() { setMonitors({{{0, -30, 800, 570}, main}, {{-600, 20, 0, 420}, left}}); }
    static uint32_t pixel(int x, int y) {
        // The bounds begin at -600, -32 here, so the screen's 0, 0 is read at 600, 32.
        const Point point = onSurface(Point{x, y});
        return screenSurface().pixel(point.x, point.y);
    }

    static constexpr Rect main{0, 0, 800, 570}, left{-600, 20, 0, 420};
};

TEST_F(MonitorsTest, PlacesCountFromTheFreeCornerOfTheMainOne) {
    const Window window = popup("window", {-100, 30, -50, 60}), other = popup("other", {0, 0, 50, 50});
    EXPECT_EQ(GetWindowRect(window), (Rect{-100, 30, -50, 60}));
    EXPECT_EQ(GetWindowRect({}), main);
    EXPECT_EQ(GetSystemMetrics(SM_CXSCREEN), 800);
    settle();
    constexpr uint32_t white = 0xFFFFFF, gray = 0xC0C0C0;
    EXPECT_EQ(pixel(-100, 30), white);
    EXPECT_EQ(pixel(-101, 30), gray);
    // This place is above the left monitor and on neither of them, but within the bounds, so it
    // has pixels.
    MoveWindow(window, -200, -20, 50, 30, true);
    EXPECT_EQ(pixel(-200, 9), white) << "pixels move along";
    EXPECT_EQ(pixel(-100, 30), gray);
    EXPECT_EQ(pixel(0, 0), white);
    EXPECT_EQ(WindowFromPoint({-180, -10}), window);
    EXPECT_EQ(WindowFromPoint({10, 10}), other);
}

TEST_F(MonitorsTest, WindowsStayOnTheirs) {
    const Window window = make("window", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {-300, 50, -10, 300});
    ShowWindow(window, SW_SHOWMAXIMIZED);
    const int frame = GetSystemMetrics(SM_CXFRAME);
    // The frame of 4 pixels goes past the room on all sides: -604, 16, 4, 424.
    EXPECT_EQ(GetWindowRect(window), (Rect{left.left - frame, left.top - frame, frame, left.bottom + frame}));
    EXPECT_EQ(topWindows().front().place, left) << "the frame lies on no other";
    EXPECT_EQ(roomAround(window), left);
    ShowWindow(window, SW_RESTORE);
    // 100 columns lie on the left monitor and 99 on the main one.
    EXPECT_EQ(roomAround(Rect{-100, 50, 99, 150}), left);
    EXPECT_EQ(roomAround(Rect{-100, 0, 300, 100}), main);
    // It touches no monitor, so the first one is taken.
    EXPECT_EQ(roomAround(Rect{5000, 0, 5001, 1}), main);

    // It is switched off.
    takeInput({.kind = InputEvent::newMonitors, .monitors = {{main, main}}});
    settle();
    // The window keeps its size of 290 x 250 and moves just far enough to be seen.
    EXPECT_EQ(GetWindowRect(window), (Rect{0, 50, 290, 300}));
    EXPECT_EQ(pixel(20, 60), pixel(250, 60)) << "it has been painted again";
}

} // namespace
} // namespace platform
