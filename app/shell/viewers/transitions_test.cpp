/*
 * Plays scripts with transitions in the running program and checks what the window shows during
 * and after them. The first test saves pictures along the way and compares them once play has
 * returned; the second reads single pixels while the script is still going, through the act
 * callback. The last one looks for error messages in what play returns, which is empty when all
 * went well.
 */
#include "app/shell/program_test_fixture.h"
#include "platform/format.h"
#include "platform/surface.h"
#include "platform/windows.h"

namespace app {
namespace {

class Transitions : public ProgramTest {
protected:
    std::string shot(const std::string &name) const { return "shot \"" + folder() + "/" + name + ".png\"\n"; }
    // Equal pictures are files with the same bytes. A file that can't be opened gives an empty
    // string, and two of those would count as equal, so the size is checked too.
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
    // Each way starts on page 1. The first picture is taken early, when it must differ from both
    // pages, the second when the effect must be over; then page 1 comes back for the next way.
    for (size_t way = 0; way < std::size(ways); ++way)
        steps += "script " + ways[way] + "\nwait 700\n" + shot("between" + std::to_string(way)) +
                 "wait 4000\n" + shot("after" + std::to_string(way)) + "script go to page 1\n";
    // The wipe is called for soon after a slow fade has begun. The window must end with page 2,
    // not with the black of the fade.
    steps += "script fxDissolve slow to black\nwait 500\nscript fxWipe top fast to page 2\nwait 9000\n" +
             shot("overtaken");
    EXPECT_EQ(play(steps), "");
    EXPECT_NE(picture("black"), picture("first"));
    EXPECT_EQ(picture("back"), picture("first"));
    EXPECT_EQ(picture("overtaken"), picture("second"));
    for (size_t way = 0; way < std::size(ways); ++way) {
        const std::string number = std::to_string(way);
        EXPECT_EQ(picture("after" + number), picture("second")) << ways[way];
        EXPECT_NE(picture("between" + number), picture("second")) << ways[way];
        EXPECT_NE(picture("between" + number), picture("first")) << ways[way];
    }
}

// A slide show: the next page comes out of the black, and then the window gets its size.
TEST_F(Transitions, ShowTheNextPageInTheWindowOfTheOneBefore) {
    // The width of the page's window, and its colours on the left and on the right.
    const char *const expected[] = {"300: 000000 000000", "300: 000000 0000FF", "600: 0000FF 0000FF",
                                    "600: 0000FF 808080", "300: FFFFFF FFFFFF", "300: 000000 000000"};
    // Counts the calls of act and picks the expected line for each. The check at the end catches a
    // script that stopped early.
    size_t next = 0;
    act = [&](Program &program) {
        const platform::Rect room = GetWindowRect(program.viewers.main().client);
        // Colours read as red, green, blue: the background filled with 0,0,255 is expected as
        // 0000FF.
        const auto colourAt = [&](int x) { return platform::screenSurface().pixel(x, room.top + 5); };
        EXPECT_EQ(platform::wsprintf("%d: %06lX %06lX", room.width(), colourAt(room.left + 5),
                                     colourAt(room.right - 5)),
                  expected[next++]);
    };
    // A background 4500 wide gives a window of 300 pixels, one of 9000 gives 600. During the wipe
    // to page 2 the window still has 300, black on the left and blue on the right; it has 600 only
    // when the wipe is over. On the way back the size changes first, and grey lies beside the
    // smaller page.
    EXPECT_EQ(play("script size of this background = 4500,3000; send newBackground; "
                   "size of this background = 9000,6000; rgbFill of this background = 0,0,255; go to page 1\n"
                   "script fxDissolve fast to black\nwait 1500\nscript act\n"
                   "script fxWipe left to page 2\nwait 1000\nleave\nreturn\nscript act\n"
                   "wait 2000\nscript act\n"
                   "script fxWipe left to page 1\nwait 1000\nscript act\nwait 2000\nscript act\n"
                   "script fxDissolve fast to white; fxDissolve fast to black\nwait 3000\nscript act\n"),
              "");
    EXPECT_EQ(next, std::size(expected));
}

TEST_F(Transitions, AreRefusedWhenNobodyKnowsThem) {
    // The three fail at different points: in parsing the effect, in converting the destination to
    // a page or colour, and in goToPlace.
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
