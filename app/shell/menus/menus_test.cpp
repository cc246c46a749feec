/*
 * Plays short scripts in a running program and checks which menus its windows have afterwards and
 * what commands do to a field. The fixture first writes a menu bar to disk; tests that need it
 * import it as "mine", then assign it to a viewer or open one of its popups. Where a script can't
 * look closely enough, a test sets `act`, and the script calls it with the program at hand.
 */
#include "app/shell/program_test_fixture.h"
#include "data/menu_blocks.h"
#include "data/menus.h"
#include "data/records.h"
#include "platform/menus.h"
#include "platform/painting.h"

#include <filesystem>
#include <map>
#include <random>

namespace app {
namespace {

class MenusTest : public ProgramTest {
protected:
    // A menu bar as a file, which has no header.
    void SetUp() override {
        const std::vector<std::byte> block = data::menuBarBlock(802);
        // Both the pointer and the length leave the header out. With only the pointer moved, the
        // write would run past the block; with only the length cut, the file would lose its end.
        std::ofstream(folder() + "/preview.mnu", std::ios::binary)
            .write(reinterpret_cast<const char *>(block.data()) + sizeof(data::ResourceData),
                   static_cast<std::streamsize>(block.size() - sizeof(data::ResourceData)));
    }
    static inline const std::string importBar =
        "script import menuBar resource \"C:\\preview.mnu\" as \"mine\"\n";
};

// The first run saves the book with its new bar, and the second opens that book: "1 3" shows that
// the assignment was stored. After `null` the main window falls back to the usual bar, where
// "file" comes first.
TEST_F(MenusTest, ABarFromAFileGoesWithItsBook) {
    EXPECT_EQ(play("expect \"4\" menuPosition(\"page\")\n" + importBar +
                   "script menuBar of mainWindow = menuBar \"mine\"\n"
                   "expect \"1\" menuPosition(\"previewFile\")\n"
                   "script save as \"C:\\barred.qvn\", true\n"),
              "");
    EXPECT_EQ(play("expect \"1 3\" menuPosition(\"previewFile\") && menuPosition(\"view\")\n"
                   "script menuBar of mainWindow = null\n"
                   "expect \"1\" menuPosition(\"file\")\n",
                   "barred.qvn"),
              "");
}

TEST_F(MenusTest, AnotherWindowHasItsOwnBarBesideTheMainOne) {
    act = [](Program &program) {
        int menus = 0;
        // One digit for each window: 6 menus in the main one, then 6 * 10 + 4 = 64. It needs the
        // main viewer to come first and counts below 10.
        for (const Viewer *const viewer : program.viewers.open())
            menus = menus * 10 + GetMenuItemCount(GetMenu(viewer->frame));
        EXPECT_EQ(menus, 64);
    };
    EXPECT_EQ(play(importBar + "script new viewer; name of it = \"other\"; menuBar of it = menuBar "
                               "\"mine\"; show viewer \"other\"\n"
                               "script act\n"),
              "");
}

TEST_F(MenusTest, AMenuOfAStoredBarOpensAnywhere) {
    // The keys that answer the popup come after `send choose`, so the handler leaves the result in
    // a system variable, from which `told` fetches it later.
    giveScript(bookReference(), "to handle choose\n system what\n"
                                " what = popupMenu(\"1500,1500\", menuBar \"mine\", \"view\")\nend\n"
                                "to get told\n system what\n return what\nend\n");
    EXPECT_EQ(play(importBar + "script send choose\nkey DownArrow\nkey Enter\n"
                               "expect \"Zoom,Zoom\" told()\n"
                               "script send choose\nkey Escape\n"
                               "expect \"\" told()\n"),
              "");
}

TEST_F(MenusTest, WindowsShowWhateverCanBeRead) {
    act = [](Program &program) {
        const platform::Window frame = program.viewers.main().frame;
        // A fixed seed, so that a failure comes back with the same damaged bytes on the next run.
        std::mt19937 random(1);
        int shown = 0;
        for (int i = 0; i < 1000; ++i) {
            std::vector<std::byte> block = data::menuBarBlock(800);
            for (int byte = 0; byte < 8; ++byte) block[random() % block.size()] = std::byte(random());
            const auto stored = readMenuBar(block);
            if (!stored) continue;
            const MenuBar bar(*stored);
            shown += SetMenu(frame, bar.menu);
            UpdateWindow(frame);
            // The frame gives the menu up before `bar` ends with this turn of the loop.
            SetMenu(frame, {});
        }
        // Without this the test would also pass if each damaged block were refused and no window
        // ever showed one.
        EXPECT_GT(shown, 0);
    };
    EXPECT_EQ(play("script act\n"), "");
}

// Each command of the menus, with the keys that its dialog wants.
TEST_F(MenusTest, UndoingACommandForATextLeavesWhatWasTypedBefore) {
    // A command that isn't named here gets Escape, which closes whatever it may have opened.
    const std::map<std::string_view, std::string> keys{{"Character", "key Alt+S\ntype \"24\"\nkey Enter\n"},
                                                       {"Paragraph", "key Alt+F\ntype \"0.5\"\nkey Enter\n"},
                                                       {"Graphic", "key Tab\nkey DownArrow\nkey Enter\n"}};
    std::string steps = "script import bitmap resource \"C:\\sun.bmp\" as \"sun\"\n"
                        "script draw field from 300,300 to 6000,3000; name of selection = \"f\"\n";
    const auto tryOut = [&](std::string_view command) {
        const auto known = keys.find(command);
        // Typing " three" is the older change that must survive the undo. The word copied next
        // gives Paste something to insert, and the rich text is noted just before the command, so
        // that changes of format count too.
        steps += "script text of field \"f\" = \"one two\"; focus = null; focus = field \"f\"\n"
                 "key Ctrl+End\ntype \" three\"\nkey Ctrl+Shift+LeftArrow\nkey Ctrl+C\n"
                 "script select word 2 of text of field \"f\"; was of this book = richText of field \"f\"\n"
                 "script send " +
                 std::string(command) + "\n" + (known == keys.end() ? "key Escape\n" : known->second) +
                 "script if richText of field \"f\" <> was of this book; changing of this book = changing of "
                 "this book && \"" +
                 std::string(command) +
                 "\"; send undo; end\n"
                 "expect \"true\" richText of field \"f\" = was of this book\n"
                 "expect \"one two three\" text of field \"f\"\n";
    };
    // Takes the commands from the table itself, so a new row in one of these menus is tried
    // without a change here, though the list expected below must then name it if it changes the
    // field.
    for (const data::MenuRow &row : data::menus)
        if (row.bar == 800 && row.kind == data::MenuRowKind::item && row.message != "Undo" &&
            (row.menu == "edit" || row.menu == "page" || row.menu.starts_with("text")))
            tryOut(row.message);
    tryOut("Graphic");
    // The script imports this picture in its first step, so it has to be in the folder before
    // `play`.
    std::filesystem::copy("tests/resources/sun.bmp", folder());
    // Only commands that really changed the field are in this list, so one that silently stops
    // working fails the test as well. `&&` puts a space before each name, and asking for the words
    // drops the first one.
    EXPECT_EQ(play(steps + "expect \"Cut Paste Clear Character Paragraph Bold Italic Underline StrikeOut "
                           "SuperScript SubScript Graphic\" words 1 to 99 of changing of this book\n"),
              "");
}

} // namespace
} // namespace app
