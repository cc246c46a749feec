// Effects that put the new picture together from pieces in random order: drip, tear and puzzle.
#include "support/effects/effect.h"

#include "platform/clock.h"

#include <cmath>
#include <random>
#include <vector>

namespace support {
namespace {

using platform::Boxes;
using platform::Rect;

// Builds the ellipse from rows one pixel high, measuring the width at the middle of each row. In a
// box of 4 by 4 the first row has up = -0.75 and reach 1.32 and runs from 1 to 3; the second has
// reach 1.94 and runs from 0 to 4. The std::max keeps a rounding error from giving sqrt a negative
// number. An empty box yields no rows, so b is not divided by when it is 0.
Boxes ellipse(const Rect &box) {
    const double a = (box.right - box.left) / 2.0, b = (box.bottom - box.top) / 2.0,
                 middle = (box.left + box.right) / 2.0;
    std::vector<Rect> rows;
    for (int y = box.top; y < box.bottom; ++y) {
        const double up = (y + 0.5 - box.top - b) / b, reach = a * std::sqrt(std::max(1 - up * up, 0.0));
        rows.push_back({static_cast<int>(std::lround(middle - reach)), y,
                        static_cast<int>(std::lround(middle + reach)), y + 1});
    }
    return Boxes::fromRows(std::move(rows));
}

class FxPieces : public FxBase {
public:
    using FxBase::FxBase;

protected:
    // The limit must be above 0, since it is the divisor.
    int randomBelow(int limit) { return static_cast<int>(numbers_() % static_cast<unsigned>(limit)); }
    // The first place from a random one on that is still free; -1 when none is.
    template<class IsFree>
    int pick(int count, IsFree isFree) {
        // Goes round once from the random start: with 6 places and start 4 it tries 4, 5, 0, 1, 2,
        // 3. A free place is therefore found whenever there is one, without drawing numbers again.
        const int start = randomBelow(count);
        for (int i = 0; i < count; ++i)
            if (const int place = (start + i) % count; isFree(place)) return place;
        return -1;
    }

private:
    // Seeded from the clock, so the order can differ from one play to the next.
    std::minstd_rand numbers_{static_cast<unsigned>(platform::ticksNow()) + 1};
};

class FxDrip : public FxPieces {
public:
    FxDrip(const EffectInfo &info, const Blit &blit) : FxPieces(info, blit, 300) {}

private:
    bool Init() override {
        if (isTooShort()) return false;
        // About n * n drops are wanted. For 300 by 200 pixels and 100 steps n is 10, a drop is 19
        // wide and 34 high, rows_ becomes 7 and there are 17 columns.
        const int n = static_cast<int>(std::sqrt(steps()));
        wide_ = 3 * width() / (5 * n) + 1;
        high_ = 5 * height() / (3 * n) + 1;
        rows_ = (height() + high_ - 1) / high_ + 1;
        fallen_.resize(static_cast<size_t>((width() + wide_ - 1) / wide_ + 1));
        // A column takes drops while its count is at most rows_, which makes rows_ + 1 of them: 17
        // * 8 = 136 steps in the example, and pick finds a column in each.
        setSteps(static_cast<int>(fallen_.size()) * (rows_ + 1));
        // A rectangle with the lower half of an ellipse hanging from it. The extra pixel in each
        // direction lets neighbouring drops overlap.
        drop_ = Boxes(Rect{0, 0, wide_ + 1, high_ + 1}) | ellipse({0, high_ / 2, wide_ + 1, high_ * 3 / 2});
        return true;
    }
    void Step() override {
        const int column = pick(static_cast<int>(fallen_.size()),
                                [this](int place) { return fallen_[static_cast<size_t>(place)] <= rows_; });
        if (column < 0) return;
        Boxes drop = drop_;
        // The count goes up after it has been used, so the first drop of a column starts at the
        // top.
        drop.move(column * wide_, fallen_[static_cast<size_t>(column)]++ * high_);
        show(drop);
    }

    int wide_ = 0, high_ = 0, rows_ = 0;
    std::vector<int> fallen_; // drops in each column
    Boxes drop_;
};

class FxTear : public FxPieces {
public:
    FxTear(const EffectInfo &info, const Blit &blit) : FxPieces(info, blit, 120) {}

private:
    static constexpr int strips = 6;

    // Any style but `bottom` tears from top to bottom or back; along() and across() swap the two
    // measures, so that the rest need not tell the directions apart.
    bool isVertical() const { return info().style != effectStyle::bottom; }
    int along() const { return isVertical() ? height() : width(); }
    int across() const { return isVertical() ? width() : height(); }

