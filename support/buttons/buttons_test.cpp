/*
 * Drives picture buttons as a user and a program would, and checks what the parent is told, which
 * buttons end up checked and which pixels show. The parent writes WM_COMMAND down as "id:news", so
 * "1:6 " means that button 1 was pressed; take first delivers what is still posted, then returns
 * that record and empties it. The last two tests look at the screen and at the mask functions
 * instead.
 */
#include "platform/bitmaps.h"
#include "platform/clock.h"
#include "platform/drawing.h"
#include "platform/drawing_log.h"
#include "platform/host.h"
#include "platform/input.h"
#include "platform/machine_test_fixture.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/surface.h"
#include "platform/windows.h"
#include "support/buttons/bitmap_button.h"

#include <cstdlib>
#include <cstring>

namespace support {
namespace {

using namespace platform;

class BitmapButtons : public MachineTest {
protected:
    BitmapButtons() {
        // Set before a window exists, since the procedure below has no captures and reaches the
        // fixture only through this.
        test = this;
        RegisterClass({.name = "parent",
                       .procedure = [](Window window, unsigned message, WParam w, LParam l) -> LResult {
                           if (message == WM_COMMAND)
                               test->told += std::to_string(w.lo()) + ":" + std::to_string(l.hi()) + " ";
                           return DefWindowProc(window, message, w, l);
                       },
                       .background = Brush(COLOR_BTNFACE + 1)});
        BTNREGREGBMPBUTTONCLASS({}, "picture", 0);
        parent = CreateWindow("parent", "", WS_POPUP | WS_VISIBLE, 0, 0, 400, 200, {}, {}, {});

        // A red disc with a black ring on magenta.
        const DeviceContext screen = CreateDC("DISPLAY"), context = CreateCompatibleDC(screen);
        // Made like the screen: a fresh memory context holds a bitmap of two colours, and one made
        // like that would lose the red and the magenta.
        const Bitmap bitmap = CreateCompatibleBitmap(screen, 24, 20);
        SelectObject(context, bitmap);
        const Brush ground = CreateSolidBrush(RGB(255, 0, 255)), red = CreateSolidBrush(RGB(220, 40, 40));
        FillRect(context, {0, 0, 24, 20}, ground);
        SelectObject(context, red);
        Ellipse(context, 2, 1, 22, 19);
        // This also frees the bitmap, which the buttons select into contexts of their own.
        DeleteDC(context);
        picture = {.bitmap = bitmap, .transparent = RGB(255, 0, 255)};
    }
    Window make(int id, uint32_t style, int x, int y = 10, int size = 40) {
        return CreateWindow("picture", "", WS_CHILD | WS_VISIBLE | style, x, y, size, size, parent, id, {},
                            &picture);
    }
    // The default y of 30 lies inside buttons of the default place and size, which reach from 10
    // to 50.
    static void mouse(InputEvent::Kind kind, int x, int y = 30) {
        takeInput({.kind = kind, .point = {x, y}, .first = true});
        run();
    }
    // Empties the queue, so that news posted by the buttons reaches the parent before the next
    // step.
    static void run() {
        for (Message message; PeekMessage(message, {}, 0, 0, PM_REMOVE);) DispatchMessage(message);
    }
    // What the parent has been told, but for mere movements.
    std::string take() {
        run();
        std::string all = std::exchange(told, {});
        // Ids have one digit here, so "1:10 " is 2 characters for the id and its colon and 3 for
        // the rest.
        for (const char *const moved : {"9 ", "10 ", "11 "})
            for (int id = 1; id < 9; ++id)
                for (size_t at; (at = all.find(std::to_string(id) + ":" + moved)) != std::string::npos;)
                    all.erase(at, 2 + std::strlen(moved));
        return all;
    }

