#include "app/shell/program_test_fixture.h"

namespace app {
namespace {

class Transitions : public ProgramTest {
protected:
    std::string shot(const std::string &name) const { return "shot \"" + folder() + "/" + name + ".png\"\n"; }
    std::string picture(const std::string &name) const {
        std::ifstream file(folder() + "/" + name + ".png", std::ios::binary);
        std::ostringstream bytes;
        bytes << file.rdbuf();
        EXPECT_GT(bytes.str().size(), 1000u) << name;
        return bytes.str();
    }
};

TEST_F(Transitions, EndWithThePageAsItIsWithoutThem) {
    add(engine::objectClass::Ellipse, engine::PageRect{1000, 1000, 5000, 3000});
    const std::string ways[] = {"fxDissolve to next page", "fxWipe bottom fast to page 2",
                                "fxZoom slow to page 2 at 500,500", "transition \"push left\" to page 2",
                                "transition \"turnpage fast\" to page 2"};
    std::string steps = "script send NewPage\nscript draw rectangle from 300,300 to 4000,2000\n" +
                        shot("second") + "script go to page 1\n" + shot("first") +
                        "script fxDissolve to black\nwait 4000\n" + shot("black");
    // A change that is smaller than the page brings all of it back.
    steps += "script fillColor of last item of objects of this page = white\n" + shot("back");
    for (size_t way = 0; way < std::size(ways); ++way)
        steps += "script " + ways[way] + "\nwait 700\n" + shot("between" + std::to_string(way)) +
                 "wait 4000\n" + shot("after" + std::to_string(way)) + "script go to page 1\n";
    EXPECT_EQ(play(steps), "");
    EXPECT_NE(picture("black"), picture("first"));
    EXPECT_EQ(picture("back"), picture("first"));
    for (size_t way = 0; way < std::size(ways); ++way) {
        const std::string number = std::to_string(way);
        EXPECT_EQ(picture("after" + number), picture("second")) << ways[way];
        EXPECT_NE(picture("between" + number), picture("second")) << ways[way];
        EXPECT_NE(picture("between" + number), picture("first")) << ways[way];
    }
}

TEST_F(Transitions, AreRefusedWhenNobodyKnowsThem) {
    const std::pair<const char *, const char *> table[] = {
        {R"(transition "twirl" to page 1)", R"(Not a valid special effect: "twirl".)"},
        {R"(transition "wipe" to "nowhere")", "Not a valid transition destination"},
        {R"(fxWipe left to "nowhere")", "Value not a page."},
    };
    for (const auto &[statement, message] : table)
        EXPECT_NE(play(std::string("script ") + statement + "\n").find(message), std::string::npos)
            << statement;
}

} // namespace
} // namespace app
