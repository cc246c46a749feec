/*
 * Drives real controls through the library's entries, with mouse input and a clock that the test
 * moves, and checks what the parent hears and what the screen shows. A listener window writes each
 * message into one text, which `take` returns and empties, so each check sees only what came since
 * the last. Input and time take effect through `settle`, which the helpers call after each change.
 * The tests cover stepping, ranges and association, and painting.
 */
#include "graphics/library_test_fixture.h"
#include "graphics/micro_scroll_bar.h"
#include "platform/drawing.h"
#include "platform/host.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <utility>

namespace graphics {
namespace {

using namespace platform;

// What a control has told, as text: "-4" is a step down to 4, "=5" a new place.
struct Told {
    std::string text;
};

class MicroScrollBars : public LibraryTest {
protected:
    // The parent stands at 0, 0 without a frame, so places inside it are also places on the
    // screen, as `mouse` and `GetPixel` need them.
    MicroScrollBars() {
        RegisterClass({.name = "listener", .procedure = listen});
        EXPECT_TRUE(call("MSFREGISTERMSCROLL", {0, "spin"}));
        parent = CreateWindow("listener", "", WS_POPUP | WS_VISIBLE, 0, 0, 200, 100, {}, {}, {});
    }

    // The id 7 comes back in the "command 7" texts. The usual place is 32 by 16, with the dividing
    // line at x 26 on the screen.
    Window make(uint32_t style, const char *text = "", Rect place = {10, 10, 42, 26}) {
        const Window made = CreateWindow("spin", text, WS_CHILD | WS_VISIBLE | style, place.left, place.top,
                                         place.width(), place.height(), parent, 7, {});
        settle();
        return made;
    }
    static std::string take() { return std::exchange(own<Told>().text, {}); }

    // In the first control's place.
    static void mouse(InputEvent::Kind kind, int x, int y = 18) {
        // The usual y of 18 lies within the 10 to 26 of the first control; x alone chooses the
        // half or a place outside.
        takeInput({.kind = kind, .point = {x, y}});
        settle();
    }
    static void wait(unsigned milliseconds) {
        advance(milliseconds);
        settle();
    }

