// Several viewers, and what becomes of them and of their books when others open and close.
#include "app/shell/books/books.h"
#include "app/shell/books/pages.h"
#include "app/shell/books/saving.h"
#include "app/shell/program_test_fixture.h"
#include "engine/books/layers.h"
#include "platform/windows.h"

#include <filesystem>

namespace app {
namespace {

// Prepares a book with two pages and a viewer named "second" that has no window yet. The tests add
// scripts to it and then hand play a list of steps: script runs statements, expect compares a text
// with an expression, and answer stands before the step whose box it is meant for.
class ViewersTest : public ProgramTest {
protected:
    ViewersTest() {
        // The new viewer is known only by its id; the reference for the following calls is made
        // from that.
        const auto id =
            static_cast<uint32_t>(CDBSENDVALUE(call, bookReference(), engine::objectMessage::newViewer));
        second = Reference(CDBCREATEGRAPHICREF(call, bookReference(), engine::objectClass::Viewer, id));
        const std::string_view name = "second";
        CDBSETVALUE(call, second, engine::property::name, &name);
        // The new page gets the background of the existing one, so a turn between the two tells
        // LeavePage and EnterPage but nothing about backgrounds.
        CDBSENDVALUE(call, bookReference(), engine::objectMessage::newPage,
                     layer->background->reference.number(), 1);
        EXPECT_EQ(call.status, 0);
    }

    // Handlers of the book besides those that write down their names.
    void addToBook(const std::string &script) {
        // The handlers that write notes are put in front each time, so a test passes only what it
        // adds.
        giveScript(bookReference(),
                   readsNotes + notes("LeavePage EnterBackground EnterPage LeaveBook") + script);
    }
    // A file beside the book that the program shows.
    static std::string beside(Program &program, const std::string &name) {
        engine::CallRecord own;
        const std::string book = CDBFILEPATH(own, program.viewers.main().instance);
        // Keeps the path up to and including the last backslash: C:\\BOOK.QVN and other.qvn give
        // C:\\other.qvn. Without a backslash npos + 1 is 0, and the name stands alone.
        return book.substr(0, book.find_last_of('\\') + 1) + name;
    }