    bool Init() override {
        // The length is rounded up, so the pieces are counted again from it. With 120 steps and
        // 200 pixels, 20 pieces of 10 are planned; the count becomes 20 + 2 and the steps 6 * 22 =
        // 132.
        pieces_ = std::max(steps() / strips, 1);
        length_ = std::max((along() + pieces_ - 1) / pieces_, 1);
        pieces_ = (along() + length_ - 1) / length_ + 2;
        setSteps(strips * pieces_);
        return true;
    }
    void Step() override {
        // A new strip and its direction are chosen at its first piece and kept in the fields for
        // the rest of its pieces_ steps.
        const int piece = (stepsDone() - 1) % pieces_;
        if (piece == 0) {
            strip_ = pick(strips, [this](int place) { return !isTorn_[place]; });
            if (strip_ < 0) return;
            isTorn_[strip_] = true;
            fromEnd_ = randomBelow(2);
        }
        // Strips are wider than their spacing, and each piece is moved aside anew, which makes the
        // edge ragged. Across 300 pixels a strip is 61 wide, the spacing is 50 and the shift 0 to
        // 4, so neighbouring strips still overlap.
        const int wide = across() / (strips - 1) + 1, spacing = across() / strips,
                  aside = randomBelow(std::max((wide - spacing) / 2, 1)), from = strip_ * spacing + aside,
                  start = fromEnd_ ? along() - (piece + 1) * length_ : piece * length_;
        show(isVertical() ? Rect{from, start, from + wide, start + length_}
                          : Rect{start, from, start + length_, from + wide});
    }

    int pieces_ = 0, length_ = 0, strip_ = 0;
    bool isTorn_[strips] = {}, fromEnd_ = false;
};

class FxPuzzle : public FxPieces {
public:
    FxPuzzle(const EffectInfo &info, const Blit &blit) : FxPieces(info, blit, 20) {}

private:
    bool Init() override {
        if (isTooShort()) return false;
        const int n = static_cast<int>(std::sqrt(steps()));
        // Square pieces of at least 30 pixels. For 640 by 480 and 100 steps the candidates are 64,
        // 48 and 30, so the size is 64 and the board has 10 columns and 8 rows.
        size_ = std::max({width() / n, height() / n, 30});
        columns_ = (width() + size_ - 1) / size_;
        const int rows = (height() + size_ - 1) / size_;
        isPlaced_.resize(static_cast<size_t>(columns_ * rows));
        hasKnobRight_.resize(isPlaced_.size()), hasKnobBelow_.resize(isPlaced_.size());
        for (size_t i = 0; i < isPlaced_.size(); ++i)
            hasKnobRight_[i] = randomBelow(2), hasKnobBelow_[i] = randomBelow(2);
        // One piece a step, so the last step fills the last free place.
        setSteps(columns_ * rows);
        return true;
    }
    void Step() override {
        const int piece = pick(static_cast<int>(isPlaced_.size()),
                               [this](int place) { return !isPlaced_[static_cast<size_t>(place)]; });
        if (piece < 0) return;
        isPlaced_[static_cast<size_t>(piece)] = true;
        show(shapeOf(piece % columns_, piece / columns_));
    }

    // Each inner side has one knob, which belongs to one of its two pieces.
    Boxes shapeOf(int column, int row) const {
        const int x = column * size_, y = row * size_, half = size_ / 2;
        Boxes shape(Rect{x, y, x + size_, y + size_});
        // Adds a knob to one side of the shape or cuts the neighbour's out of it. Sides at the
        // border have no neighbour and stay straight.
        const auto side = [&](int besideColumn, int besideRow, const std::vector<bool> &knobs, bool isOurs,
                              int middleX, int middleY, int outX, int outY) {
            if (besideColumn < 0 || besideRow < 0 || besideColumn >= columns_ ||
                besideRow >= static_cast<int>(knobs.size()) / columns_)
                return;
            const int owner = isOurs ? row * columns_ + column : besideRow * columns_ + besideColumn;
            // The stored flag is seen from the left or upper piece, so the other piece reads it
            // reversed. If it is true, the left piece adds the circle and the right one subtracts
            // it.
            const bool sticksOut = knobs[static_cast<size_t>(owner)] == isOurs;
            const int reach = size_ / 8, neck = size_ / 16, way = sticksOut ? 1 : -1;
            // Both pieces arrive at the same centre, because outX and way change sign together;
            // this makes knob and hole fit exactly. With size_ 64 the radius is 8 and the centre
            // lies 8 pixels from the side.
            const int atX = middleX + outX * way * neck * 2, atY = middleY + outY * way * neck * 2;
            const Boxes knob = ellipse({atX - reach, atY - reach, atX + reach, atY + reach});
            sticksOut ? shape |= knob : shape -= knob;
        };
        side(column + 1, row, hasKnobRight_, true, x + size_, y + half, 1, 0);
        side(column - 1, row, hasKnobRight_, false, x, y + half, -1, 0);
        side(column, row + 1, hasKnobBelow_, true, x + half, y + size_, 0, 1);
        side(column, row - 1, hasKnobBelow_, false, x + half, y, 0, -1);
        return shape;
    }

    int size_ = 0, columns_ = 0;
    std::vector<bool> isPlaced_, hasKnobRight_, hasKnobBelow_; // the knob sticks out of this piece
};

} // namespace

constinit MakeEffect *const makeDrip = makeFx<FxDrip>;
constinit MakeEffect *const makeTear = makeFx<FxTear>;
constinit MakeEffect *const makePuzzle = makeFx<FxPuzzle>;

} // namespace support
