/*
 * Checks Boxes against a second model, a bitset with one bit for each pixel of a small grid.
 * Random sets go through the four operators, and the results must match the bits and keep the
 * order of bands; sets built from shuffled pixels must give the same list. Two small tests use
 * fixed cases for type, bounds and SubtractRect.
 */
#include "platform/boxes.h"

#include <gtest/gtest.h>

#include <bitset>
#include <random>

namespace platform {
namespace {

// The same sets, pixel by pixel on a small grid.
constexpr int side = 24;
using Grid = std::bitset<side * side>;

// The boxes must lie within 0 to side, or their pixels would land in other rows.
Grid gridOf(const Boxes &boxes) {
    Grid grid;
    for (const Rect &box : boxes.list())
        for (int y = box.top; y < box.bottom; ++y)
            for (int x = box.left; x < box.right; ++x) {
                EXPECT_FALSE(grid[y * side + x]) << "boxes overlap";
                grid[y * side + x] = true;
            }
    return grid;
}

// A gap is demanded inside a band, while bands may touch, because their edges can differ.
void expectInOrder(const Boxes &boxes) {
    const auto list = boxes.list();
    for (size_t i = 1; i < list.size(); ++i) {
        const Rect &a = list[i - 1], &b = list[i];
        if (a.top == b.top) {
            EXPECT_EQ(a.bottom, b.bottom);
            EXPECT_LT(a.right, b.left) << "neighbours in a band must be joined";
        } else {
            EXPECT_LE(a.bottom, b.top);
        }
    }
}

TEST(Boxes, RandomSetsAgreeWithPixels) {
    // The fixed seed gives the same numbers in each run, so a failure can be repeated.
    std::mt19937 random(7);
    const auto number = [&](int below) { return static_cast<int>(random() % below); };
    const auto someSet = [&] {
        Boxes set;
        for (int i = number(9); i > 0; --i) {
            // With left at 20 the width is 0 to 4, so a box reaches the edge of the grid at most
            // and may be empty.
            const int left = number(side), top = number(side);
            set |= Boxes(Rect{left, top, left + number(side - left + 1), top + number(side - top + 1)});
        }
        return set;
    };
    for (int round = 0; round < 3000; ++round) {
        const Boxes a = someSet(), b = someSet();
        const Grid gridA = gridOf(a), gridB = gridOf(b);
        const std::pair<Boxes, Grid> results[] = {
            {a & b, gridA & gridB}, {a | b, gridA | gridB}, {a ^ b, gridA ^ gridB}, {a - b, gridA & ~gridB}};
        for (const auto &[result, expected] : results) {
            ASSERT_EQ(gridOf(result), expected);
            expectInOrder(result);
            // The same pixels give the same list, however they were put together.
            std::vector<Rect> rows;
            for (int i = 0; i < side * side; ++i)
                if (expected[i]) rows.push_back({i % side, i / side, i % side + 1, i / side + 1});
            // Out of order, so that fromRows has to sort.
            std::shuffle(rows.begin(), rows.end(), random);
            const Boxes again = Boxes::fromRows(rows);
            ASSERT_EQ(again, result);
            ASSERT_EQ(again.bounds(), result.bounds());
            std::vector<Boxes> sets;
            for (const Rect &row : rows) sets.emplace_back(row);
            ASSERT_EQ(Boxes::join(std::move(sets)), result);
        }
        const int left = number(side), top = number(side);
        // Unlike the boxes of the sets, the probe has at least one pixel; an empty one would count
        // as covered by anything.
        const Rect probe{left, top, left + 1 + number(side - left), top + 1 + number(side - top)};
        const Grid inProbe = gridOf(Boxes(probe));
        ASSERT_EQ(a.touches(probe), (gridA & inProbe).any());
        ASSERT_EQ(a.covers(probe), (inProbe & ~gridA).none());
        ASSERT_EQ(a.contains(probe.topLeft()), gridA[top * side + left]);
    }
}

TEST(Boxes, TypeAndBounds) {
    EXPECT_EQ(Boxes(Rect{3, 3, 3, 9}).type(), RegionType::null);
    const Boxes one(Rect{2, 2, 6, 5});
    EXPECT_EQ(one.type(), RegionType::simple);
    // One pixel taken out leaves four boxes in three bands, with the bounds as before.
    const Boxes hole = one - Boxes(Rect{3, 3, 4, 4});
    EXPECT_EQ(hole.type(), RegionType::complex);
    EXPECT_EQ(hole.bounds(), one.bounds());
    EXPECT_EQ((one ^ one).bounds(), Rect{});
}

TEST(Rect, SubtractCutsOnlyWhereARectangleIsLeft) {
    const Rect a{0, 0, 10, 10};
    const struct {
        Rect b, rest;
    } rows[] = {
        {{-1, -1, 4, 11}, {4, 0, 10, 10}},
        {{0, 6, 10, 10}, {0, 0, 10, 6}},
        {{0, 0, 4, 4}, a},
        {{3, 0, 6, 10}, a},
        {{20, 0, 30, 10}, a},
        {{0, 0, 10, 10}, {}},
    };
    for (const auto &row : rows) {
        // The same rectangle goes in and out, which also checks that a is read before out is
        // written.
        Rect out = a;
        EXPECT_EQ(SubtractRect(out, out, row.b), !IsRectEmpty(row.rest));
        EXPECT_EQ(out, row.rest);
    }
}

} // namespace
} // namespace platform
