// What windows tell scripts, and what becomes of the wishes of the user and of the system.
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/program_test_fixture.h"
#include "app/shell/viewers/returned_messages.h"
#include "data/default-handlers.h"
#include "platform/controls.h"
#include "platform/host.h"
#include "platform/text.h"
#include "platform/windows.h"

namespace app {
namespace {

TEST_F(ProgramTest, ScriptsLearnWhatHappensToTheWindow) {
    giveScript(bookReference(), readsNotes + notes("WindowSized Sized WindowMoved Moved WindowShown Shown "
                                                   "Hidden ActivateInstance",
                                                   true));
    const auto command = [](unsigned what) {
        return [what](platform::Window frame) { SendMessage(frame, platform::WM_SYSCOMMAND, what); };
    };
    const std::function<void(platform::Window)> steps[] = {
        [](auto frame) { MoveWindow(frame, 0, 0, 500, 400, true); },
        [](auto frame) { MoveWindow(frame, 10, 10, 500, 400, true); },
        [](auto frame) { SendMessage(frame, platform::WM_SIZE, platform::SIZE_RESTORED); }, // it is the same
        command(platform::SC_MINIMIZE),
        command(platform::SC_RESTORE),
        [](auto frame) { ShowWindow(frame, platform::SW_HIDE); },
        [](auto frame) { ShowWindow(frame, platform::SW_SHOW); },
    };
    size_t next = 0;
    act = [&](Program &program) { steps[next++](program.viewers.main().frame); };
    EXPECT_EQ(play("expect \"WindowSized  Sized  WindowMoved  Moved  WindowShown true Shown  "
                   "ActivateInstance  \" told()\n"
                   "script act\nexpect \"WindowSized  Sized  \" told()\n"
                   "script act\nexpect \"WindowMoved  Moved  \" told()\n"
                   "script act\nexpect \"\" told()\n"
                   "script act\nexpect \"WindowShown false \" told()\n"
                   "script act\nexpect \"WindowShown true WindowMoved  Moved  ActivateInstance  \" told()\n"
                   "script act\nexpect \"WindowShown false Hidden  \" told()\n"
                   "script act\nexpect \"WindowShown true Shown  ActivateInstance  \" told()\n"),
              "");
}

struct Returned {
    std::string text;
};
platform::LResult hearReturned(platform::Window window, unsigned message, platform::WParam wParam,
                               platform::LParam lParam) {
    if (message < returnedMessage) return platform::DefWindowProc(window, message, wParam, lParam);
    platform::shared<Returned>().text += std::to_string(message - returnedMessage) + ' ';
    return 7;
}

TEST_F(ProgramTest, ControlsOfExtensionsGetTheirMessagesBack) {
    act = [&](Program &program) {
        const platform::Window client = program.viewers.main().client;
        for (const char *const name : {"NimbraSlider", "OtherSlider"}) {
            platform::RegisterClass({.name = name, .procedure = hearReturned});
            const platform::Window control =
                platform::CreateWindow(name, "", platform::WS_CHILD | platform::WS_VISIBLE, 0, 0, 50, 20,
                                       client, 5, program.start.instance);
            const bool isOurs = name[0] == 'N';
            EXPECT_EQ(SendMessage(client, platform::WM_COMMAND, 5, platform::pack(control.number(), 1)),
                      isOurs ? 7 : 0);
            platform::MeasureItem item{.id = 5};
            SendMessage(client, platform::WM_MEASUREITEM, 5, &item);
            DestroyWindow(control);
        }
        std::string all;
        for (const unsigned message : {platform::WM_PARENTNOTIFY, platform::WM_COMMAND,
                                       platform::WM_MEASUREITEM, platform::WM_PARENTNOTIFY})
            all += std::to_string(message) + ' ';
        EXPECT_EQ(platform::shared<Returned>().text, all);
    };
    EXPECT_EQ(play("script act\n"), "");
}

TEST_F(ProgramTest, TheEndOfTheSessionAsksAboutChanges) {
    act = [](Program &) { platform::takeInput({.kind = platform::InputEvent::closeRequest}); };
    EXPECT_EQ(play("script send NewPage\nexpect \"EnterSystem\" word 1 of told()\n"
                   "answer Cancel \"Save current changes\"\nscript act\nexpect \"\" told()\n"
                   "answer Yes \"Save current changes\"\nscript act\n"),
              "");
    const engine::Reference saved(CDBCREATEBOOKREF(call, "C:\\book.qvn", client));
    EXPECT_EQ(CDBGETVALUE(call, saved, engine::property::pageCount), 2);
}

TEST_F(ProgramTest, TheSessionEndsThoughAScriptWaitsForAViewer) {
    engine::PageObject &box = add(engine::objectClass::Rectangle, {1440, 1440, 2880, 2880});
    giveScript(referenceTo(box), "to handle ButtonClick\n new viewer\n name of it = \"second\"\n"
                                 " show viewer \"second\" as modal\nend");
    bool hasEnded = false;
    act = [&](Program &program) {
        EXPECT_NE(program.modal, nullptr);
        hasEnded = true;
        platform::takeInput({.kind = platform::InputEvent::closeRequest});
    };
    EXPECT_EQ(play("click 144 182\nanswer No \"Save current changes\"\nscript act\n"), "");
    EXPECT_TRUE(hasEnded);
}

TEST_F(ProgramTest, ObjectsLearnThatTheMouseHasLeftTheirWindow) {
    engine::PageObject &box = add(engine::objectClass::Rectangle, {1440, 1440, 2880, 2880});
    giveScript(referenceTo(box), notes("MouseEnter MouseLeave"));
    EXPECT_EQ(play("expect \"EnterSystem\" word 1 of told()\n"
                   "move 144 182\nexpect \"MouseEnter \" told()\n"
                   "move 144 24\nexpect \"MouseLeave \" told()\n"),
              "");
}

TEST_F(ProgramTest, WhoTypesLearnsThatAFieldIsFull) {
    add(engine::objectClass::Field, {480, 480, 2880, 900});
    EXPECT_EQ(
        play("script local i; text of field id 0 = \"0123456789\"; step i from 1 to 11; text of field id 0 = "
             "text of field id 0 & text of field id 0; end\n"
             "expect \"20480\" charCount(text of field id 0)\n"
             "script text of field id 0 = text of field id 0 & chars 1 to 11520 of text of field id 0\n"
             "expect \"32000\" charCount(text of field id 0)\n"
             "answer OK \"too long\"\ntype \"x\"\n"
             "expect \"32000\" charCount(text of field id 0)\n"),
        "");
}

TEST_F(ProgramTest, APageWithoutSuchAButtonLearnsOfTheKey) {
    giveScript(bookReference(), readsNotes + notes("KeyMnemonic", true));
    EXPECT_EQ(play("key Alt+X\nexpect \"KeyMnemonic 120 \" told()\n"), "");
}

TEST_F(ProgramTest, OtherProgramsUseTheMenuAndTheClipboard) {
    giveScript(bookReference(), readsNotes + "to handle MenuItemSelected label, what\n system STRING told\n"
                                             " told = told & what & \" \"\nend\n");
    act = [](Program &program) {
        const Viewer &main = program.viewers.main();
        SendMessage(main.frame, platform::WM_COMMAND, message::Paste);
        SendMessage(main.frame, platform::WM_COMMAND, 600); // an item that no menu has
        for (const unsigned wish :
             {platform::WM_CUT, platform::WM_COPY, platform::WM_PASTE, platform::WM_CLEAR})
            SendMessage(main.client, wish);
    };
    EXPECT_EQ(play("script act\nexpect \"Paste Cut Copy Paste Clear \" told()\n"), "");
}

TEST_F(ProgramTest, OtherProgramsWatchMessages) {
    act = [](Program &program) {
        const Viewer &main = program.viewers.main();
        const unsigned watch = platform::RegisterWindowMessage("QVM_OSPY");
        SendMessage(main.frame, watch, 0, platform::pack(main.client.number(), platform::WM_USER));
        EXPECT_EQ(SendMessage(main.client, watch, 1), main.client.number());
        EXPECT_TRUE(program.runtime.trace.isOn());
    };
    EXPECT_EQ(play("script act\n"), "");
}

// Else the answer could be shorter than the text that follows it.
TEST_F(ProgramTest, ScriptsDontAnswerForControls) {
    giveScript(bookReference(), "to get one window, message\n return 1\nend\n");
    act = [](Program &program) {
        const platform::Window list = platform::CreateWindow("LISTBOX", "", platform::WS_CHILD, 0, 0, 90, 90,
                                                             program.viewers.main().frame, 1, {});
        SendMessage(list, platform::LB_ADDSTRING, 0, "words");
        constexpr uint16_t word = 3;
        program.translations.begin(list);
        for (const unsigned message : {platform::LB_GETTEXTLEN, platform::WM_NULL})
            program.translations.add(
                message, {.order = WindowTranslations::Order::instead, .form = word, .name = "one"});
        EXPECT_EQ(SendMessage(list, platform::WM_NULL), 1);
        EXPECT_EQ(SendMessage(list, platform::LB_GETTEXTLEN, 0), 5);
    };
    EXPECT_EQ(play("script act\n"), "");
}

TEST_F(ProgramTest, FilesGetTheExtensionOfTheirKind) {
    struct Case {
        const char *present, *chosen, *extension;
    };
    constexpr Case cases[] = {{"C:\\BOOK.QVN", "one", ".qvn"},
                              {"C:\\BOOK.EXE", "two", ".qvn"},
                              {"C:\\LIBRARY.SBK", "three", ".sbk"},
                              {"C:\\LIBRARY.SBK", "four.qvn", ".qvn"}};
    const Case *next = cases;
    act = [&](Program &program) {
        std::string path = next->present;
        EXPECT_TRUE(askForFile(program, FilePurpose::save, path));
        EXPECT_EQ(platform::AnsiLower(path.substr(path.find('.'))), next->extension);
        ++next;
    };
    std::string steps;
    for (const Case &one : cases) steps += "answer file " + folder() + "/" + one.chosen + "\nscript act\n";
    EXPECT_EQ(play(steps), "");
}

} // namespace
} // namespace app
