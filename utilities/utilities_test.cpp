/*
 * Checks the utilities against known results: roundings, angles, palettes, file searches, the
 * fault box, texts, heaps and name tables. The tests run on the MachineTest fixture. The one for
 * units writes the shared Metrics through RESTOREGDIMETRICS before converting, so its expected
 * numbers follow from that resolution, scale and offset.
 */
#include "platform/dialogs.h"
#include "platform/files.h"
#include "platform/machine_test_fixture.h"
#include "platform/memory.h"
#include "utilities/fatal.h"
#include "utilities/files.h"
#include "utilities/global_heaps.h"
#include "utilities/names.h"
#include "utilities/palettes.h"
#include "utilities/texts.h"
#include "utilities/units.h"

#include <cmath>

namespace utilities {
namespace {

using platform::Point;
using UtilitiesTest = platform::MachineTest;

TEST_F(UtilitiesTest, UnitsAreRoundedInTheirFixedWays) {
    // At 96 pixels per inch a pixel is 15 units: 8 units round up to 1 and 7 down to 0, while 2185
    // pixels would be 32775 and stop at 32767.
    RESTOREGDIMETRICS({{}, {}, 100, false, {96, 96}});
    const struct {
        int (*convert)(int);
        int from, to;
    } plain[] = {{PXTTOCXT, 15, 1},         {PXTTOCXT, 7, 0},        {PXTTOCXT, 8, 1},
                 {PXTTOCXT, -8, -1},        {CXTTOPXT, 1, 15},       {CXTTOPXT, -1, -15},
                 {CXTTOPXT, 2184, 32760},   {CXTTOPXT, 2185, 32767}, {CXTTOPXT, -2184, -32760},
                 {CXTTOPXT, -2185, -32768}, {TYTTOCYT, 12, 16},      {CYTTOTYT, 16, 12}};
    for (const auto &c : plain) EXPECT_EQ(c.convert(c.from), c.to) << c.from;

    // Half scale at 300 by 600 per inch makes 1440 units 150 pixels across and 300 down; the
    // offset adds 10 and 20, except in the FM calls.
    RESTOREGDIMETRICS({{}, {10, 20}, 50, true, {300, 600}});
    const struct {
        int (*convert)(int);
        int from, to;
    } printing[] = {{PXTTOCXT, 1440, 160},   {PYTTOCYT, 1440, 320},    {PXTTOPPXT, 1440, 160},
                    {FMPXTTOCXT, 1440, 150}, {CXTTOPXT, 160, 1440},    {FMCXTTOPXT, 150, 1440},
                    {PPXTTOPXT, 5, -47},     {FMPYTTOCYT, 30000, 6250}};
    for (const auto &c : printing) EXPECT_EQ(c.convert(c.from), c.to) << c.from;

    // Odd resolutions and missing devices do no harm.
    RESTOREGDIMETRICS({{}, {}, 100, false, {97, 97}});
    // 2208 * 1440 / 97 is 32778, past the largest coordinate.
    EXPECT_EQ(CXTTOPXT(2208), 32767);
    // Leaves a resolution of 0: back to the page the divisor is 0, towards pixels the product is.
    RESTOREGDIMETRICS({});
    EXPECT_EQ(CXTTOPXT(5), 0);
    EXPECT_EQ(PXTTOCXT(5), 0);
}

TEST_F(UtilitiesTest, AnglesEllipsesAndPolygonsAgree) {
    EXPECT_EQ(GDIATAN2(0, 1), 0);
    EXPECT_EQ(GDIATAN2(1, 0), 11519);
    EXPECT_EQ(GDIATAN2(0, -1), 23039);
    EXPECT_EQ(GDIATAN2(-1, 0), 34559);
    for (int angle = 0; angle < fullTurn; angle += 77) {
        const Point point = GDIELLIPSEPOINTFROMANGLE({0, 0}, 5000, 2000, angle);
        const int turned = GDIATAN2(-point.y, point.x); // the device's y axis points down
        // Points are cut to whole pixels, so the angle may come back up to 8 steps off, a
        // sixteenth of a degree; near the right end it may also lie on the other side of 0.
        EXPECT_LE(std::min(std::abs(turned - angle), fullTurn - std::abs(turned - angle)), 8) << angle;
        EXPECT_NEAR(std::pow(point.x / 5000.0, 2) + std::pow(point.y / 2000.0, 2), 1, 0.003) << angle;
    }
    const std::vector<Point> square = COMPUTEPOLYPOINTS({0, 0}, {0, 100}, 4);
    ASSERT_EQ(square.size(), 4u);
    // Fractions of a corner are cut off, so 99 is as good as 100.
    EXPECT_NEAR(square[1].x, 100, 1);
    EXPECT_NEAR(square[2].y, -100, 1);
    EXPECT_TRUE(PTONLINE({0, 0}, {100, 50}, {50, 27}, 6));
    EXPECT_FALSE(PTONLINE({0, 0}, {100, 50}, {50, 40}, 6));
    EXPECT_FALSE(PTONLINE({0, 0}, {100, 0}, {104, 0}, 6));
}

TEST_F(UtilitiesTest, PalettesKeepTheFixedColoursInTheirPlaces) {
    using platform::RGB;
    // White is already among the fixed colours at the end, so only the first of these gets a place
    // of its own, at 10, and 11 stays empty.
    std::vector<ColorRef> colours = {RGB(1, 2, 3), RGB(255, 255, 255)};
    const platform::Palette palette = CLRMGRBUILDPALETTE(colours);
    std::array<platform::PALETTEENTRY, 256> entries;
    ASSERT_EQ(platform::GetPaletteEntries(palette, 0, entries), 256);
    EXPECT_EQ(entries[1].peRed, 0x80);
    EXPECT_EQ(entries[10], (platform::PALETTEENTRY{1, 2, 3, 0}));
    EXPECT_EQ(entries[11], platform::PALETTEENTRY());
    EXPECT_EQ(entries[255].peBlue, 255);
    EXPECT_FALSE(CLRMGRBUILDPALETTE({}));

    const ColorRef whiteAndBlack[] = {0xFFFFFF, 0}, blackAndWhite[] = {0, 0xFFFFFF};
    EXPECT_TRUE(CLRMGRISSTOCKPALETTE(blackAndWhite));
    // The same two colours in another order pass only as a subset: the stock palette depends on
    // places.
    EXPECT_FALSE(CLRMGRISSTOCKPALETTE(whiteAndBlack));
    EXPECT_TRUE(CLRMGRISSTOCKPALETTESUBSET(whiteAndBlack));
    EXPECT_TRUE(CLRMGRISUPPERSTOCKCOLOR(0x020000FF)); // of whatever kind
    EXPECT_FALSE(CLRMGRISUPPERSTOCKCOLOR(0x800000));
}

TEST_F(UtilitiesTest, FilesAreFoundBesideOthersAndWhereTheSystemLooks) {
    platform::makeDirectory("C:\\BOOKS");
    for (const char *name : {"C:\\BOOKS\\A.QVN", "C:\\WIN.TXT"})
        platform::_lclose(platform::_lcreat(name, 0));
    EXPECT_EQ(FILEINWINPATH("a.qvn", "c:\\books\\other.qvn"), "C:\\BOOKS\\A.QVN");
    EXPECT_EQ(FILEINWINPATH("/books/a.qvn", "c:\\books\\other.qvn"), "C:\\BOOKS\\A.QVN");
    EXPECT_EQ(FILEINWINPATH("win.txt"), "C:\\WIN.TXT");
    EXPECT_EQ(FILEINWINPATH("c:\\a.qvn"), "");
    EXPECT_EQ(FILEINWINPATH(""), "");
}

TEST_F(UtilitiesTest, AfterAFaultTheUserMayGoOn) {
    // The answer has to be waiting before the fault asks; with Yes the call returns, and its null
    // file name shows as 'Unknown'.
    platform::prepareAnswer(platform::IDYES, "File 'Unknown' line 12.");
    QUORVANEFATAL(nullptr, 12);
    const std::vector<platform::BoxShown> boxes = platform::takeBoxesShown();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].title, "Quorvane");
    EXPECT_EQ(boxes[0].fault, "");
}

