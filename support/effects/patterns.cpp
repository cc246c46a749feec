// Effects that let the new picture through in ever more of its pixels: rain, dissolve and both fades.
#include "support/effects/effect.h"

#include "platform/bitmaps.h"
#include "platform/machine.h"

#include <array>
#include <vector>

namespace support {
namespace {

using platform::Rect;

// Rain falls the same way in each machine, from its first drop on.
struct RainNumbers {
    uint32_t seed = 0;
    // Takes bits 16 to 30 of a linear congruential sequence, because its low bits repeat after few
    // numbers. The product wraps at 32 bits, as unsigned arithmetic does. From seed 0 the first
    // call makes the seed 12345, and 12345 >> 16 is 0, so the first answer is 0. The limit must
    // not be 0.
    unsigned below(unsigned limit) {
        seed = seed * 1103515245 + 12345;
        return (seed >> 16 & 0x7FFF) % limit;
    }
};

class FxRain : public FxBase {
public:
    FxRain(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 10) {}

private:
    bool Init() override {
        drop_ = (height() + 15) / 16;
        // An upper bound, since a drop that is rounded up can leave fewer than 16 to a column. For
        // 200 by 100 pixels a drop is 7 and there are 29 columns, which makes 464 steps; 15 drops
        // fill a column, so Step is through after 435 and calls finish() itself.
        setSteps(16 * ((width() + drop_ - 1) / drop_));
        x_ = info().style == effectStyle::right ? 0 : width() - drop_;
        return keepNewPicture();
    }
    void Step() override {
        const auto cell = [this](int below) {
            const int top = y_ + below * drop_;
            return Rect{x_, top, x_ + drop_, top + drop_};
        };
        // This cell gets the whole new picture, the two below it a random part. Those are
        // completed one and two steps later, when y_ reaches them.
        show(cell(0));
        for (const int below : {1, 2})
            showThrough(patterns_[platform::shared<RainNumbers>().below(8)].brush(), cell(below));
        y_ += drop_;
        if (y_ < height()) return;
        y_ = 0;
        x_ += info().style == effectStyle::right ? drop_ : -drop_;
        // Columns run rightwards from 0 or leftwards from the right edge, so both ends are tested.
        // A column that sticks out on the left still counts while some of it is inside.
        if (x_ >= width() || x_ + drop_ <= 0) finish();
    }

    const std::array<Pattern, 8> patterns_{{{0x77, 0xFF},
                                            {0xBB, 0xFF},
                                            {0xDD, 0xFF},
                                            {0xEE, 0xFF},
                                            {0xFF, 0x77},
                                            {0xFF, 0xBB},
                                            {0xFF, 0xDD},
                                            {0xFF, 0xEE}}};
    int drop_ = 0, x_ = 0, y_ = 0;
};

// Each stage lets some more pixels through, together all of them.
struct ThreeStages {
    const std::array<Pattern, 3> patterns{{{0xFF, 0x55}, {0xAA, 0xFF}, {0x55, 0xAA}}};
};
struct FourStages {
    const std::array<Pattern, 4> patterns{{{0xFF, 0x55}, {0xAA, 0xFF}, {0xFF, 0xAA}, {0x55, 0xFF}}};
};

class FxDissolve : public FxBase {
public:
    FxDissolve(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 10) {}

private:
    static constexpr int cells = 64;

    bool Init() override {
        setSteps(static_cast<int>(stages_.patterns.size()) * cells);
        if (longest() > 600) speedUp(0.8);
        return keepNewPicture();
    }
    void Step() override {
        // 11 and 64 have no common factor, so 64 steps meet 64 different cells: 11, 22, 33, 44,
        // 55, 2 and so on, with 0 last. The next stage then takes the same order again.
        cell_ = (cell_ + 11) % cells; // comes to each cell once
        // Rounded up so that eight cells cover the area: a width of 100 gives 13, and 8 * 13 is
        // 104.
        const int wide = (width() + 7) / 8, high = (height() + 7) / 8, x = cell_ % 8 * wide,
                  y = cell_ / 8 * high;
        // Steps 1 to 64 use the first pattern, 65 to 128 the second and 129 to 192 the third.
        showThrough(stages_.patterns[static_cast<size_t>((stepsDone() - 1) / cells) % 3].brush(),
                    {x, y, x + wide, y + high});
    }

