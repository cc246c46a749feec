/*
 * Checks the layout from outside: a text goes into the fixture's field, and the lines, places and
 * heights that come out are compared with values written out by hand or with a second layout made
 * from nothing. The tests with fixed values share one field for their cases, so each case writes
 * its settings there, builds a `Text` on it, empties that and only then inserts its characters.
 * The random test at the end lets its text grow from round to round instead and needs no expected
 * values.
 */
#include "engine/text/runs.h"
#include "engine/text/text_test_fixture.h"
#include "engine/text/walk.h"

#include <random>

namespace engine {
namespace {

class Layout : public TextTest {};

// The lines of a text, each ended by "|" with its paragraph or else by "/".
std::string linesOf(const Text &text) {
    // Characters that lie in no line are missing from the result, so a text that has been cut off
    // shows: "twelve bytes" without wrapping in eight columns gives `twelve b|`.
    std::string all;
    for (const Line &line : text.lines().all) {
        const std::string_view on = text.characters().substr(static_cast<size_t>(line.start),
                                                             static_cast<size_t>(line.end - line.start));
        // A lone `\r` breaks nothing and shows as `<` in the middle of its line, as in `one<two|`.
        for (const char c : on) all += c == '\r' ? '<' : c == '\n' ? '>' : c == '\t' ? '_' : c;
        all += line.endsParagraph ? "|" : "/";
    }
    return all;
}

TEST_F(Layout, BreaksLines) {
    static constexpr struct {
        const char *text, *lines;
        int columns;
        uint8_t flags;
    } cases[] = {
        {"", "|", 10, 0},
        {"one", "one|", 10, 0},
        {"one two three", "one two /three|", 8, 0},
        {"one two three", "one /two /three|", 7, 0}, // the blank behind a word goes with it
        {"one two three", "one two |", 8, textFlag::noWrap},
        {"over-long", "over-/long|", 8, 0},
        {"a~b c", "a~b /c|", 4, 0},
        {"incomprehensible", "incompre/hensible|", 8, 0},
        // What ends a line that is just full belongs to it.
        {"12345678\r\ntwo", "12345678<>|two|", 8, 0},
        {"12345678\ntwo", "12345678>/two|", 8, 0},
        {"12345678\ntwo", "12345678>/two|", 8, textFlag::noWrap},
        {"12345678  two", "12345678  /two|", 8, 0},
        {"123456789  \r\n", "12345678/9  <>||", 8, 0},
        {"12345678 ", "12345678 |", 8, 0},
        {"1234567  12345678", "1234567  /12345678|", 8, 0},
        {"a      12 3", "a      /12 3|", 4, 0},
        {"one\r\ntwo", "one<>|two|", 8, 0},
        {"one\r\n", "one<>||", 8, 0},
        {"one\ntwo\n", "one>/two>/|", 8, 0},
        {"one\rtwo", "one<two|", 8, 0},
        {"one\r\n\r\ntwo", "one<>|<>|two|", 8, 0},
        {"twelve bytes\r\nof it", "twelve b|of it|", 8, textFlag::noWrap},
        {"two\nhalves\r\nof it", "two>/halves<>|of it|", 8, textFlag::noWrap},
        {"one two three\r\nfour", "one two |", 8, textFlag::singleLine},
    };
    // The flags must be in the field before the `Text` is made, and erasing takes away what the
    // case before has left.
    for (const auto &each : cases) {
        SCOPED_TRACE(each.text);
        setSize(each.columns, 10);
        field->textFlags = each.flags;
        Text text(call, *field);
        text.erase({0, text.length()});
        ASSERT_TRUE(text.insert(0, each.text, plain()));
        EXPECT_EQ(linesOf(text), each.lines);
    }
}

// Where each character of the first line begins, in page units. The field is 1,248 wide.
TEST_F(Layout, PlacesCharacters) {
    using namespace textAlignment;
    constexpr uint8_t aligned = textAlignment::left;
    // A character is 120 wide here, so the places can be reckoned. "ab " at the right with an
    // indent of 100 begins at 1248 - 100 - 240 = 908, its blank left out. The justified line
    // shares 391 among its blanks as 130, 130 and 131, so its last word ends at 1231, where the
    // indent begins.
    const struct {
        const char *text;
        uint8_t alignment;
        int16_t firstIndent, rightIndent, tabSpacing;
        uint8_t flags;
        std::vector<int> places;
    } cases[] = {
        {"ab", aligned, 0, 0, 0, 0, {0, 120}},
        {"ab", right, 0, 0, 0, 0, {1008, 1128}},
        {"ab ", right, 0, 100, 0, 0, {908, 1028, 1148}}, // blanks at the end don't count
        {"abc", center, 0, 0, 0, 0, {444, 564, 684}},
        {"a\tb", aligned, 0, 0, 720, 0, {0, 120, 720}},
        {"a\tb", aligned, 100, 0, 720, 0, {100, 220, 720}},
        {"abcdef\tb", aligned, 0, 0, 720, 0, {0, 120, 240, 360, 480, 600, 720}}, // up to the edge
        {"\t12.5", aligned, 0, 0, 900, textFlag::decimalTabs, {0, 660, 780, 900, 1020}},
        {"\t12.5", center, 0, 0, 300, 0, {309, 459, 579, 699, 819}}, // half a tab, wherever it stands
        {"a b c d abcdef", justify, 0, 17, 0, 0, {0, 120, 370, 490, 740, 860, 1111, 1231}}, // 391 for 3
                                                                                            // blanks
        {"a b", justify, 0, 0, 0, 0, {0, 120, 240}},
    };
    setSize(10, 10);
    for (const auto &each : cases) {
        SCOPED_TRACE(each.text);
        field->alignment = each.alignment;
        field->firstIndent = each.firstIndent;
        field->rightIndent = each.rightIndent;
        field->tabSpacing = each.tabSpacing;
        field->textFlags = each.flags;
        Text text(call, *field);
        // Indents, tabs and alignment went straight into the field, so lines made with the values
        // of the case before have to be dropped.
        text.layOutAgain();
        text.erase({0, text.length()});
        ASSERT_TRUE(text.insert(0, each.text, plain()));
        std::vector<int> places;
        for (TextWalk walk(text, 0); walk.next();) places.push_back(walk.x);
        EXPECT_EQ(places, each.places);
        // The way back: where a character begins must lead to its own position and from there to
        // the same place again, tabs and widened blanks included.
        for (const int x : places) EXPECT_EQ(PositionToX(text, 0, LinePositionAtX(text, 0, x)), x);
    }
}

TEST_F(Layout, HeightsOfLines) {
    // The line holds an "a" in the default format and a "b" in the one being tried, so the result
    // is the height that both together need.
    const auto heights = [&](uint8_t spacing, uint8_t style, int16_t size = -200) {
        field->spacing = spacing;
        Text text(call, *field);
        text.layOutAgain();
        text.erase({0, text.length()});
        FontDescription font = FormatDescribe(*book().record, field->defaultFormat);
        font.style = style;
        font.height = size;
        const uint16_t format = FormatFindOrAdd(call, *book().record, font);
        EXPECT_TRUE(text.insert(0, "a", plain()));
        EXPECT_TRUE(text.insert(1, "b", {0, format, {}, 0, 0}));
        const Line &first = text.lines().all[0];
        // The division rounds down, so differences of less than 15 units can go unnoticed.
        return std::pair(first.ascent / 15, first.descent / 15);
    };
    EXPECT_EQ(heights(0, 0), std::pair(13, 3));
    EXPECT_EQ(heights(1, 0), std::pair(19, 4)) << "one and a half";
    EXPECT_EQ(heights(2, 0), std::pair(26, 6));
    EXPECT_EQ(heights(0, fontStyle::subscript), std::pair(26, 6));
    EXPECT_EQ(heights(0, fontStyle::superscript), std::pair(26, 6));
    EXPECT_EQ(heights(0, 0, -400), std::pair(27, 3));
}

// Whatever is changed, the lines are those that a fresh layout gives.
TEST_F(Layout, FollowsChanges) {
    // A fixed seed gives the same changes on every run, so a failing round can be repeated.
    std::mt19937 random(7);
    setSize(12, 10);
    field->firstIndent = 2 * character;
    FontDescription large = FormatDescribe(*book().record, field->defaultFormat);
    large.style = fontStyle::superscript;
    const uint16_t raised = FormatFindOrAdd(call, *book().record, large);
    for (const uint8_t flags : {uint8_t{0}, textFlag::noWrap, textFlag::singleLine}) {
        field->textFlags = flags;
        field->layoutFlags |= layoutFlag::layoutWanted;
        for (int round = 0; round < 3000; ++round) {
            Text text(call, *field);
            // Lays out before anything is changed, so that the changes meet lines that exist and
            // have to be followed.
            text.lines();
            // Counts from 0, 1 or 2 up to 3, which makes one to three changes before the lines are
            // asked for again; several stale ranges thus come together.
            for (unsigned changes = random() % 3; changes < 3; ++changes) {
                // Adding 1 lets a change land behind the last character and keeps the divisor from
                // being zero when the text is empty.
                const int from = static_cast<int>(random() % (text.length() + 1u));
                const int to = std::min(from + static_cast<int>(random() % 20), text.length());
                // `\r` and `\n` also come singly, so an insertion can join two characters into one
                // line break or split a pair.
                static constexpr const char *pieces[] = {
                    "a", "word", " ", "\r\n", "\n", "-", "incomprehensible ", "\t", "\r", "a few words more"};
                if (random() % 3)
                    ASSERT_TRUE(text.insert(from, pieces[random() % std::size(pieces)], plain()));
                else if (random() % 2)
                    text.erase({from, to});
                else if (RunList runs(text); true) {
                    // Each run in the range is raised or made plain by chance, which changes
                    // heights without changing a character. The runs are a working copy until
                    // `store` puts them back.
                    for (data::StyleRun &run : runs.range({from, to}))
                        run.format = random() % 2 ? raised : plainFormat;
                    ASSERT_TRUE(runs.store());
                }
            }
            // This has to be a copy: `layOutAgain` clears the vector that `lines` hands out.
            const std::vector<Line> followed = text.lines().all;
            text.layOutAgain();
            const std::vector<Line> &fresh = text.lines().all;
            // Equal counts come first, since the loop below uses one index for both.
            ASSERT_EQ(followed.size(), fresh.size()) << "round " << round << ": " << text.characters();
            for (size_t i = 0; i < fresh.size(); ++i)
                ASSERT_TRUE(followed[i] == fresh[i]) << "round " << round << ", line " << i;
            // Two changes in three insert and only one in six erases, so the text would otherwise
            // tend to grow from round to round.
            if (text.length() > 400) text.erase({0, text.length()});
        }
    }
}

} // namespace
} // namespace engine
