/*
 * Makes cursors out of a table of line figures, each when its id is first asked for. drawnCursor
 * looks up the figure and keeps the finished handle in Drawn; draw has a Grid work out the colour
 * of each pixel and packs the result into the two bit masks that CreateCursor takes. The Grid
 * needs its lines and the square around the hot spot in place before it clears the outside, since
 * black pixels are what stops the clearing.
 */
#include "app/shell/input/drawn_cursors.h"

#include "platform/images.h"
#include "platform/machine.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <unordered_map>

namespace app {
namespace {

using platform::Point;

constexpr int side = 32; // of a cursor, in pixels

// Black lines with a white edge; what they enclose is white as well.
struct Figure {
    int id;
    Point hotSpot;
    // Corners are written x,y and must lie between 0 and 31, since drawing doesn't check them. A
    // line that ends where it begins, such as "19,22 19,22", gives a single dot.
    const char *lines;  // corners from one to the next; a semicolon begins another line
    int pointWidth = 0; // of a black square around the hot spot
};

// The arms stop at 10 and 20, which leaves 11 to 19 free around the hot spot at 15. The widest
// square, 8, fills 11 to 18.
constexpr const char *cross = "2,15 10,15;20,15 28,15;15,2 15,10;15,20 15,28";
constexpr Figure figures[] = {
    // Tools
    {101, {2, 24}, "2,24 4,18 17,5 21,9 8,22 2,24;14,8 18,12"},            // pencil
    {103, {2, 24}, "2,24 4,18 9,15 20,3 23,6 12,18 8,23 2,24;9,15 12,18"}, // brush
    {104, {2, 2}, "2,2 2,19 6,15 10,23 13,22 9,14 15,14 2,2"},             // select
    {105, {10, 10}, "7,2 13,2 18,7 18,13 13,18 7,18 2,13 2,7 7,2;17,17 26,26;6,10 14,10;10,6 10,14"},
    {106, {15, 15}, "3,3 27,3 27,27 3,27 3,3;15,9 15,21;9,15 21,15"},                   // target
    {107, {2, 24}, "2,24 3,20 13,10 16,13 6,23 2,24;11,8 18,15;15,11 20,4 22,6 17,11"}, // pipette
    {108, {10, 14}, "5,2 9,4 9,24 5,26;15,2 11,4 11,24 15,26;5,2 15,2;5,26 15,26"},     // text
    {109, {10, 10}, "7,2 13,2 18,7 18,13 13,18 7,18 2,13 2,7 7,2;17,17 26,26;6,10 14,10"},
    {110, {12, 12}, "8,2 16,2 22,8 22,16 16,22 8,22 2,16 2,8 8,2;5,5 19,19"}, // not here
    {111, {12, 12}, "8,2 16,2 22,8 22,16 16,22 8,22 2,16 2,8 8,2", 4},        // here

    // Drawing, with the line that will be drawn
    {113, {15, 15}, "2,15 10,15;20,15 28,15;15,2 15,10;15,20 15,28;19,22 19,22;22,22 22,22;25,22 25,22"},
    {114, {15, 15}, "2,15 10,15;20,15 28,15;15,2 15,10;15,20 15,28;19,22 21,22;25,22 27,22"},
    {115, {15, 15}, cross, 1},
    {116, {15, 15}, cross, 2},
    {117, {15, 15}, cross, 3},
    {118, {15, 15}, cross, 4},
    {119, {15, 15}, cross, 6},
    {120, {15, 15}, cross, 8},

    // Arrows, around the clock from above
    {122, {13, 2}, "13,2 5,11 10,11 10,24 16,24 16,11 21,11 13,2"},
    {121, {23, 2}, "23,2 10,3 14,7 3,18 7,22 18,11 22,15 23,2"},
    {124, {24, 13}, "24,13 15,5 15,10 2,10 2,16 15,16 15,21 24,13"},
    {123, {23, 23}, "23,23 22,10 18,14 7,3 3,7 14,18 10,22 23,23"},
    {126, {13, 24}, "13,24 5,15 10,15 10,2 16,2 16,15 21,15 13,24"},
    {125, {2, 23}, "2,23 15,22 11,18 22,7 18,3 7,14 3,10 2,23"},
    {128, {2, 13}, "2,13 11,5 11,10 24,10 24,16 11,16 11,21 2,13"},
    {127, {2, 2}, "2,2 3,15 7,11 18,22 22,18 11,7 15,3 2,2"},

    // A clock that runs when one follows the other
    {129, {12, 12}, "8,2 16,2 22,8 22,16 16,22 8,22 2,16 2,8 8,2;12,12 12,5"},
    {130, {12, 12}, "8,2 16,2 22,8 22,16 16,22 8,22 2,16 2,8 8,2;12,12 18,10"},
    {131, {12, 12}, "8,2 16,2 22,8 22,16 16,22 8,22 2,16 2,8 8,2;12,12 16,18"},
    {132, {12, 12}, "8,2 16,2 22,8 22,16 16,22 8,22 2,16 2,8 8,2;12,12 8,18"},
    {133, {12, 12}, "8,2 16,2 22,8 22,16 16,22 8,22 2,16 2,8 8,2;12,12 6,10"},

    // An object on its way: not here, and here
    {134,
     {1, 1},
     "1,1 1,13 4,10 7,16 9,15 6,9 11,9 1,1;17,13 24,13 28,17 28,24 24,28 17,28 13,24 13,17 17,13;15,15 "
     "26,26"},
    {135, {1, 1}, "1,1 1,13 4,10 7,16 9,15 6,9 11,9 1,1;13,14 28,14 28,26 13,26 13,14"},

    // A hand that points
    {136, {9, 2}, "8,3 10,3 11,5 11,11 14,11 17,12 20,13 21,16 20,21 18,25 9,25 3,17 3,14 6,14 7,16 7,5 8,3"},
};

class Grid {
public:
    enum Color : uint8_t { outside, white, black };

