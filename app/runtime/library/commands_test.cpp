#include "app/runtime/runtime_test_fixture.h"
#include "platform/clock.h"
#include "platform/counters.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/modules.h"

namespace app {
namespace {

struct Started {
    std::string commandLine;
};
// Registered before the tests run, so scripts find EDITOR.EXE like any installed program. What it
// records is the arguments alone, without the program's name.
const platform::ModuleRegistration
    editor({.name = "EDITOR", .fileName = "EDITOR.EXE", .main = [](const platform::ProgramStart &start) {
                platform::shared<Started>().commandLine = start.commandLine;
                return 0;
            }});

class CommandsTest : public RuntimeTest {};

TEST_F(CommandsTest, ProgramsStartWithTheirArguments) {
    platform::_lclose(platform::_lcreat("my notes.txt", 0));
    // Opens texts with the editor. In the second case the quoted full path takes the place of
    // ^.txt, and the script's own /x follows it.
    platform::WriteProfileString("extensions", "txt", "editor.exe /n ^.txt");
    const struct {
        const char *command, *outcome, *commandLine;
    } cases[] = {
        {"editor.exe a $(b) \"\"c d\"\"", "0 ", "a $(b) \"c d\""},
        {"\"\"my notes.txt\"\" /x", "0 ", "/n \"C:\\MY NOTES.TXT\" /x"},
        {"nothing.exe", "559 no such file", ""},
        {"lost.txt", "error 8070: Cannot run lost.txt.", ""},
        {"letter.doc", "error 8057: Not a valid file name: letter.doc.", ""},
        {"", "error 8057: Not a valid file name: <null value>.", ""},
    };
    for (const auto &[command, outcome, commandLine] : cases) {
        // Cases that start nothing expect an empty line, and would otherwise see that of the case
        // before.
        platform::shared<Started>().commandLine.clear();
        EXPECT_EQ(run("run \"" + std::string(command) + "\"\nreturn sysErrorNumber && sysError"), outcome);
        EXPECT_EQ(platform::shared<Started>().commandLine, commandLine) << command;
    }
}

TEST_F(CommandsTest, ScriptsWaitAndBeep) {
    const uint64_t start = platform::ticksNow();
    run("pause 0 seconds\nreturn 0");
    // A pause of 0 must not wait at all; the 10 milliseconds leave room for running the script.
    EXPECT_LT(platform::ticksNow(), start + 10);
    run("pause 2 seconds\npause 5 ticks\nbeep 3\nreturn 0");
    // 2 seconds and 5 ticks of 10 milliseconds make 2050.
    EXPECT_GE(platform::ticksNow(), start + 2050);
    EXPECT_EQ(platform::counters().beeps, 3u);
    EXPECT_EQ(run("return playSound(\"C:\\NONE.WAV\", true)"), "false");
}

TEST_F(CommandsTest, SystemPropertiesAreKept) {
    // The files must exist, as the properties answer with full paths and drop names that aren't
    // found: "none" is missing from the answer about startupSysBooks.
    for (const char *name : {"tour.qvn", "tools.sbk"}) platform::_lclose(platform::_lcreat(name, 0));
    const struct {
        const char *statements, *answer;
    } cases[] = {
        {"return startupHeight && startupUnits && startupDrawDirect && startupBook", "0 english true "},
        {"startupWidth = 20160\nstartupUnits = metric\nreturn startupWidth && startupUnits", "20160 metric"},
        {"startupWidth = 20161", "error 8095: Value \"20161\" is out of range."},
        {"startupDrawDirect = false\nreturn startupDrawDirect", "false"},
        {"startupBook = \"none\"\nget sysError\nstartupBook = \"tour\"\nreturn it && sysErrorNumber && "
         "startupBook",
         "no such file 0 C:\\TOUR.QVN"},
        {"startupSysBooks = \"tour,none, tools.sbk\"\nreturn startupSysBooks", "C:\\TOUR.QVN,C:\\TOOLS.SBK"},
        {"startupSysBooks = \"tour.qvn\" & CRLF & \"Forbid it?\"\nreturn itemCount(startupSysBooks)", "2"},
        {"sysUnits = metric\nreturn sysUnits && sysLevel", "metric reader"},
        {"sysLevel = reader\nsysLevel = author",
         "error 8021: Cannot execute this command in runtime version."},
        {"sysChangesDB = false\nreturn sysChangesDB && sysGrid && sysHistoryRecord", "false false true"},
        {"sysIDate = 3", "error 8095: Value \"3\" is out of range."},
        // Ten of the lines, and no empty ones.
        {"sysPasswords = \"a\" & CRLF & CRLF & \"b\" & CRLF & \"c\"\n"
         "return sysPasswords = \"a\" & CRLF & \"b\" & CRLF & \"c\" & CRLF",
         "true"},
        {"local i\nlocal many\nstep i from 1 to 12\n many = many & i & CRLF\nend\n"
         "sysPasswords = many\nreturn textlineCount(sysPasswords)",
         "10"},
        {"return printerStyle", "error 8021: Cannot execute this command in runtime version."},
        {"activeWindowHandle = 999",
         "error 8044: Cannot set this system property. Check that it is settable."},
    };
    // The added return gives "0" to statements that were expected to fail but went through, so
    // such a case can't pass unnoticed.
    for (const auto &[statements, answer] : cases)
        EXPECT_EQ(run(statements + std::string("\nreturn 0")), answer) << statements;
}

} // namespace
} // namespace app
