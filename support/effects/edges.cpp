// Effects in which straight edges move over the picture: wipe, zoom, split and blinds.
#include "support/effects/effect.h"

namespace support {
namespace {

using platform::Boxes;
using platform::Point;
using platform::Rect;

// Edges move by fractions of a pixel.
struct DoubleRect {
    double left = 0, top = 0, right = 0, bottom = 0;

    void inflate(double dx, double dy) { left -= dx, top -= dy, right += dx, bottom += dy; }
    // Cuts off the fractions, so the effects widen their bands or frames a little to leave no gaps
    // between steps.
    Rect whole() const {
        return {static_cast<int>(left), static_cast<int>(top), static_cast<int>(right),
                static_cast<int>(bottom)};
    }
};

// The outermost units of a box, so wide on each side.
Boxes frameOf(const Rect &box, int wide, int high) {
    // With a width of 0 on one axis the inside reaches both edges there, and only two strips on
    // the other axis remain.
    return Boxes(box) - Boxes(Rect{box.left + wide, box.top + high, box.right - wide, box.bottom - high});
}

// A band about one step wide runs across the picture and uncovers what it passes; the style names
// the side it moves towards.
class FxWipe : public FxBase {
public:
    FxWipe(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 10) {}

private:
    bool Init() override {
        const double dx = double(width()) / steps(), dy = double(height()) / steps();
        band_ = {0, 0, double(width()), double(height())};
        switch (info().style) {
        // Starts at the far edge and moves up: with a height of 100 and 10 steps it shows 90 to
        // 100, then 80 to 90.
        case effectStyle::top: dy_ = -dy, band_.top = static_cast<int>(height() - dy); break;
        // The unit added makes neighbouring bands overlap: with a step of 10 they are 0 to 11,
        // then 10 to 21.
        case effectStyle::bottom: dy_ = dy, band_.bottom = static_cast<int>(dy + 1), addSteps(3); break;
        case effectStyle::right: dx_ = dx, band_.right = static_cast<int>(dx + 1), addSteps(1); break;
        default: dx_ = -dx, band_.left = static_cast<int>(width() - dx);
        }
        return true;
    }
    void Step() override {
        show(band_.whole());
        band_.left += dx_, band_.right += dx_, band_.top += dy_, band_.bottom += dy_;
        // Tested after the move, so the effect ends as soon as the band has left the picture, even
        // with steps left.
        if (band_.right <= 0 || band_.bottom <= 0 || band_.left >= width() || band_.top >= height()) finish();
    }

    DoubleRect band_;
    double dx_ = 0, dy_ = 0;
};

// Grows from a point, or shrinks towards it.
class FxZoom : public FxBase {
public:
    FxZoom(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 20) {}

private:
    // How far the farthest corner lies from the point, and where that is.
    void chooseAnchor() {
        const int w = width(), h = height();
        using namespace effectStyle;
        // A given point overrules the style.
        const uint8_t style = info().hasPoint ? center : info().style;
        const bool isLeft = style == left || style == lowerLeft || style == upperLeft,
                   isRight = style == right || style == lowerRight || style == upperRight,
                   isTop = style == top || style == upperLeft || style == upperRight,
                   isBottom = style == bottom || style == lowerLeft || style == lowerRight;
        anchor_ = {isLeft ? 0 : isRight ? w : w / 2, isTop ? 0 : isBottom ? h : h / 2};
        if (info().hasPoint) anchor_ = info().point;
        // The farther side counts, so that the box covers everything at full size: for a width of
        // 100 and a point at 30 it is 70.
        reachX_ = std::max(anchor_.x, w - anchor_.x);
        reachY_ = std::max(anchor_.y, h - anchor_.y);
    }

