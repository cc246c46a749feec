// Effects in which whole pictures move. Both are kept in memory, so that windows above the area leave no
// trace.
#include "support/effects/effect.h"

namespace support {
namespace {

using platform::Point;
using platform::Rect;

class FxMove : public FxBase {
public:
    FxMove(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 20) {}

protected:
    bool Init() override {
        addSteps(1);
        return keepNewPicture() && keepOldPicture();
    }

    // How far things have moved in their direction, which is that of the style.
    Point shift() const {
        const auto part = [this](int whole) {
            return static_cast<int>(int64_t{whole} * std::min(stepsDone(), steps()) / steps());
        };
        switch (info().style) {
        case effectStyle::top: return {0, -part(height())};
        case effectStyle::bottom: return {0, part(height())};
        case effectStyle::left: return {-part(width()), 0};
        default: return {part(width()), 0};
        }
    }
    // The place of a picture that has been shifted.
    Rect placeAt(Point shift) const { return {shift.x, shift.y, shift.x + width(), shift.y + height()}; }
    // Where the new picture is that follows the old one.
    Point behind(Point shift) const {
        const auto follow = [](int moved, int whole) {
            return moved < 0 ? moved + whole : moved > 0 ? moved - whole : 0;
        };
        return {follow(shift.x, width()), follow(shift.y, height())};
    }
};

class FxPush : public FxMove {
    using FxMove::FxMove;
    void Step() override {
        const Point moved = shift();
        if (moved == Point{}) return;
        showOld(placeAt(moved), moved);
        show(placeAt(behind(moved)), behind(moved));
    }
};

// The new picture comes over the old one, or the old one leaves it behind.
class FxSlide : public FxMove {
    using FxMove::FxMove;
    void Step() override {
        const Point moved = shift();
        if (moved == Point{}) return;
        if (info().isOutward) {
            show(placeAt(behind(moved)));
            showOld(placeAt(moved), moved);
        } else {
            show(placeAt(behind(moved)), behind(moved));
        }
    }
};

} // namespace

constinit MakeEffect *const makePush = makeFx<FxPush>;
constinit MakeEffect *const makeSlide = makeFx<FxSlide>;

} // namespace support
