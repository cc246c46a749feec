#include "app/runtime/passwords.h"
#include "app/shell/books/saving.h"
#include "app/shell/notifications.h"
#include "app/shell/program_test_fixture.h"
#include "engine/scripts/object_scripts.h"
#include "platform/drawing.h"
#include "platform/files.h"
#include "platform/modules.h"
#include "platform/painting.h"

namespace app {
namespace {

using engine::Reference;
using engine::Value;

TEST_F(ProgramTest, ScriptsLearnInOrderThatABookOpens) {
    EXPECT_EQ(play("expect \"EnterSystem EnterApplication OpenWindow EnterBook EnterBackground EnterPage \" "
                   "told()\n"),
              "");
}

TEST_F(ProgramTest, AClickRunsTheScriptOfAnObject) {
    engine::PageObject &box = add(engine::objectClass::Rectangle, {1440, 1440, 2880, 2880});
    giveScript(referenceTo(box), "to handle ButtonClick where\n system STRING told\n"
                                 " told = \"clicked at\" && where\nend");
    EXPECT_EQ(play("expect \"EnterSystem\" word 1 of told()\nclick 144 182\n"
                   "expect \"clicked at 2100,2100\" told()\n"),
              "");
}

TEST_F(ProgramTest, PagesAreLeftAndEntered) {
    const Reference book = bookReference();
    const auto addPage = [&](uint32_t background, int position) {
        CDBSENDVALUE(call, book, engine::objectMessage::newPage, background, position);
        EXPECT_EQ(call.status, 0);
    };
    addPage(layer->background->reference.number(), 1);
    addPage(0, 2);
    // The handler of the third page goes on by itself: what was left to tell of it is not told.
    giveScript(page(engine::pageKind::last), "to handle EnterBackground\n send First\nend");
    EXPECT_EQ(play("expect \"EnterSystem\" word 1 of told()\n"
                   "script send Next\n"
                   "expect \"LeavePage EnterPage \" told()\n"
                   "script send Next\n"
                   "expect \"LeavePage LeaveBackground LeavePage LeaveBackground "
                   "EnterBackground EnterPage \" told()\n"
                   "script send Previous\n"),
              "");
}

TEST_F(ProgramTest, ScriptsGoToAPageOfAnotherBook) {
    CDBSENDVALUE(call, bookReference(), engine::objectMessage::newPage, 0, 1);
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\other.qvn"));
    const struct {
        const char *place, *book, *shown;
    } cases[] = {
        {"page 2", "other", "OTHER.QVN 2"},
        {"page 1", "book", "BOOK.QVN 1"},
        {"page 2", "book", "BOOK.QVN 2"},
        {"", "other", "OTHER.QVN 1"},
    };
    std::string steps;
    for (const auto &[place, book, shown] : cases) {
        steps += std::string("script go to ") + place + (*place ? " of" : "") + " book \"C:\\" + book +
                 ".qvn\"\nexpect \"" + shown +
                 "\" last word of caption of mainWindow && pageNumber of this page\n";
    }
    EXPECT_EQ(play(steps), "");
}

TEST_F(ProgramTest, WhoSavesByTheMenuMustKnowThePassword) {
    const std::string scrambled = ScramblePassword("secret");
    const std::string_view password = scrambled;
    CDBSETVALUE(call, bookReference(), engine::property::password, &password, BookPassword::save);
    const std::string save = "script name of this page = \"changed\"\nkey Alt+F\ntype \"s\"\n";
    EXPECT_EQ(play(save + "key Escape\n"), "");
    EXPECT_EQ(play("expect \"\" name of this page\n" + save + "type \"Secret\"\nkey Enter\n", "book.qvn"),
              "");
    EXPECT_EQ(play("expect \"changed\" name of this page\n", "book.qvn"), "");
}

// Nobody tells its scripts anything then.
TEST_F(ProgramTest, AProgramWithSystemBooksCanBeEndedWhereItStands) {
    giveScript(bookReference(), "to handle unlinkSysBook\n get name of this book\nend");
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\system.sbk"));
    EXPECT_EQ(play("script sysBooks = \"system.sbk\"\nexpect \"1\" itemCount(sysBooks)\n"), "");
}

TEST_F(ProgramTest, SystemBooksLearnThatAnotherBookIsOpened) {
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\other.qvn"));
    giveScript(bookReference(), notes("linkSysBook unlinkSysBook EnterBook LeaveBook") + readsNotes);
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\system.sbk"));
    giveScript(bookReference(), "to get nothing\n return 0\nend");
    EXPECT_EQ(play("script sysBooks = \"system.sbk\"\nexpect \"linkSysBook \" told()\n"
                   "script go to book \"C:\\other.qvn\"\n"
                   "expect \"LeaveBook unlinkSysBook linkSysBook\" words 1 to 3 of told()\n"),
              "");
}

TEST_F(ProgramTest, AChangedBookAsksBeforeItCloses) {
    EXPECT_EQ(play("script send NewPage\n"
                   "expect \"EnterSystem\" word 1 of told()\n"
                   "answer Cancel \"Save current changes\"\n"
                   "key Alt+F4\n"
                   "expect \"\" told()\n"
                   "answer No\n"
                   "key Alt+F4\n"),
              "");
}

// The user is asked whether to leave a script that asks on (stubborn_book.scenario), not when they have
// called for each question themselves, by clicks and keys on pages, or after a moment by anything else.
TEST_F(ProgramTest, MessagesMayBeClosedOneAfterTheOther) {
    std::string script;
    for (const char *message : {"buttonClick", "keyChar", "find", "next"})
        script += "to handle " + std::string(message) + "\n system LONG asked\n asked = asked + 1\n" +
                  " request \"Hello\"\nend\n";
    giveScript(bookReference(), script + "to get asked\n system LONG asked\n return asked\nend");
    std::string steps;
    for (const char *call : {"click 200 200", "key A", "key Ctrl+F", "wait 300\nkey Alt+P\nkey N"})
        for (int i = 0; i < 5; ++i) steps += std::string(call) + "\nkey Escape\n";
    testing::internal::CaptureStdout();
    const std::string errors = play(steps + "boxes\nexpect \"20\" asked()\n");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_EQ(errors, "");
}

TEST_F(ProgramTest, AFileIsOnlyReplacedWhenTheUserWantsThat) {
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\other.qvn"));
    testing::internal::CaptureStdout();
    const std::string errors = play("script send newPage\nanswer file \"" + folder() +
                                    "/other.qvn\"\nanswer No \"Replace it?\"\nscript send saveAs\nboxes\n");
    const std::string boxes = testing::internal::GetCapturedStdout();
    EXPECT_EQ(errors, "");
    EXPECT_EQ(std::ranges::count(boxes, '\n'), 2) << boxes; // the dialog and the question
    const Reference other(CDBCREATEBOOKREF(call, "C:\\other.qvn", client));
    EXPECT_EQ(CDBGETVALUE(call, other, engine::property::pageCount), 1);
}

TEST_F(ProgramTest, ABookThatAScriptHasChangedAsksWhenItIsNotUsedAnyMore) {
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\other.qvn"));
    EXPECT_EQ(play("script name of page 1 of book \"C:\\other.qvn\" = \"changed\"\n"
                   "answer Yes \"Save current changes to: OTHER.QVN\"\n"
                   "script send new\n"),
              "");
    const Reference saved(CDBCREATEBOOKREF(call, "C:\\other.qvn", client));
    const Reference first(CDBCREATEPAGEREF(call, saved, engine::pageKind::first));
    std::string name;
    CDBGETVALUE(call, first, engine::property::name, &name);
    EXPECT_EQ(name, "changed");
}

TEST_F(ProgramTest, WhatScriptsKnowOfABookGoesWithItToAnotherFile) {
    EXPECT_EQ(
        play("script new viewer; name of it = \"other\"; open it\n"
             "script system svPage; svPage = this page; name of svPage = \"cover\"; save as \"copy.qvn\", "
             "true; name of svPage = name of svPage & 2\n"
             "expect \"cover2 true\" name of this page && (name of this book contains \"COPY.QVN\")\n"
             "expect \"cover2\" name of currentPage of viewer \"other\"\n"),
        "");
}

TEST_F(ProgramTest, APageThatItsOwnScriptRemovesTakesNoOtherAlong) {
    EXPECT_EQ(
        play("script name of this page = \"first\"; send NewPage; send NewPage; "
             "script of this page = \"to handle LeavePage\" & CRLF & \"system svGone\" & CRLF & "
             "\"if svGone = null\" & CRLF & \"svGone = 1; select this page; send clear\" & CRLF & \"end\" & "
             "CRLF & \"end\"\n"
             "script select this page; send clear\n"
             "expect \"2 first\" pageCount of this book && name of page 1\n"),
        "");
}

// What such a script still sends goes on to the book.
TEST_F(ProgramTest, AScriptGoesOnWithoutItsObject) {
    giveScript(bookReference(), readsNotes + notes("Once Twice"));
    EXPECT_EQ(
        play("script send newPage; draw rectangle from 100,100 to 900,900; name of selection = \"r\"\n"
             "script script of rectangle \"r\" = \"to handle buttonClick\" & CRLF & \"select this page; send "
             "clear; send once; script of this page = null; send twice\" & CRLF & \"end\"\n"
             "script send buttonClick to rectangle \"r\"\n"
             "expect \"Once Twice 1\" told() & pageCount of this book\n"),
        "");
}

TEST_F(ProgramTest, AScriptThatAsksIsLeftAloneByOthers) {
    giveScript(bookReference(), readsNotes +
                                    "to handle keyChar\n select rectangle \"box\"\n request \"Go on?\"\n"
                                    " send clear\n system STRING told\n told = \"went on\"\nend\n"
                                    "to handle fail\n break to system\nend\n");
    const std::string_view name = "box";
    set(add(engine::objectClass::Rectangle, {0, 0, 100, 100}), engine::property::name, &name);
    const auto colorAt = [](platform::Point place) {
        const platform::DeviceContext screen = platform::GetDC({});
        const uint32_t color = GetPixel(screen, place.x, place.y);
        ReleaseDC({}, screen);
        return color;
    };
    act = [&](Program &) { EXPECT_EQ(colorAt({40, 60}), 0u); };
    EXPECT_EQ(play("type \"x\"\nscript sysPattern = 1; sysFillColor = 0,0,0; draw rectangle from 0,0 to "
                   "1500,1500\nscript act\n"
                   "script send fail\nkey Enter\n"
                   "expect \"went on 1\" told() && objectCount of this page\n"),
              "");
}

TEST_F(ProgramTest, AFullDiskAsksToRetry) {
    bool isFull = false; // for the next step of writing
    const auto fillDisk = [&] {
        isFull = true;
        platform::setWriteHook([&](const platform::WriteStep &step) {
            const bool isBook = step.path.find("OBJ") == std::string::npos;
            return platform::WriteOutcome{.error = isBook && std::exchange(isFull, false) ? platform::diskFull
                                                                                          : 0};
        });
    };
    bool retries = false;
    act = [&](Program &program) {
        engine::CallRecord own;
        const engine::Client instance = program.viewers.main().instance;
        EXPECT_TRUE(CDBFILESTATUS(own, instance).changed);
        fillDisk();
        EXPECT_EQ(saveViewerBook(program, program.viewers.main(), CDBFILEPATH(own, instance)), retries);
        EXPECT_FALSE(isFull);
        EXPECT_EQ(CDBFILESTATUS(own, instance).changed, !retries);
        ResetScriptError(program.runtime);
        if (retries) fillDisk(); // for the closing book
        retries = true;
    };
    EXPECT_EQ(play("script send NewPage\n"
                   "answer Cancel \"Not enough room\"\nscript act\n"
                   "answer Retry \"Not enough room\"\nscript act\n"
                   "script send NewPage\n"
                   "answer Yes \"Save current changes\"\nanswer Retry \"Not enough room\"\nkey Alt+F4\n"),
              "");
    EXPECT_FALSE(isFull);
    const Reference saved(CDBCREATEBOOKREF(call, "C:\\book.qvn", client));
    EXPECT_EQ(CDBGETVALUE(call, saved, engine::property::pageCount), 3);
}

TEST_F(ProgramTest, OtherProgramsRunScriptsUnlessThatIsSuspended) {
    bool isSecond = false;
    act = [&](Program &program) {
        program.runtime.switches.suspendsMessages = std::exchange(isSecond, true);
        platform::FarSpace &space = *program.runtime.space;
        const std::string_view statements = "system n\r\nn = n & 1";
        const platform::FarAddress text = space.allocate(platform::SelectorKind::block, 100);
        std::ranges::copy(std::as_bytes(std::span(statements)), space.pointer(text));
        SendMessage(program.viewers.main().client, platform::RegisterWindowMessage("QVM_EXECUTE"), 0,
                    text.value);
        space.release(text);
    };
    giveScript(bookReference(), "to get count\n system n\n return n\nend");
    EXPECT_EQ(play("script act\nexpect \"1\" count()\nscript act\nexpect \"1\" count()\n"), "");
}

TEST_F(ProgramTest, LibrariesUseOpenFilesSetCaptionsAndLearnWhatIsSeen) {
    engine::PageObject &button = add(engine::objectClass::Button, {1440, 1440, 4320, 2880});
    const engine::ObjectId id{engine::objectClass::Button, button.id};
    act = [id](Program &program) {
        using engine::FileRequest;
        namespace event = engine::event;
        const auto ask = [&](uint8_t number, auto &&request) {
            return answerEngine(program, {number, &request, {}, program.viewers.main().client});
        };
        const auto use = [&](FileRequest::Kind kind, std::string &text, int distance = 0, int from = 0) {
            return ask(event::fileRequest,
                       FileRequest{kind, 1, std::as_writable_bytes(std::span(text)), distance, from});
        };
        std::string text = "some words", read(5, ' ');
        EXPECT_EQ(use(FileRequest::Kind::write, text), 10);
        EXPECT_EQ(use(FileRequest::Kind::seek, text, -5, 2), 5);
        EXPECT_EQ(use(FileRequest::Kind::read, read), 5);
        EXPECT_EQ(read, "words");
        for (const uint16_t number : {0, 2, 11, 65535})
            EXPECT_EQ(ask(event::fileRequest, FileRequest{FileRequest::Kind::seek, number, {}, 1, 0}), 0);

        EXPECT_EQ(ask(event::setCaption, engine::CaptionRequest{id, "Go"}), 1);
        EXPECT_EQ(ask(event::setCaption, engine::CaptionRequest{{id.classId, 999}, "Go"}), 0);

        engine::PageView view{};
        EXPECT_EQ(ask(event::scrollState, view), 1);
        EXPECT_EQ(view.magnification, 4);
        EXPECT_EQ(view.originX, 20);
    };
    EXPECT_EQ(play("script magnify 4; sysPageScroll = 300,0\n"
                   "script createFile \"notes.txt\"\nscript act\nscript closeFile \"notes.txt\"\n"
                   "expect \"Go\" caption of item 1 of objects of this page\n"),
              "");
}

TEST_F(ProgramTest, ScriptsSelectTexts) {
    const std::string_view name = "f";
    set(add(engine::objectClass::Field, {1440, 1440, 4320, 2880}), engine::property::name, &name);
    EXPECT_EQ(play("script text of field \"f\" = \"one two three\"\n"
                   "script select word 2 of text of field \"f\"\n"
                   "expect \"ttwo f\" char 1 of selectedText & selectedText && name of focus\n"
                   "script put \"2\" into selectedText\n"
                   "expect \"one 2 three\" text of field \"f\"\n"
                   "script select text of field \"f\"\n"
                   "script selectedText = \"all\"\n"
                   "expect \"all\" text of field \"f\"\n"
                   "script focus = null\n"
                   "expect \"true\" focus = null\n"),
              "");
}

TEST_F(ProgramTest, ScriptsSeeTheSelectionAndClearPages) {
    add(engine::objectClass::Rectangle, {0, 0, 1440, 1440});
    add(engine::objectClass::Ellipse, {1440, 0, 2880, 1440});
    EXPECT_EQ(play("expect \"true\" selection = null\n"
                   "script select all\n"
                   "expect \"Rectangle Ellipse\" object of item 1 of selection && object of item 2 of "
                   "selection\n"
                   "script selection = ellipse id 1\n"
                   "expect \"1440,0\" position of selection\n"
                   "script send NewBackground\n"
                   "expect \"2 2\" pageNumber of this page && backgroundCount of this book\n"
                   "script select this page\n"
                   "script send Clear\n"
                   "expect \"1 1 1\" pageNumber of this page && pageCount of this book && backgroundCount of "
                   "this book\n"),
              "");
    EXPECT_NE(play("script select this page\nscript send Clear\n").find("only page"), std::string::npos);
}

TEST_F(ProgramTest, CommandsMeanTheTextThatIsEdited) {
    const std::string_view name = "f";
    set(add(engine::objectClass::Field, {0, 0, 2880, 1440}), engine::property::name, &name);
    EXPECT_EQ(play("script text of field \"f\" = \"one two\"\n"
                   "script draw ellipse from 3000,0 to 4000,1000\n"
                   "script select word 1 of text of field \"f\"\n"
                   "script send Clear\n"
                   "expect \" two\" text of field \"f\"\n"
                   "script send SelectAll\n"
                   "expect \" two\" selectedText\n"
                   "script execute \"select ellipse id 1;send Clear\"\n"
                   "expect \" two 1\" text of field \"f\" && objectCount of this page\n"),
              "");
}

TEST_F(ProgramTest, ScriptsAskAndRequest) {
    giveScript(bookReference(),
               "to get answer\n system answer\n return answer\nend\n"
               "to handle inquire\n system answer\n ask \"Name?\" with \"nobody\"\n"
               " answer = it\n request \"Go on,\" & CRLF & it & \"?\" with \"&Yes\" or \"&No\"\n"
               " answer = answer && it && sysError\nend");
    EXPECT_EQ(play("script send inquire\ntype \"Ada\"\nkey Enter\nkey Alt+N\n"
                   "expect \"Ada No ok\" answer()\n"
                   "script send inquire\nkey Enter\nkey Escape\n"
                   "expect \"nobody cancel cancel\" answer()\n"),
              "");
}

TEST_F(ProgramTest, AnErrorIsShownAndTheProgramGoesOn) {
    engine::PageObject &box = add(engine::objectClass::Rectangle, {1440, 1440, 2880, 2880});
    giveScript(referenceTo(box), "to handle ButtonClick\n send Nonsense\nend");
    EXPECT_EQ(play("answer OK \"Nonsense\"\nclick 144 182\nexpect \"7\" 3 + 4\n"), "");
    EXPECT_NE(play("script send Nonsense\n").find("Nonsense"), std::string::npos);
    EXPECT_NE(play("script script of this page = \"to handle a\" & CRLF & \" put 5 in x\" & CRLF & \"end\"\n")
                  .find("line 2, column 8"),
              std::string::npos);
}

// It looks once a second whether anybody uses the engine, maybe before the first book is open.
TEST_F(ProgramTest, TheFileServerStaysWhileTheProgramRuns) {
    act = [](Program &) { EXPECT_TRUE(platform::GetModuleHandle("QV40NET")); };
    EXPECT_EQ(play("wait 3000\nscript act\n"), "");
}

TEST_F(ProgramTest, BooksThatCannotBeOpenedAreReported) {
    struct Case {
        const char *file, *told, *toldAtStart;
        std::function<void(std::string &book)> spoil; // null: there is no such file
    };
    const Case cases[] = {
        {"missing.qvn", "File not found", "Cannot find file", {}},
        {"letter.qvn", "not loadable", "not loadable", [](std::string &book) { book = "Dear reader,"; }},
        {"short.qvn", "damaged", "damaged", [](std::string &book) { book.resize(book.size() / 4); }},
        {"pageless.qvn", "", "damaged", [](std::string &book) { book.resize(book.size() * 2 / 3); }},
        {"empty.qvn", "damaged", "damaged", [](std::string &book) {
             std::fill(book.begin() + 600, book.end(), '\0'); // only the header is whole
         }}};
    engine::PageObject &box = add(engine::objectClass::Rectangle, {1440, 1440, 2880, 2880});
    for (const Case &one : cases) {
        giveScript(referenceTo(box),
                   std::string("to handle ButtonClick\n go to book \"C:\\") + one.file + "\"\nend");
        const std::string isUsable = "expect \"1 7\" pageNumber of this page && 3 + 4\n";
        EXPECT_EQ(play(""), "");
        if (one.spoil) {
            std::stringstream book;
            book << std::ifstream(folder() + "/book.qvn").rdbuf();
            std::string bytes = book.str();
            one.spoil(bytes);
            std::ofstream(folder() + "/" + one.file) << bytes;
        }
        // Asked for by a script, and when the program starts.
        EXPECT_EQ(play("answer OK \"" + std::string(one.told) + "\"\nclick 144 182\n" + isUsable), "");
        testing::internal::CaptureStdout();
        EXPECT_EQ(play(isUsable + "boxes\n", one.file), "");
        EXPECT_NE(testing::internal::GetCapturedStdout().find(one.toldAtStart), std::string::npos)
            << one.file;
    }
}

TEST_F(ProgramTest, AScriptThatCannotRunAnyMoreIsAskedAboutOnce) {
    engine::PageObject &box = add(engine::objectClass::Rectangle, {1440, 1440, 2880, 2880});
    const Reference object = referenceTo(box);
    giveScript(object, "to handle buttonClick\nend");
    engine::ObjectScript script;
    CDBGETVALUE(call, object, engine::property::script, &script);
    script.compiled[0] = std::byte{0x24}; // 548: of an older system
    CDBSETVALUE(call, object, engine::property::script, &script);
    StripScriptText(call, &box);
    // It stays, and the page behind it answers. The first click went to the question.
    giveScript(page(engine::pageKind::first), notes("buttonClick"));
    EXPECT_EQ(play("expect \"EnterSystem\" word 1 of told()\n"
                   "click 144 163\nkey Alt+C\nclick 144 163\n"
                   "expect \"buttonClick \" told()\n"),
              "");
    EXPECT_EQ(play("click 144 163\nkey Alt+R\nexpect \"true\" script of first item of objects of this page = "
                   "null\n"),
              "");
}

TEST_F(ProgramTest, KeysGoToTheFocus) {
    engine::PageObject &field = add(engine::objectClass::Field, {480, 480, 2880, 900});
    engine::PageObject &button = add(engine::objectClass::Button, {480, 1440, 2880, 1920});
    const std::string_view caption = "P&ress";
    set(button, engine::property::caption, &caption);
    set(button, engine::property::enabled, true);
    giveScript(referenceTo(field), notes("EnterField LeaveField ButtonDown"));
    giveScript(referenceTo(button), notes("EnterButton LeaveButton ButtonDown ButtonUp ButtonClick"));
    EXPECT_EQ(play("expect \"EnterField\" last word of told()\n"
                   "type \"Hello\"\n"
                   "key Tab\n"
                   "expect \"LeaveField EnterButton \" told()\n"
                   "key Space\n"
                   "expect \"ButtonDown ButtonUp ButtonClick \" told()\n"
                   "key Alt+R\n"
                   "expect \"ButtonClick \" told()\n"
                   "click 100 89\n"
                   "expect \"LeaveButton EnterField \" told()\n"
                   "type \"!\"\n"
                   "click 100 149\n"
                   "expect \"LeaveField EnterButton ButtonDown ButtonUp ButtonClick \" told()\n"
                   "expect \"Hello!\" text of field id 0\n"),
              "");
}

TEST_F(ProgramTest, ABookOpensForWhoeverKnowsItsPassword) {
    const std::string stored = ScramblePassword("sesame");
    const std::string_view password = stored;
    CDBSETVALUE(call, bookReference(), engine::property::password, &password, BookPassword::open);
    ASSERT_EQ(call.status, 0);
    EXPECT_EQ(play("type \"Sesame\"\nkey Enter\nexpect \"EnterSystem\" word 1 of told()\n"), "");
    EXPECT_EQ(play("answer OK \"not correct\"\ntype \"simsim\"\nkey Enter\n"
                   "expect \"\" name of this page\n"),
              "");

    // It is asked again when two others have been opened since.
    const auto goTo = [&](const std::string &name) { return "script go to book \"C:\\" + name + "\"\n"; };
    const auto isThere = [](const std::string &name) {
        return "expect \"" + name + "\" last word of caption of mainWindow\n";
    };
    std::string steps = "type \"sesame\"\nkey Enter\n";
    for (const char *const name : {"A.QVN", "B.QVN", "C.QVN"}) {
        ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\" + std::string(name)));
        steps += goTo(name) + "type \"sesame\"\nkey Enter\n" + isThere(name);
    }
    EXPECT_EQ(
        play(steps + goTo("B.QVN") + isThere("B.QVN") + goTo("A.QVN") + "key Escape\n" + isThere("B.QVN")),
        "");

    // A script may know it.
    const std::string secret = "C:\\secret.qvn";
    ASSERT_TRUE(CDBFILESAVEAS(call, client, "C:\\secret.qvn"));
    const std::string_view none;
    CDBSETVALUE(call, bookReference(), engine::property::password, &none, BookPassword::open);
    EXPECT_EQ(play("script go to book \"" + secret +
                   "\" with password \"sesame\"\n"
                   "expect \"SECRET.QVN\" last word of caption of mainWindow\n"),
              "");
}

} // namespace
} // namespace app