    using Reference = engine::Reference;
    Reference second; // not open
};

// Reading told() also empties it, so an expectation sees only what came after the one before. The
// second viewer enters background and page but not the book, which the main viewer has entered
// already.
TEST_F(ViewersTest, AnotherViewerShowsTheSameBook) {
    EXPECT_EQ(play("expect \"EnterSystem\" word 1 of told()\n"
                   "script open viewer \"second\"\n"
                   "expect \"OpenWindow EnterBackground EnterPage \" told()\n"
                   "script close viewer \"second\"\n"
                   "expect \"LeavePage LeaveBackground CloseWindow \" told()\n"),
              "");
}

TEST_F(ViewersTest, ScriptsOpenMoveAndCloseViewers) {
    // names() runs a block in the second viewer, to see that "this window" means that viewer
    // inside the block.
    giveScript(bookReference(), "to get names\n local inside\n in viewer \"second\"\n  inside = name of this "
                                "window\n end\n return inside && (this window = mainWindow)\nend");
    // One long life of a viewer, in which later steps build on earlier ones: shown at 30,40 and
    // moved by 5,-10 it must stand at 35,30. Hiding leaves it open, and only closing takes it from
    // the viewers that show the page.
    EXPECT_EQ(play("expect \"false\" visible of viewer \"second\"\n"
                   "script show viewer \"second\" at 30,40\n"
                   "expect \"true 30,40\" visible of viewer \"second\" && position of viewer \"second\"\n"
                   "script move viewer \"second\" by 5,-10\n"
                   "expect \"35,30\" position of viewer \"second\"\n"
                   "expect \"2 2\" itemCount(sysOpenWindows) && itemCount(windows of this book)\n"
                   "script activate viewer \"second\"\n"
                   "expect \"true\" windowHandle of viewer \"second\" = activeWindowHandle\n"
                   "expect \"second\" word 1 of names()\n"
                   "script hide viewer \"second\"\n"
                   "expect \"false true\" visible of viewer \"second\" && isOpen of viewer \"second\"\n"
                   "script defaultPosition of viewer \"second\" = 10,20\n"
                   "expect \"10,20\" defaultPosition of viewer \"second\"\n"
                   "script defaultPosition of viewer \"second\" = center\n"
                   "expect \"center\" defaultPosition of viewer \"second\"\n"
                   "script sysCursor = 4\n"
                   "expect \"4\" sysCursor\n"
                   "script sysCursor = default\n"
                   "expect \"1\" sysCursor\n"
                   "script close viewer \"second\"\n"
                   "expect \"false 1\" isOpen of viewer \"second\" && itemCount(shownBy of this page)\n"),
              "");
}

TEST_F(ViewersTest, PagesOfClosedBooksAreForgotten) {
    std::vector<uint32_t> pages;
    // The statement act in a step calls this function inside the running program; here it notes
    // how many layers the engine knows at that moment.
    act = [&](Program &) { pages.push_back(engine::layerCounters(true).known); };
    const std::string anotherBook = "script new viewer; name of it = \"other\"\n"
                                    "script open viewer \"other\"; close viewer \"other\"\n"
                                    "script sysChangesDB = false; send new\n"
                                    "script act\n";
    EXPECT_EQ(play(anotherBook + anotherBook + anotherBook), "");
    // The same round runs three times, and the third must leave as many known layers as the
    // second. A count that grew from round to round would mean that closed books leave pages
    // behind. The first round is not compared.
    EXPECT_EQ(pages.back(), pages[1]);
}

TEST_F(ViewersTest, AHandlerThatTurnsThePageWhileTheBookOpensIsToldOfAllThatIsTrue) {
    // The handler turns the page before the first one was entered in full. The background is
    // therefore entered only after LeavePage, and once, together with the second page.
    addToBook("to handle EnterBook\n send Next\nend");
    EXPECT_EQ(play("expect \"LeavePage EnterBackground EnterPage \" told()\n"
                   "expect \"2\" pageNumber of this page\n"),
              "");
    // Now the handler fails instead. The turn afterwards must tell the usual pair, so the error
    // has left the viewer in order.
    addToBook("to handle EnterBook\n send Nonsense\nend");
    EXPECT_EQ(play("expect \"\" told()\n"
                   "script send Next\nexpect \"LeavePage EnterPage \" told()\n"),
              "");
}

TEST_F(ViewersTest, AScriptTurnsPagesWithoutMessagesUntilItEnds) {
    addToBook("");
    // No step sets sysSuspendMessages back, yet the last turn is told again: the setting ends with
    // the script that made it.
    EXPECT_EQ(play("script get told(); sysSuspendMessages = true; send Next; request \"?\"; send Previous\n"
                   "expect \"\" told()\n"
                   "script send Next\nexpect \"LeavePage EnterPage \" told()\n"),
              "");
}

TEST_F(ViewersTest, OnlyBreakToSystemHoldsTheUserOnAPage) {
    // The first page fails with an error when it is left, the last one breaks to system. After the
    // error is answered the page turns all the same, to page 2; the break keeps the viewer there.
    giveScript(page(engine::pageKind::first), "to handle LeavePage\n send Nonsense\nend");
    giveScript(page(engine::pageKind::last), "to handle LeavePage\n break to system\nend");
    // Turns the page from the program and not from a script, as a command of the user would.
    act = [](Program &program) { goToPageKind(program, program.viewers.current(), engine::pageKind::next); };
    EXPECT_EQ(play("answer OK \"Nonsense\"\nscript act\n"
                   "expect \"2\" pageNumber of this page\n"
                   "script act\n"
                   "expect \"2\" pageNumber of this page\n"),
              "");
}

// The three books fail in different ways: one doesn't exist, one is plain text, and one is a real
// copy cut down to 3000 bytes.
TEST_F(ViewersTest, ABookThatCannotBeOpenedLeavesTheOldOneAsItIs) {
    std::ofstream(folder() + "/strange.qvn") << "This is no book.";
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\damaged.qvn"));
    std::filesystem::resize_file(folder() + "/damaged.qvn", 3000);
    act = [](Program &program) {
        const std::pair<const char *, const char *> books[] = {{"nothing.qvn", "Cannot find file"},
                                                               {"strange.qvn", "not loadable"},
                                                               {"damaged.qvn", ""}}; // told in a box
        for (const auto &[name, error] : books) {
            EXPECT_FALSE(openIntoViewer(program, program.viewers.current(), beside(program, name)));
            EXPECT_NE(program.runtime.call.error.message.find(error), std::string::npos)
                << program.runtime.call.error.message;
            // Cleared after each book, so that the next message can't be one left over from the
            // book before.
            ResetScriptError(program.runtime);
        }
    };
    // The page is turned before the attempts, so that page 2 afterwards proves that the old book
    // stayed where it was and wasn't opened afresh.
    EXPECT_EQ(play("script send Next\nexpect \"EnterSystem\" word 1 of told()\n"
                   "answer OK \"damaged\"\nscript act\n"
                   "expect \"2\" pageNumber of this page\n"
                   "expect \"\" told()\n"),
              "");
}

TEST_F(ViewersTest, AnotherBookTakesThePlaceOfTheMainOneWithItsWindows) {
    // The copy is written before autoshow is set. Only the first book therefore opens its second
    // viewer by itself, and the other ends with one window.
    EXPECT_TRUE(CDBFILESAVEAS(call, client, "C:\\other.qvn"));
    const bool on = true;
    CDBSETVALUE(call, second, engine::property::autoshow, on);
    act = [](Program &program) {
        openIntoViewer(program, program.viewers.current(), beside(program, "other.qvn"));
    };
    // The second viewer was shown as the active one, so the main window is activated before act,
    // which works on the current viewer. Cancel keeps the changed page and both windows; No gives
    // up the change, and the second window goes with its book.
    EXPECT_EQ(play("expect \"EnterSystem EnterApplication OpenWindow EnterBook EnterBackground EnterPage "
                   "OpenWindow EnterBackground EnterPage \" told()\n"
                   "expect \"2\" itemCount(sysOpenWindows)\n"
                   "script activate mainWindow; name of this page = \"changed\"\n"
                   "answer Cancel \"BOOK.QVN\"\nscript act\n"
                   "expect \"changed 2\" name of this page && itemCount(sysOpenWindows)\n"
                   "answer No \"BOOK.QVN\"\nscript act\n"
                   "expect \"1\" itemCount(sysOpenWindows)\n"),
              "");
}

TEST_F(ViewersTest, AllWindowsOfABookGoOnWithItsCopy) {
    act = [](Program &program) {
        EXPECT_TRUE(saveViewerBook(program, program.viewers.current(), beside(program, "copy.qvn")));
        // Saving goes through one viewer, but the instances of all open viewers must name the new
        // file. The path is compared in capitals, the way the engine gives it back here.
        for (const Viewer *const viewer : program.viewers.open()) {
            engine::CallRecord own;
            EXPECT_NE(CDBFILEPATH(own, viewer->instance).find("COPY.QVN"), std::string::npos);
        }
    };
    // The viewers stand on different pages, 1 and 2, and must keep them through the saving. The
    // question at the end names the copy, so the change belongs to the new file.
    EXPECT_EQ(play("script show viewer \"second\"\nscript in viewer \"second\"; send Next; end\n"
                   "script act\n"
                   "expect \"1 2\" pageNumber of currentPage of mainWindow && "
                   "pageNumber of currentPage of viewer \"second\"\n"
                   "script name of this page = \"changed\"\n"
                   "script activate mainWindow\nanswer No \"COPY.QVN\"\nkey Alt+F4\n"),
              "");
}

TEST_F(ViewersTest, AScriptGoesOnWhenAnotherProgramClosesTheViewerForWhichItWaits) {
    // The handler stands still at "as modal" until the viewer closes. Its last statement writes
    // the text that the final step looks for, so the text proves that the script went on.
    giveScript(bookReference(), readsNotes + "to handle KeyChar key\n system STRING told\n"
                                             " show viewer \"second\" as modal\n told = \"went on\"\nend\n");
    EXPECT_EQ(play("type \"x\"\nscript position of viewer \"second\" = 3000,3000\n" // it covers nothing
                   "expect \"true\" visible of viewer \"second\"\n"
                   "script close viewer \"second\"\nexpect \"went on\" told()\n"),
              "");
}

TEST_F(ViewersTest, AViewerLearnsWhichOneWasLeft) {
    // EnterWindow brings the viewer that was left. It must be the main window and not the entered
    // viewer itself, both when the viewer is first shown and when it is activated later.
    giveScript(second, "to handle EnterWindow other\n system STRING told\n"
                       " told = (other = mainWindow) && (other = viewer \"second\")\nend\n");
    EXPECT_EQ(play("script get told(); show viewer \"second\"\nexpect \"true false\" told()\n"
                   "script activate mainWindow; get told(); activate viewer \"second\"\n"
                   "expect \"true false\" told()\n"),
              "");
}

TEST_F(ViewersTest, ASizeThatIsSetWhileTheScreenIsLockedSurvivesAnotherFrame) {
    // One change concerns the frame, the other the status bar, and both alter how much of the
    // window is left for the page. While the lock lasts takeFrame puts the new frame off, so it
    // arrives after the new size and must not undo it.
    for (const char *const change :
         {"borderStyle of viewer \"second\" = thinFrame", "readerStatusBar of viewer \"second\" = true"})
        EXPECT_EQ(play(std::string("script show viewer \"second\"; lockScreen of viewer \"second\" = true; "
                                   "size of viewer \"second\" = 300,200; ") +
                       change +
                       "\nscript lockScreen of viewer \"second\" = false\n"
                       "expect \"300,200\" size of viewer \"second\"\n"),
                  "")
            << change;
}

TEST_F(ViewersTest, AWindowLearnsItsSizeWhenItIsFirstShown) {
    // The handler shows its own viewer once more, which must not bring a second Shown. Sized and
    // Moved come only with the first showing; hiding and showing again gives Shown alone.
    giveScript(second, notes("Sized Moved") + "to handle Shown\n system STRING told\n"
                                              " told = told & \"Shown \"\n show viewer \"second\"\nend\n");
    EXPECT_EQ(play("script get told(); open viewer \"second\"; get told()\nscript show viewer \"second\"\n"
                   "expect \"Sized Moved Shown \" told()\n"
                   "script hide viewer \"second\"; show viewer \"second\"\nexpect \"Shown \" told()\n"),
              "");
}

TEST_F(ViewersTest, TheProgramCanBeLeftWhileAScriptWaits) {
    // The handler tells the keys apart by code: 120 is "x" and leaves the program, while another
    // key such as Escape hides the viewer and so lets the waiting script go on.
    giveScript(bookReference(), readsNotes + "to handle ask\n system STRING told\n"
                                             " show viewer \"second\" as modal\n told = \"went on\"\nend\n"
                                             "to handle KeyChar key\n if key = 120\n  send exit\n else\n"
                                             "  hide viewer \"second\"\n end\nend");
    // The program is asked to end twice while the second ask waits. Cancel must leave the modal
    // viewer visible, and No lets the program go although the script hasn't finished.
    EXPECT_EQ(play("script send ask\n"
                   "expect \"true\" visible of viewer \"second\"\n"
                   "key Escape\n"
                   "expect \"went on\" told()\n"
                   "script name of this page = \"changed\"\n"
                   "script send ask\n"
                   "answer Cancel \"Save current changes\"\ntype \"x\"\n"
                   "expect \"true\" visible of viewer \"second\"\n"
                   "answer No\ntype \"x\"\n"),
              "");
}

TEST_F(ViewersTest, PointsAreMappedBetweenScreenAndPage) {
    // The client area begins at 4,42 on the screen, so the client point 1,2 lies at 5,44, and the
    // rectangle's second corner 3,4 at 7,46. A pixel is 15 page units here, which makes 1,2 into
    // 15,30.
    EXPECT_EQ(play("expect \"5,44,7,46\" clientToScreen(\"1,2,3,4\", mainWindow)\n"
                   "expect \"1,2\" screenToClient(\"5,44\", mainWindow)\n"
                   "expect \"15,30\" screenToPageUnits(\"5,44\", mainWindow)\n"
                   "expect \"5,44\" pageUnitsToScreen(\"15,30\", mainWindow)\n"
                   "expect \"1,2\" screenToFrame(\"5,44\", mainWindow)\n"
                   "expect \"\" frameToScreen(null, mainWindow)\n"
                   "expect \"true\" focusWindow = mainWindow and windowFromPoint(\"5,44\") = mainWindow\n"),
              "");
}

TEST_F(ViewersTest, ScriptsLearnWhyAWindowCannotDoThat) {
    // A new case needs only a row with the statement and the number it must leave. "third" exists
    // but is never opened, unlike "second", so its rows show what a viewer without a window
    // refuses.
    struct {
        const char *statement;
        int error;
    } const refusals[] = {
        {"size of viewer \"second\" = 10,-5", 8190},
        {"clientSize of viewer \"second\" = -1,5", 8190},
        {"close mainWindow", 8382},
        {"show mainWindow as modal", 8382},
        {"parentHandle of viewer \"second\" = windowHandle of viewer \"second\"", 8323},
        {"parentHandle of viewer \"second\" = 60000", 8200},
        {"parentWindow of mainWindow = viewer \"third\"", 8284},
        {"get bounds of viewer \"third\"", 8324},
        {"activate viewer \"third\"", 8324},
        {"magnification of viewer \"second\" = 3", 8071},
        {"focus of viewer \"second\" = 5", 8255},
        {"get clientToScreen(\"1,2,3\", mainWindow)", 8244},
        {"get clientToScreen(\"1,2\", viewer \"third\")", 8324},
        {"get clientToScreen(\"1,2\", this page)", 8227},
    };
    // With sysSuspend off an error stays in sysErrorNumber for the script to read, so no row needs
    // an answer to a box.
    std::string steps = "script new viewer; name of it = \"third\"; open viewer \"second\"\n"
                        "script sysSuspend = false\n";
    // The number is set to 0 before each statement, so an error from the row before can't pass for
    // this one. The row for closing the main window becomes a script step with "close mainWindow"
    // and a step that expects 8382.
    for (const auto &[statement, error] : refusals)
        steps += std::string("script sysErrorNumber = 0; ") + statement + "\nexpect \"" +
                 std::to_string(error) + "\" sysErrorNumber\n";
    EXPECT_EQ(play(steps), "");
}

// After the error each level would turn the page once more.
TEST_F(ViewersTest, PagesThatTurnEachOtherEndWithOneError) {
    addToBook("");
    // Both pages get the same handler. Entering one turns to the other, whose handler turns again
    // before the first has finished, until the depth limit stops them; the report of that is
    // looked for in the result.
    EXPECT_NE(play("script script of this page = \"to handle enterPage; send next; send previous; end\"\n"
                   "script script of page 2 = script of this page\nscript send next\n")
                  .find("nested too deeply"),
              std::string::npos);
}

// Nobody could answer the viewer any more.
TEST_F(ViewersTest, AProgramThatIsEndedWhereItStandsTellsNoScript) {
    addToBook("to handle Hidden\n show viewer \"second\" as modal\nend\n");
    // The step itself only lets the program run for a moment. What counts is the end after it,
    // when a handler for Hidden would open a modal viewer and wait.
    EXPECT_EQ(play("script x = 5\n"), "");
}

TEST_F(ViewersTest, ScriptsLearnOfNewStates) {
    // The handler writes down both parameters, the state before and the one after, so each change
    // must be told with the right pair and in the right order. The names arrive in small letters.
    giveScript(bookReference(), readsNotes + "to handle StateChanged before, after\n system STRING told\n"
                                             " told = told & before && after & \" \"\nend\n");
    EXPECT_EQ(play("script show viewer \"second\"\n"
                   "script state of viewer \"second\" = lockMinimized\n"
                   "expect \"normal lockminimized \" told()\n"
                   "script state of viewer \"second\" = normal\n"
                   "expect \"lockminimized normal \" told()\n"),
              "");
}

TEST_F(ViewersTest, PalettesAreHiddenWithTheProgram) {
    bool isActive = true;
    act = [&](Program &program) {
        // Changes sides with each call: the first act deactivates the program, the second
        // activates it, the third deactivates it again. The message goes to the main frame.
        isActive = !isActive;
        SendMessage(program.viewers.main().frame, platform::WM_ACTIVATEAPP, isActive);
    };
    // The second viewer disappears and returns without a show statement, while the main window
    // stays. With hideOnDeactivate off, the third act must leave it visible.
    EXPECT_EQ(play("script show viewer \"second\"\n"
                   "script act\nexpect \"true false\" visible of mainWindow && visible of viewer \"second\"\n"
                   "script act\nexpect \"true\" visible of viewer \"second\"\n"
                   "script hideOnDeactivate of viewer \"second\" = false\n"
                   "script act\nexpect \"true\" visible of viewer \"second\"\n"),
              "");
}

} // namespace
} // namespace app
