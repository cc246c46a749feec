/*
 * Prints through the calls that programs use, and judges what becomes of it. A test draws between
 * StartDoc and EndDoc on a context whose port is a file, then searches the bytes of that file or
 * lets pdftoppm turn it into pixels. Where the look matters, the same calls also go to a bitmap in
 * memory, which tells what is right. The later tests are about jobs that fail, are cancelled or go
 * to a program of the host: there return codes and the files left behind count.
 */
#include "platform/printing.h"

#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/files.h"
#include "platform/fonts.h"
#include "platform/ini.h"
#include "platform/machine_test_fixture.h"
#include "platform/messages.h"

#include <cstdlib>
#include <fstream>
#include <random>
#include <sstream>

#include <sys/resource.h>
#include <unistd.h>

namespace platform {
namespace {

constexpr const char *file = "C:\\PAGES.PDF";

class PrintingTest : public MachineTest {
protected:
    PrintingTest() : MachineTest(MachineOptions{}) {}

    // A missing file reads as an empty string, so a search for what must not be there proves
    // something only beside a check that the job has succeeded.
    static std::string contents() {
        std::ostringstream text;
        text << std::ifstream(hostPath(file), std::ios::binary).rdbuf();
        return text.str();
    }
    // Tells whether a job has left anything beside its result, such as a half-written file.
    static size_t files() { return findFiles("C:\\*.*").size(); }

