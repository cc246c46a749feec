// Pages on paper look as on the screen, and nothing of it is left behind.
#include "app/print/run.h"
#include "app/shell/program_test_fixture.h"
#include "engine/display/paint_pass.h"
#include "engine/display/print_mode.h"
#include "engine/text/drawing.h"
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/drawing_log.h"
#include "platform/surface.h"
#include "support/effects/memory_image.h"

namespace app {
namespace {

using engine::Reference;
using platform::Rect;

// The printer that the user has chosen, drawing into a picture.
class PaperPicture {
public:
    // The printer is declared before the image and has to stay so, because the image is made from
    // its context and size. Setting target sends the drawing into the picture, which starts out
    // white.
    PaperPicture() : printer(OpenPrinter::information), image_(printer.context, printer.printable) {
        printer.target = image_.context();
        PatBlt(printer.target, 0, 0, printer.printable.width, printer.printable.height, platform::WHITENESS);
    }
    const platform::Surface &pixels() const { return *platform::surfaceOf(image_.bitmap()); }

    OpenPrinter printer;

private:
    support::MemoryImage image_;
};

// The words that were drawn, line by line: those of a line have one top and bottom.
struct Line {
    std::string words;
    Rect place;
};
// Compares a call with the last line only, so the order of drawing counts. Two calls from 10 to 22
// make one line, and a third from 24 to 36 starts another. Calls without text are left out.
std::vector<Line> linesIn(const platform::DrawingLog &log) {
    std::vector<Line> lines;
    for (const platform::DrawingCall &call : log.calls()) {
        if (call.text.empty()) continue;
        const bool goesOn = !lines.empty() && lines.back().place.top == call.box.top &&
                            lines.back().place.bottom == call.box.bottom;
        if (!goesOn) lines.push_back({});
        lines.back().words += call.text;
        // The place of a new line is empty, and the union with an empty rectangle is the other
        // one, so the first box needs no case of its own.
        UnionRect(lines.back().place, lines.back().place, call.box);
    }
    return lines;
}

class OnPaper : public ProgramTest {
protected:
    // A text that is long enough to be broken, in some fonts and alignments.
    const std::string makesFields = R"(script size of this background = 9000,6000
script local i, s; step i from 0 to 5; draw field from 150 + 2700 * (i mod 3),150 + 2400 * (i div 3) to 2700 + 2700 * (i mod 3),2400 + 2400 * (i div 3); s = selection; text of s = "The quick brown fox jumps over the lazy dog, and then it runs back into the wood where it lives."; fontFace of s = item i mod 3 + 1 of "Arial,Times New Roman,Courier New"; fontSize of s = 8 + i; textAlignment of s = item i mod 4 + 1 of "left,right,center,justify"; end; clear selection
)";
};

TEST_F(OnPaper, TextsHaveTheLinesOfTheScreen) {
    act = [](Program &program) {
        const Viewer &viewer = program.viewers.main();
        // Has to exist before the drawing that it records.
        const platform::DrawingLog screen;
        engine::IMDRAW();
        const std::vector<Line> wanted = linesIn(screen);
        // Keeps the test from passing by comparing nothing with nothing.
        EXPECT_GT(wanted.size(), 20u);
        for (const int scale : {100, 50, 23}) {
            PaperPicture paper;
            PrintView view(viewer.instance);
            const platform::DrawingLog log;
            EXPECT_TRUE(view.paint(paper.printer, viewer.page, {}, scale));
            const std::vector<Line> printed = linesIn(log);
            // Stops here if the counts differ, as the loop below uses one index for both lists.
            ASSERT_EQ(printed.size(), wanted.size()) << scale;
            for (size_t i = 0; i < wanted.size(); ++i) {
                EXPECT_EQ(printed[i].words, wanted[i].words) << scale;
                const double width =
                    wanted[i].place.width() * scale / 100.0 * paper.printer.pixelsPerInch.width / 96;
                EXPECT_NEAR(printed[i].place.width(), width, width / 20 + 4)
                    << scale << ' ' << wanted[i].words;
            }
        }
    };
    EXPECT_EQ(play(makesFields + "script act\n"), "");
}

// In what a save writes meanwhile, and on pages that nobody has seen before.
TEST_F(OnPaper, NothingIsLeftOfPrinting) {
    const auto contents = [&](const std::string &name) {
        std::ostringstream bytes;
        bytes << std::ifstream(folder() + '/' + name, std::ios::binary).rdbuf();
        // A missing or empty file would otherwise equal another one.
        EXPECT_GT(bytes.str().size(), 1000u) << name;
        return bytes.str();
    };
    EXPECT_EQ(
        play("script send newPage\n" + makesFields + "script go to page 1; save changes to this book\n"), "");
    // Objects remember in their records that they have been drawn.
    const std::string looks = "script go to page 2\nscript go to page 1\n",
                      saves = "save as \"C:\\copy.qvn\", true";
    std::string copy[2], picture[2];
    for (const bool prints : {false, true}) {
        // The copy is saved inside the spooler block, after the pages were printed but before the
        // job ends. The run without printing visits both pages instead, so that their records say
        // they were drawn there, too.
        const std::string first = prints ? "script printerName = \"PDF,QVPDF,C:\\a.pdf\"\n"
                                           "script start spooler; print all pages; " +
                                               saves + "; end\n"
                                         : looks + "script " + saves + '\n';
        EXPECT_EQ(play(first + "script go to page 2\nshot \"" + folder() + "/page.png\"\n", "book.qvn"), "");
        // Read within the loop, since the next run writes to the same names. Index 0 is the run
        // without printing, 1 the one with it.
        copy[prints] = contents("copy.qvn");
        picture[prints] = contents("page.png");
    }
    // Compared inside of EXPECT_TRUE, so that a difference doesn't put whole files into the test's
    // output.
    EXPECT_TRUE(picture[0] == picture[1]);
    EXPECT_TRUE(copy[0] == copy[1]);
    // Shows that the second run really printed; a PDF starts with these letters.
    EXPECT_TRUE(contents("a.pdf").starts_with("%PDF"));
}

// Each line once and whole, whatever its font; and a letter that no sheet can hold ends, too.
TEST_F(OnPaper, ALongTextGoesOnWhereItStopped) {
    act = [](Program &program) {
        engine::CallRecord own;
        const Reference field(
            CDBCREATEGRAPHICREF(own, program.viewers.main().page, engine::objectClass::Field, 0));
        PaperPicture paper;
        const engine::PrintPass pass(paper.printer.context, 100, true);
        constexpr Rect box{0, 0, 5000, 8000};
        std::string words;
        int sheets = 0;
        // The output carries the line to go on with from one sheet to the next, and a negative one
        // ends the loop.
        for (engine::TextOutput output{.context = paper.printer.target, .box = box}; output.line >= 0;) {
            // A new log for each sheet, or the words of earlier sheets would be counted again.
            const platform::DrawingLog log;
            CDBSENDVALUE(own, field, engine::objectMessage::printLines, &output);
            // Ends the test if the text makes no progress, where the loop would run on.
            ASSERT_LT(++sheets, 50);
            for (const Line &line : linesIn(log)) words += line.words + ' ';
            // The first sheet is left out because it has the huge W, which may reach below the
            // box.
            if (sheets > 1) {
                EXPECT_LE(output.bottom, box.bottom);
            }
        }
        // The words of all sheets in a row: a line that is lost, repeated or cut in two where a
        // sheet ends makes the strings differ.
        std::string expected = "W ";
        for (int i = 1; i <= 300; ++i) expected += "line" + std::to_string(i) + ' ';
        EXPECT_EQ(words, expected);
        // Makes sure that the text was continued often enough to mean something.
        EXPECT_GT(sheets, 10);
    };
    EXPECT_EQ(
        play("script draw field from 300,300 to 4000,2000\n"
             "script local i, s; s = selection; text of s = \"W\"; step i from 1 to 300; put CRLF & "
             "\"line\" & i after text of s; end\n"
             "script local i, s; s = selection; fontSize of textLine 1 of text of s = 900; step i from 2 to "
             "301; fontSize of textLine i of text of s = 6 + i mod 40; end\n"
             "script act\n"),
        "");
}

// A report has neither the scroll bars nor the ground of its fields; a page that is printed whole has both.
TEST_F(OnPaper, ReportsCanBeReadWithoutTheirFields) {
    // What the report should show for the colour of the text: black for white and yellow, while
    // the dark red stays as it is, 200 being C8 in hexadecimal.
    const struct {
        std::string type, color;
        uint32_t onPaper;
    } cases[] = {
        {"singleLineWrap", "255,255,255", 0}, {"noWrap", "255,255,0", 0}, {"wordWrap", "200,0,0", 0xC80000}};
    for (const auto &[type, color, onPaper] : cases) {
        SCOPED_TRACE(type);
        // Looks for one pixel of the colour; the mask drops the byte above red, green and blue.
        const auto has = [](const PaperPicture &paper, uint32_t wanted) {
            for (int y = 70; y < 400; ++y) // inside of the field
                for (int x = 70; x < 400; ++x)
                    if ((paper.pixels().pixel(x, y) & 0xFFFFFF) == wanted) return true;
            return false;
        };
        act = [&](Program &program) {
            const Viewer &viewer = program.viewers.main();
            engine::CallRecord own;
            const Reference field(CDBCREATEGRAPHICREF(own, viewer.page, engine::objectClass::Field, 0));
            PaperPicture report, page;
            {
                // Ends with this block, before the whole page is painted below.
                const engine::PrintPass pass(report.printer.context, 100, true);
                const platform::DrawingLog log;
                engine::TextOutput output{.context = report.printer.target, .box = {300, 300, 2520, 3000}};
                CDBSENDVALUE(own, field, engine::objectMessage::printLines, &output);
                const std::vector<Line> lines = linesIn(log);
                std::string words;
                for (const Line &line : lines) words += line.words;
                // The lines are joined without anything between them and still have their blanks,
                // so the blank at a break has to be drawn with the line that it ends.
                EXPECT_EQ(words, "Northumberland Avenue 114, second floor");
                // "Avenue 114, second floor" just fits. Fields that break lines keep a little room free.
                EXPECT_EQ(lines.size(), type == "wordWrap" ? 3u : 2u);
            }
            EXPECT_TRUE(has(report, onPaper));
            EXPECT_TRUE(PrintView(viewer.instance).paint(page.printer, viewer.page, {}, 100));
            // The field is filled with dark blue. White inside of it can then come only from white
            // text; with yellow or red text, any white would be paper showing through where the
            // ground is missing.
            EXPECT_EQ(has(page, 0xFFFFFF), color == "255,255,255");
        };
        EXPECT_EQ(
            play("script draw field from 300,300 to 2300,3000; text of selection = \"Northumberland "
                 "Avenue 114, second floor\"; rgbFill of selection = 0,0,80; rgbStroke of selection = " +
                 color + "; fieldType of selection = " + type + "\nscript act\n"),
            "");
    }
}

TEST_F(OnPaper, SmallPagesHaveBarsInsteadOfLetters) {
    act = [](Program &program) {
        engine::CallRecord own;
        const Reference field(
            CDBCREATEGRAPHICREF(own, program.viewers.main().page, engine::objectClass::Field, 0));
        PaperPicture paper;
        const engine::PrintPass pass(paper.printer.context, 100, true);
        const platform::DrawingLog log;
        engine::TextOutput output{.context = paper.printer.target, .box = {0, 0, 5000, 3000}, .asBars = true};
        CDBSENDVALUE(own, field, engine::objectMessage::printLines, &output);
        // Two letters, a gap and a letter make three bars, as the blank gets none. Stops here
        // otherwise, because the next line takes them by index.
        ASSERT_EQ(log.calls().size(), 3u);
        const Rect &capital = log.calls()[0].box, &small = log.calls()[1].box, &next = log.calls()[2].box;
        EXPECT_GT(capital.height(), small.height() * 3 / 2);
        EXPECT_EQ(capital.bottom, small.bottom);
        EXPECT_LT(capital.right, small.left);
        // The gap at the blank has to be wider than the one between the letters of a word.
        EXPECT_GT(next.left - small.right, small.left - capital.right) << "a blank lies between them";
        // The text has ended, so no further sheet is asked for.
        EXPECT_EQ(output.line, -1);
    };
    EXPECT_EQ(play("script draw field from 300,300 to 4000,2000; text of selection = \"Aa a\"\nscript act\n"),
              "");
}

// Small letters are wider or narrower than on the screen by parts of a dot. Their words must not drift apart.
TEST_F(OnPaper, WordsKeepTheirDistance) {
    for (const int size : {10, 13, 16}) {
        act = [size](Program &program) {
            constexpr int scale = 55;
            PaperPicture paper;
            PrintView view(program.viewers.main().instance);
            EXPECT_TRUE(view.paint(paper.printer, program.viewers.main().page, {}, scale));
            // The height of the letters in dots of the paper. Size 10 at 600 dots per inch gives
            // 83, and 55 percent of that is 45, rounded down at each step.
            const int letter = paper.printer.pixelsPerInch.height * size / 72 * scale / 100;
            // The corner pixel lies left of the field, which starts at 300, and serves as the
            // colour of the ground.
            const auto hasInk = [&](int x) {
                for (int y = 0; y < 3 * letter; ++y)
                    if (paper.pixels().pixel(x, y) != paper.pixels().pixel(0, 0)) return true;
                return false;
            };
            int widest = 0, last = 0;
            for (int x = 0; x < 12 * letter; ++x) {
                if (!hasInk(x)) continue;
                // While last is 0 no ink was found yet, so the margin before the first letter
                // isn't taken for a gap.
                widest = std::max(last ? x - last : 0, widest);
                last = x;
            }
            // The widest gap should be the one between the two words. For letters 45 high it has
            // to be more than 9 and less than 22 dots: less would run the words together, more
            // would tear them apart.
            EXPECT_GT(widest, letter / 5) << size;
            EXPECT_LT(widest, letter / 2) << size;
        };
        EXPECT_EQ(play("script draw field from 300,0 to 6000,600; borderStyle of selection = none; fontFace "
                       "of selection = \"Times New Roman\"; text of selection = \"Amado, Rui\"; fontSize of "
                       "selection = " +
                       std::to_string(size) + "\nscript act\n"),
                  "");
    }
}

// But for words, which the printer itself makes black or white.
TEST_F(OnPaper, ABlackPrinterGetsGrays) {
    act = [](Program &program) {
        const Viewer &viewer = program.viewers.main();
        PrintView view(viewer.instance);
        // One view paints both papers, so nothing from the coloured one may stay for the gray one.
        for (const bool inColor : {true, false}) {
            PaperPicture paper;
            paper.printer.inColor = inColor;
            EXPECT_TRUE(view.paint(paper.printer, viewer.page, {}, 100));
            int coloured = 0;
            for (int y = 0; y < 600; ++y)
                for (int x = 0; x < 900; ++x) {
                    const uint32_t pixel = paper.pixels().pixel(x, y);
                    // A pixel is gray if its red, green and blue are equal.
                    coloured += (pixel & 0xFF) != (pixel >> 8 & 0xFF) || (pixel & 0xFF) != pixel >> 16;
                }
            // Works both ways: the printer with colour must show some, or a blank sheet would pass
            // as gray.
            EXPECT_EQ(coloured > 0, inColor);
        }
    };
    EXPECT_EQ(play(makesFields + "script rgbFill of field id 0 = 255,200,0; draw "
                                 "ellipse from 2000,2000 to 4000,4000; rgbFill of selection = 0,90,200\n"
                                 "script act\n"),
              "");
}

} // namespace
} // namespace app
