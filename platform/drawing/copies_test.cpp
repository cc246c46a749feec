/*
 * Checks copies and fills on small canvases whose pixels are written and read back as text: '#' is
 * black (0), '.' is white (1) and letters are colours. A test sets the pixels, changes the
 * context's colours, brush, origin or clip, makes the call and compares the whole picture. Such
 * state stays in the context for later calls, so the order of the setters matters. The clip test
 * also looks at what the drawing log counts.
 */
#include "platform/drawing/canvas.h"
#include "platform/drawing_log.h"
#include "platform/regions.h"

#include <cstring>

namespace platform {
namespace {

class Copies : public MachineTest {};

TEST_F(Copies, EveryPenOperation) {
    // The number less one is a truth table of four bits, and bit 2 * pen + destination is the
    // result. Operation 13 gives 12, binary 1100: the black pen makes both pixels 0 and the white
    // pen both 1, so the pen is copied.
    for (int operation = 1; operation <= 16; ++operation) {
        Canvas canvas({2, 2});
        canvas.set("#.\n#.\n");
        SetROP2(canvas.context, operation);
        for (int pen = 0; pen < 2; ++pen)
            for (int x = 0; x < 2; ++x)
                SetPixel(canvas.context, x, pen, pen ? RGB(255, 255, 255) : RGB(0, 0, 0));
        for (int pen = 0; pen < 2; ++pen)
            for (int x = 0; x < 2; ++x)
                EXPECT_EQ(GetPixel(canvas.context, x, pen) != 0, (operation - 1) >> (2 * pen + x) & 1)
                    << "operation " << operation << ", pen " << pen << ", destination " << x;
    }
}

TEST_F(Copies, NamedRasterOperations) {
    // Pattern, source and destination as the bits of a number from 0 to 7.
    const struct {
        // Bit 16 + n is the result for column n. SRCAND has 0x88 there, so columns 3 and 7 become
        // white.
        uint32_t code;
        const char *result;
    } rows[] = {
        {SRCCOPY, "##..##.."},     {SRCAND, "###.###."},     {SRCPAINT, "#...#..."},
        {SRCINVERT, "#..##..#"},   {SRCERASE, "##.###.#"},   {NOTSRCCOPY, "..##..##"},
        {NOTSRCERASE, ".###.###"}, {MERGECOPY, "######.."},  {MERGEPAINT, "..#...#."},
        {PATCOPY, "####...."},     {PATPAINT, "..#....."},   {PATINVERT, "#.#..#.#"},
        {DSTINVERT, ".#.#.#.#"},   {BLACKNESS, "########"},  {WHITENESS, "........"},
        {0x00A000C9, "#####.#."},  {0x00220326, "#.###.##"}, {0x00AC0744, "##..#.#."},
    };
    for (const auto &row : rows) {
        Canvas canvas({8, 1}), source({8, 1});
        source.set("##..##..\n");
        canvas.set("#.#.#.#.\n");
        // The brush is the highest bit of the column number: black for 0 to 3, white for 4 to 7.
        // Column 6 thus has pattern 1, source 1 and destination 0.
        for (int half = 0; half < 2; ++half) {
            SelectObject(canvas.context, GetStockObject(half ? WHITE_BRUSH : BLACK_BRUSH));
            EXPECT_TRUE(BitBlt(canvas.context, half * 4, 0, 4, 1, source.context, half * 4, 0, row.code));
        }
        EXPECT_EQ(canvas.text(), std::string(row.result) + "\n") << std::hex << row.code;
    }
    Canvas canvas({1, 1});
    EXPECT_FALSE(BitBlt(canvas.context, 0, 0, 1, 1, {}, 0, 0, SRCCOPY)) << "the source is missing";
    // BLACKNESS reads no source, so a null one will do. PatBlt has none to offer and turns down
    // codes that need it.
    EXPECT_TRUE(BitBlt(canvas.context, 0, 0, 1, 1, {}, 0, 0, BLACKNESS));
    EXPECT_FALSE(PatBlt(canvas.context, 0, 0, 1, 1, SRCCOPY));
}

TEST_F(Copies, MonochromeAndColour) {
    Canvas colour({4, 1}), mono({4, 1}, true);
    mono.set("#..#\n");
    SetTextColor(colour.context, Canvas::colour('r'));
    SetBkColor(colour.context, Canvas::colour('b'));
    BitBlt(colour.context, 0, 0, 4, 1, mono.context, 0, 0, SRCCOPY);
    EXPECT_EQ(colour.text(), "rbbr\n") << "0 takes the text colour, 1 the background colour";

    colour.set("r#.r\n");
    // Black and white both differ from the red background and become 0, so even the white pixel
    // turns black.
    SetBkColor(colour.context, Canvas::colour('r'));
    BitBlt(mono.context, 0, 0, 4, 1, colour.context, 0, 0, SRCCOPY);
    EXPECT_EQ(mono.text(), ".##.\n") << "the source's background colour becomes 1";

    // A pen or brush is black or white by its brightness.
    for (const auto &[given, seen] : {std::pair{RGB(0, 0, 255), '#'},
                                      {RGB(255, 0, 0), '#'},
                                      {RGB(0, 255, 0), '.'},
                                      {RGB(127, 127, 127), '#'},
                                      {RGB(128, 128, 128), '.'}}) {
        const Brush brush = CreateSolidBrush(given);
        FillRect(mono.context, {0, 0, 1, 1}, brush);
        DeleteObject(brush);
        EXPECT_EQ(mono.text()[0], seen) << std::hex << given;
    }
}

// How transparent pictures are drawn: a mask made by the colour that is to vanish, then two copies.
TEST_F(Copies, TransparentPictureInTwoSteps) {
    Canvas picture({5, 1}), mask({5, 1}, true), page({5, 1});
    picture.set("rgrbr\n");
    page.set("#####\n");
    SetBkColor(picture.context, Canvas::colour('r'));
    // Red becomes 1, which gives the mask ".#.#.". It has to be made before the picture itself is
    // changed below.
    BitBlt(mask.context, 0, 0, 5, 1, picture.context, 0, 0, SRCCOPY);
    SetTextColor(page.context, RGB(0, 0, 0));
    SetBkColor(page.context, RGB(255, 255, 255));
    // With these colours the mask is black over red and white elsewhere, so SRCAND leaves "#g#b#"
    // in the picture. On the page it is the reverse and blackens the places of g and b, so that
    // SRCPAINT can add them without mixing.
    SetTextColor(picture.context, RGB(255, 255, 255));
    SetBkColor(picture.context, RGB(0, 0, 0));
    BitBlt(picture.context, 0, 0, 5, 1, mask.context, 0, 0, SRCAND);
    BitBlt(page.context, 0, 0, 5, 1, mask.context, 0, 0, SRCAND);
    BitBlt(page.context, 0, 0, 5, 1, picture.context, 0, 0, SRCPAINT);
    EXPECT_EQ(page.text(), "#g#b#\n");
}

TEST_F(Copies, Stretching) {
    const struct {
        const char *source;
        int width;
        int mode;
        const char *result;
    } rows[] = {
        {"rgb#", 2, COLORONCOLOR, "rb"},    {"rgb", 6, COLORONCOLOR, "rrggbb"},
        {"rgb", 4, COLORONCOLOR, "rrgb"},   {"rgb#", -4, COLORONCOLOR, "#bgr"},
        {".#..", 2, BLACKONWHITE, "#."},    {"#.##", 2, WHITEONBLACK, ".#"},
        {"rgb", 6, BLACKONWHITE, "rrggbb"},
    };
    // COLORONCOLOR picks one source pixel for each target pixel: from 3 to 4 it takes 0, 0, 1 and
    // 2. In shrinking, BLACKONWHITE lets black win a group and WHITEONBLACK white, so ".#" gives
    // '#' and "#." gives '.'.
    for (const auto &row : rows) {
        const int width = std::abs(row.width), sourceWidth = static_cast<int>(strlen(row.source));
        Canvas source({sourceWidth, 1}), canvas({width, 1});
        source.set(row.source);
        SetStretchBltMode(canvas.context, row.mode);
        // A negative width mirrors and runs to the left of x, so it starts at the right edge to
        // land on the canvas.
        StretchBlt(canvas.context, row.width < 0 ? width : 0, 0, row.width, 1, source.context, 0, 0,
                   sourceWidth, 1, SRCCOPY);
        EXPECT_EQ(canvas.text(), std::string(row.result) + "\n") << row.source << " to " << row.width;
    }
}

TEST_F(Copies, WhatIsOutsideTheSourceStays) {
    Canvas source({3, 2}), canvas({6, 3});
    source.set("rgb\nbgr\n");
    // Canvas pixel (1, 1) gets source pixel (0, 0). Where there is no source pixel, the white of
    // the canvas remains.
    BitBlt(canvas.context, 0, 0, 6, 3, source.context, -1, -1, SRCCOPY);
    EXPECT_EQ(canvas.text(), "......\n.rgb..\n.bgr..\n");
    SetStretchBltMode(canvas.context, COLORONCOLOR);
    PatBlt(canvas.context, 0, 0, 6, 3, WHITENESS);
    // Source columns 1 to 3 are g, b and one outside. Doubled and mirrored, the one outside falls
    // on columns 0 and 1.
    StretchBlt(canvas.context, 6, 0, -6, 1, source.context, 1, 0, 3, 1, SRCCOPY);
    EXPECT_EQ(canvas.text(), "..bbgg\n......\n......\n");
}

TEST_F(Copies, WithinOneSurface) {
    const struct {
        Point to;
        Size size;
        const char *result;
    } rows[] = {{{1, 0}, {4, 1}, "rrgb#\n"}, {{0, 0}, {-4, 1}, "rgb#.\n"}, {{0, 0}, {8, 1}, "rrggb\n"}};
    // The result must look as if the source had been read in full before the first write: in the
    // doubled copy, column 1 receives r although column 2 still needs the g from there. A width of
    // -4 at 0 covers columns -4 to -1 and changes nothing.
    for (const auto &row : rows) {
        Canvas canvas({5, 1});
        canvas.set("rgb#.\n");
        SetStretchBltMode(canvas.context, COLORONCOLOR);
        StretchBlt(canvas.context, row.to.x, row.to.y, row.size.width, row.size.height, canvas.context, 0, 0,
                   4, 1, SRCCOPY);
        EXPECT_EQ(canvas.text(), row.result);
    }
    // An operation that reads what it writes.
    Canvas canvas({5, 1});
    canvas.set("#.#.#\n");
    // As numbers, 01010 becomes 01111. Done in place from left to right, column 3 would read the
    // new 1 of column 2 and become 0.
    BitBlt(canvas.context, 1, 0, 4, 1, canvas.context, 0, 0, SRCINVERT);
    EXPECT_EQ(canvas.text(), "#....\n");
}

TEST_F(Copies, PatternsHangOnTheLogicalOrigin) {
    // A row has two bytes, the second being padding; 0xF0 makes four pixels 1 and the next four 0.
    const Bitmap bitmap = CreateBitmap(8, 8, 1, 1, std::vector<std::byte>(16, std::byte{0xF0}));
    const Brush brush = CreatePatternBrush(bitmap);
    EXPECT_TRUE(DeleteObject(bitmap)) << "the brush has its own copy";
    const auto row = [&](const std::function<void(DeviceContext)> &prepare) {
        Canvas canvas({12, 1});
        SetTextColor(canvas.context, Canvas::colour('r'));
        SetBkColor(canvas.context, Canvas::colour('b'));
        SelectObject(canvas.context, brush);
        prepare(canvas.context);
        // Starting at -4 tells the origin from the box: a pattern that hung on the box's left edge
        // would show r in column 0. The width still covers the canvas when the origin moves.
        PatBlt(canvas.context, -4, 0, 20, 1, PATCOPY);
        return canvas.text();
    };
    EXPECT_EQ(row([](DeviceContext) {}), "bbbbrrrrbbbb\n");
    // Column 0 is now logical 3, so one b is left before the r's. The brush origin of 2 below puts
    // the pattern's column 6 there instead.
    EXPECT_EQ(row([](DeviceContext context) { SetWindowOrg(context, 3, 0); }), "brrrrbbbbrrr\n");
    EXPECT_EQ(row([](DeviceContext context) { SetBrushOrg(context, 2, 0); }), "rrbbbbrrrrbb\n");

    LOGBRUSH record;
    EXPECT_EQ(GetObject(brush, sizeof record, &record), 8);
    EXPECT_EQ(record.lbStyle, BS_PATTERN);
    EXPECT_TRUE(DeleteObject(CreateBrushIndirect(record))) << "a copy needs no bitmap";
}

TEST_F(Copies, HatchesAreDrawnOverTheBackgroundOrNot) {
    expectPictures(
        {{"opaque", [](DeviceContext context) { PatBlt(context, 0, 0, 3, 2, PATCOPY); }, "rrg\nrrg\n"},
         {"transparent",
          [](DeviceContext context) {
              SetBkMode(context, TRANSPARENT);
              PatBlt(context, 0, 0, 3, 2, PATCOPY);
          },
          "..g\n..g\n"}},
        [](DeviceContext context) {
            SetBkColor(context, Canvas::colour('r'));
            SelectObject(context, CreateHatchBrush(HS_VERTICAL, Canvas::colour('g')));
            // The line is in column 4 of the pattern; this shift brings it to column 2, inside the
            // picture of three columns.
            SetBrushOrg(context, -2, 0);
        });
}

TEST_F(Copies, PlainFills) {
    const auto brush = [](char colour) { return CreateSolidBrush(Canvas::colour(colour)); };
    const auto ring = [] {
        // The hole is one pixel wide and two high, so a frame of the region has to follow an inner
        // edge as well as the outer one.
        const Region all = CreateRectRgn(0, 0, 7, 6), hole = CreateRectRgn(3, 2, 4, 4);
        CombineRgn(all, all, hole, RGN_DIFF);
        return all;
    };
    expectPictures({
        {"rectangle",
         [&](DeviceContext context) {
             FillRect(context, {1, 1, 5, 3}, brush('g'));
         },
         "......\n.gggg.\n.gggg.\n......\n"},
        {"inside out: nothing",
         [&](DeviceContext context) {
             FillRect(context, {3, 0, 1, 2}, brush('g'));
         },
         "....\n....\n"},
        {"frame",
         [&](DeviceContext context) {
             FrameRect(context, {0, 0, 4, 3}, brush('r'));
         },
         "rrrr.\nr..r.\nrrrr.\n"},
        {"inverted",
         [](DeviceContext context) {
             InvertRect(context, {1, 0, 3, 1});
         },
         ".##.\n"},
        {"focus",
         [](DeviceContext context) {
             // The dots are where x + y is even, all the way round: (5, 5) has one, (6, 5) has
             // none.
             DrawFocusRect(context, {1, 1, 7, 6});
         },
         "........\n.#.#.#..\n......#.\n.#......\n......#.\n.#.#.#..\n........\n"},
        {"a negative size runs to the left and upwards",
         [](DeviceContext context) { PatBlt(context, 3, 2, -2, -1, BLACKNESS); }, ".....\n.##..\n.....\n"},
        {"region", [&](DeviceContext context) { FillRgn(context, ring(), brush('b')); },
         "bbbbbbb\nbbbbbbb\nbbb.bbb\nbbb.bbb\nbbbbbbb\nbbbbbbb\n"},
        {"frame of a region", [&](DeviceContext context) { FrameRgn(context, ring(), brush('b'), 1, 1); },
         "bbbbbbb\nb.bbb.b\nb.b.b.b\nb.b.b.b\nb.bbb.b\nbbbbbbb\n"},
    });
}

TEST_F(Copies, ThroughAComplexClip) {
    const Region clip = CreateEllipticRgn(0, 0, 8, 8), hole = CreateRectRgn(3, 3, 5, 5);
    EXPECT_EQ(CombineRgn(clip, clip, hole, RGN_DIFF), RegionType::complex);
    Canvas canvas({9, 8}), source({9, 8});
    PatBlt(source.context, 0, 0, 9, 8, BLACKNESS);
    EXPECT_EQ(SelectClipRgn(canvas.context, clip), RegionType::complex);
    EXPECT_TRUE(DeleteObject(clip)) << "the context has its own copy";

    const char *shape =
        "..####...\n.######..\n########.\n###..###.\n###..###.\n########.\n.######..\n..####...\n";
    // Created after the source was blackened, so that this fill is not among the three calls
    // counted below.
    DrawingLog log;
    BitBlt(canvas.context, 0, 0, 9, 8, source.context, 0, 0, SRCCOPY);
    EXPECT_EQ(canvas.text(), shape);
    PatBlt(canvas.context, 0, 0, 9, 8, WHITENESS);
    SelectObject(canvas.context, GetStockObject(BLACK_BRUSH));
    // Its edges at -1 and 10 are off the canvas, so only the inside, filled by the black brush,
    // can show.
    Rectangle(canvas.context, -1, -1, 11, 11);
    EXPECT_EQ(canvas.text(), shape);
    ASSERT_EQ(log.calls().size(), 3u);
    EXPECT_STREQ(log.calls()[0].name, "BitBlt");
    // The rows of the shape have 4 + 6 + 8 + 6 + 6 + 8 + 6 + 4 = 48 pixels, and none is in column
    // 8.
    for (const DrawingCall &call : log.calls()) {
        EXPECT_EQ(call.pixels, 48) << "work follows the clip";
        EXPECT_EQ(call.box, (Rect{0, 0, 8, 8}));
    }

    EXPECT_EQ(GetPixel(canvas.context, 3, 3), outsideClip);
    EXPECT_EQ(SetPixel(canvas.context, 3, 3, 0), outsideClip);
    Rect box;
    // Rows 6 and 7 are left, of different widths. Cutting off row 7 then leaves a single box from
    // column 1 to 7.
    EXPECT_EQ(ExcludeClipRect(canvas.context, 0, 0, 8, 6), RegionType::complex);
    EXPECT_EQ(IntersectClipRect(canvas.context, 0, 0, 8, 7), RegionType::simple);
    EXPECT_EQ(GetClipBox(canvas.context, box), RegionType::simple);
    EXPECT_EQ(box, (Rect{1, 6, 7, 7}));
    EXPECT_EQ(OffsetClipRgn(canvas.context, 0, -6), RegionType::simple);
    EXPECT_TRUE(PtVisible(canvas.context, 1, 0));
    EXPECT_FALSE(RectVisible(canvas.context, {0, 1, 9, 8}));
    EXPECT_EQ(SelectClipRgn(canvas.context, {}), RegionType::simple);
    EXPECT_TRUE(PtVisible(canvas.context, 8, 7));
}

TEST_F(Copies, Scrolling) {
    Canvas canvas({6, 4});
    canvas.set("rrrrrr\ngggggg\nbbbbbb\n######\n");
    const Region uncovered = CreateRectRgn(0, 0, 1, 1);
    const Rect scroll{1, 0, 5, 4}, clip{0, 0, 6, 3};
    Rect box;
    // Only columns 1 to 4 of rows 0 to 2 take part: red moves to row 1 and green to row 2, while
    // row 3 is outside the clip. Row 0 keeps its old pixels and is reported as uncovered.
    EXPECT_TRUE(ScrollDC(canvas.context, 0, 1, &scroll, &clip, uncovered, &box));
    EXPECT_EQ(canvas.text(), "rrrrrr\ngrrrrg\nbggggb\n######\n");
    EXPECT_EQ(box, (Rect{1, 0, 5, 1}));

    // What comes from under the hole cannot be moved, and must be drawn anew.
    canvas.set("rrrrrr\ngggggg\nbbbbbb\n######\n");
    ExcludeClipRect(canvas.context, 2, 1, 4, 2);
    // Row 0 would take columns 2 and 3 from under the hole, so they stay red and are uncovered
    // together with row 3. The hole itself is outside the clip and thus not part of the region.
    ScrollDC(canvas.context, 0, -1, nullptr, nullptr, uncovered, &box);
    SelectClipRgn(canvas.context, {});
    EXPECT_EQ(canvas.text(), "ggrrgg\nbbggbb\n######\n######\n");
    EXPECT_EQ(box, (Rect{0, 0, 6, 4}));
    EXPECT_TRUE(PtInRegion(uncovered, 2, 0));
    EXPECT_FALSE(PtInRegion(uncovered, 2, 1));
    EXPECT_FALSE(PtInRegion(uncovered, 1, 0));
    EXPECT_TRUE(RectInRegion(uncovered, {0, 3, 1, 4}));
}

} // namespace
} // namespace platform
