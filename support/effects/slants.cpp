// Effects whose edge is slanted or round: iris, spiral and the turning page.
#include "support/effects/effect.h"

#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace support {
namespace {

using platform::Point;
using platform::Rect;

Rect squareAround(Point center, int reach) {
    return {center.x - reach, center.y - reach, center.x + reach + 1, center.y + reach + 1};
}

// A diamond that grows from the middle.
class FxIris : public FxBase {
public:
    FxIris(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 10) {}

private:
    bool Init() override {
        center_ = {width() / 2, height() / 2};
        band_ = 8;
        if (longest() / 100 > 5) band_ += longest() / 100;
        setSteps(std::max(longest() / band_, 1));
        show(squareAround(center_, band_));
        return true;
    }
    void Step() override {
        const Point above{center_.x, center_.y - radius_}, right{center_.x + radius_, center_.y},
            below{center_.x, center_.y + radius_}, left{center_.x - radius_, center_.y};
        showLine(above, right, band_);
        showLine(right, below, band_);
        showLine(below, left, band_);
        showLine(left, above, band_);
        radius_ += band_;
        if (radius_ >= longest()) finish();
    }

    Point center_;
    int band_ = 0, radius_ = 0;
};

// A square brush goes round in rings, from the middle or towards it.
class FxSpiral : public FxBase {
public:
    FxSpiral(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 10) {}

private:
    bool Init() override {
        const int brush = std::clamp(longest() / 16, 4, 32);
        const double corner = std::hypot(width(), height()) / 2;
        const int rings = std::max(static_cast<int>(std::ceil((corner - brush) / (2 * brush))), 1);
        for (int i = 0; i <= rings; ++i) addRing(info().isOutward ? i : rings - i, brush);
        setSteps(static_cast<int>(squares_.size()));
        return true;
    }
    // No time is spent on what lies outside.
    void addRing(int ring, int brush) {
        const int points = std::max(ring * 15, 1);
        for (int point = 0; point < points; ++point) {
            const double angle = 2 * std::numbers::pi * point / points, reach = 2.0 * brush * ring;
            const Point center{static_cast<int>(width() / 2 + std::sin(angle) * reach),
                               static_cast<int>(height() / 2 + std::cos(angle) * reach)};
            Rect seen;
            if (IntersectRect(seen, squareAround(center, brush + 3), area())) squares_.push_back(seen);
        }
    }
    void Step() override {
        show(squares_[next_++]);
        if (next_ == squares_.size()) finish();
    }

    std::vector<Rect> squares_;
    size_t next_ = 0;
};

// A fold runs over the picture: its upper end climbs one side and goes along the top, the lower one follows.
class FxTurnPage : public FxBase {
public:
    FxTurnPage(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 20) {}

private:
    int brushSize() const {
        switch (info().speed) {
        case effectSpeed::slow: return 4;
        case effectSpeed::fast: return 12;
        case effectSpeed::custom: return info().duration >= 13000 ? 2 : info().duration < 7000 ? 8 : 4;
        default: return 6;
        }
    }
    bool Init() override {
        size_ = brushSize();
        folds_.resize(static_cast<size_t>(height()));
        setSteps(std::max((width() + height()) / size_, 1));
        addSteps(3);
        return true;
    }
    void Step() override {
        // The ends of the fold, counted from the side where the page is lifted.
        const int climbed = std::min(stepsDone() * size_, height());
        const double along = std::max(stepsDone() * size_ - height(), 0), early = height() / 2.0;
        const double lower = along == 0 ? std::min(stepsDone() * size_ / 2.0, early)
                                        : early + along * std::max(width() - early, 0.0) / width();
        const int top = height() - climbed;
        for (int y = top; y < height(); ++y) {
            const int fold = static_cast<int>(along + (lower - along) * (y + 1 - top) / climbed),
                      before = std::exchange(folds_[static_cast<size_t>(y)], fold);
            if (info().style == effectStyle::right)
                show({before, y, fold, y + 1});
            else
                show({width() - fold, y, width() - before, y + 1});
        }
    }

    int size_ = 0;
    std::vector<int> folds_; // how far each row shows the new picture
};

} // namespace

constinit MakeEffect *const makeIris = makeFx<FxIris>;
constinit MakeEffect *const makeSpiral = makeFx<FxSpiral>;
constinit MakeEffect *const makeTurnPage = makeFx<FxTurnPage>;

} // namespace support
