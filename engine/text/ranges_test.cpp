/*
 * Tests for parts of a text, the looks of ranges and the indents, on a field from the shared
 * fixture. Each test writes its own text and compares positions, lengths or looks with numbers
 * that can be counted in that text. Sizes are given in characters and lines of the fixture's font,
 * so wrapping is predictable.
 */
#include "engine/text/ranges.h"

#include "engine/text/looks.h"
#include "engine/text/paragraphs.h"
#include "engine/text/text_test_fixture.h"
#include "engine/values/lists.h"

namespace engine {
namespace {

class Ranges : public TextTest {
protected:
    void write(Text &text, std::string_view characters) {
        // The old text goes first and the new one is inserted plain, so no look from an earlier
        // `write` remains.
        text.erase({0, text.length()});
        ASSERT_TRUE(text.insert(0, characters, plain()));
    }
};

TEST_F(Ranges, ReplaceKeepsTheLook) {
    Text text(call, *field);
    write(text, "abcd");
    const FontChange bold{.what = FontChange::style, .font = {.style = fontStyle::bold}};
    ASSERT_TRUE(TextRangeSetFormat(text, {1, 3}, bold));
    // Shows the text and below each character, after a blank, B for bold or a dot, so one string
    // checks both characters and looks.
    const auto styles = [&] {
        std::string marks;
        for (int i = 0; i < text.length(); ++i)
            marks += TextMergeFormats(text, {i, i + 1}).font.style & fontStyle::bold ? 'B' : '.';
        return std::string(text.characters()) + " " + marks;
    };
    EXPECT_EQ(styles(), "abcd .BB.");
    ASSERT_TRUE(TextReplaceRange(text, {1, 3}, "xyz"));
    EXPECT_EQ(styles(), "axyzd .BBB.");
    ASSERT_TRUE(TextReplaceRange(text, {1, 1}, "-"));
    EXPECT_EQ(styles(), "a-xyzd ..BBB.") << "as the character before";
    // The end is cut from 99 to 6. The new character looks like the first one replaced, which is
    // not bold.
    ASSERT_TRUE(TextReplaceRange(text, {0, 99}, "q"));
    EXPECT_EQ(styles(), "q .");
}

TEST_F(Ranges, CommonLook) {
    Text text(call, *field);
    write(text, "abcd");
    FontDescription arial{};
    arial.face = "Arial";
    arial.height = -240;
    arial.style = fontStyle::bold | fontStyle::underline;
    // `what` is left at its default, so face, size and style are all set.
    ASSERT_TRUE(TextRangeSetFormat(text, {0, 2}, {.font = arial}));
    arial.style = fontStyle::italic | fontStyle::underline;
    ASSERT_TRUE(TextRangeSetFormat(text, {2, 4}, {.font = arial}));
    const CommonFont common = TextMergeFormats(text, {0, 4});
    // Face and height agree in both halves, so the style alone is mixed, and underline is what
    // they share.
    EXPECT_EQ(common.mixed, FontChange::style);
    EXPECT_EQ(common.font.height, -240);
    EXPECT_EQ(common.font.style, fontStyle::underline);
    ASSERT_TRUE(TextSetRangeColor(text, {1, 2}, 0x123456));
    EXPECT_EQ(TextRangeColor(text, {1, 4}), 0x123456u);
    // These letters have a font of their own but no colour, so the answer is the field's stroke
    // colour.
    EXPECT_EQ(TextRangeColor(text, {2, 4}), 0u);
}

TEST_F(Ranges, LinesOfText) {
    // With room for six characters the text takes six lines: "one ", "two", "three", an empty one,
    // "five" and "six". They start at 0, 4, 9, 16, 18 and 24, and the whole length is 27.
    setSize(6, 3);
    Text text(call, *field);
    write(text, "one two\r\nthree\r\n\r\nfive\r\nsix");
    EXPECT_EQ(TextLineNumberOf(text, 8), 1);
    EXPECT_EQ(TextLineNumberOf(text, 9), 2);
    const auto at = [&](int column, int row) {
        const TextLineNumber found = TextLineAtPoint(text, {column * character, row * line + 1});
        return std::pair(found.number, found.length);
    };
    EXPECT_EQ(at(1, 1), std::pair(1, 7)) << "two lines of the field, one of the text";
    EXPECT_EQ(at(5, 2), std::pair(2, 5));
    EXPECT_EQ(at(1, 9), std::pair(-1, 0));
    // Three lines fit, so the fourth, which starts at 16, is the first to overflow: 27 - 16 = 11.
    EXPECT_EQ(TextOverflowLength(text), 11);
    // The second and third lines include their breaks: 3 + 2 and 5 + 2.
    EXPECT_EQ(shown(TextVisibleLineLengths(text)), "4,5,7");
    // From the fourth line on, the remaining three fit exactly. What is hidden above does not
    // count as overflow.
    field->topLine = 3;
    EXPECT_EQ(TextFirstVisiblePosition(text), 16);
    EXPECT_EQ(TextOverflowLength(text), 0);

    write(text, "one,two,three");
    TextChunkRemove(text, {8, 13}, ChunkType::item);
    EXPECT_EQ(text.characters(), "one,two");
    // The first item has no comma before it, so the one behind it goes.
    TextChunkRemove(text, {0, 3}, ChunkType::item);
    EXPECT_EQ(text.characters(), "two");
}

TEST_F(Ranges, ALineHigherThanItsFieldOverflows) {
    field->bounds.bottom = line - 1;
    Text text(call, *field);
    write(text, "one\r\ntwo");
    EXPECT_EQ(TextOverflowLength(text), text.length());
    EXPECT_EQ(shown(TextVisibleLineLengths(text)), "");
}

TEST_F(Ranges, Indents) {
    ParagraphLook look{.firstIndent = 100};
    EXPECT_EQ(shown(IndentsToValue(call, look)), "100,0,0");
    const auto list = [&](std::initializer_list<int> numbers) {
        const Value made = VALUENEWSTACK(call);
        for (const int number : numbers) appendBelow(call, made, Value::integer(number));
        return made;
    };
    // The order is first, left, right, so 30 must arrive in `rightIndent`.
    EXPECT_TRUE(IndentsFromValue(call, look, list({10, 20, 30})));
    EXPECT_EQ(look.firstIndent, 10);
    EXPECT_EQ(look.rightIndent, 30);
    EXPECT_FALSE(IndentsFromValue(call, look, list({10, 20})));
    // The first 11 characters hold the number of the error; the wording behind it is not compared.
    EXPECT_EQ(shown(noValue).substr(0, 11), "error 8047:");
}

} // namespace
} // namespace engine
