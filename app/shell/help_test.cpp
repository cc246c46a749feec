// Which page of the handbook opens for whom, and for how long.
#include "app/shell/program_test_fixture.h"
#include "platform/help.h"
#include "platform/tasks.h"
#include "platform/windows.h"
#include "utilities/help_context.h"

namespace app {
namespace {

// The step "script act" runs act in the middle of a played scene. Unless a test puts in its own,
// act notes the handbook windows and the help context of that moment.
class HelpTest : public ProgramTest {
protected:
    HelpTest() {
        act = [this](Program &) {
            titles_ = findHandbooks();
            context_ = utilities::CXTHELPGETCONTEXT();
        };
    }
    static std::vector<std::string> findHandbooks() {
        std::vector<std::string> titles;
        // Walks the windows at the top level from front to back. Nothing asks whether they are
        // visible, so a handbook that is still hidden counts as well.
        for (platform::Window window = platform::GetWindow({}, platform::GW_CHILD); window;
             window = GetWindow(window, platform::GW_HWNDNEXT))
            if (const std::string title = GetWindowText(window); title.starts_with("Handbook"))
                titles.push_back(title);
        return titles;
    }
    // Plays the steps and looks for the windows of the handbook then.
    std::vector<std::string> handbooksAfter(const std::string &steps) {
        // The look comes after the steps, so titles_ and context_ hold the state the last scene
        // left behind.
        EXPECT_EQ(play(steps + "\nscript act\n"), "");
        return titles_;
    }

    std::vector<std::string> titles_;
    utilities::HelpContext context_;
};

TEST_F(HelpTest, TheHandbookClosesWithTheLastProgramThatHasAskedForIt) {
    std::vector<size_t> open;
    act = [&](Program &first) {
        const platform::HelpCall contents{.file = "QV40.HLP", .command = platform::HELP_CONTENTS};
        const auto settle = [&] {
            // Closing is posted, not sent, so the other tasks need turns to take the message from
            // their queues before the windows are counted.
            for (int turns = 0; turns < 9; ++turns) platform::Yield();
            open.push_back(findHandbooks().size());
        };
        WinHelp(contents);
        const unsigned started =
            platform::WinExec('"' + GetModuleFileName(first.start.instance) + '"', platform::SW_SHOW);
        const platform::Task second =
            platform::taskOfInstance(platform::Module(static_cast<uint16_t>(started)));
        // The call names no window, so it counts for the task it runs in. That makes the second
        // program a reader of its own.
        platform::runInTask(second, [&] { WinHelp(contents); });
        settle();
        platform::WinHelp({.command = platform::HELP_QUIT});
        settle();
        platform::runInTask(second, [] { PostMessage(program().viewers.main().frame, platform::WM_CLOSE); });
        settle();
    };
    EXPECT_EQ(play("script act\n"), "");
    // Two readers share one window; it stays when the first quits and goes when the second program
    // closes, whose HelpService sends the quit as it ends.
    EXPECT_EQ(open, (std::vector<size_t>{1, 1, 0}));
}

TEST_F(HelpTest, TheHandbookOpensOnTheMonitorOfTheBook) {
    int left = 0;
    act = [&](Program &) {
        const platform::Window handbook = platform::GetActiveWindow();
        EXPECT_TRUE(GetWindowText(handbook).starts_with("Handbook"));
        left = GetWindowRect(handbook).left;
    };
    // The second monitor lies left of the main one, from -800 to 0, and the book is moved onto it.
    // A handbook left on the main monitor would have a left edge of 0 or more.
    EXPECT_EQ(play("monitor -800 0 800 600\nscript position of mainWindow = -700,50\nkey F1\nscript act\n"),
              "");
    EXPECT_LT(left, 0);
}

TEST_F(HelpTest, DialogsLeadToTheirPages) {
    using Titles = std::vector<std::string>;
    const struct {
        const char *steps, *title;
    } cases[] = {{"key Ctrl+O\nkey F1", "Handbook - Opening a book"},
                 {"script send saveAs\nkey F1\nkey Alt+F4\nkey Escape\nkey F1", "Handbook - Contents"}};
    // The second case asks inside the dialog, closes the handbook, leaves the dialog and asks
    // again: the page of the dialog must not stick.
    for (const auto &c : cases) EXPECT_EQ(handbooksAfter(c.steps), Titles{c.title}) << c.steps;
    EXPECT_EQ(context_, utilities::HelpContext()) << "as before the dialogs";
    EXPECT_EQ(handbooksAfter("key F1\nkey Alt+F4"), Titles()) << "it closes by itself";
}

} // namespace
} // namespace app
