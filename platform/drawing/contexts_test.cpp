/*
 * Checks drawing contexts: their defaults, saved states, selected objects, coordinate mapping,
 * device figures, colours and regions, and finally how they stand up to random calls. Many checks
 * lean on setters handing back the value they replace, so one call both reads a state and changes
 * it, and the order of lines within a test matters. The fixtures derive from MachineTest, and
 * Displays repeats its tests for three screen formats by passing options to that base. Where
 * pixels matter, tests draw on a Canvas, compare small letter pictures or count what a DrawingLog
 * recorded.
 */
#include "platform/drawing/canvas.h"
#include "platform/drawing_log.h"
#include "platform/fonts.h"
#include "platform/images.h"
#include "platform/regions.h"

#include <random>

namespace platform {
namespace {

class Contexts : public MachineTest {};

// Reads each default by replacing it: the expected value is what the context held before the call,
// not what the call sets.
TEST_F(Contexts, FreshState) {
    const DeviceContext context = CreateDC("DISPLAY");
    EXPECT_EQ(SelectObject(context, GetStockObject(WHITE_PEN)), GetStockObject(BLACK_PEN));
    EXPECT_EQ(SelectObject(context, GetStockObject(BLACK_BRUSH)), GetStockObject(WHITE_BRUSH));
    EXPECT_EQ(SelectObject(context, GetStockObject(SYSTEM_FONT)), GetStockObject(DEVICE_DEFAULT_FONT));
    EXPECT_EQ(SelectPalette(context, GetStockObject(DEFAULT_PALETTE), false),
              GetStockObject(DEFAULT_PALETTE));
    EXPECT_EQ(SetROP2(context, R2_XORPEN), R2_COPYPEN);
    EXPECT_EQ(SetBkMode(context, TRANSPARENT), OPAQUE);
    EXPECT_EQ(SetBkColor(context, 0), RGB(255, 255, 255));
    EXPECT_EQ(SetTextColor(context, 1), 0u);
    EXPECT_EQ(SetMapMode(context, MM_TWIPS), MM_TEXT);
    EXPECT_EQ(SetStretchBltMode(context, COLORONCOLOR), BLACKONWHITE);
    EXPECT_EQ(SetPolyFillMode(context, WINDING), ALTERNATE);
    EXPECT_EQ(SetTextAlign(context, TA_BASELINE), 0);
    // The current position starts at the origin; the call returns it and moves to 4, 5.
    EXPECT_EQ(MoveTo(context, 4, 5), Point{});
    EXPECT_EQ(GetBrushOrg(context), Point{});
    EXPECT_EQ(GetWindowExt(CreateCompatibleDC()), (Size{1, 1}));
    // An empty handle gives CLR_INVALID, which can't be mistaken for a previous colour.
    EXPECT_EQ(SetBkColor({}, 0), CLR_INVALID);
    EXPECT_TRUE(DeleteDC(context));
    EXPECT_FALSE(DeleteDC(context));
}

// Builds three saved states that differ in colour and clipping, then in pen, so that each restore
// shows which state came back.
TEST_F(Contexts, SavedStatesComeBack) {
    Canvas canvas({4, 4});
    const DeviceContext context = canvas.context;
    // The result is the number of the saved state, counted from 1, and RestoreDC takes the same
    // number. State 1 holds text colour 0 and the full clip area.
    EXPECT_EQ(SaveDC(context), 1);
    SetTextColor(context, 7);
    IntersectClipRect(context, 0, 0, 1, 1);
    EXPECT_EQ(SaveDC(context), 2);
    const Pen pen = CreatePen(PS_SOLID, 1, 0);
    SelectObject(context, pen);
    // State 3 is the only one that holds the pen. The next line takes it out of the current state,
    // so the refusal to delete it can come only from the saved one.
    EXPECT_EQ(SaveDC(context), 3);
    SelectObject(context, GetStockObject(BLACK_PEN));
    EXPECT_FALSE(DeleteObject(pen)) << "a saved state will bring it back";
    // Only 1 to 3 exist here. A refused restore must leave the stack alone, or the relative
    // restore below would not find state 3.
    EXPECT_FALSE(RestoreDC(context, 4));
    EXPECT_FALSE(RestoreDC(context, 0));
    // Negative numbers count back from the newest, so -1 is state 3. Restoring also takes it off
    // the stack, leaving 1 and 2.
    EXPECT_TRUE(RestoreDC(context, -1));
    EXPECT_EQ(SelectObject(context, GetStockObject(NULL_PEN)), pen);
    EXPECT_TRUE(RestoreDC(context, 1)) << "drops the one above as well";
    // Restoring state 1 removed 2 and 1, so the stack is empty and there is no newest state left.
    EXPECT_FALSE(RestoreDC(context, -1));
    // Colour 7 and the clip of one pixel were set after state 1 was saved, so both must be gone.
    EXPECT_EQ(GetTextColor(context), 0u);
    EXPECT_TRUE(PtVisible(context, 3, 3));
    // Neither the current state nor a saved one holds the pen any more, so deleting it now works.
    EXPECT_TRUE(DeleteObject(pen));
}

TEST_F(Contexts, ObjectsInUseStay) {
    const DeviceContext screen = CreateDC("DISPLAY"), memory = CreateCompatibleDC(screen),
                        other = CreateCompatibleDC();
    const Bitmap bitmap = CreateCompatibleBitmap(screen, 10, 10);
    EXPECT_FALSE(SelectObject(screen, bitmap)) << "only contexts in memory take bitmaps";
    // A new memory context already holds a small bitmap of its own. It is kept here because
    // putting it back is what frees the other one.
    const Bitmap fresh = SelectObject(memory, bitmap);
    EXPECT_TRUE(fresh);
    EXPECT_FALSE(SelectObject(other, bitmap)) << "one at a time";
    EXPECT_FALSE(DeleteObject(bitmap));
    EXPECT_EQ(SelectObject(memory, fresh), bitmap);
    EXPECT_TRUE(SelectObject(other, bitmap));
    EXPECT_TRUE(DeleteDC(other)) << "releases what was selected";
    EXPECT_TRUE(DeleteObject(bitmap));
    EXPECT_FALSE(DeleteObject(bitmap));
    EXPECT_FALSE(IsGDIObject(bitmap));
    // Deleting a stock object reports success but leaves it in place, so callers may treat stock
    // and own objects alike.
    EXPECT_TRUE(DeleteObject(GetStockObject(BLACK_PEN)));
    EXPECT_TRUE(IsGDIObject(GetStockObject(BLACK_PEN)));

    BITMAP facts;
    // The memory context has its first bitmap back by now, and that one is monochrome. A
    // compatible bitmap follows the selected bitmap, not the screen the context was made from.
    const Bitmap mono = CreateCompatibleBitmap(memory, 9, 3);
    EXPECT_EQ(GetObject(mono, sizeof facts, &facts), 14);
    EXPECT_EQ(facts.bmBitsPixel, 1) << "like the fresh context";
    // Nine pixels of one bit need 9 bits, and rows are filled up to whole 16-bit words, which
    // gives 2 bytes.
    EXPECT_EQ(facts.bmWidthBytes, 2);
    // At 24 bits a pixel such a row would take 33000 bytes, more than the 32767 a signed 16-bit
    // field can hold. The reported width must not turn negative.
    GetObject(CreateCompatibleBitmap(screen, 11000, 1), sizeof facts, &facts);
    EXPECT_GT(facts.bmWidthBytes, 0);
    LOGPEN pen;
    EXPECT_EQ(GetObject(CreatePen(PS_DOT, 3, 9), sizeof pen, &pen), 10);
    EXPECT_EQ(pen.lopnWidth, 3);
    EXPECT_EQ(GetObject(GetStockObject(WHITE_PEN), 2, &pen), 2) << "a smaller size cuts";
}

TEST_F(Contexts, Mapping) {
    Canvas canvas({4, 4});
    const DeviceContext context = canvas.context;
    // The extents can be chosen freely only in a mode such as this one, so the mode has to be set
    // first.
    SetMapMode(context, MM_ANISOTROPIC);
    SetWindowExt(context, 1440, 1440);
    SetViewportExt(context, 96, 96);
    // 1440 units on 96 pixels make 15 units a pixel, and results round to the nearest pixel on
    // both sides of zero: 22 / 15 is 1.47 and gives 1, 23 / 15 is 1.53 and gives 2. Cutting off
    // the fraction would turn 8 into 0.
    for (const auto &[logical, device] : {std::pair{7, 0}, {8, 1}, {-8, -1}, {22, 1}, {23, 2}, {-7, 0}}) {
        Point point{logical, -logical};
        LPtoDP(context, {&point, 1});
        EXPECT_EQ(point, (Point{device, -device})) << logical;
    }
    // An extent of zero would mean dividing by zero when mapping. The whole call is refused, so
    // the valid 5 isn't taken either.
    EXPECT_EQ(SetWindowExt(context, 0, 5), (Size{1440, 1440})) << "refused";
    EXPECT_EQ(GetWindowExt(context), (Size{1440, 1440}));

    // A magnified view with a window origin.
    SetWindowExt(context, 1, 1);
    SetViewportExt(context, 4, 4);
    SetWindowOrg(context, 10, 20);
    SetViewportOrg(context, 1, 1);
    Rect box{11, 21, 12, 22};
    // The window origin is subtracted, the result scaled and the viewport origin added: (11 - 10)
    // * 4 + 1 = 5 and (12 - 10) * 4 + 1 = 9.
    LPtoDP(context, box);
    EXPECT_EQ(box, (Rect{5, 5, 9, 9}));
    DPtoLP(context, box);
    EXPECT_EQ(box, (Rect{11, 21, 12, 22}));

    SetMapMode(context, MM_TEXT);
    EXPECT_EQ(GetViewportExt(context), (Size{1, 1}));
    EXPECT_EQ(GetWindowOrg(context), (Point{10, 20})) << "origins stay";
    // Changing the mode doesn't reset the origins, so they are cleared by hand; otherwise they
    // would shift each result in the loop below.
    SetWindowOrg(context, 0, 0);
    SetViewportOrg(context, 0, 0);
    // One inch must come to 96 pixels in each of these modes. For MM_LOMETRIC, 254 tenths of a
    // millimetre are 25.4 mm. The y axis points up in them, hence the negative device value.
    for (const auto &[mode, unitsPerInch] : {std::pair{MM_LOMETRIC, 254},
                                             {MM_HIMETRIC, 2540},
                                             {MM_LOENGLISH, 100},
                                             {MM_HIENGLISH, 1000},
                                             {MM_TWIPS, 1440}}) {
        SetMapMode(context, mode);
        Point inch{unitsPerInch, unitsPerInch};
        LPtoDP(context, {&inch, 1});
        EXPECT_EQ(inch, (Point{96, -96})) << mode;
    }
    SetMapMode(context, MM_ISOTROPIC);
    SetWindowExt(context, 100, 100);
    // Both axes must keep the same scale. 50 / 100 is smaller than 200 / 100, so the height
    // shrinks from 200 to 50.
    SetViewportExt(context, 50, 200);
    EXPECT_EQ(GetViewportExt(context), (Size{50, 50}));
    // The old extent comes back. The new one is 50 * 2 by 50 * 3, that is 100 by 150, which is
    // then cut to 100 by 100 to keep the scales equal.
    EXPECT_EQ(ScaleViewportExt(context, 2, 1, 3, 1), (Size{50, 50}));
    EXPECT_EQ(GetViewportExt(context), (Size{100, 100}));
}

TEST_F(Contexts, MagnifiedNeighboursMeet) {
    // Each case has a name, a function that draws and the expected picture, one letter a pixel,
    // with dots where nothing was drawn.
    expectPictures({{"cells of 3 pixels",
                     [](DeviceContext context) {
                         SetMapMode(context, MM_ANISOTROPIC);
                         // The window extent is still 1 by 1, so a logical unit covers 3 pixels.
                         // The cells take columns 0 to 2 and 3 to 5, with neither a gap nor an
                         // overlap.
                         SetViewportExt(context, 3, 3);
                         SelectObject(context, GetStockObject(NULL_PEN));
                         for (const auto &[x, colour] : {std::pair{0, 'r'}, {1, 'g'}}) {
                             const Brush brush = CreateSolidBrush(Canvas::colour(colour));
                             FillRect(context, {x, 0, x + 1, 1}, brush);
                             DeleteObject(brush);
                         }
                     },
                     "rrrggg.\nrrrggg.\nrrrggg.\n.......\n"},
                    {"pens and frames grow too",
                     [](DeviceContext context) {
                         SetMapMode(context, MM_ANISOTROPIC);
                         SetViewportExt(context, 2, 2);
                         // The frame is one logical unit thick, so 2 pixels here, around a box of
                         // 8 by 6 pixels.
                         FrameRect(context, {0, 0, 4, 3}, GetStockObject(BLACK_BRUSH));
                     },
                     "########\n########\n##....##\n##....##\n########\n########\n"}});
}

// One screen format with the answers GetDeviceCaps must give for it; Figures compares them one by
// one.
struct DisplayCase {
    ScreenFormat format;
    int bits, colours, rasterCaps, palette, reserved, colourBits;
    friend void PrintTo(const DisplayCase &display, std::ostream *out) { *out << display.bits << " bits"; }
};

class Displays : public MachineTest, public testing::WithParamInterface<DisplayCase> {
protected:
    // The base class needs its options before this fixture exists. GetParam is static in
    // GoogleTest and is set before the fixture is constructed, so the lambda can read it without
    // capturing anything.
    Displays()
        : MachineTest([] {
              MachineOptions options = testOptions();
              options.format = GetParam().format;
              return options;
          }()) {}
};

TEST_P(Displays, Figures) {
    const DeviceContext context = CreateIC("DISPLAY");
    const DisplayCase &expected = GetParam();
    // The size in millimetres follows from the resolution: 1024 / 96 * 25.4 is about 271, and 768
    // / 96 * 25.4 about 203. The last row asks for an index that isn't known and expects 0.
    const std::pair<int, int> figures[] = {{TECHNOLOGY, DT_RASDISPLAY},
                                           {HORZSIZE, 271},
                                           {VERTSIZE, 203},
                                           {HORZRES, 1024},
                                           {VERTRES, 768},
                                           {BITSPIXEL, expected.bits},
                                           {PLANES, 1},
                                           {NUMCOLORS, expected.colours},
                                           {TEXTCAPS, 0x7807},
                                           {CLIPCAPS, 2},
                                           {RASTERCAPS, expected.rasterCaps},
                                           {LOGPIXELSX, 96},
                                           {LOGPIXELSY, 96},
                                           {SIZEPALETTE, expected.palette},
                                           {NUMRESERVED, expected.reserved},
                                           {COLORRES, expected.colourBits},
                                           {77, 0}};
    for (const auto &[index, figure] : figures) EXPECT_EQ(GetDeviceCaps(context, index), figure) << index;
}

TEST_P(Displays, ColoursOfTheDevice) {
    Canvas canvas({6, 1});
    const ColorRef odd = RGB(250, 10, 10);
    // The colour is chosen so that the three formats disagree: kept as it is, moved to the pure
    // red of the system palette, or turned black.
    const ColorRef nearest = GetNearestColor(canvas.context, odd);
    switch (GetParam().format) {
    case ScreenFormat::trueColour: EXPECT_EQ(nearest, odd); break;
    case ScreenFormat::palette: EXPECT_EQ(nearest, RGB(255, 0, 0)); break;
    case ScreenFormat::monochrome: EXPECT_EQ(nearest, 0u); break;
    }
    SetPixel(canvas.context, 0, 0, odd);
    EXPECT_EQ(GetPixel(canvas.context, 0, 0), nearest);

    PALETTEENTRY system[256];
    // Read before the palette below is realized, while entry 100 is still empty. All three formats
    // give the same entries, even those without a hardware palette.
    EXPECT_EQ(GetSystemPaletteEntries(canvas.context, 0, system), 256);
    EXPECT_EQ(system[1], (PALETTEENTRY{0x80, 0, 0, 0}));
    EXPECT_EQ(system[249], (PALETTEENTRY{0xFF, 0, 0, 0}));
    EXPECT_EQ(system[100], PALETTEENTRY{});

    // An own palette brings its colours to a palette display, and nothing changes elsewhere.
    const PALETTEENTRY entries[] = {{250, 10, 10, 0}, {0, 0, 0, 0}, {1, 2, 3, 0}};
    const Palette palette = CreatePalette(entries);
    SelectPalette(canvas.context, palette, false);
    const bool hasPalette = GetParam().format == ScreenFormat::palette;
    // Black is in the system palette already, so just two of the three entries are new. The second
    // call finds nothing left to add and returns 0.
    EXPECT_EQ(RealizePalette(canvas.context), hasPalette ? 2 : 0);
    EXPECT_EQ(RealizePalette(canvas.context), 0);
    if (GetParam().format != ScreenFormat::monochrome) {
        EXPECT_EQ(GetNearestColor(canvas.context, PALETTEINDEX(0)), odd);
        // PALETTERGB looks for the closest palette entry, here 250, 10, 10. Without a palette
        // display it is taken as a plain colour.
        EXPECT_EQ(GetNearestColor(canvas.context, PALETTERGB(249, 9, 9)), hasPalette ? odd : RGB(249, 9, 9));
    }
    PALETTEENTRY read[3];
    // With no room given, the call returns the number of entries. The next one starts at entry 1,
    // so 2 of 3 remain although there is room for 3.
    EXPECT_EQ(GetPaletteEntries(palette, 0, {}), 3);
    EXPECT_EQ(GetPaletteEntries(palette, 1, read), 2);
    EXPECT_EQ(read[1], entries[2]);
    // Squared distances decide: 2, 2, 2 is 2 away from entry 2 and 12 away from the black entry.
    EXPECT_EQ(GetNearestPaletteIndex(palette, RGB(2, 2, 2)), 2);
}

// The numbers follow the field order of DisplayCase. The raster capabilities differ just in
// 0x0100, the RC_PALETTE bit.
constexpr DisplayCase displays[] = {{ScreenFormat::trueColour, 24, 32767, 0x7E99, 0, 0, 0},
                                    {ScreenFormat::palette, 8, 20, 0x7F99, 256, 20, 18},
                                    {ScreenFormat::monochrome, 1, 2, 0x7E99, 0, 0, 0}};
INSTANTIATE_TEST_SUITE_P(All, Displays, testing::ValuesIn(displays));

TEST_F(Contexts, Regions) {
    const Region a = CreateRectRgn(0, 0, 10, 10), b = CreateRectRgn(5, 5, 15, 15),
                 out = CreateRectRgn(0, 0, 0, 0);
    // The two squares overlap from 5 to 10. The box alone can't tell OR from XOR, or DIFF from
    // COPY, so the type is compared as well where it differs. COPY must stay last, because the
    // check after the loop expects out to equal a.
    const struct {
        int mode;
        RegionType type;
        Rect box;
    } rows[] = {{RGN_AND, RegionType::simple, {5, 5, 10, 10}},
                {RGN_OR, RegionType::complex, {0, 0, 15, 15}},
                {RGN_XOR, RegionType::complex, {0, 0, 15, 15}},
                {RGN_DIFF, RegionType::complex, {0, 0, 10, 10}},
                {RGN_COPY, RegionType::simple, {0, 0, 10, 10}}};
    Rect box;
    for (const auto &row : rows) {
        EXPECT_EQ(CombineRgn(out, a, b, row.mode), row.type);
        GetRgnBox(out, box);
        EXPECT_EQ(box, row.box);
    }
    EXPECT_TRUE(EqualRgn(out, a));
    // This empties a, so the checks further down use b or new regions.
    EXPECT_EQ(CombineRgn(a, a, a, RGN_XOR), RegionType::null) << "out may be a and b";
    EXPECT_EQ(GetRgnBox(a, box), RegionType::null);
    EXPECT_EQ(box, Rect{});
    EXPECT_EQ(CombineRgn({}, b, b, RGN_AND), RegionType::error);
    // Right and bottom edges don't belong to a rectangle: this one ends at pixel 4 while b starts
    // at 5. One unit more and they share pixel 5, 5.
    EXPECT_FALSE(RectInRegion(b, {0, 0, 5, 5}));
    EXPECT_TRUE(RectInRegion(b, {0, 0, 6, 6}));
    const Point corners[] = {{0, 0}, {4, 0}, {4, 3}, {0, 3}};
    EXPECT_TRUE(EqualRgn(CreatePolygonRgn(corners, ALTERNATE), CreateRectRgn(0, 0, 4, 3)));
}

// Whatever number a script passes: calls fail, and nothing is followed that is not there.
TEST_F(Contexts, RandomCallsWithStaleAndWrongHandles) {
    // A fixed seed lets a failing run be repeated.
    std::mt19937 random(11);
    // Mostly small values from -10 to 49, which land on or near a bitmap, with some up to 100000
    // either way and some of full int range to provoke overflow.
    const auto number = [&] {
        switch (random() % 8) {
        case 0: return static_cast<int>(random());
        case 1: return static_cast<int>(random() % 200000) - 100000;
        default: return static_cast<int>(random() % 60) - 10;
        }
    };
    // From -20 to 279, so zero and negative sizes occur too.
    const auto size = [&] { return static_cast<int>(random() % 300) - 20; };
    // Numbers of things made lately, some of them gone since, and sometimes any number at all.
    std::vector<uint16_t> contexts, objects;
    const auto oneOf = [&](const std::vector<uint16_t> &made, size_t latest) {
        // The check for an empty list matters: below, the index would wrap around and the
        // remainder would divide by zero.
        if (random() % 8 == 0 || made.empty()) return static_cast<uint16_t>(random() % 90);
        return made[made.size() - 1 - random() % std::min(made.size(), latest)];
    };
    // The list mixes pens, brushes, bitmaps and regions, so a call often gets a handle of the
    // wrong kind.
    const auto any = [&] { return oneOf(objects, 30); };
    // Failed creations are left out. Numbers stay listed after their object is deleted, which is
    // where the stale handles come from.
    const auto keep = [](std::vector<uint16_t> &made, auto handle) {
        if (handle) made.push_back(handle.number());
    };
    const auto point = [&] { return Point{number(), number()}; };
    DrawingLog log;
    for (int round = 0; round < 10000; ++round) {
        // Choosing among the six newest keeps many picks alive; both may also be the same context.
        const DeviceContext context(oneOf(contexts, 6)), other(oneOf(contexts, 6));
        const Brush brush(any());
        const Region region(any());
        const Point points[] = {point(), point(), point(), point()};
        const Rect box{number(), number(), number(), number()};
        const auto code = static_cast<uint32_t>(random());
        switch (random() % 47) {
        case 0: keep(contexts, random() % 2 ? CreateDC("DISPLAY") : CreateCompatibleDC(other)); break;
        case 1: DeleteDC(context); break;
        case 2: keep(objects, CreateCompatibleBitmap(context, size(), size())); break;
        // Selecting gets three of the 47 cases, so objects are in use more often when others try
        // to delete or change them.
        case 3:
        case 4:
        case 5: SelectObject(context, DrawingObject(any())); break;
        case 6: DeleteObject(DrawingObject(any())); break;
        case 7: keep(objects, CreatePen(static_cast<int>(random() % 8), size(), code)); break;
        case 8: keep(objects, CreateHatchBrush(static_cast<int>(random() % 8), code)); break;
        case 9: keep(objects, CreatePatternBrush(Bitmap(any()))); break;
        case 10: SaveDC(context); break;
        case 11: RestoreDC(context, static_cast<int>(random() % 5) - 1); break;
        // Like the other modes here, the range goes past both ends: 1 to 8 are valid, 0 and 9 are
        // not.
        case 12: SetMapMode(context, static_cast<int>(random() % 10)); break;
        case 13: SetWindowExt(context, size(), size()); break;
        case 14: SetViewportExt(context, size(), size()); break;
        case 15: SetWindowOrg(context, number(), number()); break;
        case 16: SetViewportOrg(context, number(), number()); break;
        case 17: SetROP2(context, static_cast<int>(random() % 18)); break;
        case 18: LineTo(context, number(), number()); break;
        case 19: Polyline(context, points); break;
        case 20: Polygon(context, points); break;
        case 21: Rectangle(context, box.left, box.top, box.right, box.bottom); break;
        case 22: Ellipse(context, box.left, box.top, box.right, box.bottom); break;
        case 23: RoundRect(context, box.left, box.top, box.right, box.bottom, number(), number()); break;
        case 24: Pie(context, size(), size(), size(), size(), point(), point()); break;
        case 25: Chord(context, box.left, box.top, box.right, box.bottom, point(), point()); break;
        case 26: FillRect(context, box, brush); break;
        case 27: FrameRect(context, box, brush); break;
        case 28: DrawFocusRect(context, box); break;
        case 29: FillRgn(context, region, brush); break;
        case 30: FrameRgn(context, region, brush, size(), size()); break;
        case 31: PatBlt(context, number(), number(), number(), number(), code); break;
        case 32:
            BitBlt(context, number(), number(), number(), number(), other, number(), number(), code);
            break;
        case 33:
            StretchBlt(context, number(), number(), number(), number(), other, number(), number(), number(),
                       number(), code);
            break;
        case 34: ScrollDC(context, number(), number(), &box, nullptr, region, nullptr); break;
        case 35: SelectClipRgn(context, region); break;
        case 36: IntersectClipRect(context, box.left, box.top, box.right, box.bottom); break;
        // The target may also be one of the sources, and modes 0 and 5 lie at the edges: 0 is
        // invalid, 5 is RGN_COPY.
        case 37: CombineRgn(region, Region(any()), Region(any()), static_cast<int>(random() % 6)); break;
        case 38: keep(objects, CreateEllipticRgn(size(), size(), size(), size())); break;
        case 39: TextOut(context, number(), number(), "Any text"); break;
        case 40: SetTextAlign(context, static_cast<int>(random() % 32)); break;
        case 41: SetPixel(context, number(), number(), code); break;
        case 42: DrawIcon(context, number(), number(), LoadIcon({}, IDI_HAND)); break;
        // Offers a number from the drawing objects as an image handle.
        case 43: destroyImage(Handle<ImageKind>(any())); break;
        case 44: OffsetRgn(region, number(), number()); break;
        case 45: OffsetClipRgn(context, number(), number()); break;
        case 46: Arc(context, box.left, box.top, box.right, box.bottom, point(), point()); break;
        }
    }
    const auto drew = [](const DrawingCall &call) { return call.pixels > 0; };
    // Refusing each call would also get through the loop, so this makes sure that enough calls
    // really changed pixels.
    EXPECT_GT(std::count_if(log.calls().begin(), log.calls().end(), drew), 200) << "most calls must not fail";
}

} // namespace
} // namespace platform
