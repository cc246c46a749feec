/*
 * Plays short scripts and checks how much the bar repaints, what it says about the page, and when
 * it appears under a locked screen. To look inside the running program a test sets act first, and
 * the script then calls it at the right moment.
 */
#include "app/shell/program_test_fixture.h"
#include "platform/drawing_log.h"
#include "platform/painting.h"
#include "platform/windows.h"

namespace app {
namespace {

TEST_F(ProgramTest, AMoveOfTheMousePaintsOnlyItsPosition) {
    act = [](Program &program) {
        const Viewer &viewer = program.viewers.main();
        const auto moveTo = [&](int x) {
            SendMessage(viewer.client, platform::WM_MOUSEMOVE, 0, platform::pack(x, 20));
            UpdateWindow(viewer.statusBar.window);
        };
        // Paints whatever is still outstanding before the log begins. The second move needs
        // another x, as an unchanged position isn't repainted.
        moveTo(10);
        const platform::DrawingLog log;
        moveTo(11);
        const int width = GetClientRect(viewer.statusBar.window).width();
        int64_t painted = 0;
        for (const platform::DrawingCall &call : log.calls()) {
            EXPECT_EQ(call.window, viewer.statusBar.window) << call.name;
            EXPECT_LT(call.box.width(), width / 4) << call.name;
            painted += call.pixels;
        }
        // Without this the test would also pass if nothing were drawn at all.
        EXPECT_GT(painted, 0);
    };
    EXPECT_EQ(play("script show statusBar\nscript act\n"), "");
}

TEST_F(ProgramTest, ALockedScreenGetsItsStatusBarLater) {
    // The height is noted without the bar. Under the lock the bar already counts as visible while
    // the height is the same; afterwards the height must differ.
    EXPECT_EQ(play("script name of this page = \"was\" & item 2 of size of mainWindow\n"
                   "script lockScreen of mainWindow = true; show statusBar; "
                   "caption of this book = visible of statusBar && \"was\" & item 2 of size of mainWindow\n"
                   "expect \"true\" caption of this book = \"true\" && name of this page\n"
                   "expect \"false\" name of this page = \"was\" & item 2 of size of mainWindow\n"),
              "");
}

TEST_F(ProgramTest, TheStatusBarTellsAPageThatWasTurnedWhileTheScreenWasLocked) {
    std::string told;
    // Gathers the number after each step, so a page turn that the bar missed would show as a
    // repeated one.
    act = [&](Program &program) { told += program.viewers.main().statusBar.page + ". "; };
    EXPECT_EQ(play("script show statusBar; send newPage\nscript act\n"
                   "script sysLockScreen = true; go to page 1; sysLockScreen = false\nscript act\n"
                   "script transition \"wipe fast\" to page 2\nwait 2000\nscript act\n"),
              "");
    EXPECT_EQ(told, "2 of 2. 1 of 2. 2 of 2. ");
}

} // namespace
} // namespace app