    DeviceContext printer = CreateDC("QVPDF", "PDF", file);
};

// Words wait to become text of the file. Whoever draws over them, or looks, finds them in their place.
TEST_F(PrintingTest, WordsKeepTheirPlaceInTheOrder) {
    // The frame crosses "below", and its mode mixes with the pixels under it, so that word must
    // have become pixels by then. "on top" comes after the frame and crosses it too, while nothing
    // touches "apart".
    const auto draw = [](DeviceContext context) {
        SetBkMode(context, TRANSPARENT);
        TextOut(context, 10, 10, "below");
        SetROP2(context, R2_NOTXORPEN); // shows what lies there
        SelectObject(context, GetStockObject(GRAY_BRUSH));
        Rectangle(context, 20, 5, 60, 30);
        TextOut(context, 15, 14, "on top");
        TextOut(context, 10, 60, "apart");
    };
    ASSERT_GT(StartDoc(printer, "Order"), 0);
    ASSERT_GT(StartPage(printer), 0);
    draw(printer);

    const DeviceContext screen = CreateDC("DISPLAY"), memory = CreateCompatibleDC(screen);
    SelectObject(memory, CreateCompatibleBitmap(screen, 100, 100));
    // Paper starts white, so the bitmap must as well, or each pixel without ink could differ.
    PatBlt(memory, 0, 0, 100, 100, WHITENESS);
    draw(memory);
    int different = 0;
    // The page is still open here: reading its pixels must also show the words that wait.
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x) different += GetPixel(printer, x, y) != GetPixel(memory, x, y);
    EXPECT_EQ(different, 0);
    EXPECT_GT(EndPage(printer), 0);
    EXPECT_GT(EndDoc(printer), 0);
    EXPECT_TRUE(contents().starts_with("%PDF"));
}

TEST_F(PrintingTest, APageOfWordsHasNoPictures) {
    StartDoc(printer, "Words");
    StartPage(printer);
    SetBkMode(printer, TRANSPARENT);
    for (int line = 0; line < 40; ++line)
        TextOut(printer, 100, line * 16, "Many words stand below each other.");
    EndPage(printer);
    EXPECT_GT(EndDoc(printer), 0);
    // In a PDF each picture is an object of the subtype Image, so its absence means that no word
    // became pixels. The embedded TrueType font, found by its key FontFile2, shows that the words
    // are there as text.
    EXPECT_EQ(contents().find("/Image"), std::string::npos);
    EXPECT_NE(contents().find("/FontFile2"), std::string::npos);
}

TEST_F(PrintingTest, BoxesAndStraightLinesAreNoPicturesEither) {
    StartDoc(printer, "Boxes");
    StartPage(printer);
    const Brush brush = CreateSolidBrush(RGB(255, 220, 90));
    SelectObject(printer, brush);
    // The box covers the place of the line and of the words, so both must stay above it without
    // turning into a picture.
    Rectangle(printer, 0, 0, 2000, 3000);
    MoveTo(printer, 10, 100);
    LineTo(printer, 1900, 100);
    TextOut(printer, 100, 200, "Words in a box with a line.");
    EndPage(printer);
    EXPECT_GT(EndDoc(printer), 0);
    EXPECT_EQ(contents().find("/Image"), std::string::npos);
}

// Whatever is drawn in whatever order, the file shows what a bitmap shows, and nothing of the page before.
class ColoursTest : public PrintingTest, public testing::WithParamInterface<bool> {};

INSTANTIATE_TEST_SUITE_P(Printing, ColoursTest, testing::Bool());

// Draws at random on the second page and on a bitmap, then compares squares of both. It runs
// twice, in colour and in gray.
TEST_P(ColoursTest, TheFileLooksLikeTheSameCallsOnABitmap) {
    if (std::system("command -v pdftoppm >/dev/null") != 0) GTEST_SKIP() << "needs poppler-utils";
    constexpr int width = 600, height = 400;
    const bool inColour = GetParam();
    WriteProfileString("PDF", "colors", inColour ? "yes" : "no");
    // The printer from the fixture was made before the setting was written, so a new one takes its
    // place.
    DeleteDC(printer);
    printer = CreateDC("QVPDF", "PDF", file);
    const DeviceContext screen = CreateDC("DISPLAY"), memory = CreateCompatibleDC(screen);
    SelectObject(memory, CreateCompatibleBitmap(screen, width, height));
    PatBlt(memory, 0, 0, width, height, WHITENESS);
    StartDoc(printer, "Anything");
    StartPage(printer);
    // Only the second page is compared. If anything of this ellipse stayed on the surface, it
    // would show up there.
    Ellipse(printer, 100, 100, 500, 300);
    EndPage(printer);
    StartPage(printer);
    // Without shuffling, the seed of the test library is 0 and each run draws the same. With it,
    // the seed is printed and can be given again.
    std::mt19937 random(static_cast<unsigned>(testing::UnitTest::GetInstance()->random_seed()));
    const auto number = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
    for (int i = 0; i < 150; ++i) {
        // Right and bottom lie at least one pixel beyond left and top, so nothing is empty. Shapes
        // may reach over the edge of what is compared: a left of 599 allows a right of up to 799.
        const int left = number(width), top = number(height), right = left + 1 + number(200),
                  bottom = top + 1 + number(120), kind = number(8), isTransparent = number(2);
        const auto color = static_cast<ColorRef>(random() & 0xFFFFFF);
        // Kind 0 is a hatched box, 1 a box that mixes with what lies below, 2 and 3 are plain
        // boxes, 4 is an ellipse, 5 words, 6 an upright line and 7 a slanted one.
        const Brush brush = kind == 0 ? CreateHatchBrush(HS_CROSS, color) : CreateSolidBrush(color);
        for (const DeviceContext context : {printer, memory}) {
            SetBkMode(context, isTransparent ? TRANSPARENT : OPAQUE);
            SetROP2(context, kind == 1 ? R2_NOTXORPEN : R2_COPYPEN);
            SelectObject(context, brush);
            if (kind < 4) Rectangle(context, left, top, right, bottom);
            if (kind == 4) Ellipse(context, left, top, right, bottom);
            if (kind == 5) {
                // Angles count in tenths of a degree: words with an odd left rise by 30 degrees,
                // the others lie flat.
                const Font turned = CreateFont(40, 0, left % 2 * 300, 0, 0, false, false, false, 0, 0, 0, 0,
                                               0, "Arial"),
                           old = SelectObject(context, turned);
                TextOut(context, left, top, "Some words");
                SelectObject(context, old);
                DeleteObject(turned);
            }
            if (kind < 6) continue;
            MoveTo(context, left, top);
            LineTo(context, kind == 6 ? left : right, bottom);
        }
        // A brush must not be deleted while a context holds it, so both let go of it first.
        SelectObject(printer, GetStockObject(WHITE_BRUSH));
        SelectObject(memory, GetStockObject(WHITE_BRUSH));
        DeleteObject(brush);
    }
    EXPECT_GT(EndPage(printer), 0);
    ASSERT_GT(EndDoc(printer), 0);

    const std::string picture = hostPath("C:\\PAGE");
    // At 300 dots per inch a pixel of the file is one of the printer. The printable area starts 75
    // pixels from the left and 50 from the top of the paper, hence the cut. Without smoothing,
    // edges stay as hard as on the bitmap.
    const std::string command = "pdftoppm -f 2 -r 300 -x 75 -y 50 -W " + std::to_string(width) + " -H " +
                                std::to_string(height) + " -aa no -aaVector no -singlefile '" +
                                hostPath(file) + "' '" + picture + "'";
    ASSERT_EQ(std::system(command.c_str()), 0);
    std::ifstream pixels(picture + ".ppm", std::ios::binary);
    std::string word;
    for (int i = 0; i < 4; ++i) pixels >> word; // P6, the size, 255
    // Exactly one blank stands between the header and the pixels. Skipping more could swallow a
    // first pixel that looks like a blank.
    pixels.get();
    // Programs place pictures a part of a pixel beside, and letters have slightly other edges: so squares of
    // pixels are compared.
    constexpr int side = 8;
    // Three sums for each square, one for each colour: 75 * 50 * 3 = 11250. Width and height must
    // be multiples of the side.
    std::vector<int> difference(width / side * height / side * 3);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            ColorRef wanted = GetPixel(memory, x, y);
            if (!inColour) {
                const int gray =
                    (GetRValue(wanted) * 299 + GetGValue(wanted) * 587 + GetBValue(wanted) * 114) / 1000;
                wanted = RGB(gray, gray, gray);
            }
            // The pixel at 17, 9 lies in column 2 of row 1, so its sums start at (1 * 75 + 2) * 3
            // = 231.
            int *const square = &difference[static_cast<size_t>((y / side * (width / side) + x / side) * 3)];
            // The file has red first, and red is the lowest byte of a ColorRef. Differences keep
            // their sign, so an edge that only moves within its square cancels out.
            for (int part = 0; part < 3; ++part)
                square[part] += pixels.get() - static_cast<int>(wanted >> 8 * part & 0xFF);
        }
    // That is 2560 for a square, or 40 levels for each pixel: ten pixels that are black instead of
    // white still pass, eleven don't.
    constexpr int clear = side * side * 40;
    const auto wrong = std::ranges::count_if(difference, [](int sum) { return std::abs(sum) > clear; });
    // Of 11250 sums, at most 27 may be wrong.
    EXPECT_LT(wrong, static_cast<int>(difference.size()) / 400) << "of " << difference.size();
}