TEST_F(UtilitiesTest, TextsHeapsAndNames) {
    EXPECT_EQ(LOADRESSTR(8144), "Not a number: %.100s.");
    EXPECT_EQ(LOADRESSTR(56), "Number is outside the valid range for this command.");
    // 2500 leads to block 2, where no such text is found: the optional has no value.
    EXPECT_FALSE(LOADRESSTR(2500));

    const uint16_t heap = GHEAPCREATE(0, 2048, 2);
    const uint16_t item = platform::LocalAlloc(heap, platform::LMEM_ZEROINIT, 8);
    EXPECT_GT(item, 512);
    EXPECT_EQ(platform::LocalFree(heap, item), 0);
    EXPECT_TRUE(GHEAPDELETE(heap));
    EXPECT_FALSE(GHEAPDELETE(heap));

    // The literal is split because the hex escape would take the e as a further digit. The lookup
    // must pair \xF6 with \xD6, a small letter and its capital outside ASCII.
    NameTable<int> names = {{"Gr\xF6\xDF"
                             "e",
                             1}};
    EXPECT_EQ(names
                  .find(std::string_view("GR\xD6\xDF"
                                         "E"))
                  ->second,
              1);
    EXPECT_FALSE(names.contains(std::string_view("gr\xF6\xDF")));
}

} // namespace
} // namespace utilities