    bool Init() override {
        chooseAnchor();
        dx_ = double(reachX_) / steps(), dy_ = double(reachY_) / steps();
        // Wider than one step by up to 2 units, so that each frame overlaps the one before despite
        // cut fractions.
        edgeX_ = static_cast<int>(dx_) + 2, edgeY_ = static_cast<int>(dy_) + 2;
        const double x = anchor_.x, y = anchor_.y;
        box_ = {x, y, x, y};
        if (info().isOutward) {
            addSteps(1);
            speedUp(0.95);
        } else {
            // Inwards, the box starts at full reach and the negative steps shrink it to the point.
            box_.inflate(reachX_, reachY_);
            dx_ = -dx_, dy_ = -dy_;
        }
        return true;
    }
    void Step() override {
        Rect box = box_.whole();
        // The first box outwards has no size; with this it covers one unit, 50 to 51 for a point
        // at 50.
        ++box.right, ++box.bottom;
        show(frameOf(box, edgeX_, edgeY_));
        box_.inflate(dx_, dy_);
    }

    Point anchor_;
    int reachX_ = 0, reachY_ = 0, edgeX_ = 0, edgeY_ = 0;
    double dx_ = 0, dy_ = 0;
    DoubleRect box_;
};

// Two edges move at once, from the middle line to the sides or from the sides to the middle, each
// uncovering a strip.
class FxSplit : public FxBase {
public:
    FxSplit(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 10) {}

private:
    bool Init() override {
        const bool isVertical = info().style != effectStyle::bottom;
        // Halved because each edge has only half the way to go: a width of 100 in 10 steps gives
        // 5, and strips of 7.
        const double w = width(), h = height(), d = (isVertical ? w : h) / steps() / 2;
        (isVertical ? dx_ : dy_) = info().isOutward ? d : -d;
        edge_ = static_cast<int>(d) + 2;
        opening_ = {0, 0, w, h};
        // Both sides start on the middle line, so the opening is closed at first.
        if (info().isOutward) (isVertical ? opening_.left : opening_.top) = (isVertical ? w : h) / 2;
        if (info().isOutward) (isVertical ? opening_.right : opening_.bottom) = (isVertical ? w : h) / 2;
        addSteps(1);
        speedUp(14.0 / 15);
        return true;
    }
    void Step() override {
        Rect box = opening_.whole();
        if (dx_ != 0) ++box.right;
        if (dy_ != 0) ++box.bottom;
        // Only the moving axis has a step other than 0; the other gets no edge, which leaves two
        // strips instead of a whole frame.
        show(frameOf(box, dx_ != 0 ? edge_ : 0, dy_ != 0 ? edge_ : 0));
        opening_.inflate(dx_, dy_);
    }

    DoubleRect opening_;
    double dx_ = 0, dy_ = 0;
    int edge_ = 0;
};

// Each step shows one band of one slat. A pass goes down through all slats, and the next begins
// one band lower, until the slats are filled.
class FxBlinds : public FxBase {
public:
    FxBlinds(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 10) {}

private:
    bool Init() override {
        // Rounded up, so a slat is never 0 high. A height of 180 gives 10, or 15 in a short
        // effect, where fewer and larger slats mean fewer steps.
        slat_ = (height() + 17) / 18;
        if (totalTime() < 2000) slat_ += slat_ / 2;
        band_ = std::max(slat_ / 4, 1);
        passes_ = (slat_ + band_ - 1) / band_;
        // Slats times passes, both rounded up: with a height of 180 and slats of 10, bands are 2
        // high, passes 5 and steps 18 * 5 = 90.
        setSteps((height() + slat_ - 1) / slat_ * passes_);
        return true;
    }
    void Step() override {
        show({0, y_, width(), y_ + band_});
        y_ += slat_;
        if (y_ < height()) return;
        offset_ += band_;
        y_ = offset_;
        if (--passes_ == 0) finish();
    }

    int slat_ = 0, band_ = 0, passes_ = 0, offset_ = 0, y_ = 0;
};

} // namespace

// Constant from the start, so the table of effects can rely on these pointers whatever the order
// in which files are initialised.
constinit MakeEffect *const makeWipe = makeFx<FxWipe>;
constinit MakeEffect *const makeZoom = makeFx<FxZoom>;
constinit MakeEffect *const makeSplit = makeFx<FxSplit>;
constinit MakeEffect *const makeBlinds = makeFx<FxBlinds>;

} // namespace support
