/*
 * Checks the drawing calls pixel by pixel, reading a canvas back as text with one character a
 * pixel and one line a row. In that text '.' is white, '#' is black, and 'r' and 'g' are the
 * colours of special pens, brushes and grounds. Small functions return lambdas that draw into a
 * context, so a case can wrap one in another, and tables of named cases pair them with the
 * expected text. Tests that need several calls on one picture, or two pictures to compare, hold
 * canvases of their own.
 */
#include "platform/drawing.h"

#include "platform/drawing/canvas.h"
#include "platform/images.h"
namespace platform {
namespace {

class Drawing : public MachineTest {};

auto line(Point from, Point to) {
    return [=](DeviceContext context) {
        MoveTo(context, from.x, from.y);
        LineTo(context, to.x, to.y);
    };
}

// Wraps a drawing in a pen of its own. The old pen is selected again before the new one is
// deleted, because GDI objects must not be deleted while a context still uses them; the deletion
// is itself checked.
auto withPen(int style, int width, const std::function<void(DeviceContext)> &draw, char colour = '#') {
    return [=](DeviceContext context) {
        const Pen pen = CreatePen(style, width, Canvas::colour(colour)), old = SelectObject(context, pen);
        draw(context);
        SelectObject(context, old);
        EXPECT_TRUE(DeleteObject(pen));
    };
}

void useGreenBrush(DeviceContext context) {
    SelectObject(context, CreateSolidBrush(Canvas::colour('g')));
}

// A thin line leaves out its end point. From (0,0) to (4,2) the exact heights at x = 1 and x = 3
// are 0.5 and 1.5; such ties stay on the side of the start, giving rows 0 and 1. Drawn from the
// other end the same ties give rows 1 and 2, so the direction matters. Wide pens do cover the end:
// width 2 from x = 2 to x = 4 fills columns 1 to 4.
TEST_F(Drawing, Lines) {
    expectPictures({
        {"tie stays behind", line({0, 0}, {4, 2}),
         "##...\n"
         "..##.\n"
         ".....\n"},
        {"back again takes other pixels", line({4, 2}, {0, 0}),
         ".....\n"
         ".##..\n"
         "...##\n"},
        {"flat", line({1, 1}, {4, 1}), ".....\n.###.\n.....\n"},
        {"steep", line({1, 0}, {0, 4}), ".#.\n.#.\n.#.\n#..\n...\n"},
        {"no length", line({1, 1}, {1, 1}), "...\n...\n...\n"},
        {"polyline",
         [](DeviceContext context) {
             const Point points[] = {{0, 0}, {3, 0}, {3, 3}};
             Polyline(context, points);
         },
         "####.\n...#.\n...#.\n.....\n"},
        {"width 2 covers the pixel and the one before", withPen(PS_SOLID, 2, line({2, 2}, {4, 2})),
         "......\n.####.\n.####.\n......\n"},
        {"width 3 lies around the points", withPen(PS_SOLID, 3, line({2, 2}, {2, 2})),
         ".....\n.###.\n.###.\n.###.\n.....\n"},
        {"width 4 lacks its corners", withPen(PS_SOLID, 4, line({2, 2}, {2, 2})),
         ".##..\n####.\n####.\n.##..\n.....\n"},
        {"no pen", withPen(PS_NULL, 1, line({0, 0}, {3, 0})), "...\n"},
    });
}

// The dot pattern is 3 pixels on and 3 off. The first line is drawn in two parts that meet at x =
// 4, inside a gap: pixels 3 to 5 stay off only if the count goes on over the joint. Nine pixels
// end in the middle of a period, so the second row shows that MoveTo starts the count afresh.
TEST_F(Drawing, BrokenLinesCountOnUntilTheNextMove) {
    const auto dots = [](int background) {
        return withPen(PS_DOT, 1, [=](DeviceContext context) {
            SetBkColor(context, Canvas::colour('r'));
            SetBkMode(context, background);
            MoveTo(context, 0, 0);
            LineTo(context, 4, 0);
            LineTo(context, 9, 0);
            MoveTo(context, 0, 1);
            LineTo(context, 9, 1);
        });
    };
    expectPictures({{"gaps are left alone", dots(TRANSPARENT), "###...###.\n###...###.\n"},
                    {"gaps in the background colour", dots(OPAQUE), "###rrr###.\n###rrr###.\n"}});
    // At twofold scale the pen of width 1 becomes 2 pixels wide and its periods grow from 6 to 12
    // pixels, yet it stays broken. The pen of width 2 has the same style but is drawn without
    // gaps. Its line runs from x = 1 to x = 9 and is 4 pixels wide; the outer rows are one pixel
    // shorter because its corners are missing.
    expectPictures({{"magnified",
                     [](DeviceContext context) {
                         SetMapMode(context, MM_ANISOTROPIC);
                         SetViewportExt(context, 2, 2);
                         SetViewportOrg(context, 1, 1);
                         SetBkMode(context, TRANSPARENT);
                         withPen(PS_DOT, 1, line({0, 0}, {8, 0}))(context);
                         withPen(PS_DOT, 2, line({0, 2}, {4, 2}))(context);
                     },
                     "#######.....#####.\n#######.....#####.\n..................\n##########........\n"
                     "###########.......\n###########.......\n##########........\n"}});
    // The line is 58 pixels long, which takes in two whole periods of 24 and a part of the third,
    // so the repetition is checked as well as the pattern.
    Canvas canvas({60, 1});
    for (const auto &[style, pixels] :
         {std::pair{PS_DASH, "##################......##################......##########.."},
          {PS_DASHDOT, "#########......###......#########......###......#########..."},
          {PS_DASHDOTDOT, "#########...###...###...#########...###...###...#########..."}}) {
        // The canvas serves all three styles. Without this the dashes of the style before would
        // show through the gaps, which a transparent background leaves as they are.
        PatBlt(canvas.context, 0, 0, 60, 1, WHITENESS);
        SetBkMode(canvas.context, TRANSPARENT);
        withPen(style, 1, line({0, 0}, {58, 0}))(canvas.context);
        EXPECT_EQ(canvas.text(), std::string(pixels) + "\n");
    }
}

// These are the pixels of the "back again" line above, in the order of drawing: the start is
// visited, the end (0,0) is not, and the ties at x = 3 and x = 1 give y = 2 and y = 1.
TEST_F(Drawing, LineDDAVisitsTheSamePixels) {
    std::vector<Point> visited;
    LineDDA(4, 2, 0, 0, [&](int x, int y) { visited.push_back({x, y}); });
    EXPECT_EQ(visited, (std::vector<Point>{{4, 2}, {3, 2}, {2, 1}, {1, 1}}));
}

TEST_F(Drawing, BoxedShapes) {
    const auto rectangle = [](int l, int t, int r, int b) {
        return [=](DeviceContext context) { Rectangle(context, l, t, r, b); };
    };
    const auto ellipse = [](int l, int t, int r, int b) {
        return [=](DeviceContext context) { Ellipse(context, l, t, r, b); };
    };
    // Right and lower edges are exclusive: (2, 1, 6, 4) covers columns 2 to 5 and rows 1 to 3.
    // Without a pen another column and row are lost, so the ellipse that is to be 8 x 8 there is
    // asked for with 9. An ordinary pen of width 3 reaches one pixel beyond the outline, while
    // PS_INSIDEFRAME keeps the whole width within the box: 3 pixels from either side of 8 leave a
    // middle of 2.
    expectPictures(
        {
            {"rectangle", rectangle(2, 1, 6, 4), "........\n..####..\n..#gg#..\n..####..\n........\n"},
            {"exchanged edges", rectangle(6, 4, 2, 1), "........\n..####..\n..#gg#..\n..####..\n........\n"},
            {"without a pen it is one column and one row less", withPen(PS_NULL, 1, rectangle(2, 1, 6, 4)),
             "........\n..ggg...\n..ggg...\n........\n........\n"},
            {"inside frame", withPen(PS_INSIDEFRAME, 3, rectangle(0, 0, 8, 8)),
             "########\n########\n########\n###gg###\n###gg###\n########\n########\n########\n"},
            {"a wide pen lies half outside", withPen(PS_SOLID, 3, rectangle(2, 2, 8, 7)),
             "..........\n.########.\n.########.\n.########.\n.###gg###.\n.########.\n.########.\n.########."
             "\n..........\n"},
            {"nothing", rectangle(2, 2, 2, 4), "....\n....\n....\n"},
            {"ellipse of 8 x 8", withPen(PS_NULL, 1, ellipse(0, 0, 9, 9)),
             "..gggg..\n.gggggg.\ngggggggg\ngggggggg\ngggggggg\ngggggggg\n.gggggg.\n..gggg..\n"},
            {"its outline", ellipse(0, 0, 8, 8),
             "..####..\n.#gggg#.\n#gggggg#\n#gggggg#\n#gggggg#\n#gggggg#\n.#gggg#.\n..####..\n"},
            {"ellipse of 4 x 4", ellipse(0, 0, 4, 4), ".##.\n#gg#\n#gg#\n.##.\n"},
            {"ellipse of 3 x 3", ellipse(0, 0, 3, 3), "###\n#g#\n###\n"},
            {"framed ellipse", withPen(PS_INSIDEFRAME, 2, ellipse(0, 0, 8, 8)),
             "..####..\n.######.\n###gg###\n##gggg##\n##gggg##\n###gg###\n.######.\n..####..\n"},
            {"rounded rectangle", [](DeviceContext context) { RoundRect(context, 0, 0, 10, 7, 4, 4); },
             ".########.\n#gggggggg#\n#gggggggg#\n#gggggggg#\n#gggggggg#\n#gggggggg#\n.########.\n"},
        },
        useGreenBrush);
}

TEST_F(Drawing, Polygons) {
    // A fill without a pen takes columns 0 to 3 and rows 0 to 2 of this box. Column 4 and row 3
    // belong to the right and lower edges, so polygons that share an edge do not both fill it.
    const Point box[] = {{0, 0}, {4, 0}, {4, 3}, {0, 3}};
    const auto polygon = [](std::span<const Point> points) {
        return [=](DeviceContext context) { Polygon(context, points); };
    };
    // A star whose middle is crossed twice.
    const Point star[] = {{6, 0}, {10, 11}, {0, 4}, {12, 4}, {2, 11}};
    expectPictures(
        {
            {"inside: left and upper edges only", withPen(PS_NULL, 1, polygon(box)),
             "gggg..\ngggg..\ngggg..\n......\n"},
            {"edges get the pen only", polygon(box), "#####.\n#ggg#.\n#ggg#.\n#####.\n"},
            {"also where pen and brush are joined to what is there",
             [&](DeviceContext context) {
                 // Joining with AND shows whether brush and pen met on a pixel. On white ground
                 // either colour alone comes out unchanged, whereas an edge pixel taken by both
                 // would come out as a mixture instead of 'r'.
                 SetROP2(context, R2_MASKPEN);
                 withPen(PS_SOLID, 1, polygon(box), 'r')(context);
             },
             "rrrrr.\nrgggr.\nrgggr.\nrrrrr.\n"},
            {"crossings are outside", withPen(PS_NULL, 1, polygon(star)),
             ".............\n......g......\n......g......\n.....ggg.....\nggggg...gggg.\n..ggg...ggg..\n"
             "...g.....g...\n....g...g....\n....gg.gg....\n...gg...gg...\n...g.....g...\n.............\n"},
            {"winding counts the middle in",
             [&](DeviceContext context) {
                 // The star's edges go around its middle twice in the same direction. The
                 // alternate mode sees an even number of crossings and leaves it out; winding sees
                 // a count of 2, which is not zero, and fills it.
                 SetPolyFillMode(context, WINDING);
                 withPen(PS_NULL, 1, polygon(star))(context);
             },
             ".............\n......g......\n......g......\n.....ggg.....\ngggggggggggg.\n..ggggggggg..\n..."
             "ggggggg...\n....ggggg....\n....ggggg....\n...gg...gg...\n...g.....g...\n.............\n"},
        },
        useGreenBrush);
}

TEST_F(Drawing, Arcs) {
    const Rect box{0, 0, 9, 9};
    const auto with = [&](auto call, Point start, Point end) {
        return [=](DeviceContext context) {
            call(context, box.left, box.top, box.right, box.bottom, start, end);
        };
    };
    // Only the directions from the centre of the box to these points matter. Running
    // counter-clockwise, right to top is the upper right quarter.
    const Point right{9, 4}, top{4, 0}, left{0, 4};
    expectPictures(
        {
            {"a quarter, counter-clockwise", with(Arc, right, top),
             ".....##..\n.......#.\n........#\n........#\n........#\n.........\n.........\n.........\n......."
             "..\n"},
            {"equal rays go all around", with(Arc, right, right),
             "..#####..\n.#.....#.\n#.......#\n#.......#\n#.......#\n#.......#\n#.......#\n.#.....#.\n..#####"
             "..\n"},
            {"a pie has straight sides", with(Pie, {9, 4}, {4, 0}),
             "....###..\n....#gg#.\n....#ggg#\n....#ggg#\n....#####\n.........\n.........\n.........\n......."
             "..\n"},
            {"a chord joins the ends", with(Chord, {9, 4}, {0, 4}),
             "..#####..\n.#ggggg#.\n#ggggggg#\n#ggggggg#\n#########\n.........\n.........\n.........\n......."
             "..\n"},
            {"pies without a pen fit together",
             [&](DeviceContext context) {
                 // XOR on black proves that the three pies neither overlap nor leave gaps: a pixel
                 // covered once turns 'g', while one covered twice or not at all is '#'.
                 PatBlt(context, 0, 0, 9, 9, BLACKNESS);
                 SetROP2(context, R2_XORPEN);
                 withPen(PS_NULL, 1, with(Pie, top, left))(context);
                 withPen(PS_NULL, 1, with(Pie, left, {9, 9}))(context);
                 withPen(PS_NULL, 1, with(Pie, {9, 9}, top))(context);
             },
             "##gggg###\n#gggggg##\ngggggggg#\ngggggggg#\ngggggggg#\ngggggggg#\n#gggggg##\n##gggg###\n#######"
             "##\n"},
        },
        useGreenBrush);
}

TEST_F(Drawing, ThinPiesWithoutAPenFillTheWholeCircle) {
    Canvas canvas({40, 40}), whole({40, 40});
    SelectObject(canvas.context, GetStockObject(NULL_PEN));
    SelectObject(whole.context, GetStockObject(NULL_PEN));
    SelectObject(canvas.context, GetStockObject(BLACK_BRUSH));
    SelectObject(whole.context, GetStockObject(BLACK_BRUSH));
    Ellipse(whole.context, 3, 3, 32, 35);
    // Points on a box around it, counter-clockwise from the lower right.
    std::vector<Point> points;
    // Every side gives 100 points, 2 apart, and stops just before the next corner: the first runs
    // from (100, 100) to (100, -98), and the next starts at (100, -100). So no point occurs twice,
    // which matters because equal rays would draw the whole ellipse.
    for (const auto &[from, step] : {std::pair{Point{100, 100}, Point{0, -2}},
                                     {Point{100, -100}, Point{-2, 0}},
                                     {Point{-100, -100}, Point{0, 2}},
                                     {Point{-100, 100}, Point{2, 0}}})
        for (int i = 0; i < 100; ++i) points.push_back({from.x + i * step.x, from.y + i * step.y});
    // With a black brush this operation inverts what is there. A pixel ends black only if an odd
    // number of the 400 pies cover it, so both gaps and double cover show up against the ellipse
    // drawn in one go.
    SetROP2(canvas.context, R2_NOTXORPEN);
    // The remainder joins the last point to the first and so closes the circle.
    for (size_t i = 0; i < points.size(); ++i)
        Pie(canvas.context, 3, 3, 32, 35, points[i], points[(i + 1) % points.size()]);
    EXPECT_EQ(canvas.text(), whole.text());
}

TEST_F(Drawing, IconsHaveTheSizeOfTheSystem) {
    for (const int size : {16, 64}) {
        // Zero bits in both masks mean black everywhere: AND clears the ground and XOR adds
        // nothing. At 1 bit a pixel, size * size / 8 bytes fill either mask.
        const std::vector<std::byte> nothing(static_cast<size_t>(size * size / 8));
        Canvas canvas({70, 70});
        DrawIcon(canvas.context, 1, 1, CreateIcon({}, size, size, 1, 1, nothing, nothing));
        const std::string text = canvas.text();
        EXPECT_EQ(std::ranges::count(text, '#'), 32 * 32);
        // A row of text has 70 pixels and a line end, hence 71. Column 32 of row 32 is the last
        // pixel of an icon of 32 x 32 that starts at (1, 1); together with the count it fixes the
        // place.
        EXPECT_EQ(text[71 * 32 + 32], '#');
    }
}

TEST_F(Drawing, IconsCoverAsTheirFourthByteTells) {
    constexpr uint32_t red = 0xFF0000, white = 0xFFFFFF, half = 0x80000000, full = 0xFF000000;
    // In the first case the fourth bytes are 255, 0, 127 and 128. Cover begins at 128, so the
    // second and third pixels show the green ground, although their own colour is white.
    const struct {
        const char *what;
        uint32_t pixels[4];
        const char *drawn;
    } rows[] = {{"it differs", {red | full, white, white | 0x7F000000, red | half}, "rg\ngr\n"},
                {"all the same: the mask counts", {red | full, full, full, full}, "r#\ng#\n"},
                {"nothing: likewise", {red, 0, 0, 0}, "r#\ng#\n"}};
    for (const auto &row : rows) {
        struct {
            // The height is 4 for a picture of 2 x 2, because the rows of the mask are counted in.
            // Rows are stored from the bottom, so `i ^ 2` below exchanges the two pairs and the
            // table can list its pixels from the top.
            BITMAPINFOHEADER header{.biWidth = 2, .biHeight = 4, .biPlanes = 1, .biBitCount = 32};
            uint32_t pixels[4];
            uint32_t mask[2] = {0x80, 0}; // the lower left one shows the ground
        } stored;
        // From the bottom.
        for (const int i : {0, 1, 2, 3}) stored.pixels[i] = row.pixels[i ^ 2];
        Canvas canvas({2, 2});
        canvas.set("gg\ngg\n");
        drawStretched(canvas.context, createIcon(std::as_bytes(std::span(&stored, 1))), 0, 0, {2, 2});
        EXPECT_EQ(canvas.text(), row.drawn) << row.what;
    }
}

} // namespace
} // namespace platform
