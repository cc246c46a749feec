/*
 * Checks that mending only the reported damage gives the same pixels as painting everything.
 * Random keys, scrolling, styles and sizes change a field; after each round a long-lived picture
 * follows what TakeDamage reports, while a second one is painted from nothing, and their bits are
 * compared. Both come from the same simple painter, so a difference means that a change was not
 * reported or that a shortcut was claimed wrongly. Damage is emptied when it is taken, so the
 * mended picture must follow once in each round.
 */
#include "engine/text/damage.h"

#include "engine/text/keys.h"
#include "engine/text/looks.h"
#include "engine/text/scrolling.h"
#include "engine/text/text_focus.h"
#include "engine/text/text_test_fixture.h"
#include "engine/text/walk.h"
#include "platform/bitmaps.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/input.h"

#include <random>

namespace engine {
namespace {

using namespace platform;
using platform::Rect;

constexpr int pixel = 15; // page units

// A field that is painted in the plainest way.
class Picture {
public:
    explicit Picture(Size size) : size_(size), context_(CreateCompatibleDC()) {
        // A new memory context holds a monochrome bitmap. One made compatible with it would have a
        // single bit for each pixel, so the display is asked instead.
        const DeviceContext screen = CreateDC("DISPLAY");
        bitmap_ = CreateCompatibleBitmap(screen, size.width, size.height);
        DeleteDC(screen);
        SelectObject(context_, bitmap_);
        SetBkMode(context_, TRANSPARENT);
    }
    ~Picture() {
        // The context goes first, because a bitmap cannot be deleted while it is selected into
        // one.
        DeleteDC(context_);
        DeleteObject(bitmap_);
    }

    // Goes through the text from the first visible line and lets the clip decide which pixels
    // change. So the same code paints a whole picture and mends a small part of one.
    void paint(const Text &text, Rect clip) {
        SaveDC(context_);
        clip = {clip.left / pixel, clip.top / pixel, clip.right / pixel, clip.bottom / pixel};
        IntersectClipRect(context_, clip.left, clip.top, clip.right, clip.bottom);
        PatBlt(context_, 0, 0, size_.width, size_.height, WHITENESS);
        for (int line = FirstVisibleLine(text); line < LineCount(text); ++line)
            for (const TextPiece &piece : TextPieces(text, line)) {
                const int baseline = LineTop(text, line) + LineAt(text, line).ascent;
                SelectObject(context_, piece.font->font);
                TextOut(context_, piece.x / pixel,
                        (baseline - piece.font->ascent + piece.font->shift) / pixel,
                        text.characters().substr(static_cast<size_t>(piece.from),
                                                 static_cast<size_t>(piece.to - piece.from)));
            }
        // Comes after the words, on ground that was just cleared inside of the clip, so each pixel
        // is inverted from a known state.
        invert(text, text.edit()->selection());
        RestoreDC(context_, -1);
    }
    void invert(const Text &text, TextRange range) {
        for (int line = FirstVisibleLine(text); line < LineCount(text); ++line) {
            // Cuts the range to this line: of 3 to 12, a line that holds 5 to 9 inverts 5 to 9. A
            // line that ends before 3 gets a range that runs backwards and is passed over.
            const TextRange part{std::max(range.from, LineAt(text, line).start),
                                 std::min(range.to, LineAt(text, line).end)};
            if (part.from >= part.to) continue;
            Rect box = LinesRect(text, line, line);
            box.left = std::max(box.left, PositionToX(text, line, part.from));
            box.right = std::min(box.right, SelectionRight(text, line, part.to));
            if (box.left >= box.right) continue;
            InvertRect(context_, {box.left / pixel, box.top / pixel, box.right / pixel, box.bottom / pixel});
        }
    }

    // Shows what has changed, with as little as the damage asks for.
    void follow(const Text &text) {
        const TextDamage damage = TakeDamage(text);
        const int scrolled = damage.scrolledBy / pixel;
        switch (damage.shortcut) {
        case TextDamage::Shortcut::none: return paint(text, damage.area);
        // With 2 to 5 selected before and 2 to 8 now, 2 to 5 flips twice and only 5 to 8 turns
        // over.
        case TextDamage::Shortcut::selection:
            // Inverted twice is as before.
            invert(text, damage.selectionBefore);
            return invert(text, text.edit()->selection());
        case TextDamage::Shortcut::scroll:
            // Becomes the strip that scrolling uncovers. For `scrolledBy` 240 and a bottom of 1500
            // the pixels move up by 16 and 1260 to 1500 is painted; for -240 and a top of 0 it is
            // 0 to 240.
            Rect came = text.area();
            const Rect area{0, 0, came.right / pixel, came.bottom / pixel};
            ScrollDC(context_, 0, -scrolled, &area, &area, {}, nullptr);
            (scrolled > 0 ? came.top : came.bottom) =
                scrolled > 0 ? came.bottom - damage.scrolledBy : came.top - damage.scrolledBy;
            return paint(text, came);
        }
    }