// Broken lines are many pictures that are a dot high.
TEST_F(PrintingTest, ThinPicturesDoNotVanish) {
    if (std::system("command -v pdftoppm >/dev/null") != 0) GTEST_SKIP() << "needs poppler-utils";
    constexpr int lines = 40;
    StartDoc(printer, "Lines");
    StartPage(printer);
    const Pen pen = CreatePen(PS_DOT, 1, 0);
    SelectObject(printer, pen);
    // At 96 dots per inch a line is only a third of a pixel high, and the lines lie about 13 rows
    // apart, so they can't run together.
    for (int i = 1; i <= lines; ++i) {
        MoveTo(printer, 0, i * 41);
        LineTo(printer, 600, i * 41);
    }
    EndPage(printer);
    ASSERT_GT(EndDoc(printer), 0);
    const std::string picture = hostPath("C:\\PAGE");
    ASSERT_EQ(
        std::system(("pdftoppm -gray -r 96 -singlefile '" + hostPath(file) + "' '" + picture + "'").c_str()),
        0);
    std::ifstream pixels(picture + ".pgm", std::ios::binary);
    std::string word;
    int width, height;
    pixels >> word >> width >> height >> word;
    pixels.get();
    std::vector<char> row(static_cast<size_t>(width));
    int shown = 0;
    for (bool before = false; pixels.read(row.data(), width);) {
        // Bytes above 127 would be negative as a signed char and pass for dark.
        const bool isDark =
            std::ranges::any_of(row, [](char gray) { return static_cast<unsigned char>(gray) < 250; });
        // Counts the changes from light to dark, so a line that is spread over two rows counts
        // once. A light row never reaches the exchange, which is why the next line has to set the
        // state too.
        shown += isDark && !std::exchange(before, isDark);
        before = isDark;
    }
    EXPECT_EQ(shown, lines);
}

TEST_F(PrintingTest, AJobThatDoesNotEndLeavesTheOldFile) {
    std::ofstream(hostPath(file)) << "old";
    const auto printPage = [&] { return StartPage(printer) > 0 ? EndPage(printer) : SP_ERROR; };
    StartDoc(printer, "Given up");
    EXPECT_GT(printPage(), 0);
    EXPECT_EQ(AbortDoc(printer), SP_APPABORT);

    int calls = 0;
    // The first page uses up the two calls that agree; the third, at the start of the second page,
    // refuses.
    SetAbortProc(printer, [&] { return ++calls < 3; }); // it is asked at both ends of each page
    StartDoc(printer, "Cancelled");
    EXPECT_GT(printPage(), 0);
    EXPECT_LT(printPage(), 0);
    EXPECT_LT(EndDoc(printer), 0) << "it is over";
    // The counter stays above its limit, so this procedure would cancel the jobs that follow as
    // well.
    SetAbortProc(printer, {});

    StartDoc(printer, "Full");
    setWriteHook([](const WriteStep &) { return WriteOutcome{.error = diskFull}; });
    const int page = printPage(), end = EndDoc(printer);
    setWriteHook({});
    // Either call may be the one that reports the full disk. Its code is the lowest of the errors,
    // so the smaller result shows it.
    EXPECT_EQ(std::min(page, end), SP_OUTOFDISK);

    StartDoc(printer, "Without letters");
    StartPage(printer);
    TextOut(printer, 100, 100, "These would be missing.");
    rlimit before;
    getrlimit(RLIMIT_NOFILE, &before);
    // Files that are open already keep working. The hard limit stays, or the old one could not be
    // set again.
    const rlimit noneMore{0, before.rlim_max};
    setrlimit(RLIMIT_NOFILE, &noneMore); // the file of the font can't be opened
    EndPage(printer);
    setrlimit(RLIMIT_NOFILE, &before);
    // The page failed earlier, and the job must still remember it here.
    EXPECT_EQ(EndDoc(printer), SP_ERROR);

    EXPECT_EQ(contents(), "old");
    EXPECT_EQ(files(), 1u);
    EXPECT_GT(StartDoc(printer, "Next"), 0) << "the printer goes on";
}