    const ThreeStages stages_;
    int cell_ = 0;
};

class FxFade : public FxBase {
public:
    FxFade(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 10) {}

private:
    bool Init() override {
        // Has to be settled before setSteps, because one step is one stage over the whole area.
        if (totalTime() > 2000) four_.emplace();
        setSteps(four_ ? 4 : 3);
        return keepNewPicture();
    }
    void Step() override {
        const auto stage = static_cast<size_t>(stepsDone() - 1);
        showThrough(four_ ? four_->patterns[stage % 4].brush() : three_.patterns[stage % 3].brush(), area());
    }

    const ThreeStages three_;
    // Filled by Init for long fades; Step tells from it which table fits the number of steps.
    std::optional<FourStages> four_;
};

// Single pixels change, in an order without a pattern.
class FxFineFade : public FxBase {
public:
    FxFineFade(const EffectInfo &info, const Blit &blit) : FxBase(info, blit, 10) {}

private:
    bool Init() override {
        if (isTooShort() || !keepNewPicture() || !keepOldPicture()) return false;
        platform::BITMAP facts;
        if (!GetObject(newPicture().bitmap(), sizeof facts, &facts)) return false;
        const int bits = facts.bmBitsPixel;
        // Below 8 bits whole bytes are exchanged, so with 1 bit a pixel eight neighbours change
        // together.
        pixelBytes_ = bits < 8 ? 1 : static_cast<size_t>(bits / 8);
        // Rows are padded to 16-bit words: 5 pixels of 24 bits are 15 bytes and take 16.
        const size_t row = (static_cast<size_t>(width()) * static_cast<size_t>(bits) + 15) / 16 * 2;
        old_.resize(row * static_cast<size_t>(height()));
        new_.resize(old_.size());
        turn_.resize(old_.size() / pixelBytes_);
        // Each pixel's step; a plain mixture of its number's bits is random enough for the eye.
        for (size_t i = 0; i < turn_.size(); ++i) {
            uint32_t mixed = static_cast<uint32_t>(i) * 0x9E3779B1u;
            mixed = (mixed ^ mixed >> 15) * 0x85EBCA77u;
            // Lies between 0 and steps() - 1, the same range as `now` in Step, so a pixel changes
            // once. The mixture depends on nothing but the number, which gives equal pictures with
            // equal steps the same order.
            turn_[i] = static_cast<uint16_t>((mixed >> 8) % static_cast<uint32_t>(steps()));
        }
        return GetBitmapBits(newPicture().bitmap(), new_) && GetBitmapBits(oldPicture().bitmap(), old_);
    }
    void Step() override {
        const auto now = static_cast<uint16_t>(stepsDone() - 1);
        for (size_t i = 0; i < turn_.size(); ++i)
            if (turn_[i] == now) std::copy_n(&new_[i * pixelBytes_], pixelBytes_, &old_[i * pixelBytes_]);
        // old_ keeps what earlier steps have changed, so the old picture gradually turns into the
        // new one and the area is drawn from a single bitmap.
        SetBitmapBits(oldPicture().bitmap(), old_);
        showOld(area(), {});
    }

    std::vector<std::byte> old_, new_;
    std::vector<uint16_t> turn_;
    size_t pixelBytes_ = 1;
};

} // namespace

// These are constant-initialized, so they can be used before other files have run their dynamic
// initialization.
constinit MakeEffect *const makeRain = makeFx<FxRain>;
constinit MakeEffect *const makeDissolve = makeFx<FxDissolve>;
constinit MakeEffect *const makeFade = makeFx<FxFade>;
constinit MakeEffect *const makePixelFade = makeFx<FxFineFade>;

} // namespace support
