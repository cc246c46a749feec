#include "app/shell/program_test_fixture.h"
#include "engine/ole/ole_test_fixture.h"
#include "platform/ole/servers.h"
#include "platform/registry.h"

namespace app {
namespace {

class OleProgramTest : public ProgramTest {
protected:
    void addChart(std::string_view reference = "embedded,Chart,,") {
        auto &chart = add<data::OleObject>(engine::objectClass::OLE, {300, 300, 2300, 1300});
        send(chart, engine::objectMessage::initialise);
        ASSERT_TRUE(storeOleData(call, chart, engine::someOleData("Chart", {})));
        setReference(call, chart, engine::OleReference::from(reference));
    }
};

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
        int number = 0;
        for (const std::string &verb : verbs)
            platform::RegSetValue(name + "\\protocol\\StdFileEditing\\verb\\" + std::to_string(number++),
                                  verb);
    };
    platform::RegSetValue("Chart", "Diagram");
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
    const auto leadsTo = [&](const std::string &text, int item) {
        return "expect \"" + text + "\" offset(\"NEW.WAV\", reference of item " + std::to_string(item) +
               " of objects of this page) > 0\n";
    };
    const std::string before = "script act\n";
    EXPECT_EQ(play(before + change("No") + leadsTo("true", 1) + leadsTo("false", 2)), "");
    EXPECT_EQ(play(before + change("Yes") + leadsTo("true", 1) + leadsTo("true", 2) + leadsTo("false", 3)),
              "");
}

// Cancel keeps the book, and what is open in the other program.
TEST_F(OleProgramTest, ABookWithOpenObjectsAsksBeforeItCloses) {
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

} // namespace
} // namespace app
