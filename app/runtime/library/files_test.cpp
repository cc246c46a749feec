/*
 * Tests the file statements of scripts and, below them, ScriptFiles itself. The fixture's helpers
 * put files on the disk and read them back past the runtime, so a test sees what has really been
 * written and what still waits in memory. Scripts run one after another in the same runtime, and
 * files that one opens stay open for the next; several tests build on that order. The tests that
 * need two programs, a full disk or two folders use ScriptFiles without a script.
 */
#include "app/runtime/runtime_test_fixture.h"
#include "platform/files.h"

namespace app {
namespace {

class FilesTest : public RuntimeTest {
protected:
    // The word and number that statements leave, and what they return.
    std::string outcome(std::string statements) {
        // Gives "number word|x": success without an answer is "0 |", since the word is empty and x
        // was never set.
        return run("local x\n" + statements + "\nreturn sysErrorNumber && sysError & \"|\" & x");
    }
    void write(std::string_view name, std::string_view text) {
        const platform::File file = platform::_lcreat(name, 0);
        platform::_lwrite(file, text.data(), text.size());
        platform::_lclose(file);
    }
    std::string read(std::string_view name) {
        // Room for the largest file of these tests, 90000 characters; resize then cuts the text to
        // what was read.
        std::string text(100000, ' ');
        const platform::File file = platform::_lopen(name, platform::OF_READ);
        text.resize(static_cast<size_t>(platform::_lread(file, text.data(), text.size())));
        platform::_lclose(file);
        return text;
    }
};

TEST_F(FilesTest, TextsAreReadPieceByPiece) {
    // 13 characters. The reads below follow one another: the comma is consumed but not returned,
    // so the second read starts at "two".
    write("in.txt", "one,two\nthree");
    EXPECT_EQ(outcome("openFile \"IN.txt\""), "0 |");
    EXPECT_EQ(outcome("readFile \"in.txt\" to \",\"\nx = it"), "0 |one");
    EXPECT_EQ(outcome("readFile \"in.txt\" for 2\nx = it"), "0 |tw");
    // The stop doesn't occur, so the rest of the file is the answer, and the next read finds the
    // end.
    EXPECT_EQ(outcome("readFile \"in.txt\" to \"x\"\nx = it"), "0 |o\nthree");
    EXPECT_EQ(outcome("readFile \"in.txt\" for 1\nx = it"), "565 end of file|");
    // 13 less 5 is 8, where "three" begins.
    EXPECT_EQ(outcome("seekFile \"in.txt\" for -5 from end\nx = it"), "0 |8");
    // A count of 0 reads all that is left.
    EXPECT_EQ(outcome("readFile \"in.txt\" for 0\nx = it"), "0 |three");
    EXPECT_EQ(outcome("seekFile \"in.txt\" for -1 from beginning"), "63 Not a valid SeekFile position|");
    EXPECT_EQ(outcome("closeFile \"in.txt\""), "0 |");
    EXPECT_EQ(outcome("closeFile \"in.txt\""), "643 file not open|");
    const std::string longName = '"' + std::string(200, 'a') + '"';
    EXPECT_EQ(outcome("createFile " + longName + "\nwriteFile \"deep\" to " + longName + "\ncloseFile " +
                      longName),
              "0 |");
    EXPECT_EQ(read(std::string(200, 'a')), "deep");
}

TEST_F(FilesTest, TextsAreAddedAtTheEndUntilSomebodySeeks) {
    write("out.txt", "old ");
    outcome("openFile \"out.txt\"\nwriteFile \"new\" to \"out.txt\"");
    EXPECT_EQ(read("out.txt"), "old ") << "it is not written yet";
    // The file has "old " on the disk and "new" still in memory, so position 5 lies between the
    // "n" and the "e" of text that isn't written yet.
    EXPECT_EQ(outcome("seekFile \"out.txt\" for 5 from beginning\nx = it"), "0 |5")
        << "within what was just written";
    // Overwrites from position 5 instead of adding at the end: "old new" becomes "old nEW".
    outcome("writeFile \"EW\" to \"out.txt\"\ncloseFile \"out.txt\"");
    EXPECT_EQ(read("out.txt"), "old nEW");

    {
        ScriptFiles files;
        files.create("out.txt");
        // 9000 times 10 characters. Nothing closes the file, so what is still in memory must be
        // written when `files` goes.
        for (int i = 0; i < 9000; ++i) files.find("out.txt")->write("ten chars.");
    } // the program ends
    EXPECT_EQ(read("out.txt").size(), 90000u);
}

TEST_F(FilesTest, TwoProgramsCanKeepOneLog) {
    write("log.txt", "start ");
    ScriptFiles one, two;
    std::string log = "start ";
    for (ScriptFiles *const each : {&one, &two}) EXPECT_EQ(each->open("log.txt"), FileState::done);
    // Seeking to the end in the middle round must not tie a program to the place where the end was
    // then: the last round adds behind the other's text again.
    for (const bool seeks : {false, true, false}) {
        for (ScriptFiles *const each : {&one, &two}) {
            // Seek changes its first argument to the new position, so it needs a variable that
            // starts at 0 each time.
            int64_t end = 0;
            if (seeks) {
                EXPECT_EQ(each->find("log.txt")->seek(end, 2), FileState::done);
            }
            each->find("log.txt")->write(each == &one ? "one " : "two ");
        }
        // The order in the file comes from this flushing, one before two.
        for (ScriptFiles *const each : {&one, &two}) each->find("log.txt")->flush();
        log += "one two ";
    }
    EXPECT_EQ(read("log.txt"), log);
}

// What a statement has refused isn't in the file, and nothing stands there twice.
TEST_F(FilesTest, AFullDiskLosesNothing) {
    write("log.txt", "start ");
    std::string log = "start ";
    uint64_t room = 20000;
    // Lets through as much as there is room for. A write can thus be cut in the middle of a line,
    // which is the hard case for keeping the file whole.
    platform::setWriteHook([&](const platform::WriteStep &step) {
        const uint64_t length = std::min(room, step.length);
        room -= length;
        return platform::WriteOutcome{.length = length};
    });
    ScriptFiles files;
    files.open("log.txt");
    bool isRefused = false;
    // The lines come to 78890 characters, far more than the 20000 that fit at first.
    for (int i = 0; i < 15000; ++i) {
        const std::string line = std::to_string(i) + ' ';
        // Only accepted lines go into the expected text, which is what the file must hold in the
        // end.
        if (files.find("log.txt")->write(line) == FileState::done)
            log += line;
        else
            isRefused = true;
        // 1 << 20 is 1048576, enough for all that remains, so that close can write what was held
        // back.
        if (i == 10000) room = 1 << 20; // the user has deleted something
    }
    EXPECT_EQ(files.close("log.txt"), FileState::done);
    // The hook refers to local variables and must be gone before they are.
    platform::setWriteHook(nullptr);
    // Shows that the disk did fill up; without a refusal the comparison would prove little.
    EXPECT_TRUE(isRefused);
    // Compared as a bool, so a failure doesn't print two texts of this length.
    EXPECT_TRUE(read("log.txt") == log);
}

// Two books have files of the same name beside them.
TEST_F(FilesTest, ANameLeadsToTheFileOfEachBook) {
    std::string folder = "C:\\ONE";
    platform::setDocumentFolder([&] { return folder; });
    for (const char *each : {"one", "two"}) {
        platform::makeDirectory(each);
        write(std::string(each) + "\\names.txt", std::string(each) + " names");
    }
    ScriptFiles files;
    const auto readOn = [&](std::string_view name) { return std::string(files.find(name)->readFor(3).text); };
    EXPECT_EQ(files.open("names.txt"), FileState::done);
    // The refused open must not be remembered: the same name works as soon as the file exists.
    EXPECT_EQ(files.open("late.txt"), FileState::notFound);
    write("one\\late.txt", "late");
    EXPECT_EQ(files.open("late.txt"), FileState::done);
    EXPECT_EQ(readOn("names.txt"), "one");

    folder = "C:\\TWO"; // a script goes there, and reads on
    // The second folder has no open file of this name, so the name leads to the one opened from
    // the first.
    EXPECT_EQ(readOn("late.txt"), "lat");
    // Reads on where "one" ended, whatever the case of the name. It is still the first book's
    // file, as that of the second isn't opened yet.
    EXPECT_EQ(readOn("NAMES.TXT"), " na");
    EXPECT_EQ(files.open("names.txt"), FileState::done) << "that of this book";
    EXPECT_EQ(readOn("names.txt"), "two");
    folder = "C:\\ONE";
    // Back in the first folder, its own file goes on after "one" and " na". Each file has kept its
    // place.
    EXPECT_EQ(readOn("names.txt"), "mes");
    EXPECT_EQ(files.close("names.txt"), FileState::done);
    // The first book's file is closed, so the name now leads to that of the second, which stood
    // behind "two".
    EXPECT_EQ(readOn("names.txt"), " na") << "the only one that is left with that name";
    // The function refers to the local `folder`, so it must not outlast this test.
    platform::setDocumentFolder({});
}

TEST_F(FilesTest, FailuresAreWordsOrErrors) {
    write("locked.txt", "text");
    platform::setAttributes("locked.txt", platform::readOnlyFile);
    // Opening a read-only file succeeds, and only writing to it is refused. The file stays open
    // for the lines below.
    EXPECT_EQ(outcome("openFile \"locked.txt\"\nwriteFile \"x\" to \"locked.txt\""), "560 read only|");
    EXPECT_EQ(outcome("readFile \"locked.txt\" for 4\nx = it"), "0 |text");
    EXPECT_EQ(outcome("openFile \"absent.txt\""), "559 no such file|");
    EXPECT_EQ(outcome("openFile \"a*b\""), "58 invalid file name|");
    // It is still open from above, and a second open is an error rather than a word.
    EXPECT_EQ(outcome("openFile \"locked.txt\""), "error 8059: Sharing violation. File already in use.");
    EXPECT_EQ(evaluate("getFileNumber(\"absent.txt\")"), "error 8051: Cannot find file: absent.txt.");
    EXPECT_EQ(evaluate("getFileNumber(\"locked.txt\")"), "1");
    // Nine files and locked.txt make ten, so the next one is too many.
    for (int i = 1; i < 10; ++i) outcome("createFile \"f" + std::to_string(i) + "\"");
    EXPECT_EQ(outcome("createFile \"f10\""),
              "error 8053: Too many files are open. Try closing one or more files.");

    write("long.txt", std::string(70000, 'a'));
    // Closing f1 makes room for one more file. Reading for 0 then asks for all 70000 characters,
    // which is more than a string may have.
    EXPECT_EQ(outcome("closeFile \"f1\"\nopenFile \"long.txt\"\nreadFile \"long.txt\" for 0"),
              "error 8191: The resulting string is too long.");
}

} // namespace
} // namespace app
