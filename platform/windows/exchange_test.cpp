// What programs ask of each other, and what the user drags to them.
#include "platform/clipboard.h"
#include "platform/clock.h"
#include "platform/dde.h"
#include "platform/dropped_files.h"
#include "platform/help.h"
#include "platform/host.h"
#include "platform/memory.h"
#include "platform/tasks.h"
#include "platform/windows/window_test_fixture.h"

#include <fstream>

namespace platform {
namespace {

using namespace std::literals;
using ExchangeTest = WindowTest;

TEST_F(ExchangeTest, DdeBlocksHoldWhatWasPutIn) {
    // The literal with s keeps the NUL inside: 4 + 1 + 6 = 11 bytes arrive, while text() stops at
    // the NUL.
    const Block block = makeDdeBlock({DDE_RELEASE, CF_TEXT, "text\0behind"s});
    const std::optional<DdeData> data = readDdeBlock(block);
    ASSERT_TRUE(data);
    EXPECT_EQ(data->flags, DDE_RELEASE);
    EXPECT_EQ(data->format, CF_TEXT);
    EXPECT_EQ(data->text(), "text");
    EXPECT_EQ(data->bytes.size(), 11u);
    // Three bytes are less than the head of four.
    EXPECT_FALSE(readDdeBlock(GlobalAlloc(0, 3))) << "from anybody";
    GlobalFree(block);
    EXPECT_FALSE(readDdeBlock(block));
}

TEST_F(ExchangeTest, HelpGoesToTheOneWhoShowsIt) {
    const HelpCall request{.file = "QV40.HLP", .command = HELP_KEY, .key = "open"};
    EXPECT_FALSE(WinHelp(request)) << "nobody shows any";
    bool end = false;
    std::string asked;
    const Task helper = startTask("helper", [&] {
        // Registered from inside the task, so that the provider belongs to the helper and ends
        // with it.
        registerHelp([&](const HelpCall &got) {
            asked = got.file + ' ' + got.key;
            return GetCurrentTask() != Task();
        });
        // The task has to stay alive, since providers of ended tasks are dropped at the next call.
        waitUntil([&] { return end; });
        return 0;
    });
    EXPECT_TRUE(WinHelp(request));
    EXPECT_EQ(asked, "QV40.HLP open");
    end = true;
    // The helper sleeps in waitUntil and must be woken to see that end has changed.
    wake(helper);
    runUntilIdle();
    EXPECT_FALSE(WinHelp(request)) << "it has ended";
}

TEST_F(ExchangeTest, DroppedFilesReachTheWindowThatWantsThem) {
    const Window below = popup("below", {0, 0, 100, 100}),
                 child = make("child", WS_CHILD | WS_VISIBLE, {10, 10, 50, 50}, below);
    for (const char *name : {"a.txt", "b c.txt"}) std::ofstream(folder() + '/' + name) << name;
    // The middle one lies on no drive of the programs, so only two names are expected below.
    const std::vector<std::string> files = {folder() + "/a.txt", "/etc/passwd", folder() + "/b c.txt"};
    const auto dropped = [&](Point point) {
        takeDroppedFiles(point, files);
        Message message;
        // Taking the message out leaves nothing behind for the next drop; an empty Message means
        // that none came.
        return PeekMessage(message, {}, WM_DROPFILES, WM_DROPFILES, PM_REMOVE) ? message : Message();
    };
    EXPECT_FALSE(dropped({20, 20}).window) << "nobody wants them";
    DragAcceptFiles(below, true);
    const Message message = dropped({20, 30});
    // The point lies in the child, which doesn't accept files yet, so the drop climbs to its
    // parent.
    EXPECT_EQ(message.window, below);
    const Block drop(static_cast<uint16_t>(message.wParam));
    EXPECT_EQ(DragQueryFile(drop), (std::vector<std::string>{"C:\\A.TXT", "C:\\B C.TXT"}))
        << "those on a drive";
    EXPECT_EQ(DragQueryPoint(drop), (Point{20, 30}));
    DragFinish(drop);
    EXPECT_TRUE(DragQueryFile(drop).empty());
    DragAcceptFiles(child, true);
    EXPECT_EQ(dropped({20, 30}).window, child);
    EnableWindow(below, false);
    // The child still accepts files, but a disabled parent makes it unusable too.
    EXPECT_FALSE(dropped({20, 30}).window);
}

} // namespace
} // namespace platform
