// What scripts learn while nothing happens.
#include "app/shell/program_test_fixture.h"

namespace app {
namespace {

class IdleTest : public ProgramTest {
protected:
    // The handler counts how often it is told.
    static std::string counting(const std::string &statements) {
        // The count is a system variable, so idleTurns can read it from outside the handler. It
        // goes up before the statements run, so they see the number of the present turn.
        return "to handle idle\n system LONG howMany\n howMany = howMany + 1\n" + statements +
               "\nend\nto get idleTurns\n system LONG howMany\n return howMany\nend\n";
    }
};

TEST_F(IdleTest, TheFirstMomentIsToldWithoutAnIdleHandler) {
    giveScript(bookReference(), readsNotes + notes("FirstIdle"));
    EXPECT_EQ(play("wait 100\nexpect \"FirstIdle \" told()\n"), "");
}

TEST_F(IdleTest, NothingIsToldWhileADialogIsOpen) {
    // The third turn opens the dialog, and the count must still be 3 after the wait. Once Enter
    // has closed it, counting goes on past 10.
    giveScript(page(engine::pageKind::first), counting("if howMany = 3\n request \"Three?\"\n end"));
    EXPECT_EQ(play("wait 200\nexpect \"3\" idleTurns()\n"
                   "key Enter\nwait 200\nexpect \"true\" idleTurns() > 10\n"),
              "");
}

TEST_F(IdleTest, AnErrorIsToldOnceForAPageAndItsScript) {
    giveScript(bookReference(), counting("send nonsense"));
    // The step "boxes" prints to the standard output, so capturing has to begin before the scene
    // is played.
    testing::internal::CaptureStdout();
    const std::string errors = play("wait 200\nboxes\nexpect \"true\" idleTurns() > 10\n"
                                    "script send newPage\nwait 200\nboxes\n"
                                    "script script of this book = script of this book & CRLF\nwait 200\n"
                                    "boxes\n");
    const std::string boxes = testing::internal::GetCapturedStdout();
    EXPECT_EQ(errors, "");
    // One line each for the first page, the new page and the changed script, though the handler
    // fails at more than ten turns.
    EXPECT_EQ(std::ranges::count(boxes, '\n'), 3) << boxes;
}

} // namespace
} // namespace app
