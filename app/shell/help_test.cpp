// Which page of the handbook opens for whom, and for how long.
#include "app/shell/program_test_fixture.h"
#include "platform/windows.h"
#include "utilities/help_context.h"

namespace app {
namespace {

class HelpTest : public ProgramTest {
protected:
    HelpTest() {
        act = [this](Program &) {
            titles_.clear();
            context_ = utilities::CXTHELPGETCONTEXT();
            for (platform::Window window = platform::GetWindow({}, platform::GW_CHILD); window;
                 window = GetWindow(window, platform::GW_HWNDNEXT))
                if (const std::string title = GetWindowText(window); title.starts_with("Handbook"))
                    titles_.push_back(title);
        };
    }
    // Plays the steps and looks for the windows of the handbook then.
    std::vector<std::string> handbooksAfter(const std::string &steps) {
        EXPECT_EQ(play(steps + "\nscript act\n"), "");
        return titles_;
    }

    std::vector<std::string> titles_;
    utilities::HelpContext context_;
};

TEST_F(HelpTest, DialogsLeadToTheirPages) {
    using Titles = std::vector<std::string>;
    const struct {
        const char *steps, *title;
    } cases[] = {{"key Ctrl+O\nkey F1", "Handbook - Opening a book"},
                 {"script send saveAs\nkey F1\nkey Alt+F4\nkey Escape\nkey F1", "Handbook - Contents"}};
    for (const auto &c : cases) EXPECT_EQ(handbooksAfter(c.steps), Titles{c.title}) << c.steps;
    EXPECT_EQ(context_, utilities::HelpContext()) << "as before the dialogs";
    EXPECT_EQ(handbooksAfter("key F1\nkey Alt+F4"), Titles()) << "it closes by itself";
}

} // namespace
} // namespace app
