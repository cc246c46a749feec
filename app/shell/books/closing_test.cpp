// What users answer about changes, and what scripts do while books close: the files have what was wanted.
#include "app/shell/program_test_fixture.h"
#include "platform/files.h"
#include "platform/host.h"

namespace app {
namespace {

using namespace std::string_literals;

// Three books. A window of the first shows the second, which opens a window for itself there.
std::string books(const std::string &leaveBook) {
    // One book is saved three times under new names, and each file keeps what was set until then:
    // third.qvn has no script, second.qvn has the leavePage handler, and first.qvn has the
    // leaveBook handler instead. The page gets its name before the first save, so second.qvn has
    // it too and defaultPage can refer to it.
    return R"(script save as "third.qvn", true; name of this page = "first"; new viewer; name of it = "tools"
script script of this book =
    to handle leavePage
      note of this book = note of this book && "left"
    end
script save as "second.qvn", true; defaultPage of viewer "tools" = "page ""first"" of book ""second.qvn"""
script script of this book =
    to handle leaveBook
      )" + leaveBook +
           R"(
    end
script save as "first.qvn", true; show viewer "tools"
)";
}

struct ClosingCase {
    // The steps run after those of books(). The last two are the notes that the files must have
    // afterwards.
    const char *what, *leaveBook, *steps, *inFirst, *inSecond;
};

// When a window leaves the page of second.qvn, the handler there adds a space and "left": an empty
// note becomes " left", and two windows turn "yours" into "yours left left". The last case gets
// the same text from one window, because the exit that fails has run the handler once already and
// the second exit runs it again.
constexpr ClosingCase closingCases[] = {
    {"a handler closes a window with another book", "close viewer \"tools\"",
     R"(script note of this book = "mine"
answer Yes "FIRST.QVN"
answer Yes "SECOND.QVN"
script go to book "third.qvn"
)",
     "mine", " left"},
    {"windows with the same book close together", "",
     R"(script in viewer "tools"; show viewer "tools"; note of this book = "yours"; end
answer Yes "SECOND.QVN"
script close viewer "tools"
)",
     "", "yours left left"},
    {"a book without changes is changed when it is left", "note of this book = \"left\"",
     R"(script saveOnClose of this book = yes; send save; go to book "third.qvn"
)",
     "left", ""},
    {"the main window belongs to the one that closes", "",
     R"(script parentHandle of viewer "tools" = 0; parentHandle of mainWindow = windowHandle of viewer "tools"
script sysLockScreen = true; close viewer "tools"; caption of mainWindow = "mine"
script note of this book = caption of mainWindow; send save
)",
     "mine", " left"},
    {"who stays after all can save what nobody wanted at first", "",
     R"(script note of this book = "mine"; note of book "second.qvn" = "yours"
answer No "FIRST.QVN"
answer Cancel "SECOND.QVN"
script send exit
script send save
answer No "SECOND.QVN"
script send exit
)",
     "mine", ""},
    {"a book can't be saved", "",
     R"(script note of this book = "mine"; note of book "second.qvn" = "yours"
script act
answer No "FIRST.QVN"
answer Yes "SECOND.QVN"
answer Cancel "disk"
script send exit
script act
answer Yes "FIRST.QVN"
answer Yes "SECOND.QVN"
script send exit
)",
     "mine", "yours left left"},
};

TEST_F(ProgramTest, ClosedBooksHaveWhatWasWanted) {
    act = [isFull = false](Program &) mutable {
        // The flag lives in the closure, so the first call makes the disk full and the next one
        // frees it. Each hook holds a copy of the flag as it was when the hook was set.
        isFull = !isFull;
        platform::setWriteHook([isFull](const platform::WriteStep &step) {
            const bool fails = isFull && step.path.find("SECOND") != step.path.npos;
            return platform::WriteOutcome{.error = fails ? platform::diskFull : 0};
        });
    };
    for (const ClosingCase &each : closingCases) {
        SCOPED_TRACE(each.what);
        EXPECT_EQ(play(books(each.leaveBook) + each.steps), "");
        const auto noteIs = [](const std::string &book, const std::string &note) {
            return "expect \"" + note + "\" note of book \"" + book + "\"\n";
        };
        // Asked from third.qvn, which was saved before any handler was set, so the check can't
        // change the notes that it reads.
        EXPECT_EQ(play(noteIs("first.qvn", each.inFirst) + noteIs("second.qvn", each.inSecond), "third.qvn"),
                  "");
    }
}

// A script may have the system do that. Nobody can stay then.
TEST_F(ProgramTest, ADestroyedWindowLeavesACopyOfWhatCannotBeSaved) {
    act = [](Program &program) {
        platform::setWriteHook([](const platform::WriteStep &step) {
            // Just this path fails. BOOK-unsaved.qvn is a different one, so the copy can still be
            // written.
            return platform::WriteOutcome{.error = step.path == "C:\\BOOK.QVN" ? platform::diskFull : 0};
        });
        // The window is destroyed directly, so the answer Cancel can't keep it open.
        DestroyWindow(program.viewers.open().back()->frame);
    };
    EXPECT_EQ(play("script send new; new viewer; defaultPage of it = page 1 of book \"book.qvn\"; show it\n"
                   "script note of book \"book.qvn\" = \"mine\"\n"
                   "answer Yes \"BOOK.QVN\"\nanswer Cancel \"disk\"\nscript act\n"),
              "");
    EXPECT_EQ(play("expect \"mine\" note of this book\n", "BOOK-unsaved.qvn"), "");
}

// Each would leave the question to the other.
TEST_F(ProgramTest, TheSessionAsksAboutABookThatTwoProgramsShow) {
    act = [&](Program &) {
        platform::WinExec("QV40RUN C:\\book.qvn", platform::SW_SHOWNORMAL);
        platform::takeInput({.kind = platform::InputEvent::closeRequest});
    };
    // One answer is prepared, although two programs show the book.
    EXPECT_EQ(play("script note of this book = \"mine\"\nanswer Yes \"BOOK.QVN\"\nscript act\n"), "");
    EXPECT_EQ(play("expect \"mine\" note of this book\n", "book.qvn"), "");
}

TEST_F(ProgramTest, TheSessionEndsWhateverScriptsWant) {
    act = [](Program &) { platform::takeInput({.kind = platform::InputEvent::closeRequest}); };
    // Each of these comes after the handler has changed the note: one breaks off, one loops
    // without end, one fails.
    for (const char *const refusal : {"break to system", "while true; request \"Stay!\"; end", "x = 1 / 0"}) {
        SCOPED_TRACE(refusal);
        // The suffix makes a std::string, since two character pointers can't be added.
        EXPECT_EQ(play(books("note of this book = note of this book && \"left\"; "s + refusal) +
                       "script note of this book = \"mine\"\nanswer Yes \"FIRST.QVN\"\nscript act\n"),
                  "");
        // The word "left" shows that the file was written after leaveBook had run as far as the
        // refusal.
        EXPECT_EQ(play("expect \"mine left\" note of book \"first.qvn\"\n", "third.qvn"), "");
    }
}

} // namespace
} // namespace app
