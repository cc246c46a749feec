#include "engine/text/runs.h"
#include "engine/text/text_test_fixture.h"

#include <random>

namespace engine {
namespace {

class Layout : public TextTest {};

// The lines of a text, as "from-to width" with marks: p ends a paragraph, t has a tab, ~.
std::string linesOf(const Text &text) {
    std::string all;
    for (const Line &line : text.lines().all) {
        const std::string_view on = text.characters().substr(static_cast<size_t>(line.start),
                                                             static_cast<size_t>(line.end - line.start));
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
        {"one\r\ntwo", "one<>|two|", 8, 0},
        {"one\r\n", "one<>||", 8, 0},
        {"one\ntwo\n", "one>/two>/|", 8, 0},
        {"one\rtwo", "one<two|", 8, 0},
        {"one\r\n\r\ntwo", "one<>|<>|two|", 8, 0},
        {"twelve bytes\r\nof it", "twelve b|of it|", 8, textFlag::noWrap},
        {"two\nhalves\r\nof it", "two>/halves<>|of it|", 8, textFlag::noWrap},
        {"one two three\r\nfour", "one two |", 8, textFlag::singleLine},
    };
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

// Whatever is changed, the lines are those that a fresh layout gives.
TEST_F(Layout, FollowsChanges) {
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
            text.lines();
            for (unsigned changes = random() % 3; changes < 3; ++changes) {
                const int from = static_cast<int>(random() % (text.length() + 1u));
                const int to = std::min(from + static_cast<int>(random() % 20), text.length());
                static constexpr const char *pieces[] = {
                    "a", "word", " ", "\r\n", "\n", "-", "incomprehensible ", "\t", "\r", "a few words more"};
                if (random() % 3)
                    ASSERT_TRUE(text.insert(from, pieces[random() % std::size(pieces)], plain()));
                else if (random() % 2)
                    text.erase({from, to});
                else if (RunList runs(text); true) {
                    for (data::StyleRun &run : runs.range({from, to}))
                        run.format = random() % 2 ? raised : plainFormat;
                    ASSERT_TRUE(runs.store());
                }
            }
            const std::vector<Line> followed = text.lines().all;
            text.layOutAgain();
            const std::vector<Line> &fresh = text.lines().all;
            ASSERT_EQ(followed.size(), fresh.size()) << "round " << round << ": " << text.characters();
            for (size_t i = 0; i < fresh.size(); ++i)
                ASSERT_TRUE(followed[i] == fresh[i]) << "round " << round << ", line " << i;
            if (text.length() > 400) text.erase({0, text.length()});
        }
    }
}

} // namespace
} // namespace engine
