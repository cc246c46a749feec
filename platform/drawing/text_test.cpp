/*
 * Checks the text calls in two ways: by drawing on small canvases whose pixels are read back as
 * text, one character per pixel and a newline after each row, and by asking a display context for
 * metrics and extents. The tests on the plain fixture count on a test font with cells of 8 x 16
 * pixels, so their expected numbers follow from counting characters. A second fixture lets that
 * font scale with the requested height, and a third switches it off to test real outline fonts.
 * Settings stay in a context between calls, so the order of statements within a test matters.
 */
#include "platform/counters.h"
#include "platform/drawing/canvas.h"
#include "platform/fonts.h"

#include <regex>

#include <unistd.h>

namespace platform {
namespace {

class Text : public MachineTest {};

// The angle goes in as the escapement, so 900 makes text run upwards and 1800 turns it upside
// down. The height of -13 asks for 13 pixels without internal leading, which is the 16-pixel cell
// less its 3 pixels of leading.
Font turnedFont(int tenthsOfDegrees) {
    return CreateFont(-13, 0, tenthsOfDegrees, 0, 0, false, false, false, 0, 0, 0, 0, 0, "Arial");
}

TEST_F(Text, CellsOfTheTestFont) {
    expectPictures({
        {"opaque",
         [](DeviceContext context) {
             // The picture is 10 x 18, so the 8 x 16 cell drawn at 1, 1 leaves a border of one
             // pixel. The border must stay untouched: the background fills exactly the cell.
             SelectObject(context, GetStockObject(ANSI_VAR_FONT));
             SetTextColor(context, Canvas::colour('r'));
             SetBkColor(context, Canvas::colour('g'));
             TextOut(context, 1, 1, "i");
         },
         "..........\n"
         ".gggggggg.\n.gggggggg.\n.gggggggg.\n.gggrgggg.\n.gggrgggg.\n.gggggggg.\n.ggrrgggg.\n.gggrgggg.\n"
         ".gggrgggg.\n.gggrgggg.\n.gggrgggg.\n.gggrgggg.\n.ggrrrggg.\n.gggggggg.\n.gggggggg.\n.gggggggg.\n"
         "..........\n"},
        {"transparent, bold, underlined",
         [](DeviceContext context) {
             // The blank after the letter shows that the underline runs on below spaces: it spans
             // all 16 columns in row 14, the second row below the baseline. Bold makes the stem
             // two pixels wide instead of one.
             SelectObject(context,
                          CreateFont(-13, 0, 0, 0, FW_BOLD, false, true, false, 0, 0, 0, 0, 0, "Arial"));
             SetBkMode(context, TRANSPARENT);
             TextOut(context, 0, 0, "l ");
         },
         "................\n................\n................\n..###...........\n...##...........\n"
         "...##...........\n...##...........\n...##...........\n...##...........\n...##...........\n"
         "...##...........\n...##...........\n..####..........\n................\n################\n"
         "................\n"},
        {"upwards",
         [](DeviceContext context) {
             // Turned by 90 degrees, the cell reaches 16 pixels to the right of its origin and 8
             // upwards, so text put at 1, 9 fills rows 1 to 8 and leaves row 9 free.
             SelectObject(context, turnedFont(900));
             SetBkColor(context, Canvas::colour('g'));
             TextOut(context, 1, 9, "i");
         },
         "..................\n.gggggggggggggggg.\n.gggggggggggggggg.\n.gggggggggggggggg.\n"
         ".gggggggggggg#ggg.\n.ggg##g#######ggg.\n.gggggg#ggggg#ggg.\n.gggggggggggggggg.\n"
         ".gggggggggggggggg.\n..................\n"},
    });
}

TEST_F(Text, MetricsAndExtents) {
    const DeviceContext context = CreateDC("DISPLAY");
    TEXTMETRIC metrics;
    EXPECT_TRUE(GetTextMetrics(context, metrics));
    EXPECT_EQ(metrics.tmHeight, 16);
    EXPECT_EQ(metrics.tmAscent, 13);
    EXPECT_EQ(metrics.tmDescent, 3);
    EXPECT_EQ(metrics.tmInternalLeading, 3);
    EXPECT_EQ(metrics.tmAveCharWidth, 8);
    EXPECT_EQ(metrics.tmBreakChar, ' ');
    EXPECT_EQ(GetTextExtent(context, "a b c"), (Size{40, 16}));
    // Five extra pixels are shared by two breaks. The whole text grows from 40 to 45; "a b" has 24
    // pixels and one break, which gets 3, leaving 2 for the other.
    SetTextJustification(context, 5, 2);
    EXPECT_EQ(GetTextExtent(context, "a b c").width, 45);
    EXPECT_EQ(GetTextExtent(context, "a b").width, 27) << "the first break takes what is left over";
    // Justification has to be taken back, or it would still be in force for the measurements
    // below.
    SetTextJustification(context, 0, 0);
    // The extra space follows the last character too: 3 * 8 + 3 * 2 = 30.
    SetTextCharacterExtra(context, 2);
    EXPECT_EQ(GetTextExtent(context, "abc").width, 30);
    SetTextCharacterExtra(context, 0);

    // Page units: the sum is converted once.
    SetMapMode(context, MM_ANISOTROPIC);
    // 1440 units on 96 pixels make 15 units per pixel. Three characters are 24 pixels or 360 units
    // wide, the height of 16 pixels becomes 240, and a single width of 8 becomes 120.
    SetWindowExt(context, 1440, 1440);
    SetViewportExt(context, 96, 96);
    EXPECT_EQ(GetTextExtent(context, "abc"), (Size{360, 240}));
    // One entry for each character from the first to the last, both included.
    int widths[2];
    EXPECT_TRUE(GetCharWidth(context, 'a', 'b', widths));
    EXPECT_EQ(widths[1], 120);
}

TEST_F(Text, Alignment) {
    // Answers the column and row of the first painted pixel, then the current position after
    // drawing. Each call takes a new canvas, so neither alignment nor position carries over to the
    // next case.
    const auto place = [](int alignment, int escapement = 0) {
        Canvas canvas({40, 40});
        SelectObject(canvas.context, turnedFont(escapement));
        SetTextAlign(canvas.context, alignment);
        SetBkColor(canvas.context, Canvas::colour('g'));
        // Letters in the background's colour turn the text into a solid block, whose first pixel
        // in reading order is a corner of the cells and not a part of some letter.
        SetTextColor(canvas.context, Canvas::colour('g'));
        // With TA_UPDATECP the text starts at the current position and moves it; the other cases
        // must leave it at 20, 20.
        MoveTo(canvas.context, 20, 20);
        TextOut(canvas.context, 20, 20, "ab");
        const std::string text = canvas.text();
        // A row takes 41 characters, 40 pixels and the newline, so the remainder is the column and
        // the quotient the row.
        const int first = static_cast<int>(text.find('g'));
        const Point position = GetCurrentPosition(canvas.context);
        return std::tuple(first % 41, first / 41, position.x, position.y);
    };
    EXPECT_EQ(place(TA_LEFT), std::tuple(20, 20, 20, 20));
    // "ab" is a block of 16 x 16, so aligning its right and bottom edges to 20 puts its corner at
    // 4, 4.
    EXPECT_EQ(place(TA_RIGHT | TA_BOTTOM), std::tuple(4, 4, 20, 20));
    // Half the width to the left gives 12, and the ascent of 13 above the baseline gives 7.
    EXPECT_EQ(place(TA_CENTER | TA_BASELINE), std::tuple(12, 7, 20, 20));
    EXPECT_EQ(place(TA_UPDATECP), std::tuple(20, 20, 36, 20));
    EXPECT_EQ(place(TA_UPDATECP, 900), std::tuple(20, 4, 20, 4));
    // Right-aligned text ends at the old position, so the position moves against the direction of
    // writing: the text runs upwards, and y goes from 20 down the canvas to 36.
    EXPECT_EQ(place(TA_UPDATECP | TA_RIGHT | TA_BOTTOM, 900), std::tuple(4, 20, 20, 36));
    // Upside down, the descent of 3 lies above the baseline, so the block begins in row 17.
    EXPECT_EQ(place(TA_CENTER | TA_BASELINE, 1800), std::tuple(12, 17, 20, 20));
}

TEST_F(Text, WithARectangle) {
    expectPictures({{"filled, whatever the background mode",
                     [](DeviceContext context) {
                         SetBkMode(context, TRANSPARENT);
                         SetBkColor(context, Canvas::colour('r'));
                         // Right and bottom edges are exclusive: columns 1 to 3 and rows 0 and 1
                         // are filled.
                         const Rect box{1, 0, 4, 2};
                         ExtTextOut(context, 0, 0, ETO_OPAQUE, &box, "");
                     },
                     ".rrr.\n.rrr.\n.....\n"},
                    {"cut",
                     [](DeviceContext context) {
                         SetBkColor(context, Canvas::colour('r'));
                         const Rect box{1, 0, 4, 2};
                         // The cell starts at column 0 and is larger than the box, but only the
                         // part within the box may be painted. The letter has no ink in its top
                         // two rows, so just background shows.
                         ExtTextOut(context, 0, 0, ETO_CLIPPED, &box, "x");
                     },
                     ".rrr.\n.rrr.\n.....\n"}});
    // Own distances between the characters.
    Canvas canvas({20, 16});
    // The distances replace the cell widths of 8: the background is 3 + 10 = 13 pixels wide, and 7
    // of the 20 columns stay free.
    const int widths[] = {3, 10};
    SetBkColor(canvas.context, Canvas::colour('r'));
    ExtTextOut(canvas.context, 0, 0, 0, nullptr, "  ", widths);
    EXPECT_EQ(canvas.text().substr(0, 20), "rrrrrrrrrrrrr.......");
}

TEST_F(Text, DrawTextBreaksAndMeasures) {
    const DeviceContext context = CreateDC("DISPLAY");
    // Sizes are characters times 8 and lines times 16. Without DT_WORDBREAK the width breaks
    // nothing; with it, 56 pixels hold seven characters, yet a longer word stays whole (13 * 8 =
    // 104). A line end at the close adds no empty line, and DT_SINGLELINE counts both its
    // characters. Prefix handling shortens "&Save && go" from 11 to 9 characters. The default tab
    // stop is at 8 characters, so "a\tb" takes 64 + 8.
    const struct {
        const char *text;
        int width, format;
        Size size;
    } rows[] = {
        {"one line", 10, 0, {64, 16}},
        {"two\r\nlines", 10, 0, {40, 32}},
        {"two\r\nlines", 10, DT_SINGLELINE, {80, 16}},
        {"ends\r\n", 10, 0, {32, 16}},
        {"a few words here", 56, DT_WORDBREAK, {40, 48}},
        {"extraordinary word", 56, DT_WORDBREAK, {104, 32}},
        {"&Save && go", 10, 0, {72, 16}},
        {"&Save && go", 10, DT_NOPREFIX, {88, 16}},
        {"a\tb", 10, DT_EXPANDTABS, {72, 16}},
    };
    for (const auto &row : rows) {
        // The box starts away from the origin and is too low for even one line; DT_CALCRECT must
        // rewrite its size from the text.
        Rect box{10, 20, 10 + row.width, 25};
        EXPECT_EQ(DrawText(context, row.text, box, row.format | DT_CALCRECT), row.size.height) << row.text;
        EXPECT_EQ(box.size(), row.size) << row.text;
    }
}

TEST_F(Text, DrawTextPlacesLines) {
    Canvas canvas({40, 40});
    SetBkColor(canvas.context, Canvas::colour('g'));
    // Draws spaces, so that only background is painted and the first green pixel is the corner of
    // the text.
    const auto bounds = [&](int format, std::string_view drawn = "  ") {
        // All cases share one canvas, so what the last one painted must go first.
        PatBlt(canvas.context, 0, 0, 40, 40, WHITENESS);
        Rect box{0, 0, 39, 39};
        DrawText(canvas.context, drawn, box, format);
        const std::string text = canvas.text();
        return std::pair(static_cast<int>(text.find('g')) % 41, static_cast<int>(text.find('g')) / 41);
    };
    EXPECT_EQ(bounds(DT_SINGLELINE), std::pair(0, 0));
    // The text block is 16 x 16 in a box of 39 x 39: (39 - 16) / 2 rounds down to 11, and right or
    // bottom alignment gives 39 - 16 = 23.
    EXPECT_EQ(bounds(DT_SINGLELINE | DT_CENTER | DT_VCENTER), std::pair(11, 11));
    EXPECT_EQ(bounds(DT_SINGLELINE | DT_RIGHT | DT_BOTTOM), std::pair(23, 23));
    EXPECT_EQ(bounds(DT_RIGHT | DT_BOTTOM), std::pair(23, 0)) << "only a single line moves down";
    // Stops every 3 characters put the space at 3 * 8 = 24. The gap that the tab leaves is not
    // painted, or the first green pixel would be at 0.
    EXPECT_EQ(bounds(DT_TABSTOP | 3 << 8, "\t "), std::pair(24, 0)) << "the high byte counts characters";
}

TEST_F(Text, FacesAreListedInOrder) {
    const DeviceContext context = CreateDC("DISPLAY");
    std::string names;
    // Marks TrueType faces with a semicolon and others with an exclamation mark. Answering 1 keeps
    // the listing going, and the last answer is what EnumFonts returns.
    const auto note = [&](const LOGFONT &font, const TEXTMETRIC &, int type) {
        names += std::string(font.lfFaceName) + (type & TRUETYPE_FONTTYPE ? ";" : "!");
        return 1;
    };
    EXPECT_EQ(EnumFonts(context, {}, note), 1);
    EXPECT_EQ(names, "Arial;Courier New;Symbol;System!Times New Roman;");
    int styles = 0;
    // A named face is listed by its styles, and its case does not matter. The third call answers
    // false, which ends the listing and comes back as 0.
    EXPECT_EQ(
        EnumFonts(context, "arial", [&](const LOGFONT &, const TEXTMETRIC &, int) { return ++styles < 3; }),
        0);
    EXPECT_EQ(styles, 3);
    SelectObject(context, CreateFont(12, 0, 0, 0, 0, false, false, false, 0, 0, 0, 0, 0, "Garamond"));
    EXPECT_EQ(GetTextFace(context), "Garamond") << "documents keep their fonts' names";
}

// The options are made in the initializer because the base class needs them when it is
// constructed; changing them in the constructor's body would be too late.
class ScaledTestFont : public MachineTest {
protected:
    ScaledTestFont()
        : MachineTest([] {
              MachineOptions options = testOptions();
              options.testFontScales = true;
              return options;
          }()) {}
};

TEST_F(ScaledTestFont, FollowsTheHeight) {
    const DeviceContext context = CreateDC("DISPLAY");
    // Twice the usual 13 pixels, so each metric doubles: 32, 26 and 16.
    SelectObject(context, CreateFont(-26, 0, 0, 0, 0, false, false, false, 0, 0, 0, 0, 0, "Arial"));
    TEXTMETRIC metrics;
    GetTextMetrics(context, metrics);
    EXPECT_EQ(metrics.tmHeight, 32);
    EXPECT_EQ(metrics.tmAscent, 26);
    EXPECT_EQ(metrics.tmAveCharWidth, 16);
}

class OutlineFonts : public MachineTest {
protected:
    OutlineFonts()
        : MachineTest([] {
              MachineOptions options = testOptions();
              options.testFont = false;
              return options;
          }()) {}
    // The expected numbers belong to particular fonts. Skipping here keeps the test bodies from
    // running where that font file cannot be read.
    void SetUp() override {
        if (access("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf", R_OK) != 0)
            GTEST_SKIP() << "the Liberation fonts are not installed";
    }
};

TEST_F(OutlineFonts, UsualMetrics) {
    const DeviceContext context = CreateDC("DISPLAY");
    // Some of the faces are aliases or unknown names, which must still lead to a font with these
    // metrics.
    const struct {
        const char *face;
        int size, ascent, descent;
    } rows[] = {{"Arial", 11, 10, 2},           {"Helv", 13, 12, 3},
                {"Unknown", 16, 14, 3},         {"Arial", 24, 22, 5},
                {"Times New Roman", 24, 21, 5}, {"Courier", 13, 11, 4},
                {"Courier New", 24, 20, 7}};
    for (const auto &row : rows) {
        SelectObject(context,
                     CreateFont(-row.size, 0, 0, 0, 0, false, false, false, 0, 0, 0, 0, 0, row.face));
        TEXTMETRIC metrics;
        GetTextMetrics(context, metrics);
        EXPECT_EQ(metrics.tmAscent, row.ascent) << row.face << row.size;
        EXPECT_EQ(metrics.tmDescent, row.descent) << row.face << row.size;
        // A negative height leaves out the internal leading, so the leading is what the cell has
        // beyond the size: for Arial at 24, 22 + 5 - 24 = 3.
        EXPECT_EQ(metrics.tmInternalLeading, row.ascent + row.descent - row.size);
    }
    // Letters grow evenly with their size, and none is wider than the widest.
    for (const char *face : {"Arial", "Times New Roman", "Courier New", "Symbol"})
        for (const int size : {9, 16, 33}) {
            SelectObject(context, CreateFont(-size, 0, 0, 0, 0, false, false, false, 0, 0, 0, 0, 0, face));
            int widths[256], large[256];
            GetCharWidth(context, 0, 255, widths);
            TEXTMETRIC metrics;
            GetTextMetrics(context, metrics);
            EXPECT_EQ(metrics.tmMaxCharWidth, *std::max_element(widths, std::end(widths)));
            // The same face 40 times as large serves as a nearly unrounded measure. Rounding to
            // whole pixels costs a small width up to half a pixel, 20 when multiplied by 40; one
            // more allows for rounding in the large width.
            SelectObject(context,
                         CreateFont(-size * 40, 0, 0, 0, 0, false, false, false, 0, 0, 0, 0, 0, face));
            GetCharWidth(context, 0, 255, large);
            for (int c = 32; c < 256; ++c)
                EXPECT_NEAR(widths[c] * 40, large[c], 21) << face << size << ' ' << c;
        }
    // The whole cell is as high as asked, and the system font gives dialogs their units.
    for (const auto &[stock, height, width] : {std::tuple{SYSTEM_FONT, 16, 8}, {ANSI_VAR_FONT, 13, 6}}) {
        SelectObject(context, GetStockObject(stock));
        TEXTMETRIC metrics;
        GetTextMetrics(context, metrics);
        EXPECT_EQ(metrics.tmHeight, height);
        EXPECT_EQ(metrics.tmAveCharWidth, width);
    }
}

// No letter is bolder than its neighbours, whichever revision of the fonts is installed. Only bold ones that
// have little room may differ by a pixel.
TEST_F(OutlineFonts, StemsAreEven) {
    constexpr Size room = {60, 60};
    for (const std::string face : {"Arial", "Times New Roman", "Courier New"})
        for (const int weight : {FW_NORMAL, FW_BOLD})
            for (int size = 10; size <= 24; ++size) {
                // Measures the leftmost stem of a letter in pixels, along a single row.
                const auto stemOf = [&](char letter) {
                    const Canvas canvas(room);
                    SelectObject(canvas.context, CreateFont(-size, 0, 0, 0, weight, false, false, false, 0, 0,
                                                            0, 0, 0, face));
                    SetTextAlign(canvas.context, TA_BASELINE);
                    // A lone character has no NUL behind it, so the length is given explicitly.
                    TextOut(canvas.context, 10, 40, {&letter, 1});
                    // The row lies a quarter of the size above the baseline, at 36 for size 16:
                    // clear of the feet of the letters and below the bars of H, P and F.
                    const auto isInk = [&](int x) { return GetPixel(canvas.context, x, 40 - size / 4) == 0; };
                    int left = 0, right = 0;
                    while (left < room.width && !isInk(left)) ++left;
                    for (right = left; isInk(right);) ++right;
                    return right - left;
                };
                // The stem of "l" is the measure for the others. `play` is used as a number: 0
                // demands equal widths, 1 allows a pixel for bold faces other than Arial.
                const int usual = stemOf('l'), play = weight == FW_BOLD && face != "Arial";
                for (const char letter : std::string_view("HRPLTFi"))
                    EXPECT_NEAR(stemOf(letter), usual, play)
                        << face << ' ' << size << ' ' << weight << ' ' << letter;
            }
}

TEST_F(OutlineFonts, BoldLettersKeepTheirGaps) {
    for (const char *face : {"Arial", "Times New Roman", "Courier New"})
        for (int size = 12; size <= 15; ++size) {
            SCOPED_TRACE(std::string(face) + ' ' + std::to_string(size));
            const auto pixelsOf = [&](const char *letter) {
                const Canvas canvas({30, 30});
                SelectObject(canvas.context,
                             CreateFont(-size, 0, 0, 0, FW_BOLD, false, false, false, 0, 0, 0, 0, 0, face));
                TextOut(canvas.context, 5, 5, letter);
                return canvas.text();
            };
            // The umlauts of Latin-1, small and capital; their dots are the topmost ink.
            for (const char *letter : {"\xE4", "\xF6", "\xFC", "\xC4", "\xD6", "\xDC"}) {
                const std::string pixels = pixelsOf(letter);
                const size_t first = pixels.find('#');
                // Cuts the topmost inked row from its first black pixel to its end. If white is
                // followed by black in there, as in "##.##", the two dots have not run together.
                const std::string dots = pixels.substr(first, pixels.find('\n', first) - first);
                EXPECT_NE(dots.find(".#"), std::string::npos) << pixels;
            }
            // Neither part of the pattern matches a newline, so the three stems of "m" and the two
            // gaps between them must be found in one row.
            EXPECT_TRUE(std::regex_search(pixelsOf("m"), std::regex("#\\.+#+\\.+#"))) << pixelsOf("m");
        }
}

TEST_F(OutlineFonts, OldSizesAreForgotten) {
    const DeviceContext context = CreateDC("DISPLAY");
    // Answers how many glyphs were newly counted for one drawing of the alphabet. The counter
    // keeps running, hence the difference.
    const auto glyphsFor = [&](int size) {
        const uint64_t before = counters().glyphs;
        SelectObject(context, CreateFont(-size, 0, 0, 0, 0, false, false, false, 0, 0, 0, 0, 0, "Arial"));
        TextOut(context, 0, 0, "abcdefghijklmnopqrstuvwxyz");
        return counters().glyphs - before;
    };
    EXPECT_EQ(glyphsFor(10), 26u);
    EXPECT_EQ(glyphsFor(10), 0u);
    // Eighty large sizes push the small one out of what is kept. The most recent, 479, must still
    // be there, while size 10 has to be made again with all 26 letters.
    for (int size = 400; size < 480; ++size) glyphsFor(size);
    EXPECT_EQ(glyphsFor(479), 0u);
    EXPECT_EQ(glyphsFor(10), 26u);
}

} // namespace
} // namespace platform