    Window parent;

private:
    static LResult listen(Window window, unsigned message, WParam wParam, LParam lParam) {
        std::string &told = own<Told>().text;
        // The scroll code picks the letter: 0 is "-", 1 is "+" and 5, `SB_THUMBTRACK`, is "=". The
        // blanks fill the codes between them.
        if (message == WM_HSCROLL || message == WM_VSCROLL)
            told += (message == WM_VSCROLL ? "v" : "") + std::string(1, "-+   ="[wParam.lo()]) +
                    std::to_string(lParam.lo()) + " ";
        // Gives the id and then the news, so "command 7 3" is a changed range.
        if (message == WM_COMMAND)
            told += "command " + std::to_string(wParam.lo()) + " " + std::to_string(lParam.hi()) + " ";
        return DefWindowProc(window, message, wParam, lParam);
    }
};

TEST_F(MicroScrollBars, StepWhileTheMouseHoldsThem) {
    const Window bar = make(0);
    mouse(InputEvent::press, 35);
    EXPECT_EQ(take(), "+6 ") << "at once";
    // One millisecond short of the first wait of 400, so that the next line hits the limit
    // exactly.
    wait(399);
    EXPECT_EQ(take(), "");
    wait(1);
    EXPECT_EQ(take(), "+7 ");
    wait(50);
    EXPECT_EQ(take(), "+8 ");
    // Beyond the right edge at 42. The button stays down, and the 200 ms would otherwise bring
    // four steps.
    mouse(InputEvent::move, 60);
    wait(200);
    EXPECT_EQ(take(), "") << "the mouse has left the half";
    mouse(InputEvent::move, 36);
    wait(50);
    EXPECT_EQ(take(), "+9 ");
    wait(50);
    EXPECT_EQ(take(), "+9 ") << "the end is told, too";
    call("MSFNOPEGSCROLLSET", {bar, 1});
    wait(50);
    EXPECT_EQ(take(), "");
    mouse(InputEvent::release, 36);
    wait(500);
    EXPECT_EQ(take(), "");
    EXPECT_FALSE(GetCapture());

    // The position is still 9, so the right half now has to lead down to 8.
    call("MSFINVERTRANGESET", {bar, 1});
    EXPECT_EQ(call("MSFINVERTRANGEGET", {bar}), microScrollStyle::inverted);
    mouse(InputEvent::press, 35);
    EXPECT_EQ(take(), "+8 ") << "the right half goes down";
    // Destroyed with the button held and a timer set; the wait shows that no later tick disturbs
    // anything.
    DestroyWindow(parent);
    wait(500);
}

TEST_F(MicroScrollBars, KnowTheirRange) {
    const struct {
        const char *text;
        // Where the text isn't three numbers with the first below the second, the defaults 0, 9
        // and 5 are expected. A position outside a good range becomes the middle, as 62500 for the
        // last text.
        uint32_t minimum, maximum, position;
    } texts[] = {{"3,7,4", 3, 7, 4},
                 {"3,7,9", 3, 7, 5},
                 {"0,65535,65535", 0, 65535, 65535},
                 {"", 0, 9, 5},
                 {"3,7", 0, 9, 5},
                 {"3,x,4", 0, 9, 5},
                 {"7,3,4", 0, 9, 5},
                 {"60000,65000,1", 60000, 65000, 62500}};
    for (const auto &[text, minimum, maximum, position] : texts) {
        const Window bar = make(microScrollStyle::textIsRange, text);
        EXPECT_EQ(call("MSDWRANGEGET", {bar}), minimum | maximum << 16) << text;
        EXPECT_EQ(call("MSWCURRENTPOSGET", {bar}), position) << text;
    }
    // Without `textIsRange` the text counts for nothing, so this control starts with 0 to 9 and 5.
    const Window bar = make(microScrollStyle::vertical, "3,7,4");
    take();
    EXPECT_EQ(call("MSDWRANGESET", {bar, 4 | 4 << 16}), -1);
    EXPECT_EQ(take(), "");
    // Answers the old range, 9 << 16. The 5 lies below 10, so the middle, 15, is told after the
    // news of the range.
    EXPECT_EQ(call("MSDWRANGESET", {bar, 10 | 20 << 16}), 9 << 16);
    EXPECT_EQ(take(), "command 7 3 v=15 ");
    EXPECT_EQ(call("MSWCURRENTPOSSET", {bar, 21}), -1);
    // The maximum itself is a valid position, while 21 above is refused without a message.
    EXPECT_EQ(call("MSWCURRENTPOSSET", {bar, 20}), 15);
    EXPECT_EQ(take(), "v=20 ");

    const Window other = CreateWindow("listener", "", WS_POPUP, 0, 0, 9, 9, {}, {}, {});
    EXPECT_EQ(call("MSHWNDASSOCIATESET", {bar, 9999}), -1);
    EXPECT_EQ(call("MSHWNDASSOCIATESET", {bar, other}), parent.number());
    // Old and new window share the listener's text, so the order of the two messages shows here.
    EXPECT_EQ(take(), "command 7 2 command 7 1 ");
    DestroyWindow(other);
    EXPECT_EQ(call("MSWCURRENTPOSSET", {bar, 12}), 20) << "nobody is told any more";

    SendMessage(bar, microScroll::moveBeside, make(0, "", {50, 30, 80, 50}));
    EXPECT_EQ(MapWindowPoints({}, parent, GetWindowRect(bar)), (Rect{82, 29, 114, 50}));
}

TEST_F(MicroScrollBars, Paint) {
    make(0);
    const Window bar = make(microScrollStyle::vertical, "", {50, 10, 66, 42});
    EnableWindow(bar, false);
    const Window coloured = make(0, "", {80, 10, 112, 26});
    EXPECT_EQ(call("MSCRCOLORSET", {coloured, microScrollColour::face, RGB(255, 255, 0)}), 0xFFFFFFFF);
    EXPECT_EQ(call("MSCRCOLORGET", {coloured, microScrollColour::face}), RGB(255, 255, 0));
    // Five is the first index past the frame's.
    EXPECT_EQ(call("MSCRCOLORSET", {coloured, 5, 0}), 0);
    // Holds the left half of the first control down for the rest of the test.
    mouse(InputEvent::press, 15);
    const DeviceContext screen = GetDC({});
    // Turns a row of screen pixels into letters, one each; "#" is every other colour, here the
    // frame and the arrows.
    const auto row = [&](int left, int right, int y) {
        std::string letters;
        for (int x = left; x < right; ++x) {
            const ColorRef colour = GetPixel(screen, x, y);
            letters += colour == GetSysColor(COLOR_BTNSHADOW)      ? 's'
                       : colour == GetSysColor(COLOR_BTNHIGHLIGHT) ? 'h'
                       : colour == GetSysColor(COLOR_BTNFACE)      ? '.'
                       : colour == RGB(255, 255, 0)                ? 'y'
                                                                   : '#';
        }
        return letters;
    };
    // The left arrow is shifted by one and covers 8 to 10 in this row, while the right one covers
    // 22 to 25.
    EXPECT_EQ(row(10, 42, 17), "#s......###.....#h....####....s#") << "pressed and released";
    EXPECT_EQ(row(80, 112, 17), "#hyyyy####yyyyys#hyyyy####yyyys#");
    // Two rows below the dark tip its sides are at 5 and 9. The light outline, one row below its
    // own tip, has 7 and 9, and the dark one covers the 9.
    EXPECT_EQ(row(50, 66, 18), "#h...s.h.s....s#") << "carved into the face";
}

} // namespace
} // namespace graphics
