/*
 * Drives the display device through its command strings, as a script would, and checks the
 * answers. tell sends a command alone; ask with QVNGRAPHICFX also says where notifications go, and
 * take returns what has arrived in the task's Told and empties it. Pixels are read from the
 * screen, so a test must settle or wait until painting is done; wait also moves the machine's
 * clock on, which effects need. Graphics are numbered in the order they are opened, so the numbers
 * expected depend on the order of the commands in a test.
 */
#include "graphics/device/display_test_fixture.h"
#include "platform/bitmaps.h"
#include "platform/tasks.h"

#include <random>
#include <sstream>

namespace graphics {
namespace {

// Adds the second number, which is expected to be zero, to the code: anything else would show in
// the text.
int hear(uint16_t code, uint16_t zero, uint16_t graphic) {
    own<Told>().text += "called " + std::to_string(code + zero) + ":" + std::to_string(graphic) + " ";
    return 0;
}
const ModuleRegistration listener{
    {.name = "LISTENER", .fileName = "LISTENER.DLL", .entries = {{"hear", hear}}}};

TEST_F(Display, AnswersCommands) {
    EXPECT_EQ(tell("close all"), "0");
    EXPECT_EQ(tell("open sun.bmp alias sky"), "1");
    const auto everything = [&] {
        std::string all;
        for (const char *item : {"position", "size", "extent", "visible", "style"})
            all += tell("status sky " + std::string(item)) + " ";
        return all + tell("where sky source") + " " + tell("info sky text") + " " +
               std::to_string(call("QVNGETGRAPHICID", {"SKY"}));
    };
    const std::string before = everything();
    // The window is 108 wide though the picture has 48, since createDisplayWindow raises the width
    // to the system's minimum before adding the frame; the height is 40 and 27 of frame. Four
    // zeros stand for no source, and SKY finds sky.
    EXPECT_EQ(before, "0,0 108,67 48,40 false overlapped 0,0,0,0 sun.bmp 1");
    // Refusals and plain questions, none of which may change sky. No graphic is called x:
    // capability answers all the same, while close, play and put give 12006.
    const std::pair<const char *, const char *> commands[] = {
        {"", "error 10018"},
        {"open", "error 10018"},
        {"dance sky", "error 10023"},
        {"open sun.bmp alias SKY", "error 10035"},
        {"open sun.bmp style foo", "error 10021"},
        {"open sun.bmp style 99999999999", "error 10021"},
        {"open sun.bmp parent main", "error 10021"},
        {"open sun.bmp style child parent 0", "error 10017"},
        {"open sun.bmp style popup parent 9999", "error 10017"},
        {"open sun.bmp type TGA", "error 10032"},
        {"open sun.bmp type GIF", "error 12002"},
        {"open moon.bmp", "error 12001"},
        {"open cut.bmp", "error 12003"},
        {"open 12x type LPDIB", "error 12001"},
        {"open 4000000000 type LPDIB", "error 12001"},
        {"open 9999 type HBITMAP", "error 12001"},
        {"open D: type PhotoCD", "error 12001"},
        {"open D:12 type PhotoCD", "error 12014"},
        {"open D:12;768x512 type PhotoCD", "error 12015"},
        {"close x", "error 12006"},
        {"play x wipe", "error 12006"},
        {"put x source at 0 0 5 5", "error 12006"},
        {"window sky", "error 10018"},
        {"window sky state", "error 10018"},
        {"window sky state dim", "error 10021"},
        {"window sky colour red", "error 10025"},
        {"window sky position 1 x", "error 10021"},
        {"window sky position 1,99999", "error 10021"},
        {"window sky size 10,0", "error 10021"},
        {"window sky size 10,-5", "error 10021"},
        {"status sky", "error 10018"},
        {"status sky weight", "error 10025"},
        {"info sky", "error 10018"},
        {"where sky", "error 10018"},
        {"info sky weight", "error 10025"},
        {"capability x", "error 10018"},
        {"capability x speed", "FALSE"},
        {"capability x device type", "bitmap"},
        {"CAPABILITY x Has Video", "TRUE"},
        {"put sky source", "error 10018"},
        {"put sky middle at 1 2 3 4", "error 10025"},
        {"put sky source at 0 0 10", "error 10021"},
        {"put sky source at 0 0 10 -10", "error 10021"},
        {"put sky destination at 0 0 30000 30000", "error 10021"},
        {"where sky middle", "error 10025"},
        {"info sky file", "C:\\SUN.BMP"},
        {"info sky product", "Quelthorn Bitmap Displayer"},
    };
    for (const auto &[command, answer] : commands) {
        EXPECT_EQ(tell(command), answer) << command;
        // Compared after each command, so that one which is refused halfway and leaves a trace is
        // found under its own text.
        EXPECT_EQ(everything(), before) << command;
    }
}

TEST_F(Display, TakesOptionsAsWholeWords) {
    EXPECT_EQ(tell("open sun.bmp alias type style child"), "1") << "an option as an alias";
    EXPECT_EQ(tell("status type style"), "child");
    // This alias ends in the word type, which must not be read as the option.
    EXPECT_EQ(tell("open sun.bmp alias prototype"), "2");
    EXPECT_EQ(tell("open sun.bmp style 5"), "3") << "the file's name is the alias";
    EXPECT_EQ(GetWindowLong(windowOf("sun.bmp"), GWL_EXSTYLE), 5);
    EXPECT_EQ(tell("window prototype text The text, as it IS"), "0");
    EXPECT_EQ(tell("info prototype text"), "The text, as it IS");
    // The default is the first title, which here is the file's name and not the alias.
    EXPECT_EQ(tell("window prototype text default"), "0");
    EXPECT_EQ(tell("info prototype text"), "sun.bmp");

    const Block buffer = GlobalAlloc(GMEM_ZEROINIT, 6);
    EXPECT_EQ(call("QVNGETGRAPHICNAME", {2, GlobalLock(buffer).value, 5}), 5);
    EXPECT_EQ(farSpace().resolveText(GlobalLock(buffer)), "proto");
    // The length of 99 claims more than the six bytes of the block, and prototype has nine
    // letters; above, a length of 5 gave the first five.
    EXPECT_EQ(call("QVNGETGRAPHICNAME", {2, GlobalLock(buffer).value, 99}), 0) << "there is no room for nine";
    EXPECT_EQ(call("QVNGETGRAPHICNAME", {9, GlobalLock(buffer).value, 5}), 0);

    EXPECT_EQ(ask("QVNBMPERRORSTRING", {642}), "Ok");
    EXPECT_EQ(ask("QVNBMPERRORSTRING", {10035}), "That alias is already in use.");
    // The device does answer 10032, for an unknown type, but has no text for it.
    EXPECT_EQ(ask("QVNBMPERRORSTRING", {10032}), "No string for that error code was found.");
}

TEST_F(Display, FindsOutWhatAFileIs) {
    for (const auto &file : std::filesystem::directory_iterator("graphics/readers/samples")) {
        const std::string name = file.path().filename();
        // Throws if the name is taken, so no sample may be called sun.bmp, cut.bmp or house.wmf.
        std::filesystem::copy_file(file, std::filesystem::path(folder()) / name);
        EXPECT_FALSE(tell("open " + name).starts_with("error")) << name;
    }
}

TEST_F(Display, ShowsWhatIsPut) {
    tell("open sun.bmp alias sun style popup");
    tell("window sun size 202,202"); // with its border
    tell("window sun state show");
    EXPECT_EQ(pixel(1, 1), blue);
    // The border takes column 0, so the 48 columns of the picture are 1 to 48 on the screen.
    EXPECT_EQ(pixel(48, 1), blue);
    EXPECT_EQ(pixel(49, 1), white);
    // Twice the picture's size: 96 columns beginning at 1 + 100 are 101 to 196.
    tell("put sun destination at 100 100 96 80");
    settle();
    EXPECT_EQ(pixel(1, 1), white);
    EXPECT_EQ(pixel(101, 101), blue);
    EXPECT_EQ(pixel(196, 101), blue);
    EXPECT_EQ(pixel(197, 101), white);
    tell("put sun source at 24 10 48 40"); // half of it lies beside the picture
    settle();
    EXPECT_NE(pixel(101, 101), blue);
    // Column 190 lies (190 - 101) / 2 = 44 columns into the source, which is 24 + 44 = 68 in a
    // picture of 48, so it keeps the white that render begins with.
    EXPECT_EQ(pixel(190, 101), white);
    EXPECT_EQ(tell("where sun source"), "24,10,48,40");
}

TEST_F(Display, KeepsWhatAScriptHadInMemory) {
    const DeviceContext screen = GetDC({}), context = CreateCompatibleDC(screen);
    const Bitmap bitmap = CreateCompatibleBitmap(screen, 20, 10);
    const Bitmap before = SelectObject(context, bitmap);
    PatBlt(context, 0, 0, 20, 10, WHITENESS);
    SetPixel(context, 3, 2, red);
    SelectObject(context, before);

    const BITMAPINFOHEADER header{.biWidth = 20, .biHeight = 10, .biBitCount = 24};
    // A row of 20 pixels takes 60 bytes, already a multiple of four, and ten rows take 600. The
    // zeros are black pixels.
    const Block dib = GlobalAlloc(GMEM_ZEROINIT, sizeof header + 600);
    std::ranges::copy(std::as_bytes(std::span(&header, 1)), blockBytes(dib).begin());
    EXPECT_EQ(tell("open " + std::to_string(bitmap.number()) + " alias a type HBITMAP style popup"), "1");
    EXPECT_EQ(tell("open " + std::to_string(GlobalLock(dib).value) + " alias b style popup"), "2");
    EXPECT_EQ(tell("open " + std::to_string(GlobalLock(dib).value + 1) + " alias c"), "error 12003");
    // Both originals go before anything is shown, so the pixels below must come from what the
    // device has kept itself.
    DeleteObject(bitmap);
    GlobalFree(dib);
    tell("window b position 100,0");
    tell("window a state show");
    tell("window b state show");
    // The border moves the point 3,2 to 4,3, and in window b, which stands at 100, to 104,3.
    EXPECT_EQ(pixel(4, 3), red);
    EXPECT_EQ(pixel(5, 3), white);
    EXPECT_EQ(pixel(104, 3), 0u);
}

// A notification is a code and a graphic: 1 for done, 2 for replaced, 3 for closed and 4 for
// failed.
TEST_F(Display, TellsWhenAnEffectIsDone) {
    tell("open sun.bmp alias sun style popup");
    const auto tellFor = [&](const std::string &command) {
        return ask("QVNGRAPHICFX", {command, main, told});
    };
    tellFor("play sun");
    EXPECT_EQ(take(), "") << "nobody has asked";
    tellFor("play sun notify");
    EXPECT_EQ(take(), "1:1 ") << "nothing plays";
    tellFor("window sun state dim notify");
    EXPECT_EQ(take(), "4:1 ");
    // With no graphic named the number is 65535, and the failure is told even though notify is
    // missing.
    tellFor("play");
    EXPECT_EQ(take(), "4:65535 ");
    tellFor("play sun wipe notify");
    wait(1000);
    EXPECT_EQ(take(), "");
    // The wipe is still going after a second; show puts the dissolve in its place and tells the
    // wipe's notification at once.
    tellFor("play sun dissolve fast notify");
    EXPECT_EQ(take(), "2:1 ") << "another one has taken its place";
    wait(1000);
    EXPECT_EQ(take(), "1:1 ");
    tellFor("play sun wipe notify");
    wait(500);
    tellFor("close sun");
    EXPECT_EQ(take(), "3:1 ");

    // In place of a window the caller may give the address of a procedure, here with 0 as the
    // message.
    const Entry *const procedure = GetProcAddress(LoadLibrary("LISTENER"), "hear");
    const uint32_t address = entryAddress(*procedure).value;
    tell("open sun.bmp alias sun style popup");
    ask("QVNGRAPHICFX", {"play sun wipe notify", address, 0});
    wait(2000);
    // The reopened sun is graphic 2: the number of the closed one is not used again.
    EXPECT_EQ(take(), "called 1:2 ");
    ask("QVNGRAPHICFX", {"play sun notify", address + 1, 0});
    ask("QVNGRAPHICFX", {"play sun wipe notify", Window(9999), told});
    wait(2000);
    EXPECT_EQ(take(), "") << "there is nobody at these places";
}

TEST_F(Display, PlaysEffectsInItsWindow) {
    tell("open sun.bmp alias sun style popup");
    tell("put sun destination at 0 0 200 40");
    tell("window sun size 202,42");
    tell("play sun wipe left color 255 0 0");
    wait(1000);
    // Halfway through, one edge must be red and the other not, whichever side the wipe begins at.
    const std::string halves[] = {pixel(2, 10) == red ? "red" : "picture",
                                  pixel(199, 10) == red ? "red" : "picture"};
    EXPECT_NE(halves[0], halves[1]);
    // What was covered meanwhile comes back as it will be.
    const Window cover = CreateWindow("QVNMain", "", WS_POPUP | WS_VISIBLE, 90, 0, 20, 60, {}, {}, {});
    settle();
    DestroyWindow(cover);
    settle();
    EXPECT_EQ(pixel(100, 10), red);
    wait(1000);
    EXPECT_EQ(pixel(2, 10), red);
    EXPECT_EQ(pixel(199, 10), red);
    tell("window sun position 0,0");
    EXPECT_EQ(pixel(2, 2), blue) << "the next command brings the picture back";

    // With wait the answer comes when the wipe has ended and effectEnded has hidden the window.
    EXPECT_EQ(tell("window sun state hide wipe wait"), "0");
    EXPECT_EQ(tell("status sun visible"), "false") << "after some two seconds of the machine's clock";
    EXPECT_EQ(tell("window sun state hide wipe"), "0") << "and again, where nobody sees it";
    tell("window sun state minimize");
    settle();
    EXPECT_TRUE(IsIconic(windowOf("sun")));
}

TEST_F(Display, SurvivesAnEffectThatLosesItsCallbacks) {
    tell("open sun.bmp alias sun style popup");
    for (const char *setter : {"ZORVQVNFXSETDCREQCALLBACK", "ZORVQVNFXSETDCRELCALLBACK"}) {
        ask("QVNGRAPHICFX", {"play sun wipe notify", main, told});
        wait(100);
        // Clears the callback for the numbers 1 to 9 instead of asking which one is playing.
        for (int effect = 1; effect < 10; ++effect) call(setter, {effect, 0, 0});
        wait(100);
        EXPECT_EQ(take(), "4:1 ") << setter;
    }
}

TEST_F(Display, ClosesWithItsWindow) {
    tell("open sun.bmp alias sun");
    tell("window sun state show");
    SendMessage(windowOf("sun"), WM_SYSCOMMAND, SC_CLOSE);
    EXPECT_EQ(tell("status sun window"), "error 12006");

    tell("open sun.bmp alias sun style child");
    tell("play sun wipe notify");
    settle();
    DestroyWindow(main);
    wait(100);
    const Window other = CreateWindow("QVNMain", "", WS_POPUP, 0, 0, 600, 400, {}, {}, {});
    EXPECT_EQ(tell("status sun window"), "error 12006") << "it has gone with the program's window";
    EXPECT_EQ(tell("open sun.bmp alias sun style child"), "3");
    const Window panel = CreateWindow("QVNMain", "", WS_POPUP, 0, 0, 600, 400, {}, {}, {});
    EXPECT_EQ(tell("open sun.bmp alias b style child parent " + std::to_string(panel.number())), "4");
    // This window is only a parent. Its graphic stays open without a window, whereas the loss of
    // main above closed the graphic too.
    DestroyWindow(panel);
    EXPECT_EQ(tell("status b window"), "0") << "it waits to be closed";
    EXPECT_EQ(tell("status b visible"), "false");
    EXPECT_EQ(tell("play b wipe"), "error 12005");
    EXPECT_EQ(tell("put b source at 0 0 5 5"), "0");
    EXPECT_EQ(tell("close b"), "0");
    DestroyWindow(other);
    // The windows this test made have all gone by now; in the first test, with main open, the same
    // command gave 0.
    EXPECT_EQ(tell("close all"), "error 10303");
}

TEST_F(Display, BelongsToItsProgram) {
    tell("open sun.bmp alias sun");
    startTask("other", [&] {
        makeMain();
        // Aliases belong to one program, while the numbers run on across programs: hence 2 here
        // and 3 for b below.
        EXPECT_EQ(tell("open sun.bmp alias sun style popup"), "2");
        tell("play sun wipe");
        settle();
        return 0; // and closes nothing
    });
    EXPECT_EQ(tell("status sun style"), "overlapped");
    EXPECT_EQ(tell("open sun.bmp alias sun"), "error 10035");
    EXPECT_EQ(tell("open sun.bmp alias b"), "3");
    const Window window = windowOf("b");
    FreeLibrary(library);
    EXPECT_FALSE(IsWindow(window));
}

// Whatever scripts say, and however often: each command answers, and the windows come and go with the
// graphics.
TEST_F(Display, SurvivesRandomCommands) {
    // The fixed seed gives the same commands in each run; changing a list or the order of the
    // draws gives others.
    std::mt19937 random(1);
    const auto pick = [&](const auto &all) { return all[random() % std::size(all)]; };
    constexpr const char *commands[] = {"open sun.bmp alias NAME style STYLE",
                                        "open house.wmf alias NAME style STYLE EFFECT",
                                        "window NAME state STATE",
                                        "window NAME state STATE EFFECT",
                                        "window NAME position NUMBER,NUMBER",
                                        "window NAME size NUMBER,NUMBER",
                                        "window NAME text NAME",
                                        "play NAME EFFECT",
                                        "play NAME EFFECT notify",
                                        "put NAME source at NUMBER NUMBER NUMBER NUMBER",
                                        "put NAME destination at NUMBER NUMBER NUMBER NUMBER",
                                        "status NAME position",
                                        "where NAME source",
                                        "capability NAME static",
                                        "info NAME file",
                                        "close NAME"};
    // Aliases that are easily mistaken: one has a comma, one is also an effect, and one is the
    // word close takes for everything.
    constexpr const char *names[] = {"sun", "a,b", "wipe", "all"};
    constexpr const char *styles[] = {"child", "popup", "overlapped", "268435456", "1342177280", "5"};
    constexpr const char *states[] = {"hide", "normal",   "minimized", "maximized", "aswas",
                                      "show", "minimize", "iconic",    "asis"};
    constexpr const char *effects[] = {"wipe left", "zoom fast", "dissolve speed 100", "tear wait",
                                       "puzzle",    "push top",  "slide color 1 2 3",  "fade noyield wait",
                                       "turnpage",  "none"};
    size_t done = 0;
    for (int i = 0; i < 20'000; ++i) {
        std::string command;
        for (std::istringstream words(pick(commands)); !words.eof();) {
            std::string word;
            std::getline(words, word, ' ');
            // About one word in fifty is left out, so that incomplete commands come up too.
            if (random() % 50 == 0) continue;
            // Puts one value in every place, so both halves of NUMBER,NUMBER become alike. A value
            // must not contain its own placeholder, or the loop would not end.
            const auto put = [&](const char *kind, const std::string &value) {
                for (size_t at; (at = word.find(kind)) != std::string::npos;)
                    word.replace(at, strlen(kind), value);
            };
            put("NAME", pick(names)), put("STYLE", pick(styles)), put("STATE", pick(states));
            // The number is made an int before 20 is taken off, so it runs from -20 to 279.
            put("EFFECT", pick(effects)),
                put("NUMBER", std::to_string(static_cast<int>(random() % 300) - 20));
            command += word + ' ';
        }
        done += !ask("QVNGRAPHICFX", {command, main, told}).starts_with("error");
        if (random() % 20 == 0) wait(random() % 300);
        // Some forty times in the run the main window goes, with its children. The new one must be
        // stored in main, which later commands pass on.
        if (random() % 500 == 0) {
            DestroyWindow(main);
            main = makeMain();
        }
    }
    // Without this the test would also pass if the device refused everything.
    EXPECT_GT(done, 5'000u);
    EXPECT_EQ(tell("close all"), "0");
    EXPECT_FALSE(GetWindow(main, GW_CHILD));
}

} // namespace
} // namespace graphics