// Only programs that the user has listed get anything.
TEST_F(PrintingTest, NoJobGoesToAnUnknownProgram) {
    // A program of that name is common on hosts, but nothing here lists it. Pages can be drawn all
    // the same; only the end of the job fails.
    const DeviceContext other = CreateDC("QVPDF", "Paper", "rm:");
    StartDoc(other, "Lost");
    StartPage(other);
    EndPage(other);
    EXPECT_EQ(EndDoc(other), SP_ERROR);
    EXPECT_EQ(files(), 0u);
}

// But that for printing gets the finished file, also when this program has ended before it looks.
TEST_F(PrintingTest, PaperIsForTheProgramOfTheHost) {
    // The script waits for a file named "go", so the test decides whether the machine still exists
    // when the printed file is read.
    const std::string program = folder() + "/lp", place = settings() + '/'; // not among files()
    std::ofstream(program) << "#!/bin/sh\ncd " << place
                           << "\nuntil [ -e go ]; do sleep 0.01; done\nhead -c 4 \"$1\" >start\n"
                              "echo \"$1\" >name\nexit 1\n"; // there is no paper
    chmod(program.c_str(), 0755);
    std::ofstream(place + "host.ini") << "[programs]\nlp=" << program << '\n';
    for (const bool endsBefore : {false, true}) {
        std::optional<Machine> other(
            std::in_place, MachineOptions{.root = folder(), .settings = settings(), .temporary = folder()});
        std::optional<TaskHere> here(std::in_place, *other);
        EXPECT_EQ(GetProfileString("devices", "Paper", ""), "QVPDF,LP:");
        const DeviceContext paper = CreateDC("QVPDF", "Paper", "LP:");
        const size_t before = files();
        StartDoc(paper, "One/two.qvn");
        StartPage(paper);
        Rectangle(paper, 10, 10, 100, 100);
        EndPage(paper);
        bool hasFailed = false;
        whenPaperFails(paper, [&] { hasFailed = true; });
        EXPECT_GT(EndDoc(paper), 0);
        EXPECT_EQ(files(), before);
        if (endsBefore) {
            // The task refers to the machine, so it has to go first.
            here.reset();
            other.reset();
        }
        std::ofstream(place + "go").close();
        // The script writes the name after the start, so once a name can be read, the start is
        // complete.
        std::string name;
        while (name.empty()) std::getline(std::ifstream(place + "name"), name);
        // A slash in the title would name a folder, so it becomes a dash, and the old ending gives
        // way to that of the file.
        EXPECT_TRUE(name.ends_with("/One-two.pdf")) << name;
        std::string start;
        std::getline(std::ifstream(place + "start"), start);
        EXPECT_EQ(start, "%PDF");
        // A "go" left from the first round would let the second script run before its time.
        for (const char *made : {"go", "name", "start"}) unlink((place + made).c_str());
        if (endsBefore) continue;
        setClockJumps(true);
        // The callback comes while messages are handled. The sleep is real, as the program outside
        // needs real time to end.
        while (!hasFailed) {
            platform::Message message;
            GetMessage(message);
            DispatchMessage(message);
            usleep(1000);
        }
        EXPECT_NE(access(name.c_str(), F_OK), 0);
    }
}

TEST_F(PrintingTest, ThePrinterKnowsItsPaper) {
    // Letter paper is 2550 pixels wide, less 75 at each side. The height of 271 millimetres is
    // about 3200 pixels at 300 to the inch.
    EXPECT_EQ(GetDeviceCaps(printer, HORZRES), 2400);
    EXPECT_EQ(GetDeviceCaps(printer, VERTSIZE), 271);
    const auto facts = printerFacts(printer);
    ASSERT_TRUE(facts);
    EXPECT_EQ(facts->paper, (Size{2550, 3300}));
    EXPECT_FALSE(printerFacts(CreateDC("DISPLAY")));
    EXPECT_FALSE(CreateDC("OTHER", "PDF", file));
}

} // namespace
} // namespace platform
