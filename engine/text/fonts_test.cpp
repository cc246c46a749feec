/*
 * Tests the font table with descriptions added to a book: equal ones share one counted entry,
 * heights are rounded to whole points before they become pixels, and widths follow the resolution
 * of the book. The tests name a font by the number that FontTableAdd returns and read its entry
 * through FontEntry. Two uses of one entry need two unlocks before its number stops being good.
 */
#include "engine/text/fonts.h"

#include "engine/text/text_test_fixture.h"
#include "platform/fonts.h"

namespace engine {
namespace {

class Fonts : public TextTest {
protected:
    static FontDescription font(std::string_view face, int height, uint8_t style = 0) {
        FontDescription font{};
        font.face = face;
        font.height = static_cast<int16_t>(height);
        font.style = style;
        return font;
    }
    uint16_t add(const FontDescription &description) { return FontTableAdd(*book().record, description); }
};

TEST_F(Fonts, EqualOnesAreOne) {
    const uint16_t arial = add(font("Arial", -240)), again = add(font("arial", -240, fontStyle::scalable));
    EXPECT_EQ(arial, again);
    EXPECT_NE(arial, add(font("Arial", -240, fontStyle::bold)));
    // The two equal adds made two uses; this takes one back, and the second unlock ends the entry,
    // so that its number leads to entry 0.
    UNLOCKFONT(arial);
    EXPECT_EQ(FontEntry(arial).uses, 1u);
    UNLOCKFONT(arial);
    EXPECT_EQ(&FontEntry(arial), &FontEntry(0)) << "a number that is no longer good still draws";
    EXPECT_TRUE(GETFONTHANDLE(arial));
}

TEST_F(Fonts, SizesAreWholePoints) {
    static constexpr struct {
        int height, pixels;
        uint8_t style;
    } cases[] = {{249, 16, 0},
                 {250, 17, 0},
                 {-250, -17, 0},
                 {-240, -8, fontStyle::subscript},
                 {-220, -8, fontStyle::subscript}, // of 15 pixels
                 {-240, -8, fontStyle::superscript}};
    // 250 twentieths of a point are 12.5 points and become 13, which makes 260 / 15 = 17 pixels;
    // 249 becomes 12 points and 16 pixels.
    for (const auto &each : cases) {
        platform::LOGFONT made;
        platform::GetObject(GETFONTHANDLE(add(font("Arial", each.height, each.style))), sizeof made, &made);
        EXPECT_EQ(made.lfHeight, each.pixels) << each.height;
    }
    // The built-in font has 13 pixels of 16; what is missing to the size comes on top of the line.
    const FontTableEntry &large = FontEntry(add(font("Arial", -400)));
    // 400 / 15 is 27 pixels after rounding, 14 more than the 13 that the font has.
    EXPECT_EQ(large.ascent, 13 * 15 + 14 * 15);
    EXPECT_EQ(large.shift, 14 * 15);
    const FontTableEntry &raised = FontEntry(add(font("Arial", -400, fontStyle::superscript)));
    EXPECT_EQ(raised.above, 2 * 13 * 15) << "letters stand on top of each other";
}

TEST_F(Fonts, WidthsAtTheResolutionOfTheBook) {
    data::Book &record = *book().record;
    // 1440 / 60 would be 24 pixels per inch; adding a font puts the value back to 0.
    record.wordWrapY = 60;
    add(font("Arial", -260));
    EXPECT_EQ(record.wordWrapY, 0) << "no device is as coarse";

    // Real letters have other widths on finer devices.
    platform::Machine machine;
    const platform::TaskHere here(machine);
    ASSERT_TRUE(CDBINIT(call));
    const Client other = CDBCREATEINSTANCE(call, {}, true, 0);
    ASSERT_TRUE(CDBFILENEW(call, other, {5000, 3000}));
    data::Book &fine = *threadOf(other)->book->record;
    const uint16_t arial = FontTableAdd(fine, font("Arial", -260));
    const FontTableEntry &entry = FontEntry(arial);
    EXPECT_EQ(entry.widths, entry.pageWidths);
    const int before = FONTCHARWIDTH(arial, 'a');
    fine.wordWrapY = 4; // 360 pixels per inch
    FontRemeasureBook(fine);
    EXPECT_EQ(FONTCHARWIDTH(arial, 'a'), before);
    EXPECT_NE(entry.widths, entry.pageWidths);
    // The letter is 0.556 of the font's height wide, here about 144.6, and 4 units are one pixel
    // at this resolution.
    EXPECT_NEAR(entry.pageWidths['a'], 0.556 * 260, 4);
}

} // namespace
} // namespace engine
