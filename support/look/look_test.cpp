#include "support/look/registration.h"

#include "platform/controls.h"
#include "platform/controls/user_test_fixture.h"
#include "platform/ini.h"
#include "platform/surface.h"
#include "platform/tasks.h"
#include "support/look/dialog_look.h"
#include "support/look/dialogs.h"

#include <functional>

namespace support {
namespace {

using namespace platform;

constexpr Module program{77};

struct LookTest : UserTest {
    LookTest() { ZORVCTLINIT({}); }

    // Places are in dialog units, which are two pixels each with the test font.
    static DialogControl control(const char *windowClass, int id, const Rect &place, uint32_t style = 0) {
        return {.windowClass = windowClass,
                .text = "Text",
                .id = id,
                .style = WS_VISIBLE | style,
                .place = place};
    }
    static Window dialog(std::vector<DialogControl> controls = {control("BUTTON", IDOK, {70, 5, 95, 15})}) {
        const DialogTemplate made{
            .text = "Title", .place = {5, 5, 105, 55}, .points = 0, .controls = std::move(controls)};
        const Window window = CreateDialog({}, made, {}, nullptr);
        ShowWindow(window, SW_SHOW);
        settle();
        return window;
    }
    static std::vector<uint32_t> picture() {
        std::vector<uint32_t> pixels;
        for (int y = 0; y < 300; ++y)
            for (int x = 0; x < 400; ++x) pixels.push_back(screenSurface().pixel(x, y));
        return pixels;
    }
    static uint32_t surfaceOf(Window dialog) {
        const Point inside = ClientToScreen(dialog, {20, 50});
        return screenSurface().pixel(inside.x, inside.y);
    }
};

// ---- Registration ----

TEST_F(LookTest, ThereIsRoomForFiftyProgramsThatRun) {
    const auto registerMany = [] {
        int done = 0;
        for (uint16_t i = 1; i <= 51; ++i) done += ZORVCTLREGISTERNUIAPP(Module(i), nullptr);
        return done;
    };
    startTask("short", [&] {
        EXPECT_EQ(registerMany(), 50);
        EXPECT_FALSE(ZORVCTLREGISTERNUIAPP(Module(1), nullptr)) << "it is registered";
        return 0;
    });
    EXPECT_FALSE(ZORVCTLISAPPREGISTERED(Module(1))) << "who ends without a word makes room";
    EXPECT_EQ(registerMany(), 50);
    EXPECT_TRUE(ZORVCTLUNREGISTERNUIAPP(Module(7)));
    EXPECT_TRUE(ZORVCTLREGISTERNUIAPP(program, nullptr));
}

TEST_F(LookTest, OnlyDialogsOfRegisteredTasksHaveIt) {
    const uint32_t plain = surfaceOf(dialog());
    ZORVCTLREGISTERNUIAPP(program, nullptr);
    const Window first = dialog();
    EXPECT_NE(surfaceOf(first), plain);
    ZORVCTLPAUSE(program);
    EXPECT_TRUE(ZORVCTLPAUSED(program));
    const Window second = dialog();
    EXPECT_EQ(surfaceOf(second), plain);
    EXPECT_TRUE(ZORVCTLRESUME(program) && ZORVCTLRESUME(program));
    InvalidateRect(second);
    settle();
    EXPECT_EQ(surfaceOf(second), plain) << "it stays as it was made";
    ZORVCTLUNREGISTERNUIAPP(program);
    EXPECT_EQ(surfaceOf(dialog()), plain) << "no second hook was left";
}

// A script may register what it likes, beside its program.
TEST_F(LookTest, ATaskMayHaveTwoApplications) {
    constexpr Module another{78};
    for (const Module application : {program, another}) ZORVCTLREGISTERNUIAPP(application, nullptr);
    ZORVCTLPAUSE(program);
    const Window one = dialog();
    EXPECT_TRUE(lookOf(one));
    ZORVCTLRESUME(program);
    EXPECT_TRUE(lookOf(dialog()));
    for (const Module application : {program, another}) ZORVCTLUNREGISTERNUIAPP(application);
    EXPECT_FALSE(lookOf(dialog()));
}

TEST_F(LookTest, OpenDialogsFollowTheColoursOfTheirProgramOnly) {
    ZORVCTLREGISTERNUIAPP(program, nullptr);
    const Window own = dialog();
    const uint32_t before = surfaceOf(own);
    NuiColorScheme scheme;
    ZORVCTLGETPROPERTY(scheme);
    scheme.dialogSource = colourSource::scheme;
    scheme.dialog.lower = RGB(1, 2, 3);
    startTask("other", [&] {
        ZORVCTLREGISTERNUIAPP(Module(78), nullptr);
        EXPECT_TRUE(ZORVCTLSETPROPERTY(&scheme));
        return 0;
    });
    settle();
    EXPECT_EQ(surfaceOf(own), before);
    ZORVCTLSETPROPERTY(&scheme);
    settle();
    EXPECT_EQ(surfaceOf(own), 0x010203u);
    ZORVCTLSETPROPERTY(nullptr);
    settle();
    EXPECT_EQ(surfaceOf(own), before);
}

TEST_F(LookTest, TheUserChoosesColours) {
    const auto lower = [](const char *colour) {
        WritePrivateProfileString("Quelthorn NUI Dialog Look", "DialogColorLower", colour, "control.ini");
        ZORVCTLEXIT();
        ZORVCTLINIT({});
        return usualScheme().dialog.lower;
    };
    WritePrivateProfileString("Quelthorn NUI Dialog Look", "DialogColorSource", "1", "control.ini");
    EXPECT_EQ(lower("255, 0, 0"), RGB(255, 0, 0));
    EXPECT_EQ(lower("0 0 256"), RGB(0, 0, 0));
    EXPECT_EQ(lower("12"), RGB(12, 0, 0));
    EXPECT_EQ(lower("1000, 1000, 1000"), RGB(1000, 1000, 100)) << "there is room for 15 characters";
    WritePrivateProfileString("Quelthorn NUI Dialog Look", "DialogColorLower", "1 2 3", "control.ini");
    EXPECT_EQ(usualScheme().dialog.lower, RGB(1000, 1000, 100)) << "they are read once";
}

// ---- Dialogs ----

TEST_F(LookTest, ButtonsLieOnABandOfTheUpperSurface) {
    ZORVCTLREGISTERNUIAPP(program, nullptr);
    const Rect beside{70, 5, 95, 15};
    const struct {
        const char *what;
        std::vector<Rect> controls; // the first one is OK
        Margins margins;
    } cases[] = {{"below", {{10, 35, 35, 45}}, {4, 4, 5, 38}},
                 {"beside", {beside, {10, 25, 60, 35}}, {4, 4, 68, 5}},
                 {"another control lies on its edge", {beside, {10, 25, 80, 35}}, {4, 4, 5, 5}},
                 {"one touches the edge of the dialog", {beside, {0, 25, 30, 35}}, {0, 0, 0, 0}}};
    for (const auto &expected : cases) {
        std::vector<DialogControl> controls;
        for (const Rect &place : expected.controls)
            controls.push_back(control("BUTTON", controls.empty() ? IDOK : 100, place));
        const Window window = dialog(controls);
        EXPECT_EQ(marginsOf(window), expected.margins) << expected.what;
        DestroyWindow(window);
    }
    const Window window = dialog();
    EXPECT_EQ(SendMessage(window, setMarginMessage, 3, 20), 0) << "there is no such side";
    EXPECT_EQ(SendMessage(window, setMarginMessage, 2, 20), 1);
    SetWindowPos(window, {}, 0, 0, 300, 200, SWP_NOMOVE | SWP_NOZORDER);
    EXPECT_EQ(marginsOf(window), (Margins{4, 20, 68, 5})) << "it stays";
}

// One control that touches an edge takes the second surface away from the whole dialog.
TEST(LookOfAllDialogs, HasTwoSurfaces) {
    struct RealFonts : MachineTest {
        RealFonts() : MachineTest(MachineOptions()) {}
        void TestBody() override {}
    } machine;
    ZORVCTLREGISTERNUIAPP(program, nullptr);
    int last = 0;
    for (const data::DialogRow &row : data::dialogs) {
        if (row.dialog == std::exchange(last, row.dialog)) continue;
        if (const Window window = CreateDialog({}, systemDialog(row.dialog), {}, nullptr)) {
            EXPECT_NE(marginsOf(window), (Margins{0, 0, 0, 0})) << row.dialog;
            DestroyWindow(window);
        }
    }
}

// Whatever happens to a dialog, it looks as if all of it were painted, and then it is quiet.
TEST_F(LookTest, NothingLeavesTraces) {
    NuiAppInfo info;
    for (const uint32_t options : {0u, lookOption::frameIsUpper}) {
        info.options = options;
        ZORVCTLREGISTERNUIAPP(program, &info);
        const Window window =
            dialog({control("EDIT", 10, {10, 5, 50, 15}, WS_BORDER | WS_TABSTOP),
                    control("BUTTON", 11, {10, 20, 60, 30}, BS_AUTOCHECKBOX | WS_TABSTOP),
                    control("STATIC", 12, {10, 32, 60, 40}),
                    control("BUTTON", IDOK, {70, 5, 95, 15}, BS_DEFPUSHBUTTON | WS_TABSTOP)});
        const Window field = GetDlgItem(window, 10), check = GetDlgItem(window, 11),
                     text = GetDlgItem(window, 12), button = GetDlgItem(window, IDOK),
                     other = popup("other", {350, 0, 400, 50});
        const auto size = [&](int width, int height) {
            SetWindowPos(window, {}, 0, 0, width, height, SWP_NOMOVE | SWP_NOZORDER);
        };
        const std::function<void()> changes[] = {
            [&] { size(300, 200); },
            [&] { size(150, 100); }, // cuts the button
            [&] { size(212, 131); },
            [&] { SetWindowText(window, "Another title"); },
            [&] { SetActiveWindow(other); },
            [&] { SetActiveWindow(window); },
            [&] { MoveWindow(field, 30, 14, 60, 20, true); },
            [&] { ShowWindow(field, SW_HIDE); },
            [&] { ShowWindow(field, SW_SHOW); },
            [&] { click(middleOf(check)); },
            [&] { mouse(InputEvent::press, middleOf(button)); },
            [&] {
                mouse(InputEvent::release, {399, 299});
            },
            [&] { EnableWindow(text, false), EnableWindow(check, false), EnableWindow(field, false); },
            [&] { SetWindowText(text, "Other words"); }};
        for (const auto &change : changes) {
            change();
            settle();
            Message message;
            EXPECT_FALSE(PeekMessage(message, {}, 0, 0, PM_NOREMOVE));
            const auto changed = picture();
            InvalidateRect(window);
            SendMessage(window, WM_NCPAINT, 1);
            settle();
            EXPECT_TRUE(changed == picture()) << &change - changes << ' ' << options;
        }
        DestroyWindow(window);
        ZORVCTLUNREGISTERNUIAPP(program);
    }
}

} // namespace
} // namespace support
