/*
 * Checks recording, storing and playing of metafiles against direct drawing. A shared list of
 * drawings is drawn once straight onto a canvas and once by way of a metafile, and the pixels are
 * compared as text. The same drawings, with bytes changed at random, later serve to show that
 * damaged records leave no objects or saved states behind. Further tests cover callbacks, nested
 * plays, files, the clipboard and limits on memory.
 */
#include "platform/metafiles.h"

#include "platform/clipboard.h"
#include "platform/drawing/canvas.h"
#include "platform/fonts.h"
#include "platform/images.h"
#include "platform/memory.h"
#include "platform/regions.h"

#include <cstring>
#include <random>

namespace platform {
namespace {

class MetafileTest : public MachineTest {};

using Draw = std::function<void(DeviceContext)>;

// Runs the drawing on a recording context that has no file, so the result lives in memory and the
// caller holds its handle.
Metafile recorded(const Draw &draw) {
    const DeviceContext context = CreateMetaFile();
    draw(context);
    return CloseMetaFile(context);
}

// Pictures of every call that is recorded.
const std::vector<std::pair<const char *, Draw>> &drawings() {
    // Each drawing has to show itself within 40 by 40 pixels, the size of the canvases that are
    // compared; what falls outside is not tested. A new kind of record is covered by adding its
    // call here.
    static const std::vector<std::pair<const char *, Draw>> all = {
        {"shapes",
         [](DeviceContext context) {
             SelectObject(context, CreatePen(PS_SOLID, 3, RGB(255, 0, 0)));
             SelectObject(context, CreateSolidBrush(RGB(0, 255, 0)));
             Rectangle(context, 2, 2, 18, 12);
             Ellipse(context, 12, 8, 38, 30);
             SelectObject(context, GetStockObject(NULL_PEN));
             SelectObject(context, CreateHatchBrush(HS_DIAGCROSS, RGB(0, 0, 255)));
             SetBkMode(context, TRANSPARENT);
             RoundRect(context, 3, 20, 20, 38, 8, 6);
             // The two points are unlike each other, so start and end would show if they were read
             // back in the wrong order.
             Pie(context, 20, 2, 40, 20, {40, 4}, {20, 4});
             SelectObject(context, CreatePen(PS_DOT, 1, 0));
             Arc(context, 2, 2, 30, 30, {30, 4}, {2, 4});
             Chord(context, 20, 20, 39, 39, {30, 4}, {2, 4});
         }},
        {"lines and polygons",
         [](DeviceContext context) {
             MoveTo(context, 1, 1);
             LineTo(context, 38, 9);
             // The six points serve three calls: one open line, one polygon that crosses itself,
             // and two triangles by the counts 3 and 3.
             const Point points[] = {{3, 3}, {30, 8}, {20, 30}, {5, 35}, {30, 30}, {35, 38}};
             Polyline(context, points);
             SelectObject(context, GetStockObject(BLACK_BRUSH));
             SetPolyFillMode(context, WINDING);
             Polygon(context, points);
             const int counts[] = {3, 3};
             // With this mode the triangles change what lies beneath them, so the result depends
             // on the earlier drawing as well.
             SetROP2(context, R2_NOTXORPEN);
             PolyPolygon(context, points, counts);
             SetPixel(context, 0, 39, RGB(255, 0, 0));
         }},
        {"a mapping and saved states",
         [](DeviceContext context) {
             SetMapMode(context, MM_ANISOTROPIC);
             SetWindowExt(context, 10, 10);
             SetViewportExt(context, 20, 20);
             // Extents of 10 and 20 double each length and the origin adds 3, so a logical 5 lands
             // on pixel 13.
             SetViewportOrg(context, 3, 3);
             SaveDC(context);
             SelectObject(context, GetStockObject(BLACK_BRUSH));
             OffsetWindowOrg(context, -2, -2);
             SaveDC(context);
             // The viewport shrinks from 20 to 10, which makes a unit one pixel. With the window
             // origin at -2, the rectangle from 0 to 5 covers 5 to 10.
             ScaleViewportExt(context, 1, 2, 1, 2);
             Rectangle(context, 0, 0, 5, 5);
             // Level 1 is the first of the two saved states, so both are dropped at once, and
             // brush, origin and extents are those from before. The next rectangle runs from 23 to
             // 33.
             RestoreDC(context, 1);
             Rectangle(context, 10, 10, 15, 15);
         }},
        {"texts",
         [](DeviceContext context) {
             SetTextColor(context, RGB(255, 0, 0));
             SetBkColor(context, RGB(0, 0, 255));
             TextOut(context, 1, 1, "abc");
             SetTextAlign(context, TA_CENTER);
             const Rect box{2, 18, 30, 30};
             // The widths add up to 31 while the box is 28 wide, so the centred text reaches past
             // it and the clipping matters.
             const int widths[] = {9, 12, 10};
             ExtTextOut(context, 18, 17, ETO_OPAQUE | ETO_CLIPPED, &box, "xyz", widths);
             Rect place{0, 30, 40, 40};
             SetTextAlign(context, 0);
             DrawText(context, "ab", place, DT_RIGHT | DT_SINGLELINE);
         }},
        {"fills, regions and clips",
         [](DeviceContext context) {
             FillRect(context, {1, 1, 20, 20}, GetStockObject(GRAY_BRUSH));
             FrameRect(context, {5, 5, 30, 30}, GetStockObject(BLACK_BRUSH));
             InvertRect(context, {10, 10, 25, 15});
             const Region region = CreateEllipticRgn(15, 15, 39, 35);
             FillRgn(context, region, GetStockObject(BLACK_BRUSH));
             FrameRgn(context, region, GetStockObject(LTGRAY_BRUSH), 2, 2);
             SelectClipRgn(context, region);
             ExcludeClipRect(context, 20, 20, 25, 30);
             // Inverting everything makes the shape of the clip itself visible, with the hole that
             // was cut out of it.
             PatBlt(context, 0, 0, 40, 40, DSTINVERT);
             // An empty region lifts the clip. The strip at the left edge, drawn next, lies
             // outside the old region and would be missing if the clip had stayed.
             SelectClipRgn(context, {});
             IntersectClipRect(context, 0, 0, 3, 40);
             PatBlt(context, 0, 0, 40, 40, BLACKNESS);
         }},
        {"pictures",
         [](DeviceContext context) {
             Canvas colour({4, 4}), two({4, 4}, true);
             colour.set("rgb#\n.rg#\n..r#\n...#\n");
             two.set("#.#.\n.#.#\n##..\n....\n");
             BitBlt(context, 1, 1, 4, 4, colour.context, 0, 0, SRCCOPY);
             SetStretchBltMode(context, COLORONCOLOR);
             // The negative width mirrors the picture: it stretches from 20 leftwards to 8.
             StretchBlt(context, 20, 2, -12, 12, colour.context, 1, 0, 3, 4, SRCCOPY);
             // A picture in two colours takes them from the context it is drawn on, so the text
             // colour has to survive the recording for the next copy and the pattern brush to
             // match.
             SetTextColor(context, RGB(0, 255, 0));
             BitBlt(context, 1, 10, 4, 4, two.context, 0, 0, SRCCOPY);
             SelectObject(context, CreatePatternBrush(two.bitmap));
             PatBlt(context, 10, 20, 20, 10, PATCOPY);
             SelectObject(context, CreatePatternBrush(colour.bitmap));
             PatBlt(context, 10, 32, 20, 5, PATCOPY);
             DrawIcon(context, 5, 5, LoadIcon({}, IDI_HAND));
         }},
        {"stored pictures, and fills up to a border",
         [](DeviceContext context) {
             BITMAPINFOHEADER header;
             header.biWidth = 2;
             header.biHeight = 3;
             header.biBitCount = 24;
             const std::span info = std::as_bytes(std::span(&header, 1));
             // A row of two pixels has 6 bytes and is padded to 8, so three rows take 24.
             std::vector<std::byte> bits(24, std::byte{0x7F});
             // Both bytes lie in the second row, one in each of its pixels. That makes the rows
             // and the pixels differ, so a source taken from the wrong place shows.
             bits[8] = bits[12] = std::byte{0};
             StretchDIBits(context, 3, 3, 6, 9, 0, 1, 2, 2, bits, info, DIB_RGB_COLORS, SRCCOPY);
             SetDIBitsToDevice(context, 20, 5, 2, 2, 0, 0, 0, 3, bits, info, DIB_RGB_COLORS);
             Ellipse(context, 10, 10, 39, 39);
             Ellipse(context, 15, 15, 30, 30);
             // The two fills find their limits differently: (12, 25) lies in the ring between the
             // ellipses and stops at the black outlines, while (20, 20) lies in the inner one and
             // spreads over its white.
             SelectObject(context, GetStockObject(GRAY_BRUSH));
             FloodFill(context, 12, 25, 0);
             ExtFloodFill(context, 20, 20, RGB(255, 255, 255), FLOODFILLSURFACE);
         }},
    };
    return all;
}

TEST_F(MetafileTest, PlayingGivesTheSamePixels) {
    for (const auto &[what, draw] : drawings()) {
        // The direct drawing is the measure. The test shows that recording and playing agree with
        // it, not that the drawing itself is right.
        Canvas direct({40, 40}), played({40, 40});
        draw(direct.context);
        const Metafile metafile = recorded(draw);
        EXPECT_TRUE(PlayMetaFile(played.context, metafile));
        EXPECT_EQ(played.text(), direct.text()) << what;

        // Once more from its stored form, through another recording.
        const Metafile again = SetMetaFileBits(GetMetaFileBits(metafile));
        EXPECT_FALSE(DeleteMetaFile(metafile)) << "the block has taken its place";
        // Playing into a recording context records the calls anew, so the copy has passed through
        // the player twice by the time it is drawn.
        const Metafile copy = recorded([&](DeviceContext context) { PlayMetaFile(context, again); });
        Canvas third({40, 40});
        PlayMetaFile(third.context, copy);
        EXPECT_EQ(third.text(), direct.text()) << what;
    }
}

TEST_F(MetafileTest, AStrangersMetafileLeavesTheContextAsItWas) {
    const Metafile metafile = recorded([](DeviceContext context) {
        SaveDC(context);
        SelectObject(context, GetStockObject(BLACK_BRUSH));
        SelectObject(context, GetStockObject(NULL_PEN));
        // Lifting the clip inside the metafile must not reach beyond the clip that the caller had
        // set.
        SelectClipRgn(context, {}); // wants all
        PatBlt(context, 0, 0, 6, 6, PATCOPY);
        SaveDC(context);
        // Three states are saved and none is restored, so the end of the play has to drop them.
        SaveDC(context);
    });
    Canvas canvas({6, 3});
    IntersectClipRect(canvas.context, 2, 0, 4, 2);
    SaveDC(canvas.context);
    PlayMetaFile(canvas.context, metafile);
    // The fill asks for 6 by 6 pixels, but only columns 2 and 3 of the first two rows lie in the
    // caller's clip.
    EXPECT_EQ(canvas.text(), "..##..\n..##..\n......\n");
    // SelectObject gives back what was selected before, which shows that the caller's brush and
    // pen were put back.
    EXPECT_EQ(SelectObject(canvas.context, GetStockObject(GRAY_BRUSH)), GetStockObject(WHITE_BRUSH));
    EXPECT_EQ(SelectObject(canvas.context, GetStockObject(WHITE_PEN)), GetStockObject(BLACK_PEN));
    PatBlt(canvas.context, 0, 0, 6, 6, WHITENESS);
    // Of the columns 0 to 2 only column 2 lies in the clip, so one black column proves that it
    // still holds.
    PatBlt(canvas.context, 0, 0, 3, 6, BLACKNESS);
    EXPECT_EQ(canvas.text(), "..#...\n..#...\n......\n") << "the clip is still there";
    // The caller's single saved state is still level 1, and after it there is nothing left to
    // restore.
    EXPECT_TRUE(RestoreDC(canvas.context, 1));
    EXPECT_FALSE(RestoreDC(canvas.context, -1));
}

TEST_F(MetafileTest, CallbacksSeeAndChangeRecords) {
    const Metafile metafile = recorded([](DeviceContext context) {
        SelectObject(context, CreateSolidBrush(RGB(255, 0, 0)));
        PatBlt(context, 0, 0, 1, 1, PATCOPY);
        PatBlt(context, 1, 0, 1, 1, PATCOPY);
        PatBlt(context, 2, 0, 1, 1, PATCOPY);
    });
    Canvas canvas({4, 1});
    int fills = 0;
    const int result =
        EnumMetaFile(canvas.context, metafile, [&](MetafileObjects objects, MetafileRecord record) {
            // Word 1 is the low half of the colour, after the style. Red has 0x00FF there, and
            // 0xFF00 makes it green; the change goes into the metafile's own words before the
            // record is played.
            if (record.function() == META_CREATEBRUSHINDIRECT) record.parameters()[1] = 0xFF00;
            PlayMetaFileRecord(canvas.context, objects, record);
            // The second fill is drawn and then ends the run with 0, so the third never comes.
            return record.function() == META_PATBLT && ++fills == 2 ? 0 : 7;
        });
    EXPECT_EQ(result, 0);
    EXPECT_EQ(canvas.text(), "gg..\n") << "it was stopped";

    // One that plays itself ends all the same, also when it is deleted meanwhile.
    int plays = 0;
    const std::function<int(MetafileObjects, MetafileRecord)> playAgain = [&](MetafileObjects,
                                                                              MetafileRecord) {
        ++plays;
        // Each call goes one level deeper until the eighth finds the limit reached and gets 0
        // back. Every level then returns 0 after its first record, which keeps the count at 8.
        EnumMetaFile(canvas.context, metafile, playAgain);
        // The metafile goes while eight runs are still reading it; they hold their own share of
        // its words.
        if (plays == 8) DeleteMetaFile(metafile);
        return 0;
    };
    EnumMetaFile(canvas.context, metafile, playAgain);
    EXPECT_EQ(plays, 8);
    EXPECT_FALSE(PlayMetaFile(canvas.context, metafile));
}

TEST_F(MetafileTest, FilesAndTheClipboard) {
    const auto draw = [](DeviceContext context) { PatBlt(context, 0, 0, 2, 2, BLACKNESS); };
    const DeviceContext context = CreateMetaFile("C:\\DOT.WMF");
    draw(context);
    ASSERT_TRUE(CloseMetaFile(context));
    EXPECT_FALSE(isContext(context));
    const Metafile read = GetMetaFile("dot.wmf");
    Canvas canvas({3, 2});
    EXPECT_TRUE(PlayMetaFile(canvas.context, read));
    EXPECT_EQ(canvas.text(), "##.\n##.\n");
    EXPECT_TRUE(CopyMetaFile(read, "C:\\COPY.WMF"));
    EXPECT_TRUE(GetMetaFile("copy.wmf"));
    EXPECT_FALSE(GetMetaFile("none.wmf"));
    // The failed writing shows only at closing, since CreateMetaFile does not touch the file.
    EXPECT_FALSE(CloseMetaFile(CreateMetaFile("Z:\\NOWHERE.WMF")));

    const Block block = GlobalAlloc(GMEM_MOVEABLE, sizeof(METAFILEPICT));
    const METAFILEPICT picture{.mm = MM_ANISOTROPIC, .hMF = read.number()};
    std::memcpy(blockBytes(block).data(), &picture, sizeof picture);
    OpenClipboard({});
    SetClipboardData(CF_METAFILEPICT, block.number());
    // The clipboard owns the block by now, and emptying it deletes the metafile named in the block
    // too.
    EmptyClipboard();
    CloseClipboard();
    EXPECT_FALSE(PlayMetaFile(canvas.context, read)) << "it has gone with its block";
}

int objectsAlive() {
    int count = 0;
    // The loop tries each number from 1 to 65535; the counter is an int, so that it can reach
    // 65536 and stop.
    for (int number = 1; number < 65536; ++number)
        count += IsGDIObject(DrawingObject(static_cast<uint16_t>(number)));
    return count;
}

TEST_F(MetafileTest, DamagedRecordsAreLeftOut) {
    Canvas canvas({40, 40});
    // A fixed seed gives the same damage on each run, so a failure can be repeated.
    std::mt19937 random(7);
    std::vector<std::vector<std::byte>> originals;
    for (const auto &[what, draw] : drawings()) {
        const Block block = GetMetaFileBits(recorded(draw));
        const std::span<const std::byte> bytes = blockBytes(block);
        originals.emplace_back(bytes.begin(), bytes.end());
        GlobalFree(block);
    }
    // Counted after the recordings, since the objects that the drawings made for themselves are
    // still alive and belong to neither side of the comparison.
    const int before = objectsAlive();
    for (int round = 0; round < 3000; ++round) {
        std::vector<std::byte> bytes = originals[random() % originals.size()];
        for (int i = random() % 6; i > 0; --i) {
            // Lengths, numbers and counts matter most; they are small.
            const size_t at = random() % bytes.size();
            // Two times out of three the new byte is below 16, otherwise it may be anything.
            bytes[at] = static_cast<std::byte>(random() % 3 ? random() % 16 : random());
        }
        // One in four is also cut short, possibly to nothing.
        if (random() % 4 == 0) bytes.resize(random() % bytes.size());
        const Block block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
        if (!bytes.empty()) std::memcpy(blockBytes(block).data(), bytes.data(), bytes.size());
        const Metafile metafile = SetMetaFileBits(block);
        // A block that was turned away still belongs to the test.
        if (!metafile) GlobalFree(block);
        PlayMetaFile(canvas.context, metafile);
        DeleteMetaFile(metafile);
        // The mapping is not among the things put back after a play, so it is reset here lest one
        // round's odd extents carry over to the next.
        SetMapMode(canvas.context, MM_TEXT);
    }
    EXPECT_EQ(objectsAlive(), before) << "all that they have made is gone";
    EXPECT_FALSE(RestoreDC(canvas.context, -1));
}

// Small pictures that would fill the memory.
TEST_F(MetafileTest, BandsAndStatesDoNotMultiply) {
    // The nine words of a header. The sixth asks for one object, which will be the region.
    std::vector<uint16_t> words = {1, 9, 0x0300, 0, 0, 1, 0, 0, 0};
    constexpr uint16_t bands = 60, intervals = 60;
    // A band takes its 120 edges and 4 words more, so the record has 14 + 60 * 124 = 7454 words,
    // its own three included.
    words.insert(words.end(), {14 + bands * (2 * intervals + 4), 0, META_CREATEREGION});
    words.insert(words.end(), {0, 6, 0, 0, 0, bands, 0, 0, 0, 0, 0});
    for (uint16_t band = 0; band < bands; ++band) {
        words.insert(words.end(),
                     {2 * intervals, band, static_cast<uint16_t>(1000 + band)}); // over each other
        for (uint16_t i = 0; i < intervals; ++i) {
            // Band 0 has intervals at 0, 120, 240 and band 1 at 2, 122, 242, so no two bands share
            // an edge. Joined where they overlap, they would split into far more boxes.
            const auto left = static_cast<uint16_t>(2 * (i * bands + band));
            words.insert(words.end(), {left, static_cast<uint16_t>(left + 1)});
        }
        words.push_back(2 * intervals);
    }
    constexpr int states = 5000;
    for (int i = 0; i < states; ++i) words.insert(words.end(), {3, 0, META_SAVEDC});
    const Block block = GlobalAlloc(GMEM_MOVEABLE, words.size() * 2);
    std::memcpy(blockBytes(block).data(), words.data(), words.size() * 2);

    Canvas canvas({4, 4});
    int saved = 0;
    size_t boxes = 0;
    EnumMetaFile(canvas.context, SetMetaFileBits(block), [&](MetafileObjects objects, MetafileRecord record) {
        const bool done = PlayMetaFileRecord(canvas.context, objects, record);
        saved += done && record.function() == META_SAVEDC;
        // The region is the first object made, so it stands in place 0.
        if (const Boxes *region = regionBoxes(Region(objects[0].number()))) boxes = region->list().size();
        return 1;
    });
    EXPECT_GT(boxes, 0u);
    // No more than one box for each interval, 3600 in all.
    EXPECT_LE(boxes, size_t{bands} * intervals);
    EXPECT_GT(saved, 0);
    // Some of the states must have been refused.
    EXPECT_LT(saved, states);
}

} // namespace
} // namespace platform