    explicit Grid(const Figure &figure) {
        // All begins white, so what the lines enclose needs no filling: it is what clear can't
        // reach.
        for (auto &row : pixels_) row.fill(white);
        const char *at = figure.lines;
        // A negative x means that no line has begun, and the first corner is then joined to
        // itself. In "2,15 10,15;20,15" the semicolon resets it, so nothing is drawn between 10
        // and 20.
        for (Point last{-1, -1}; *at;) {
            char *end;
            Point next;
            next.x = static_cast<int>(std::strtol(at, &end, 10));
            next.y = static_cast<int>(std::strtol(end + 1, &end, 10));
            drawLine(last.x < 0 ? next : last, next);
            last = *end == ';' ? Point{-1, -1} : next;
            // At the end of the text this stays on the closing zero, which ends the loop.
            at = *end ? end + 1 : end;
        }
        // An even width reaches one pixel further to the left and up: 4 around a hot spot at 12
        // covers 10 to 13. With 0 the loops do nothing.
        const int from = -(figure.pointWidth / 2);
        for (int y = from; y < from + figure.pointWidth; ++y)
            for (int x = from; x < from + figure.pointWidth; ++x)
                pixels_[figure.hotSpot.y + y][figure.hotSpot.x + x] = black;
        // The corner has to be free of lines in every figure; a black one would stop the clearing
        // at once and leave the surroundings white.
        clear({0, 0});
    }

    Color at(int x, int y) const {
        if (pixels_[y][x] != outside) return pixels_[y][x];
        // The edge is worked out when asked for and not stored, so it stays one pixel wide,
        // diagonals included. A line at column 10 turns outside pixels at 9 and 11 white.
        for (int row = std::max(y - 1, 0); row <= std::min(y + 1, side - 1); ++row)
            for (int column = std::max(x - 1, 0); column <= std::min(x + 1, side - 1); ++column)
                if (pixels_[row][column] == black) return white; // the edge
        return outside;
    }

private:
    void drawLine(Point from, Point to) {
        // One step for each pixel along the longer side, so the line has no gaps. From 2,24 to
        // 4,18 there are 6 steps, and the third gives 3,21. At least 1 keeps a dot from dividing
        // by zero.
        const int steps = std::max({std::abs(to.x - from.x), std::abs(to.y - from.y), 1});
        for (int i = 0; i <= steps; ++i)
            pixels_[from.y + (to.y - from.y) * i / steps][from.x + (to.x - from.x) * i / steps] = black;
    }
    // Whatever can be reached from the corner without crossing a line.
    void clear(Point at) {
        if (at.x < 0 || at.y < 0 || at.x >= side || at.y >= side || pixels_[at.y][at.x] != white) return;
        pixels_[at.y][at.x] = outside;
        // Four directions, not eight: the pixels of a slanting line may touch at their corners
        // alone, and a diagonal step would slip through.
        for (const Point next : {Point{1, 0}, Point{-1, 0}, Point{0, 1}, Point{0, -1}}) clear(at + next);
    }

    std::array<std::array<Color, side>, side> pixels_;
};

platform::Cursor draw(const Figure &figure) {
    const Grid grid(figure);
    std::array<std::byte, side * side / 8> mask{}, picture{};
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            // The leftmost pixel is the highest bit of its byte. For x 10 and y 1 that is 0x20 in
            // byte 5, as a row takes 4 bytes.
            const std::byte bit{static_cast<uint8_t>(0x80 >> x % 8)};
            const size_t place = static_cast<size_t>(y * side + x) / 8;
            // A bit in the mask keeps what is on the screen, one in the picture alone gives white,
            // and neither gives black.
            if (grid.at(x, y) == Grid::outside) mask[place] |= bit;
            if (grid.at(x, y) == Grid::white) picture[place] |= bit;
        }
    return platform::CreateCursor({}, figure.hotSpot.x, figure.hotSpot.y, side, side, mask, picture);
}

struct Drawn {
    std::unordered_map<int, platform::Cursor> cursors;
};

} // namespace

platform::Cursor drawnCursor(int id) {
    const auto *const figure = std::ranges::find(figures, id, &Figure::id);
    if (figure == std::end(figures)) return {};
    // An id without a figure has returned before this, so it leaves no entry. A new entry is empty
    // and gets drawn; if that fails it stays empty, and the next call tries again.
    platform::Cursor &cursor = platform::own<Drawn>().cursors[id];
    if (!cursor) cursor = draw(*figure);
    return cursor;
}

} // namespace app
