/*
 * Plays the effects on bitmaps and windows and checks what can be seen of them: the final pixels,
 * the part shown halfway, the news sent to callbacks, and the reading of effects from words. Most
 * tests blit from one Picture to another with a record made by ZORVQVNFXCREATEINFO, then compare
 * pixels. Without the word "notify" the blit has to play to its end before it returns, so the
 * pixels are read right after it. With it, the effect goes on by messages, and a test must call
 * `run` for time to pass.
 */
#include "platform/bitmaps.h"
#include "platform/clock.h"
#include "platform/machine_test_fixture.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/tasks.h"
#include "platform/windows.h"
#include "support/effects/play.h"
#include "support/effects/words.h"

#include <random>

namespace support {
namespace {

using namespace platform;

// A bitmap that is selected into a memory context of its own. The members are set up in the order
// of their declaration: `context` and `bitmap_` need `screen_`, and the constructor's body needs
// both of them, so they can't be reordered freely.
class Picture {
public:
    // The bitmap is made to match the screen and not `context`, because a new memory context holds
    // a monochrome bitmap of one pixel and would give a monochrome one.
    explicit Picture(Size size)
        : size_(size), bitmap_(CreateCompatibleBitmap(screen_, size.width, size.height)) {
        SelectObject(context, bitmap_);
    }
    std::vector<std::byte> pixels() const {
        // Room for four bytes a pixel; the vector then shrinks to the count that was really
        // copied.
        std::vector<std::byte> bits(static_cast<size_t>(size_.width * size_.height) * 4);
        bits.resize(static_cast<size_t>(GetBitmapBits(bitmap_, bits)));
        return bits;
    }
    // Stripes, so that a picture that is shifted or left out is noticed.
    void paint(ColorRef first, ColorRef second) {
        // Stripes are 3 high, so `y` runs 0, 3, 6, 9 and is even and odd by turns, which
        // alternates the colours. Each stripe is also 3 pixels shorter than the one above, so a
        // shift to the side shows as well. What lies right of the stripes keeps its former pixels.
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

    using Listener = std::function<void(uint16_t news, Effect)>;
    // Starts a wipe that goes on while messages are dispatched. The record asks for its target at
    // `to` by reference, so that picture must outlive the playing. Releasing does nothing, since
    // the Picture keeps its context.
    static Effect startOnTimer(const Picture &from, const Picture &to, Size size, const Listener &listener) {
        const Effect effect = ZORVQVNFXPARSESTRING("wipe left notify");
        EffectInfo &info = *infoOf(effect);
        info.callbackMask = 0xFFFF;
        info.notify = [listener](uint32_t, uint16_t news, Effect about) { listener(news, about); };
        info.requestContext = [&to](uint32_t, Effect) { return to.context; };
        info.releaseContext = [](uint32_t, DeviceContext, Effect) {};
        EXPECT_TRUE(ZORVQVNFXBITBLT({to.context, {}, size, from.context, {}, SRCCOPY}, effect));
        return effect;
    }
    // Dispatches messages until the time is over. GetMessage waits while the queue is empty, so
    // the timer is there to wake it at the end even if no effect sends anything more.
    static void run(uint64_t milliseconds) {
        const uint64_t end = ticksNow() + milliseconds;
        SetTimer({}, 0, static_cast<unsigned>(milliseconds));
        for (Message message; ticksNow() < end && GetMessage(message);) DispatchMessage(message);
    }
};

// The tests that go through all effects use this list. An effect that is added elsewhere but not
// here is passed over by them.
constexpr uint8_t types[] = {effect::wipe,     effect::dissolve, effect::zoom,   effect::split,
                             effect::iris,     effect::spiral,   effect::rain,   effect::blinds,
                             effect::turnPage, effect::fade,     effect::push,   effect::slide,
                             effect::drip,     effect::tear,     effect::puzzle, effect::pixelFade};

TEST_F(Effects, EndAsAPlainCopyWould) {
    for (const Size size : {Size{1, 1}, Size{7, 3}, Size{90, 64}, Size{330, 100}}) {
        // The pictures are 20 pixels larger than the area, which lies at (5, 7). That leaves a
        // margin on all sides, 15 pixels on the right and 13 below, where drawing outside of the
        // area is found.
        Picture from({size.width + 20, size.height + 20}), played({size.width + 20, size.height + 20}),
            copied({size.width + 20, size.height + 20});
        from.paint(RGB(255, 0, 0), RGB(0, 0, 255));
        // SRCINVERT mixes the source with what is already there. A pixel that is combined twice
        // returns to its old colour, so this operation finds effects that leave a part combined
        // more than once.
        for (const uint32_t operation : {SRCCOPY, SRCINVERT, NOTSRCCOPY})
            for (const uint8_t type : types)
                for (int variant = 0; variant < 18; ++variant) {
                    // Two variants for each style, inward and outward: variant 13 is style 6,
                    // outward. Every type gets all nine styles.
                    const auto style = static_cast<uint8_t>(variant / 2);
                    const Effect effect = ZORVQVNFXCREATEINFO();
                    EffectInfo &info = *infoOf(effect);
                    info.type = type, info.style = style, info.isOutward = variant % 2;
                    info.speed = effectSpeed::custom, info.duration = 200;
                    // One style also tries a colour in place of the source. The expected picture
                    // is then a filled rectangle, whatever the operation.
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

// A window over the whole screen, half of it below another one.
TEST_F(Effects, LeaveCoveredPartsOfAWindowAlone) {
    const Size screen{GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    Picture from(screen), seen(screen);
    from.paint(RGB(255, 0, 0), RGB(0, 0, 255));
    const Window window =
        CreateWindow("STATIC", "", WS_POPUP | WS_VISIBLE, 0, 0, screen.width, screen.height, {}, {}, {});
    // The second window is owned by the first and therefore stays above it. It covers the columns
    // from 60 on in the upper half.
    CreateWindow("STATIC", "above", WS_POPUP | WS_VISIBLE, 60, 0, screen.width / 2, screen.height / 2, window,
                 {}, {});
    const DeviceContext context = GetDC(window), all = GetDC({});
    // Wipes the window white first, so that nothing left by the previous effect can pass for a
    // right result. The result is read from the context of the whole screen, which includes the
    // window above.
    const auto show = [&](Effect effect) {
        PatBlt(context, 0, 0, screen.width, screen.height, WHITENESS);
        ZORVQVNFXBITBLT({context, {}, screen, from.context, {}, SRCCOPY}, effect);
        BitBlt(seen.context, 0, 0, screen.width, screen.height, all, 0, 0, SRCCOPY);
        return seen.pixels();
    };
    // Without an effect the blit is a plain copy, and that is the measure for the others.
    const auto expected = show({});
    for (const uint8_t type : types)
        for (const bool isOutward : {false, true}) {
            const Effect effect = ZORVQVNFXCREATEINFO();
            EffectInfo &info = *infoOf(effect);
            info.type = type, info.isOutward = isOutward, info.speed = effectSpeed::fast;
            EXPECT_EQ(show(effect) == expected, true) << int{type};
            ZORVQVNFXDESTROYINFO(effect);
        }
}

// Whatever the end looks like, an effect is what lies between.
TEST_F(Effects, ShowHalfOfThePictureInHalfOfTheTime) {
    // White comes over black, so the share of bytes that are 255 tells how much of the new picture
    // is shown.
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
            // Takes the first step from 900 ms on as the middle and the first from 1700 ms on as
            // late; later steps of the same span are passed over. If no step falls into a span,
            // its value stays 0 and the check below fails.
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
        // If the fourth byte of the pixels stays 0, an entirely white picture counts as 0.75,
        // which is still above this limit.
        EXPECT_GT(late, 0.7) << int{type};
        EXPECT_NEAR(static_cast<double>(ticksNow() - start), 1900, 700) << int{type};
    }
}

TEST_F(Effects, PlayOnATimerUntilSomebodyEndsThem) {
    constexpr Size size{100, 100};
    Picture from(size), to(size);
    PatBlt(from.context, 0, 0, 100, 100, WHITENESS);
    std::vector<int> news;
    const auto listen = [&](uint16_t code, Effect about) {
        // News of drawn steps is left out, as it comes again and again. The record is destroyed
        // from within its own callback, which the player has to bear.
        if (code != effectNews::drawn) news.push_back(code);
        if (code == effectNews::finished) ZORVQVNFXDESTROYINFO(about);
    };
    const Effect first = startOnTimer(from, to, size, listen), second = startOnTimer(from, to, size, listen);
    run(1000);
    // The wipe starts at the right edge: column 99 is reached after 1000 ms, column 0 is not.
    EXPECT_NE(GetPixel(to.context, 99, 50), RGB(0, 0, 0));
    EXPECT_EQ(GetPixel(to.context, 0, 50), RGB(0, 0, 0));
    EXPECT_TRUE(setPaused(first, true));
    ZORVQVNFXDESTROYINFO(second);
    run(2000);
    // Neither the paused effect nor the destroyed one may report an end, though both would be over
    // by now.
    EXPECT_EQ(news, (std::vector<int>{effectNews::started, effectNews::started}));
    setPaused(first, false);
    // Time goes on during a pause. 3000 ms have passed for an effect of about 1900, so 100 more
    // are enough to finish it.
    run(100);
    EXPECT_EQ(news.back(), effectNews::finished);
    EXPECT_EQ(GetPixel(to.context, 0, 50), RGB(255, 255, 255));
    EXPECT_EQ(infoOf(first), nullptr);
}

// One of them ends in the middle, another one destroys its record when it hears of a step.
TEST_F(Effects, PlayInSeveralProgramsAtOnce) {
    constexpr Size size{100, 100};
    Picture from(size), ended(size), destroyed(size), whole(size);
    PatBlt(from.context, 0, 0, 100, 100, WHITENESS);
    const auto shown = [](const Picture &picture) { // columns, from the right
        int columns = 0;
        while (columns < 100 && GetPixel(picture.context, 99 - columns, 50) == RGB(255, 255, 255)) ++columns;
        return columns;
    };
    int steps = 0;
    // This task ends after 500 ms with its effect unfinished. About a quarter of the columns is
    // shown by then and has to stay as it is.
    const Task first = startTask("ends", [&] {
        startOnTimer(from, ended, size, [](uint16_t, Effect) {});
        run(500);
        return 0;
    });
    // The task runs on for longer than the checks below take, so it is the destroyed record that
    // stops this effect, not the end of the task. Ten steps of about 5 columns make the 50
    // expected.
    startTask("destroys", [&] {
        startOnTimer(from, destroyed, size, [&](uint16_t news, Effect about) {
            if (news == effectNews::drawn && ++steps == 10) ZORVQVNFXDESTROYINFO(about);
        });
        run(5000);
        return 0;
    });
    bool isOver = false;
    startOnTimer(from, whole, size, [&](uint16_t news, Effect) { isOver |= news == effectNews::finished; });
    run(1000);
    EXPECT_FALSE(IsTask(first));
    EXPECT_NEAR(shown(ended), 25, 6);
    EXPECT_NEAR(shown(destroyed), 50, 6);
    EXPECT_NEAR(shown(whole), 50, 6);
    run(1000);
    EXPECT_TRUE(isOver);
    EXPECT_EQ(shown(whole), 100);
    EXPECT_EQ(steps, 10);
    // Neither may have been completed by the final copy. The limits above allow 31 + 56 = 87 at
    // most, while a completed picture alone would give 100.
    EXPECT_LT(shown(ended) + shown(destroyed), 90);
}

TEST_F(Effects, AreNamedInWords) {
    // A style counts only after the type, so "top zoom" keeps the style that "zoom" has by itself.
    // A duration that is too large is cut to 3,600,000 ms. A bad number leaves type none, an
    // unknown word keeps the type; both give error 5 and still a record.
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
        // Not set here, so the parser has to write it on success too.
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
    // Whatever a script says is understood, or passed over.
    constexpr std::string_view parts[] = {"wipe",        "ZOOM",   "none", "speed", "color", "255",  "-1",
                                          "99999999999", "left",   "out",  ",",     "\t",    "\xFF", "",
                                          "0x",          "notify", "in",   "yield", "wait",  "1e9",  "\n"};
    // The fixed seed gives the same texts in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int i = 0; i < 20'000; ++i) {
        std::string words;
        for (auto left = random() % 8; left > 0; --left) {
            words += parts[random() % std::size(parts)];
            // One part in four gets no space after it, which also makes words such as "wipe255".
            if (random() % 4) words += ' ';
        }
        const Effect effect = ZORVQVNFXPARSESTRING(words);
        if (const EffectInfo *const info = infoOf(effect)) {
            ASSERT_LE(info->duration, 3'600'000u) << words;
        }
        ZORVQVNFXDESTROYINFO(effect);
    }

    uint16_t error;
    // No effect is a valid wish: there is no record, but no error either. This differs from "wipe
    // speed -1" above, which has a record.
    EXPECT_FALSE(ZORVQVNFXPARSESTRING("none slow", &error));
    EXPECT_EQ(error, 0);
    EXPECT_EQ(infoOf(ZORVQVNFXPARSESTRING("wipe color 255 0 0"))->colour, RGB(255, 0, 0));
    EXPECT_FALSE(infoOf(ZORVQVNFXPARSESTRING("wipe color 1000 0 0"))->colour);
}

} // namespace
} // namespace support