    std::vector<std::byte> pixels() const {
        std::vector<std::byte> bits(static_cast<size_t>(size_.width * size_.height * 4));
        GetBitmapBits(bitmap_, bits);
        return bits;
    }

private:
    Size size_;
    DeviceContext context_;
    Bitmap bitmap_;
};

class Damage : public TextTest {
protected:
    // Picture uses text.edit() without asking whether there is one, so the field has the focus
    // before the first paint.
    Damage() {
        EXPECT_TRUE(CdbEnterClient(call, client, ClientKind::any));
        TextFocusGained(call, *field);
    }
};

// Whatever happens, the damage shows it: a picture that is only mended is always as one that is painted anew.
TEST_F(Damage, CoversWhatHasChanged) {
    // The seed is fixed, so a round that fails comes back in the next run.
    std::mt19937 random(3);
    setSize(14, 6);
    field->bounds.bottom = 6 * line + 7 * pixel;
    const Size size{15 * 8, 7 * 16};
    constexpr uint8_t sideways = 4; // beside the alignments: one line that moves
    for (const uint8_t alignment : {textAlignment::left, textAlignment::right, textAlignment::center,
                                    textAlignment::justify, sideways}) {
        Picture mended(size);
        {
            Text text(call, *field);
            // 4 % 4 is 0, so the sideways pass has alignment 0; values below 4 stay as they are.
            field->alignment = alignment % sideways;
            field->textFlags = alignment == sideways ? textFlag::singleLine : uint8_t{0};
            field->layoutFlags = alignment == sideways ? layoutFlag::scrollsSideways : uint8_t{0};
            text.layOutAgain();
            mended.paint(text, text.area());
            // Everything shows by now. Damage left over from the new layout could keep the first
            // round from having a shortcut.
            TakeDamage(text);
        }
        int shortcuts = 0;
        for (int round = 0; round < 1500; ++round) {
            Text text(call, *field);
            const auto one = [&] {
                static constexpr uint16_t keys[] = {VK_LEFT, VK_RIGHT, VK_UP,    VK_DOWN, VK_HOME,  VK_END,
                                                    VK_BACK, VK_BACK,  VK_PRIOR, VK_NEXT, VK_DELETE};
                static constexpr char letters[] = "abcdefgh  ,-\r\t";
                const uint16_t flags = random() % 3 ? 0 : keyFlag::shift;
                switch (random() % 8) {
                case 0:
                case 1:
                case 2: return TextKeyDown(text, keys[random() % std::size(keys)], flags);
                case 3: return static_cast<void>(random() % 2 ? ScrollLineDown(text) : ScrollLineUp(text));
                case 4: return static_cast<void>(TextSetStyle(text, 1 + random() % 8, random() % 2));
                case 5: {
                    // The last two make lines of one height, but with other baselines.
                    static constexpr int16_t heights[] = {-200, -200, -400, -440};
                    const FontDescription font{.height = heights[random() % std::size(heights)]};
                    return static_cast<void>(TextSetFormat(text, {FontChange::size, font}));
                }
                default: return TextTypeKey(text, static_cast<unsigned char>(letters[random() % 14]), 0);
                }
            };
            // Starts at 0 or 1, which makes two changes or one. Two test how damage adds up before
            // it is taken.
            for (unsigned count = random() % 2; count < 2; ++count) one();
            // Must be read before follow(), which takes the damage away.
            shortcuts += text.lines().damage.shortcut != TextDamage::Shortcut::none;
            const std::string what = std::to_string(round) + ": " + std::string(text.characters());
            mended.follow(text);
            Picture fresh(size);
            fresh.paint(text, text.area());
            ASSERT_TRUE(mended.pixels() == fresh.pixels()) << what;
            // The damage of this is left for the next round, where it mixes with that round's own
            // changes.
            if (text.length() > 300) text.erase({0, text.length()});
        }
        // Damage that asked for full painting each time would pass the comparison too, so each
        // pass must also have met some shortcuts.
        EXPECT_GT(shortcuts, 20);
    }
}

} // namespace
} // namespace engine
