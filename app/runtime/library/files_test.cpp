#include "app/runtime/runtime_test_fixture.h"
#include "platform/files.h"

namespace app {
namespace {

class FilesTest : public RuntimeTest {
protected:
    // The word and number that statements leave, and what they return.
    std::string outcome(std::string statements) {
        return run("local x\n" + statements + "\nreturn sysErrorNumber && sysError & \"|\" & x");
    }
    void write(std::string_view name, std::string_view text) {
        const platform::File file = platform::_lcreat(name, 0);
        platform::_lwrite(file, text.data(), text.size());
        platform::_lclose(file);
    }
    std::string read(std::string_view name) {
        std::string text(100000, ' ');
        const platform::File file = platform::_lopen(name, platform::OF_READ);
        text.resize(static_cast<size_t>(platform::_lread(file, text.data(), text.size())));
        platform::_lclose(file);
        return text;
    }
};

TEST_F(FilesTest, TextsAreReadPieceByPiece) {
    write("in.txt", "one,two\nthree");
    EXPECT_EQ(outcome("openFile \"IN.txt\""), "0 |");
    EXPECT_EQ(outcome("readFile \"in.txt\" to \",\"\nx = it"), "0 |one");
    EXPECT_EQ(outcome("readFile \"in.txt\" for 2\nx = it"), "0 |tw");
    EXPECT_EQ(outcome("readFile \"in.txt\" to \"x\"\nx = it"), "0 |o\nthree");
    EXPECT_EQ(outcome("readFile \"in.txt\" for 1\nx = it"), "565 end of file|");
    EXPECT_EQ(outcome("seekFile \"in.txt\" for -5 from end\nx = it"), "0 |8");
    EXPECT_EQ(outcome("readFile \"in.txt\" for 0\nx = it"), "0 |three");
    EXPECT_EQ(outcome("seekFile \"in.txt\" for -1 from beginning"), "63 Not a valid SeekFile position|");
    EXPECT_EQ(outcome("closeFile \"in.txt\""), "0 |");
    EXPECT_EQ(outcome("closeFile \"in.txt\""), "643 file not open|");
}

TEST_F(FilesTest, TextsAreAddedAtTheEndUntilSomebodySeeks) {
    write("out.txt", "old ");
    outcome("openFile \"out.txt\"\nwriteFile \"new\" to \"out.txt\"");
    EXPECT_EQ(read("out.txt"), "old ") << "it is not written yet";
    EXPECT_EQ(outcome("seekFile \"out.txt\" for 5 from beginning\nx = it"), "0 |5")
        << "within what was just written";
    outcome("writeFile \"EW\" to \"out.txt\"\ncloseFile \"out.txt\"");
    EXPECT_EQ(read("out.txt"), "old nEW");

    {
        ScriptFiles files;
        files.create("out.txt");
        for (int i = 0; i < 9000; ++i) files.find("out.txt")->write("ten chars.");
    } // the program ends
    EXPECT_EQ(read("out.txt").size(), 90000u);
}

TEST_F(FilesTest, FailuresAreWordsOrErrors) {
    write("locked.txt", "text");
    platform::setAttributes("locked.txt", platform::readOnlyFile);
    EXPECT_EQ(outcome("openFile \"locked.txt\"\nwriteFile \"x\" to \"locked.txt\""), "560 read only|");
    EXPECT_EQ(outcome("readFile \"locked.txt\" for 4\nx = it"), "0 |text");
    EXPECT_EQ(outcome("openFile \"absent.txt\""), "559 no such file|");
    EXPECT_EQ(outcome("openFile \"" + std::string(128, 'a') + "\""), "58 invalid file name|");
    EXPECT_EQ(outcome("openFile \"locked.txt\""), "error 8059: Sharing violation. File already in use.");
    EXPECT_EQ(evaluate("getFileNumber(\"absent.txt\")"), "error 8051: Cannot find file: absent.txt.");
    EXPECT_EQ(evaluate("getFileNumber(\"locked.txt\")"), "1");
    for (int i = 1; i < 10; ++i) outcome("createFile \"f" + std::to_string(i) + "\"");
    EXPECT_EQ(outcome("createFile \"f10\""),
              "error 8053: Too many files are open. Try closing one or more files.");

    write("long.txt", std::string(70000, 'a'));
    EXPECT_EQ(outcome("closeFile \"f1\"\nopenFile \"long.txt\"\nreadFile \"long.txt\" for 0"),
              "error 8191: The resulting string is too long.");
}

} // namespace
} // namespace app
