/*
 * Plays scenarios with a small program that notes the messages it gets as words in one text, its
 * diary. The helper play() writes the steps to a temporary file and passes run and evaluate to
 * playScenario, which work on the same diary from inside the program's task. Reading the diary
 * empties it, so an "expect" on it sees what has happened since the last one. The tests check
 * input, the clock, dialogs that stay open between steps, and the texts and results of failures.
 */
#include "platform/scenario.h"

#include "platform/clock.h"
#include "platform/controls.h"
#include "platform/dialogs.h"
#include "platform/machine.h"
#include "platform/modules.h"
#include "platform/windows.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>

#include <unistd.h>

namespace platform {
namespace {

// A program that writes down what happens to it.
struct Diary {
    std::string text;
    bool restless =
        false; // looks for messages again and again, as books with idle handlers make a program do
    // Counts the looks for a message that found none.
    unsigned idles = 0;

    void note(const std::string &entry) { text += (text.empty() ? "" : " ") + entry; }
};

LResult procedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    Diary &diary = shared<Diary>();
    const std::string point = std::to_string(lParam.lo()) + "," + std::to_string(lParam.hi());
    switch (message) {
    case WM_LBUTTONDOWN: diary.note("press " + point); break;
    case WM_LBUTTONDBLCLK: diary.note("double"); break;
    case WM_LBUTTONUP: diary.note("release"); break;
    case WM_RBUTTONDOWN: diary.note("right " + point); break;
    case WM_KEYDOWN: diary.note("key" + std::to_string(wParam)); break;
    case WM_CHAR: diary.note("'" + std::string{static_cast<char>(wParam)} + "'"); break;
    // Ends here, while the other noted messages go on to DefWindowProc.
    case WM_SYSCHAR: diary.note("Alt+" + std::string{static_cast<char>(wParam)}); return 0;
    case WM_TIMER: diary.note("tick"); break;
    case WM_DESTROY: PostQuitMessage(0); break;
    default: break;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

int keepDiary(const ProgramStart &start) {
    if (!start.commandLine.empty()) shared<Diary>().note(start.commandLine);
    // Without CS_DBLCLKS the second press of a double click would arrive as an ordinary
    // WM_LBUTTONDOWN, and "double" would not be noted.
    RegisterClass({.name = "diary",
                   .procedure = procedure,
                   .style = CS_DBLCLKS,
                   .module = start.instance,
                   .background = Brush(6)});
    // A popup without a frame, so positions in it count from its corner at 10, 20: a click at 15
    // 26 is noted as 5,6.
    const Window window =
        CreateWindow("diary", "", WS_POPUP | WS_VISIBLE, 10, 20, 100, 100, {}, {}, start.instance);
    SetTimer(window, 1, 1000);
    for (Message message;;) {
        if (shared<Diary>().restless) {
            // PeekMessage returns at once when there is nothing, so the loop goes round without
            // ever waiting.
            if (!PeekMessage(message, {}, 0, 0, PM_REMOVE)) {
                ++shared<Diary>().idles;
                continue;
            }
        } else {
            GetMessage(message);
        }
        // Checked here for both ways of getting a message; the answer of GetMessage is not used.
        if (message.number == WM_QUIT) return 0;
        TranslateMessage(message);
        DispatchMessage(message);
    }
}

const ModuleRegistration program{{.name = "DIARY", .fileName = "DIARY.EXE", .main = keepDiary}};

LResult endByAnyKey(Window dialog, unsigned message, WParam wParam, LParam) {
    // The number of the button becomes the result of the dialog: Enter presses OK, and "closed1"
    // is noted.
    if (message == WM_COMMAND) EndDialog(dialog, wParam);
    return message == WM_INITDIALOG;
}

void run(const std::string &statement) {
    const Window window = GetWindow({}, GW_CHILD);
    Diary &diary = shared<Diary>();
    if (statement == "fail") throw ScriptFailure{"It did not work."};
    if (statement == "hurry") diary.restless = true;
    if (statement == "close") DestroyWindow(window);
    // Keeps the task busy without asking for messages. It ends only because the clock also moves
    // while a program keeps reading it.
    if (statement == "pause")
        for (const uint32_t begin = GetTickCount(); GetTickCount() - begin < 3000;) {
        }
    // The note is written when the box has been answered: 6 is Yes, 7 is No.
    if (statement == "ask")
        diary.note("answer" + std::to_string(MessageBox({}, "Save\r\nit?", "Diary", MB_YESNOCANCEL)));
    if (statement == "dialog") {
        DialogTemplate dialog{.place = {0, 0, 100, 50}};
        dialog.controls.push_back(
            {"BUTTON", "OK", IDOK, WS_VISIBLE | WS_TABSTOP | BS_DEFPUSHBUTTON, 0, {5, 5, 40, 20}});
        diary.note("closed" + std::to_string(DialogBox({}, dialog, {}, endByAnyKey)));
    }
}

std::string evaluate(const std::string &expression) {
    if (expression == "time") return std::to_string(messageTime());
    // Only tells many from few, as the exact number of rounds does not matter.
    if (expression == "idles") return shared<Diary>().idles > 100 ? "many" : "few";
    // Any other expression, such as "diary", takes the text and leaves it empty.
    return std::exchange(shared<Diary>().text, {});
}

struct Played {
    int result;
    std::string output, errors; // without the name of the file
};

Played play(const std::string &steps, const std::string &file = "") {
    // An array and not a pointer, because mkstemp writes the real name over the X's.
    char path[] = "/tmp/quorvane-scenario-XXXXXX";
    // Creates the file to reserve its name; the stream below opens it again by that name.
    close(mkstemp(path));
    std::ofstream(path) << steps;
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    Played played;
    played.result = playScenario(path, "DIARY", file, {run, evaluate});
    played.output = testing::internal::GetCapturedStdout();
    played.errors = testing::internal::GetCapturedStderr();
    // The size of the array includes its closing zero, which makes up for the colon after the
    // path: "path:2: text" becomes "2: text".
    if (played.errors.starts_with(path)) played.errors.erase(0, sizeof path);
    std::remove(path);
    return played;
}

TEST(Scenario, UsesAProgramAsAPersonWould) {
    // The last part shows both ways of a box: the first has no prepared answer and gets Yes, 6;
    // the second gets No, 7. The empty second "boxes" shows that the first has taken both lines.
    const Played played = play(R"(
# Comments and blank lines do nothing.
size 400 300
expect "C:\\BOOKS\\TOUR.QVN" diary
click 15 26          # at 5, 6 of the window
click 15 26          # no double click
expect "press 5,6 release press 5,6 release" diary
dblclick 30 40
expect "press 20,20 release double release" diary
rclick 15 26
expect "right 5,6" diary
press 11 21
move 20 21
release 20 21
expect "press 1,1 release" diary
key F5
key LeftArrow
expect "key116 key37" diary
key Alt+X
expect "Alt+x" diary
type "aB\"é\t"
expect "key65 'a' key16 key66 'B' key16 key222 '\"' 'é' key9 '\t'" diary
script ask           # nobody has prepared an answer
answer No "Save"
script ask
expect "answer6 answer7" diary
boxes
boxes
)",
                               "/Books/Tour.qvn");
    EXPECT_EQ(played.errors, "");
    EXPECT_EQ(played.result, 0);
    EXPECT_EQ(played.output, "Diary: Save it? [Yes]\nDiary: Save it? [No]\n");
}

TEST(Scenario, HasAClockOfItsOwn) {
    // The timer ticks each 1000. The pause runs from 2000 to 5000, and the ticks due in it arrive
    // as one, since timer messages do not pile up. With those at 6000 and 7000 that makes the
    // three before the click.
    const Played played = play(R"(
wait 999
expect "" diary
expect "999" time
wait 1001
expect "tick tick" diary
script pause         # in which the clock moves by itself
expect "5000" time
script hurry         # from now on the program never waits
wait 2000
expect "many" idles
click 20 30
expect "tick tick tick press 10,10 release" diary
wait 999
expect "" diary
wait 1
expect "tick" diary
)");
    EXPECT_EQ(played.errors, "");
}

TEST(Scenario, AScriptMayOpenADialogForTheNextSteps) {
    // Both scripts are still waiting when the next "expect" reads an empty diary; the key then
    // closes the dialog or box, and the script notes its result.
    const Played played = play(R"(
script dialog
expect "" diary
key Enter
expect "closed1" diary
answer later
script ask
expect "" diary
key N
expect "answer7" diary
)");
    EXPECT_EQ(played.errors, "");
}

TEST(Scenario, EndsWithTheFirstFailure) {
    const struct {
        const char *steps;
        int result;
        const char *errors;
    } cases[] = {
        {"key X\nexpect \"a\\nb\" diary", 1, "2: expected \"a\\nb\", got \"key88 'x'\"\n"},
        {"script fail\nboxes", 1, "1: It did not work.\n"},
        {"answer Retry\nscript ask", 1, "2: Diary: Save it? [Yes]: the box has no button Retry\n"},
        {"\nanswer Yes\nwait 1", 1, "2: Nothing has asked for this answer.\n"},
        {"script close\nwait 5\nclick 1 1", 1, "3: The program has ended.\n"},
        {"shot /proc/picture.png", 1, "1: /proc/picture.png cannot be written.\n"},
        // Nothing is played when the scenario cannot be read to its end.
        {"script fail\nclik 1 1", 2, "2: There is no step \"clik\".\n"},
        {"click 1", 2, "1: Something is missing at the end.\n"},
        {"click 1 2x", 2, "1: \"2x\" is no number.\n"},
        {"click 1 2 3", 2, "1: The line should end before \"3\".\n"},
        {"press 1 2 left", 2, "1: Only \"right\" may follow the point.\n"},
        {"wait 1\nsize 5 5", 2, "2: Only the first steps may tell what the machine is like.\n"},
        {"key Ctrl+Nothing", 2, "1: There is no key \"Nothing\".\n"},
        {"type \"open", 2, "1: The closing quote is missing.\n"},
        {"answer Perhaps", 2, "1: No box has a button \"Perhaps\".\n"},
    };
    for (const auto &test : cases) {
        const Played played = play(test.steps);
        // Adding the steps to the message tells which case has failed.
        EXPECT_EQ(played.result, test.result) << test.steps;
        EXPECT_EQ(played.errors, test.errors);
    }
    // A folder can be opened as a file, but reading from it fails, which must count as unreadable
    // and not as an empty scenario.
    EXPECT_EQ(playScenario("/tmp", "DIARY", "", {run, evaluate}), 2); // a folder
}

} // namespace
} // namespace platform
