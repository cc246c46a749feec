/*
 * Plays a script that goes back to a page whose book file has been deleted, and checks that the
 * error is told and the reader stays in the book at hand.
 */
#include "app/shell/program_test_fixture.h"
#include "platform/files.h"

namespace app {
namespace {

TEST_F(ProgramTest, APageOfABookThatHasGoneLeavesTheReaderWhereTheyAre) {
    // Runs at "script act", when two.qvn is already the book shown.
    act = [](Program &) { EXPECT_EQ(platform::deleteFile("one.qvn"), 0); };
    EXPECT_EQ(play("script save as \"one.qvn\", true; save as \"two.qvn\", true\n"
                   "script go to page 1 of book \"one.qvn\"; go to page 1 of book \"two.qvn\"\n"
                   "script act\n"
                   "script sysSuspend = false; send back\nexpect \"File not found. Try using a complete "
                   "pathname.\" sysError\n"
                   "expect \"true\" name of this book contains \"two.qvn\"\n"),
              "");
}

} // namespace
} // namespace app
