/*
 * Checks the drawing loops against slow versions that work pixel by pixel, in the three surface
 * formats, and also covers conversion through the display's palette and the moving and resizing of
 * surfaces. Random pictures come from generators with fixed seeds, so a failure comes back on the
 * next run. The comparisons with noise look beyond the drawn part too, where a wrong edge mask
 * would show.
 */
#include "platform/drawing/display_palette.h"
#include "platform/drawing/raster.h"
#include "platform/drawing/source_rows.h"

#include <gtest/gtest.h>

#include <random>

namespace platform {
namespace {

constexpr PixelFormat formats[] = {PixelFormat::colour, PixelFormat::index, PixelFormat::mono};

// The bits a pixel can have in the format; expected values must be cut to them before they are
// compared.
uint32_t depthMask(PixelFormat format) {
    return format == PixelFormat::colour ? 0xFFFFFF : format == PixelFormat::index ? 0xFF : 1;
}

Surface noise(Size size, PixelFormat format, std::mt19937 &random) {
    Surface surface(size, format);
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x) surface.setPixel(x, y, random() & depthMask(format));
    return surface;
}

// The definition of a truth table taken literally, one bit at a time and without the factors that
// the real loops use. 24 bits are enough for the widest format.
uint32_t joined(Truth table, uint32_t p, uint32_t s, uint32_t d, uint32_t mask) {
    uint32_t result = 0;
    for (int bit = 0; bit < 24; ++bit)
        result |= (table >> ((p >> bit & 1) * 4 + (s >> bit & 1) * 2 + (d >> bit & 1)) & 1u) << bit;
    return result & mask;
}

TEST(Raster, EveryTruthTableInEveryFormat) {
    std::mt19937 random(1);
    for (const PixelFormat format : formats) {
        const Surface before = noise({83, 12}, format, random), source = noise({83, 12}, format, random);
        Pattern::Cell cell;
        for (auto &row : cell)
            for (uint32_t &pixel : row) pixel = random() & depthMask(format);
        // Off the grid of eight and partly negative, so that the wrapping of the pattern is tried
        // as well.
        const Point origin{3, -5};
        for (int table = 0; table < 256; ++table) {
            const auto truth = static_cast<Truth>(table);
            // Left is 0 to 39 and the width 1 to 43, so right is at most 82 and a column of the 83
            // stays free. In monochrome this brings parts within a single byte as well as ragged
            // ends.
            const int left = static_cast<int>(random() % 40),
                      right = left + 1 + static_cast<int>(random() % 43);
            const Rect box{left, 2, right, 11};
            const Pattern pattern(format, cell, origin);
            Surface drawn = before;
            // Tables that need the source go row by row through joinRow. The others take the way
            // through Ink, with its blind fill or its join with the old pixels.
            if (needsSource(truth)) {
                for (int y = box.top; y < box.bottom; ++y) {
                    const RowPart part = rowPart(format, left, right);
                    joinRow(drawn, y, part, source.row(y) + part.first, pattern, truth);
                }
            } else {
                fillBox(drawn, box, Ink(format, pattern, truth));
            }
            for (int y = 0; y < 12; ++y)
                for (int x = 0; x < 83; ++x) {
                    const uint32_t p = cell[(y - origin.y) & 7][(x - origin.x) & 7];
                    const uint32_t expected =
                        PtInRect(box, {x, y})
                            ? joined(truth, p, source.pixel(x, y), before.pixel(x, y), depthMask(format))
                            : before.pixel(x, y);
                    ASSERT_EQ(drawn.pixel(x, y), expected)
                        << "table " << table << " format " << static_cast<int>(format) << " at " << x << ", "
                        << y;
                }
        }
    }
}

TEST(Raster, MaskedInkLeavesPixelsAlone) {
    std::mt19937 random(4);
    for (const PixelFormat format : formats) {
        const Surface before = noise({40, 9}, format, random);
        Pattern::Cell holes{}; // a checkerboard
        // With i = 8 y + x, the sum has the parity of x + y. Odd places get all bits of the
        // format, since the mask works bit by bit and not by pixel.
        for (int i = 0; i < 64; ++i) holes[i / 8][i % 8] = (i / 8 + i) % 2 ? depthMask(format) : 0;
        const Pattern mask(format, holes, {0, 0});
        Surface drawn = before;
        fillBox(drawn, {3, 1, 37, 9}, Ink(format, Pattern(format, 1), truthPattern, &mask));
        for (int y = 0; y < 9; ++y)
            for (int x = 0; x < 40; ++x)
                ASSERT_EQ(drawn.pixel(x, y),
                          PtInRect({3, 1, 37, 9}, {x, y}) && (x + y) % 2 ? 1 : before.pixel(x, y));
    }
}

TEST(Raster, PenOperationsAreTablesOverPenAndDestination) {
    for (int operation = 1; operation <= 16; ++operation)
        for (int index = 0; index < 8; ++index) {
            // Bit 1 of the index is the source, which a pen operation has no use for, so both of
            // its values must give the same result. Operation 13 has the bits 1100 and becomes
            // 0xF0, the plain pattern.
            const int pen = index >> 2, destination = index & 1;
            EXPECT_EQ(truthOfPenOperation(operation) >> index & 1,
                      (operation - 1) >> (2 * pen + destination) & 1);
        }
}

TEST(SourceRows, ColoursGoThroughTheDisplaysPalette) {
    const DisplayPalette palette;
    Surface colour({3, 1}, PixelFormat::colour), index({3, 1}, PixelFormat::index);
    colour.setPixel(0, 0, 0xFF0000);
    colour.setPixel(1, 0, 0xFE0101);
    colour.setPixel(2, 0, 0xC0DCC0);
    const PixelConversion conversion{.palette = &palette};
    const Stretch plain{colour.box(), colour.box()};
    const RowPart part = rowPart(PixelFormat::index, 0, 3);
    // The temporary SourceRows lives until the end of this statement, so the row it hands out is
    // still there while copyRow reads it.
    copyRow(index, 0, part,
            SourceRows(colour, PixelFormat::index, plain, conversion, colour.box()).row(0, 0, 3));
    EXPECT_EQ(index.pixel(0, 0), 249u);
    EXPECT_EQ(index.pixel(1, 0), 249u) << "the nearest entry";
    EXPECT_EQ(index.pixel(2, 0), 8u);
    SourceRows back(index, PixelFormat::colour, plain, conversion, colour.box());
    copyRow(colour, 0, rowPart(PixelFormat::colour, 0, 3), back.row(0, 0, 3));
    // The way back gives the colour of entry 249, not the 0xFE0101 that went in.
    EXPECT_EQ(colour.pixel(1, 0), 0xFF0000u);
}

TEST(Surface, MovedPixelsOverlapAsIfCopiedFirst) {
    std::mt19937 random(2);
    // A block with a hole and a wider strip across its lower end, so that bands with several boxes
    // and of different widths have to move in the right order.
    Boxes area(Rect{10, 10, 50, 40});
    area -= Boxes(Rect{20, 15, 31, 22});
    area |= Boxes(Rect{5, 36, 60, 44});
    for (const PixelFormat format : formats)
        for (const Point by : {Point{0, -3}, {0, 5}, {3, 0}, {-7, 0}, {2, 2}, {-9, 1}, {4, -30}, {0, 0}}) {
            const Surface before = noise({64, 48}, format, random);
            Surface moved = before;
            moved.movePixels(area, by.x, by.y);
            for (int y = 0; y < 48; ++y)
                for (int x = 0; x < 64; ++x) {
                    // The area tells where pixels come from. A place whose origin lies outside it
                    // keeps its old pixel, even if it is itself within the area.
                    const Point from{x - by.x, y - by.y};
                    ASSERT_EQ(moved.pixel(x, y),
                              area.contains(from) ? before.pixel(from.x, from.y) : before.pixel(x, y))
                        << x << ", " << y << " moved by " << by.x << ", " << by.y;
                }
        }
}

TEST(Surface, ResizeKeepsThePixelsOfBothSizes) {
    std::mt19937 random(3);
    Surface surface = noise({20, 10}, PixelFormat::mono, random);
    const Surface before = surface;
    // Wider and lower at once. The old row ends inside a byte, after 20 pixels, so the new pixels
    // from 20 on must read as 0 in that shared byte too.
    surface.resize({30, 5});
    for (int x = 0; x < 30; ++x) EXPECT_EQ(surface.pixel(x, 4), x < 20 ? before.pixel(x, 4) : 0);
}

} // namespace
} // namespace platform