    Window parent;
    ButtonBitmap picture;
    std::string told;
    inline static BitmapButtons *test = nullptr; // for the window procedure
};

// The buttons lie at 10 to 50, 60 to 100 and 110 to 150, so 30, 80 and 130 are inside one each,
// and 300 is outside them all.
TEST_F(BitmapButtons, TellWhatTheMouseDoes) {
    const Window plain = make(1, buttonStyle::noFocus, 10), toggle = make(2, buttonStyle::toggle, 60);
    make(3, buttonStyle::latched, 110);
    mouse(InputEvent::move, 30), mouse(InputEvent::press, 30);
    EXPECT_EQ(take(), "1:6 ");
    mouse(InputEvent::move, 300);
    mouse(InputEvent::move, 30);
    EXPECT_EQ(take(), "1:7 1:6 ") << "it was left, and came back";
    mouse(InputEvent::release, 30);
    EXPECT_EQ(take(), "1:7 1:0 ");
    mouse(InputEvent::press, 30), mouse(InputEvent::move, 300), mouse(InputEvent::release, 300);
    EXPECT_EQ(take(), "1:6 1:7 ") << "released elsewhere is no click";

    mouse(InputEvent::move, 80), mouse(InputEvent::press, 80), mouse(InputEvent::release, 80);
    // A toggle going on stays down, so no 7 comes before the 0.
    EXPECT_EQ(take(), "2:6 2:0 ");
    EXPECT_TRUE(SendMessage(toggle, buttonMessage::getCheck, 0, 0));
    mouse(InputEvent::move, 130), mouse(InputEvent::press, 130), mouse(InputEvent::release, 130);
    EXPECT_EQ(take(), "3:0 ");

    SendMessage(plain, buttonMessage::setRepeat, 0, pack(500, 100));
    mouse(InputEvent::move, 30), mouse(InputEvent::press, 30);
    for (int i = 0; i < 8; ++i) advance(100), run();
    // Eight steps of 100 make 800: the delay ends at 500, and 600, 700 and 800 follow, which is
    // four repeats.
    EXPECT_EQ(take(), "1:6 1:8 1:8 1:8 1:8 ");
    SendMessage(plain, WM_CANCELMODE, 0, 0); // a dialog opens
    // Another 500 goes by, enough for the delay to end if a timer were still running.
    for (int i = 0; i < 5; ++i) advance(100), run();
    EXPECT_EQ(take(), "");
}

TEST_F(BitmapButtons, TellWhatTheKeysDo) {
    const Window toggle = CreateWindow("picture", "&Sound", WS_CHILD | WS_VISIBLE | buttonStyle::toggle, 10,
                                       10, 40, 40, parent, 1, {}, &picture);
    SetFocus(toggle);
    SendMessage(toggle, WM_KEYDOWN, VK_SPACE, 0);
    EXPECT_EQ(take(), "1:6 ");
    SendMessage(toggle, WM_KEYUP, VK_SPACE, 0);
    EXPECT_EQ(take(), "1:0 ");
    EXPECT_TRUE(SendMessage(toggle, buttonMessage::getCheck, 0, 0));
    // A mnemonic acts on its release, with no press before it. The toggle was on, so it goes off
    // and tells 7 as well.
    SendMessage(toggle, WM_SYSKEYUP, 'S', 0);
    EXPECT_EQ(take(), "1:7 1:0 ");
    EXPECT_FALSE(SendMessage(toggle, buttonMessage::getCheck, 0, 0));
    SendMessage(toggle, buttonMessage::setRepeat, 0, pack(500, 100));
    SendMessage(toggle, WM_KEYDOWN, VK_SPACE, 0);
    for (int i = 0; i < 7; ++i) advance(100), run();
    // Seven steps reach the repeats at 500, 600 and 700.
    EXPECT_EQ(take(), "1:6 1:8 1:8 1:8 ");
    SendMessage(toggle, WM_KEYUP, VK_SPACE, 0);
    for (int i = 0; i < 3; ++i) advance(100), run();
    EXPECT_EQ(take(), "1:0 ");
}

TEST_F(BitmapButtons, OfAGroupAreCheckedOneAtATime) {
    // WS_GROUP begins a group that runs on to the toggle below, which shows that only radio
    // buttons are unchecked.
    const Window all[] = {make(1, buttonStyle::radio | WS_GROUP, 10), make(2, buttonStyle::radio, 60),
                          make(3, buttonStyle::radio, 110)};
    const Window toggle = make(4, buttonStyle::toggle, 160);
    SendMessage(toggle, buttonMessage::setCheck, true, 0);
    // 130 comes twice, since a click on the checked button must leave it checked.
    for (const int x : {30, 130, 130}) {
        mouse(InputEvent::move, x), mouse(InputEvent::press, x), mouse(InputEvent::release, x);
        for (const Window button : all) {
            const Rect box = GetWindowRect(button);
            EXPECT_EQ(SendMessage(button, buttonMessage::getCheck, 0, 0), x > box.left && x < box.right) << x;
        }
    }
    EXPECT_TRUE(SendMessage(toggle, buttonMessage::getCheck, 0, 0)) << "it is on its own";
    // The walk through a group passes over disabled buttons, so it must end without ever meeting
    // the one it started for.
    EnableWindow(all[0], false);
    SendMessage(all[0], buttonMessage::setCheck, true, 0);
    EXPECT_FALSE(SendMessage(all[2], buttonMessage::getCheck, 0, 0)) << "programs check disabled ones, too";
}

TEST_F(BitmapButtons, ShowTheGroundThroughTheirPicture) {
    make(1, 0, 10);
    EnableWindow(make(2, 0, 60), false);
    SendMessage(make(3, buttonStyle::toggle, 110), buttonMessage::setCheck, true, 0);
    make(4, 0, 160, 10, 60);
    SendMessage(make(5, buttonStyle::radio, 230), buttonMessage::setCheck, true, 0);
    make(6, buttonStyle::radio, 280);
    make(7, buttonStyle::latched, 330);
    SetFocus(make(8, buttonStyle::toggle, 10, 60));
    run();
    int reds = 0;
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 400; ++x) {
            const uint32_t pixel = screenSurface().pixel(x, y);
            EXPECT_NE(pixel, 0xFF00FFu) << x << "," << y;
            reds += pixel == 0xDC2828;
        }
    // A disc covers about 280 pixels, ring included, so this takes more than one button that shows
    // its red.
    EXPECT_GT(reds, 500);
    // Writes the screen out for looking at, only if the variable is set.
    if (const char *file = std::getenv("QV_PICTURE")) writePicture(screenSurface(), {0, 0, 400, 110}, file);
}

TEST_F(BitmapButtons, CutPicturesAndMaskThem) {
    const platform::DeviceContext screen = platform::GetDC({}), work = platform::CreateCompatibleDC(screen);
    const platform::Bitmap picture = platform::CreateCompatibleBitmap(screen, 4, 1);
    // Takes the picture out again after each use, because the functions under test select it into
    // contexts of their own.
    const auto inPicture = [&](auto use) {
        const platform::Bitmap before = SelectObject(work, picture);
        use();
        SelectObject(work, before);
    };
    constexpr platform::ColorRef red = 0x0000FF, green = 0x00FF00;
    platform::Bitmap mask;
    inPicture([&] {
        // The pixels are red, green, red, green, so the mask for green is 0, 1, 0, 1.
        for (int x = 0; x < 4; ++x) platform::SetPixel(work, x, 0, x % 2 ? green : red);
        mask = BMRCREATECOLORMASK(work, {0, 0, 4, 1}, green);
    });
    const platform::Bitmap part = BMREXTRACTBITMAP(picture, {1, 0, 2, 1});
    // Puts the green of pixel 1 over pixel 0; an empty part is refused.
    EXPECT_EQ(BMRREPLACEBITMAP(picture, {0, 0, 1, 1}, part), part);
    EXPECT_FALSE(BMRREPLACEBITMAP(picture, {}, part));
    inPicture([&] {
        EXPECT_EQ(platform::GetPixel(work, 0, 0), green);
        // Copied plainly, the mask itself shows: pixel 2 was red and turns black, pixel 3 was
        // green and turns white.
        EXPECT_TRUE(BMRAPPLYCOLORMASK(work, {0, 0, 4, 1}, mask, platform::SRCCOPY));
        EXPECT_EQ(platform::GetPixel(work, 2, 0), 0u);
        EXPECT_EQ(platform::GetPixel(work, 3, 0), 0xFFFFFFu);
    });
    for (const platform::Bitmap bitmap : {picture, part, mask}) DeleteObject(bitmap);
    DeleteDC(work);
    ReleaseDC({}, screen);
}

} // namespace
} // namespace support
