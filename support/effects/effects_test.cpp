#include "platform/bitmaps.h"
#include "platform/clock.h"
#include "platform/machine_test_fixture.h"
#include "platform/messages.h"
#include "support/effects/play.h"
#include "support/effects/words.h"

namespace support {
namespace {

using namespace platform;

class Picture {
public:
    explicit Picture(Size size)
        : size_(size), bitmap_(CreateCompatibleBitmap(screen_, size.width, size.height)) {
        SelectObject(context, bitmap_);
    }
    std::vector<std::byte> pixels() const {
        std::vector<std::byte> bits(static_cast<size_t>(size_.width * size_.height) * 4);
        bits.resize(static_cast<size_t>(GetBitmapBits(bitmap_, bits)));
        return bits;
    }
    // Stripes, so that a picture that is shifted or left out is noticed.
    void paint(ColorRef first, ColorRef second) {
        for (int y = 0; y < size_.height; y += 3) {
            const Brush brush = CreateSolidBrush(y % 2 ? first : second);
            FillRect(context, {0, y, size_.width - y, y + 3}, brush);
            DeleteObject(brush);
        }
    }

private:
    const DeviceContext screen_ = CreateDC("DISPLAY");
    const Size size_;

public:
    const DeviceContext context = CreateCompatibleDC(screen_);

private:
    const Bitmap bitmap_;
};

class Effects : public MachineTest {
protected:
    Effects() { setClockJumps(true); }
};

constexpr uint8_t types[] = {effect::wipe,     effect::dissolve, effect::zoom,   effect::split,
                             effect::iris,     effect::spiral,   effect::rain,   effect::blinds,
                             effect::turnPage, effect::fade,     effect::push,   effect::slide,
                             effect::drip,     effect::tear,     effect::puzzle, effect::pixelFade};

TEST_F(Effects, EndAsAPlainCopyWould) {
    for (const Size size : {Size{1, 1}, Size{7, 3}, Size{90, 64}, Size{330, 100}}) {
        Picture from({size.width + 20, size.height + 20}), played({size.width + 20, size.height + 20}),
            copied({size.width + 20, size.height + 20});
        from.paint(RGB(255, 0, 0), RGB(0, 0, 255));
        for (const uint32_t operation : {SRCCOPY, SRCINVERT, NOTSRCCOPY})
            for (const uint8_t type : types)
                for (uint8_t style = 0; style <= effectStyle::upperLeft; ++style) {
                    const Effect effect = ZORVQVNFXCREATEINFO();
                    EffectInfo &info = *infoOf(effect);
                    info.type = type, info.style = style, info.isOutward = style % 2;
                    info.speed = effectSpeed::custom, info.duration = 200;
                    if (style == effectStyle::center) info.colour = RGB(10, 20, 30);
                    played.paint(RGB(255, 255, 0), RGB(0, 255, 0));
                    copied.paint(RGB(255, 255, 0), RGB(0, 255, 0));
                    const Brush colour = CreateSolidBrush(RGB(10, 20, 30));
                    if (info.colour)
                        FillRect(copied.context, {5, 7, 5 + size.width, 7 + size.height}, colour);
                    else
                        BitBlt(copied.context, 5, 7, size.width, size.height, from.context, 3, 2, operation);
                    ZORVQVNFXBITBLT({played.context, {5, 7}, size, from.context, {3, 2}, operation}, effect);
                    DeleteObject(colour);
                    ZORVQVNFXDESTROYINFO(effect);
                    ASSERT_EQ(played.pixels(), copied.pixels())
                        << int{type} << " style " << int{style} << " " << std::hex << operation;
                }
    }
}

// Whatever the end looks like, an effect is what lies between.
TEST_F(Effects, ShowHalfOfThePictureInHalfOfTheTime) {
    constexpr Size size{240, 160};
    Picture from(size), to(size);
    PatBlt(from.context, 0, 0, size.width, size.height, WHITENESS);
    for (const uint8_t type : types) {
        PatBlt(to.context, 0, 0, size.width, size.height, BLACKNESS);
        const Effect effect = ZORVQVNFXCREATEINFO();
        EffectInfo &info = *infoOf(effect);
        info.type = type, info.notifies = true, info.callbackMask = effectNews::drawn;
        const uint64_t start = ticksNow();
        double middle = 0, late = 0;
        info.notify = [&](uint32_t, uint16_t, Effect) {
            const uint64_t passed = ticksNow() - start;
            double *const shown = passed >= 1700 ? &late : passed >= 900 ? &middle : nullptr;
            if (!shown || *shown) return;
            const auto pixels = to.pixels();
            *shown = static_cast<double>(std::ranges::count(pixels, std::byte{255})) /
                     static_cast<double>(pixels.size());
        };
        ZORVQVNFXBITBLT({to.context, {}, size, from.context, {}, SRCCOPY}, effect);
        ZORVQVNFXDESTROYINFO(effect);
        EXPECT_GT(middle, 0.15) << int{type};
        EXPECT_LT(middle, 0.85) << int{type};
        EXPECT_GT(late, 0.7) << int{type};
        EXPECT_NEAR(static_cast<double>(ticksNow() - start), 1900, 700) << int{type};
    }
}

TEST_F(Effects, PlayOnATimerUntilSomebodyEndsThem) {
    constexpr Size size{100, 100};
    Picture from(size), to(size);
    PatBlt(from.context, 0, 0, 100, 100, WHITENESS);
    std::vector<int> news;
    const auto start = [&] {
        const Effect effect = ZORVQVNFXPARSESTRING("wipe left notify");
        EffectInfo &info = *infoOf(effect);
        info.callbackMask = 0xFFFF & ~effectNews::drawn;
        info.notify = [&](uint32_t, uint16_t code, Effect about) {
            news.push_back(code);
            if (code == effectNews::finished) ZORVQVNFXDESTROYINFO(about);
        };
        info.requestContext = [&](uint32_t, Effect) { return to.context; };
        info.releaseContext = [](uint32_t, DeviceContext, Effect) {};
        EXPECT_TRUE(ZORVQVNFXBITBLT({to.context, {}, size, from.context, {}, SRCCOPY}, effect));
        return effect;
    };
    const auto run = [](uint64_t milliseconds) {
        const uint64_t end = ticksNow() + milliseconds;
        SetTimer({}, 0, static_cast<unsigned>(milliseconds));
        for (Message message; ticksNow() < end && GetMessage(message);) DispatchMessage(message);
    };
    const Effect first = start(), second = start();
    run(1000);
    EXPECT_NE(GetPixel(to.context, 99, 50), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(to.context, 0, 50), RGB(0, 0, 0));
    EXPECT_TRUE(setPaused(first, true));
    ZORVQVNFXDESTROYINFO(second);
    run(2000);
    EXPECT_EQ(news, (std::vector<int>{effectNews::started, effectNews::started}));
    setPaused(first, false);
    run(100);
    EXPECT_EQ(news.back(), effectNews::finished);
    EXPECT_EQ(GetPixel(to.context, 0, 50), RGB(255, 255, 255));
    EXPECT_EQ(infoOf(first), nullptr);
}

TEST_F(Effects, AreNamedInWords) {
    const struct {
        const char *words;
        int type, style, speed;
        uint32_t duration;
        int error;
    } table[] = {
        {"Dissolve", effect::dissolve, 0, 1, 0, 0},
        {"zoom", effect::zoom, effectStyle::center, 1, 0, 0},
        {"zoom top, fast", effect::zoom, effectStyle::top, 2, 0, 0},
        {"top zoom", effect::zoom, effectStyle::center, 1, 0, 0},
        {"wipe speed 500", effect::wipe, 0, 3, 500, 0},
        {"wipe speed 99999999999", effect::wipe, 0, 3, 3'600'000, 0},
        {"wipe speed -1", effect::none, 0, 1, 0, 5},
        {"wipe sideways", effect::wipe, 0, 1, 0, 5},
    };
    for (const auto &row : table) {
        uint16_t error;
        const Effect effect = ZORVQVNFXPARSESTRING(row.words, &error);
        const EffectInfo *const info = infoOf(effect);
        ASSERT_TRUE(info) << row.words;
        EXPECT_EQ(info->type, row.type) << row.words;
        EXPECT_EQ(info->style, row.style) << row.words;
        EXPECT_EQ(info->speed, row.speed) << row.words;
        EXPECT_EQ(info->duration, row.duration) << row.words;
        EXPECT_EQ(error, row.error) << row.words;
    }
    uint16_t error;
    EXPECT_FALSE(ZORVQVNFXPARSESTRING("none slow", &error));
    EXPECT_EQ(error, 0);
    EXPECT_EQ(infoOf(ZORVQVNFXPARSESTRING("wipe color 255 0 0"))->colour, RGB(255, 0, 0));
    EXPECT_FALSE(infoOf(ZORVQVNFXPARSESTRING("wipe color 1000 0 0"))->colour);
}

} // namespace
} // namespace support
