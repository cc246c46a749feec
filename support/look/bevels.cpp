/*
 * Draws raised, sunken, grooved and round edges, and covers areas with copies of a bitmap.
 * ZORVCTLDRAW3DEFFECT picks a row of the style table, settles which colour goes to the upper left,
 * and leaves the drawing to a helper for straight or round edges; straight edges are plain filled
 * rectangles. Tiling copies piece by piece, and joins small tiles into a larger one first. What is
 * created here is deselected and deleted before the call ends.
 */
#include "support/look/bevels.h"

#include "platform/bitmaps.h"
#include "platform/contexts.h"
#include "platform/drawing.h"

namespace support {

using namespace platform;

namespace {

// One row per style. Straight edges use the four widths, round ones only the two pens.
struct Style {
    int left, top, right, bottom; // widths in pixels
    bool isSunken;
    int lowerPen, upperPen; // of the two halves of a round bevel
};
// The low six bits of the flags are the index, so the rows must keep the order of the constants in
// `bevel`, from raisedThick to sunkenHeavy.
constexpr Style styles[] = {{2, 2, 2, 2, false, 2, 2},
                            {1, 1, 2, 2, false, 2, 1},
                            {1, 1, 1, 1, false, 1, 1},
                            {1, 1, 1, 1, true, 1, 1},
                            {2, 2, 1, 1, true, 1, 2}};

// The right and bottom edges come last and paint over the ends of the others. Those two share a
// colour, so their common corner needs no care.
void drawEdges(DeviceContext context, uint16_t edges, const Rect &r, const Style &style, ColorRef leftTop,
               ColorRef rightBottom) {
    if (edges & bevel::left) fill(context, {r.left, r.top, r.left + style.left, r.bottom}, leftTop);
    if (edges & bevel::top) fill(context, {r.left, r.top, r.right, r.top + style.top}, leftTop);
    // Where two edges of different colours meet, one steps back before the other.
    for (int step = 0; edges & bevel::right && step < style.right; ++step) {
        // With widths of 2 and 2 the outer column starts 1 pixel down and the inner one 2, which
        // makes a slanted joint. With a top of 1 and a right of 2 they start at 0 and 1. Without a
        // top edge the column runs the full height.
        const int back = edges & bevel::top ? step + (style.top >= style.right) : 0;
        fill(context, {r.right - 1 - step, r.top + back, r.right - step, r.bottom}, rightBottom);
    }
    for (int step = 0; edges & bevel::bottom && step < style.bottom; ++step) {
        const int back = edges & bevel::left ? step + (style.left >= style.bottom) : 0;
        fill(context, {r.left + back, r.bottom - 1 - step, r.right, r.bottom - step}, rightBottom);
    }
}

// Two lines beside each other on each edge.
void drawGroove(DeviceContext context, uint16_t edges, const Rect &r, ColorRef first, ColorRef second) {
    // The lines form two frames, each one pixel smaller than the rectangle both ways: `second` at
    // the upper left corner, and `first` moved by 1, 1. So the upper right and lower left pixels
    // stay untouched.
    const int width = r.width(), height = r.height();
    const auto line = [&](int x, int y, int lineWidth, int lineHeight, ColorRef colour) {
        fill(context, {x, y, x + lineWidth, y + lineHeight}, colour);
    };
    if (edges & bevel::left) {
        // Three less than the height: one for the start further down, two for the lines of the
        // bottom edge.
        line(r.left + 1, r.top + 1, 1, height - 3, first);
        line(r.left, r.top, 1, height - 1, second);
    }
    if (edges & bevel::top) {
        line(r.left + 1, r.top + 1, width - 3, 1, first);
        line(r.left, r.top, width - 1, 1, second);
    }
    if (edges & bevel::right) {
        line(r.right - 1, r.top + 1, 1, height - 1, first);
        line(r.right - 2, r.top, 1, height - 1, second);
    }
    if (edges & bevel::bottom) {
        line(r.left + 1, r.bottom - 1, width - 1, 1, first);
        line(r.left, r.bottom - 2, width - 1, 1, second);
    }
}

// Arc runs counterclockwise by default, so from the lower left to the upper right it draws the
// lower right half; with the ends exchanged it draws the other.
void drawRound(DeviceContext context, const Rect &r, const Style &style, ColorRef upper, ColorRef lower) {
    const Point lowerLeft{r.left, r.bottom}, upperRight{r.right, r.top};
    const auto half = [&](Point from, Point to, int width, ColorRef colour) {
        // PS_INSIDEFRAME keeps a pen of 2 pixels within the rectangle instead of letting it
        // straddle the border.
        const Pen pen = CreatePen(PS_INSIDEFRAME, width, colour);
        const auto old = SelectObject(context, pen);
        Arc(context, r.left, r.top, r.right, r.bottom, from, to);
        // A pen must not be deleted while it is selected, so the old one goes back first.
        SelectObject(context, old);
        DeleteObject(pen);
    };
    half(lowerLeft, upperRight, style.lowerPen, lower);
    half(upperRight, lowerLeft, style.upperPen, upper);
}

} // namespace

void fill(DeviceContext context, const Rect &rect, ColorRef colour) {
    // This also catches the negative lengths that drawGroove works out for very small rectangles.
    if (IsRectEmpty(rect)) return;
    const Brush brush = CreateSolidBrush(colour);
    FillRect(context, rect, brush);
    DeleteObject(brush);
}

int ZORVCTLDRAW3DEFFECT(DeviceContext context, uint16_t flags, const Rect &rect, ColorRef first,
                        ColorRef second) {
    const int number = flags & 0x3F;
    const bool isRound = flags & bevel::round;
    if (number >= static_cast<int>(std::size(styles))) {
        // The first number past the table, 5, gives 1. Without the round flag only the groove is
        // drawn for such numbers, and the answer is 0.
        if (isRound) return number - 4;
        if (number == bevel::etched) drawGroove(context, flags, rect, first, second);
        return 0;
    }
    const Style &style = styles[number];
    // From here on `first` is the colour of the upper left, so the helpers need not ask whether
    // the style is sunken.
    if (style.isSunken) std::swap(first, second);
    if (isRound)
        drawRound(context, rect, style, first, second);
    else
        drawEdges(context, flags, rect, style, first, second);
    return 0;
}

namespace {

// All tiles lie as if they began at 0, 0.
void copyTiles(DeviceContext to, const Rect &rect, DeviceContext from, Size tile) {
    // In C++ the remainder of a negative number is not positive: for -1 and a size of 3 it is -1,
    // which this turns into 2.
    const auto offset = [](int place, int size) { return (place % size + size) % size; };
    for (int y = rect.top; y < rect.bottom;) {
        // Only the first and last pieces can be partial. From 1 to 6 with tiles of 3, the widths
        // are 2 and 3. The sizes must be at least 1, or the loops would not advance.
        const int fromY = offset(y, tile.height), height = std::min(tile.height - fromY, rect.bottom - y);
        for (int x = rect.left; x < rect.right;) {
            const int fromX = offset(x, tile.width), width = std::min(tile.width - fromX, rect.right - x);
            BitBlt(to, x, y, width, height, from, fromX, fromY, SRCCOPY);
            x += width;
        }
        y += height;
    }
}

} // namespace

bool ZORVCTLTILERECT(DeviceContext context, const Rect &rect, Bitmap bitmap, int tileWidth, int tileHeight) {
    constexpr int enough = 64; // smaller ones would take long, one by one
    // Nothing is drawn, yet this does not count as a failure.
    if (tileWidth < 1 || tileHeight < 1) return true;
    const DeviceContext memory = CreateCompatibleDC(context);
    if (!memory) return false;
    const Bitmap old = SelectObject(memory, bitmap);
    if (tileWidth >= enough && tileHeight >= enough) {
        copyTiles(context, rect, memory, {tileWidth, tileHeight});
    } else {
        // Whole tiles only, so that the larger one repeats without a seam: a width of 3 gives 3 *
        // 22 = 66, and one of 64 gives 128.
        const int width = tileWidth * (enough / tileWidth + 1),
                  height = tileHeight * (enough / tileHeight + 1);
        // The memory context holds the caller's bitmap by now, so the larger bitmap gets the same
        // colour format.
        const Bitmap many = CreateCompatibleBitmap(memory, width, height);
        const DeviceContext larger = CreateCompatibleDC(memory);
        const Bitmap before = SelectObject(larger, many);
        copyTiles(larger, {0, 0, width, height}, memory, {tileWidth, tileHeight});
        copyTiles(context, rect, larger, {width, height});
        SelectObject(larger, before);
        DeleteDC(larger);
        DeleteObject(many);
    }
    // The bitmap belongs to the caller, who could not delete it while it was still selected here.
    SelectObject(memory, old);
    DeleteDC(memory);
    return true;
}

} // namespace support
