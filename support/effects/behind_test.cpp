/*
 * Checks the drawn background against the real screen. It sets up overlapping, hidden, framed and
 * minimised windows, copies the screen, and only then covers the area with a window whose
 * background is asked for. A few chosen points are tested first, so that a failure tells which
 * case broke, and then the whole image is compared with the copy.
 */
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/images.h"
#include "platform/machine_test_fixture.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/effects/behind.h"

namespace support {
namespace {

using namespace platform;

class BehindWindows : public MachineTest {};

TEST_F(BehindWindows, IsKnownWithoutTheScreen) {
    // The ground is a system colour, registered plus 1 as window classes expect. Class and window
    // share the name, and each window is 60 by 60 at y = 20.
    const auto make = [](const char *name, int ground, uint32_t style, int x, Window parent = {}) {
        RegisterClass({.name = name,
                       .procedure = DefWindowProc,
                       .background = Brush(static_cast<uint16_t>(ground + 1))});
        return CreateWindow(name, "", style, x, 20, 60, 60, parent, {}, {});
    };
    const Window below = make("below", COLOR_HIGHLIGHT, WS_POPUP | WS_BORDER | WS_VISIBLE, 20);
    make("child", COLOR_WINDOWTEXT, WS_CHILD | WS_VISIBLE, 30, below);
    make("hidden", COLOR_WINDOWTEXT, WS_POPUP, 100);
    make("framed", COLOR_WINDOW, WS_POPUP | WS_THICKFRAME | WS_VISIBLE, 130);
    RegisterClass({.name = "program", .procedure = DefWindowProc, .icon = LoadIcon({}, IDI_EXCLAMATION)});
    const Window program =
        CreateWindow("program", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 90, 90, {}, {}, {});
    ShowWindow(program, SW_SHOWMINNOACTIVE);
    SetWindowPos(program, {}, 90, 60, 0, 0, SWP_NOSIZE | SWP_NOACTIVATE);
    // Lets the windows paint themselves; before that the screen would not show them.
    for (Message message; PeekMessage(message, {}, 0, 0, PM_REMOVE);) DispatchMessage(message);
    const DeviceContext seen = CreateCompatibleDC(), screen = GetDC({});
    SelectObject(seen, CreateCompatibleBitmap(screen, 200, 100));
    // Has to come before the covering window exists, or the copy would show that one.
    BitBlt(seen, 0, 0, 200, 100, screen, 0, 0, SRCCOPY);
    // Begins at 0, 0, so points in its image equal points on the screen.
    const Window above = CreateWindow("child", "", WS_POPUP | WS_VISIBLE, 0, 0, 200, 100, {}, {}, {});

    const Bitmap image = ZORVQVNFXBEHINDBMP(above);
    const DeviceContext context = CreateCompatibleDC();
    SelectObject(context, image);
    // At 20, 40 is the border of the lowest window and at 60, 60 its child. 120, 40 lies in the
    // hidden window, which must not appear, and 85, 85 is below the windows and left of the icon.
    const std::pair<Point, int> expected[] = {{{5, 5}, COLOR_BACKGROUND},    {{20, 40}, COLOR_WINDOWFRAME},
                                              {{25, 25}, COLOR_HIGHLIGHT},   {{60, 60}, COLOR_WINDOWTEXT},
                                              {{120, 40}, COLOR_BACKGROUND}, {{85, 85}, COLOR_BACKGROUND}};
    for (const auto &[point, colour] : expected)
        EXPECT_EQ(GetPixel(context, point.x, point.y), GetSysColor(colour)) << point.x << "," << point.y;
    int others = 0;
    for (int i = 0; i < 200 * 100; ++i)
        others += GetPixel(context, i % 200, i / 200) != GetPixel(seen, i % 200, i / 200);
    constexpr int notchesInTheFrame = 16;
    // An exact count, not a limit: drawWindow paints the thick border as plain strips, and a pixel
    // that differs elsewhere makes the test fail.
    EXPECT_EQ(others, notchesInTheFrame);
}

} // namespace
} // namespace support
