/*
 * Plays scripts of clicks, keys and statements against a program whose registry and OLE servers
 * each test sets up, and compares what play returns with an empty text. Most tests put objects on
 * the page with addChart, store a callback in act and let the line "script act" run it, so the
 * registry can change in the middle of a play. An "answer" line comes before the step that opens
 * its message box. Clicks in menus and dialogs go to fixed points, so these tests depend on the
 * layout.
 */
#include "app/shell/program_test_fixture.h"
#include "engine/ole/ole_test_fixture.h"
#include "platform/ole/servers.h"
#include "platform/registry.h"

namespace app {
namespace {

class OleProgramTest : public ProgramTest {
protected:
    // The stored data is of class Chart whatever the reference says. Objects share one rectangle,
    // so tests that add several tell them apart by item number.
    void addChart(std::string_view reference = "embedded,Chart,,") {
        auto &chart = add<data::OleObject>(engine::objectClass::OLE, {300, 300, 2300, 1300});
        send(chart, engine::objectMessage::initialise);
        ASSERT_TRUE(storeOleData(call, chart, engine::someOleData("Chart", {})));
        setReference(call, chart, engine::OleReference::from(reference));
    }
};

// The two messages tell two failures apart: at first the class isn't in the registry at all, then
// it has a title but no server. The reference read afterwards shows the title Diagram in place of
// the class name Chart, and the failed attempts leave the object closed with no action.
TEST_F(OleProgramTest, ADoubleClickSaysWhyNothingOpens) {
    addChart();
    act = [](Program &) { platform::RegSetValue("Chart", "Diagram"); };
    EXPECT_EQ(play("answer OK \"Unknown OLE server.\"\n"
                   "dblclick 80 80\n"
                   "script act\n"
                   "answer OK \"The object's application could not be started.\"\n"
                   "dblclick 80 80\n"
                   "expect \"embedded,Diagram,,\" reference of first item of objects of this page\n"
                   "expect \"false none\" isOpen of item 1 of objects of this page && "
                   "action of item 1 of objects of this page\n"),
              "");
}

// Three classes: without a program, with four verbs, and with one.
void registerClasses(Program &) {
    const auto serve = [](const std::string &name, const std::string &title,
                          std::initializer_list<std::string> verbs) {
        platform::RegSetValue(name, title);
        platform::RegSetValue(name + "\\protocol\\StdFileEditing\\server", "C:\\CHART.EXE");
        // Verbs are numbered from 0 in the order given, so for Sound &Play is stored under verb\0
        // and &Loop under verb\3.
        int number = 0;
        for (const std::string &verb : verbs)
            platform::RegSetValue(name + "\\protocol\\StdFileEditing\\verb\\" + std::to_string(number++),
                                  verb);
    };
    // Chart gets a title only. Without a server entry it stays a class that has no program and no
    // verbs.
    platform::RegSetValue("Chart", "Diagram");
    // The title holds a percent sign, a letter beyond ASCII as a single byte, and a comma. Scripts
    // see that letter as two bytes of UTF-8, and the comma splits the title into two items of the
    // class list, which is why the test joins items 1 and 2 again.
    serve("Sound", "100%s T\xF6ne, laut", {"&Play", "&Edit", "&Rewind", "&Loop"});
    serve("Note", std::string(300, 'n'), {"&Edit"});
    platform::RegSetValue(".wav", "Sound");
}

TEST_F(OleProgramTest, ScriptsLearnWhatProgramsCanDo) {
    act = registerClasses;
    EXPECT_EQ(
        play(
            "expect \"0\" itemCount(oleClassList())\n"
            "script act\n"
            "expect \"100%s T\xC3\xB6ne, laut\" item 1 of oleClassList() & \",\" & item 2 of oleClassList()\n"
            "expect \"Play,Edit,Rewind,Loop\" oleActionList(\"sound\")\n"
            "expect \"Edit\" oleActionList(last item of oleClassList())\n"
            "expect \"\" oleActionList(\"Chart\")\n"),
        "");
}

// The second link leads to the same document.
TEST_F(OleProgramTest, LinksToOneDocumentCanBeChangedTogether) {
    // The document's name has a comma of its own, so the reference can't be divided simply at each
    // comma. Items 1 and 2 lead to the same document, and the chart below to another one.
    for (const char *const item : {"1", "2"}) addChart(std::string("linked,Sound,C:\\A, B.WAV,") + item);
    addChart("linked,Chart,C:\\A.CHT,");
    act = [](Program &program) {
        registerClasses(program);
        platform::setOleServer("Sound", [](const platform::OleRequest &) { return platform::OleStatus::ok; });
    };
    std::ofstream(folder() + "/new.wav");
    const auto change = [&](const std::string &answer) {
        return "script send OleLinks\nclick 50 54\nanswer file \"" + folder() + "/new.wav\"\nanswer " +
               answer +
               " \"Other objects are also linked to C:\\\\A, B.WAV.\"\nclick 375 111\nclick 375 138\n";
    };
    // Looks for the file name anywhere in the reference, so the folder before it doesn't matter.
    const auto leadsTo = [&](const std::string &text, int item) {
        return "expect \"" + text + "\" offset(\"NEW.WAV\", reference of item " + std::to_string(item) +
               " of objects of this page) > 0\n";
    };
    const std::string before = "script act\n";
    // No changes just the link that was picked. Yes takes the second link along, but not the
    // third, which leads to C:\A.CHT.
    EXPECT_EQ(play(before + change("No") + leadsTo("true", 1) + leadsTo("false", 2)), "");
    EXPECT_EQ(play(before + change("Yes") + leadsTo("true", 1) + leadsTo("true", 2) + leadsTo("false", 3)),
              "");
}

// Cancel keeps the book, and what is open in the other program.
TEST_F(OleProgramTest, ABookWithOpenObjectsAsksBeforeItCloses) {
    // The reference names Sound, while the stored data and the server set below are of Chart.
    addChart("embedded,Sound,,");
    act = [](Program &program) {
        registerClasses(program);
        platform::setOleServer("Chart", [](const platform::OleRequest &) { return platform::OleStatus::ok; });
    };
    EXPECT_EQ(play("script act\n"
                   "dblclick 80 80\n"
                   "expect \"true\" isOpen of item 1 of objects of this page\n"
                   "answer Cancel \"There are open objects that may need updating in BOOK.QVN.\"\n"
                   "script send New\n"
                   "expect \"true\" isOpen of item 1 of objects of this page\n"
                   "answer No\n"
                   "script send New\n"
                   "expect \"0\" itemCount(objects of this page)\n"),
              "");
}

// Meanwhile the page takes no clicks.
TEST_F(OleProgramTest, AReaderCanGiveUpABusyProgram) {
    addChart();
    // The book's script notes the clicks that reach it. The double-click is noted, but the click
    // at 200 200 isn't, because the server answers waitForRelease and the action is still pending.
    // The message belongs to the Escape key, since its answer stands right before it.
    giveScript(bookReference(), readsNotes + notes("ButtonDown ButtonUp"));
    act = [](Program &) {
        platform::setOleServer(
            "Chart", [](const platform::OleRequest &) { return platform::OleStatus::waitForRelease; });
    };
    EXPECT_EQ(play("script act\ndblclick 80 80\nexpect \"ButtonDown ButtonUp \" told()\nclick 200 "
                   "200\nexpect \"\" told()\nwait 16100\n"
                   "answer OK \"The action cannot be completed because the object server is busy.\"\n"
                   "key Escape\nexpect \"\" told()\n"),
              "");
}

// With no verb, one and several.
TEST_F(OleProgramTest, TheMenuSaysWhatCanBeDone) {
    for (const char *const reference : {"embedded,Chart,,", "embedded,Note,,", "embedded,Sound,,"})
        addChart(reference);
    act = [](Program &program) {
        registerClasses(program);
        // Replaces the title of 300 letters that registerClasses has just given to Note, so it has
        // to come after that call.
        platform::RegSetValue("Note", "Text");
        platform::setOleServer("Chart", [](const platform::OleRequest &) { return platform::OleStatus::ok; });
    };
    const std::string item = " of objects of this page", edit = "click 66 32\n";
    // Selects one object, opens the Edit menu, picks the entry in the given way and checks the
    // action that results. Setting the action back to none ends it before the next object has its
    // turn.
    const auto choose = [&](int object, const std::string &how, const std::string &action) {
        const std::string which = "item " + std::to_string(object) + item;
        return "script select " + which + "\n" + edit + how + "expect \"" + action + "\" action of " + which +
               "\nscript action of " + which + " = none\n";
    };
    // Nothing is selected at first, so the click has no effect and two Escapes leave the menu.
    // Objects with no verb or one verb start their primary action directly. The third has four
    // verbs, so the same click needs the key E as well to pick Edit.
    EXPECT_EQ(play("script act\n"
                   "script add menuItem \"Any\" alias \"OleAction\" to menu \"Edit\"\n" +
                   edit + "click 100 213\nkey Escape\nkey Escape\n" + // it is grey
                   choose(1, "click 100 213\n", "primaryaction") +
                   choose(2, "click 100 213\n", "primaryaction") +
                   choose(3, "click 100 213\nkey E\n", "Edit")),
              "");
}

TEST_F(OleProgramTest, PasteSpecialOffersWhatIsThere) {
    int calls = 0;
    act = [&](Program &program) {
        const auto names = platform::writeOleLink({"Sound", "C:\\A, B.WAV", ""});
        const platform::OleFormats formats = platform::oleFormats();
        std::vector<engine::ClipboardItem> items;
        // The first call offers an object of Sound both to embed and to link, the second offers
        // plain text alone.
        if (++calls == 1) {
            registerClasses(program);
            items = {{formats.native, names}, {formats.ownerLink, names}, {formats.objectLink, names}};
        } else {
            // The span covers the literal's closing zero too, 7 bytes for "pasted", as CF_TEXT
            // must end with one.
            const auto text = std::as_bytes(std::span("pasted"));
            items = {{platform::CF_TEXT, {text.begin(), text.end()}}};
        }
        engine::CallRecord own;
        EXPECT_TRUE(PutOnClipboard(own, items));
    };
    const std::string send = "script send PasteSpecial\n", paste = "click 371 70\n", link = "click 371 97\n";
    const auto count = [](const char *expected) {
        return std::string("expect \"") + expected + "\" itemCount(objects of this page)\n";
    };
    const std::string reference = " reference of last item of objects of this page\n";
    // The count goes from 0 to 1 with the embedded object and to 2 with the linked one. Text adds
    // no object while no field has the focus, so it stays 2; once a field is drawn and clicked,
    // the text goes into that.
    EXPECT_EQ(play(send + paste + "key Enter\n" + count("0") + // Cancel is all that there is
                   "script act\n" + send + paste + count("1") + "expect \"embedded,Sound,,\"" + reference +
                   send + link + "expect \"linked,Sound,C:\\\\A, B.WAV,\"" + reference + "script act\n" +
                   send + paste + "key Enter\n" + count("2") +
                   "script draw field from 2000,2000 to 4000,2600\nclick 200 200\n" + send + paste +
                   "expect \"pasted\" text of last item of objects of this page\n"),
              "");
}

// At first there is no class to choose. Later the classes are registered, but no test server is
// set for them, so starting one fails and the page stays empty.
TEST_F(OleProgramTest, NothingIsInsertedWithoutAProgram) {
    act = registerClasses;
    const std::string none = "expect \"0\" itemCount(objects of this page)\n";
    EXPECT_EQ(play("script send InsertOleObject\nkey Enter\nkey Escape\n" + none +
                   "script act\nscript send InsertOleObject\n"
                   "answer OK \"The object's application could not be started.\"\n"
                   "key Enter\n" +
                   none),
              "");
}

} // namespace
} // namespace app
