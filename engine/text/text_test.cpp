/*
 * Tests how a field's text is stored, with the records of a real book behind it. Random edits are
 * compared with a simple list of letters, then texts are filled up to both of their limits, and
 * last the records are spoiled by hand. Besides the characters, the tests check the use counts of
 * formats, which would show a use lost or left over after an edit.
 */
#include "engine/text/text.h"

#include "engine/text/runs.h"
#include "engine/text/text_test_fixture.h"

#include <map>
#include <random>

namespace engine {
namespace {

class TextStorage : public TextTest {
protected:
    // Each call takes a use of the format, which the expected counts must include. Heights are
    // negative: 12 points give -240.
    uint16_t format(int points, uint8_t style = 0) {
        FontDescription font{};
        font.face = "Arial";
        font.height = static_cast<int16_t>(-20 * points);
        font.style = style;
        return FormatFindOrAdd(call, *book().record, font);
    }
    uint32_t uses(uint16_t format) {
        return nearRecord(book().record.get(), Near<data::CharacterFormat>(format))->uses;
    }
};

// Each character with its look.
struct Letter {
    char character;
    uint16_t format;
    uint32_t color; // 0: that of the field
    friend bool operator==(const Letter &, const Letter &) = default;
};
// Comparing letter by letter leaves open how the text divides itself into runs.
std::vector<Letter> lettersOf(const Text &text) {
    std::vector<Letter> letters;
    for (int i = 0; i < text.length(); ++i) {
        const data::StyleRun &run = text.runs()[text.runAt(i)];
        letters.push_back({text.characters()[static_cast<size_t>(i)], run.format,
                           run.flags & runFlag::ownColor ? uint32_t{run.value} : 0});
    }
    return letters;
}

TEST_F(TextStorage, KeepsEachCharacterWithItsLook) {
    // The fixed seed makes every test run go through the same edits, so a failure can be repeated.
    std::mt19937 random(5);
    const uint16_t formats[] = {plainFormat, format(12), format(12, fontStyle::bold), format(20)};
    std::vector<Letter> model;
    for (int round = 0; round < 4000; ++round) {
        Text text(call, *field);
        // `from` may be the end of the text, which makes the edit an addition; `to` is cut off at
        // the end.
        const int from = static_cast<int>(random() % (model.size() + 1));
        const int to = std::min(from + static_cast<int>(random() % 8), text.length());
        const auto first = model.begin() + from, behind = model.begin() + to;
        const uint16_t format = formats[random() % std::size(formats)];
        const uint32_t color = random() % 3 ? 0 : 0xFF;
        if (random() % 4) {
            // Zero to five equal letters. With none, the replacement is a plain deletion, and the
            // model inserts nothing either.
            const std::string added(random() % 6, static_cast<char>('a' + random() % 26));
            const data::StyleRun style{0, format, {}, color ? runFlag::ownColor : uint8_t{0}, color};
            ASSERT_TRUE(text.replace({from, to}, added, style));
            // Only here does the model change, since `first` and `behind` are invalid afterwards.
            model.insert(model.erase(first, behind), added.size(), {added.c_str()[0], format, color});
        } else {
            // One round in four changes only the format, through a RunList; colors must stay as
            // they were.
            RunList runs(text);
            for (data::StyleRun &run : runs.range({from, to})) run.format = format;
            ASSERT_TRUE(runs.store());
            for (auto letter = first; letter != behind; ++letter) letter->format = format;
        }
        ASSERT_EQ(lettersOf(text), model) << "round " << round;
        if (model.size() > 200) {
            text.erase({0, text.length()});
            model.clear();
        }
    }

    std::map<uint16_t, uint32_t> counts;
    {
        const Text text(call, *field);
        for (const data::StyleRun &run : text.runs()) ++counts[run.format];
    }
    // One use for each run, and one taken by format() when the array was filled: a format in three
    // runs has 4. The plain format is left out, as it has no record.
    for (const uint16_t each : std::span(formats).subspan(1)) EXPECT_EQ(uses(each), counts[each] + 1);
    Text text(call, *field);
    text.erase({0, text.length()});
    // Even an empty text keeps one run.
    EXPECT_EQ(text.runs().size(), 1u);
}

TEST_F(TextStorage, RefusesWhatHasNoRoom) {
    Text text(call, *field);
    ASSERT_TRUE(text.insert(0, std::string(longestFieldText, 'a'), plain()));
    EXPECT_FALSE(text.insert(5, "b", plain()));
    EXPECT_EQ(call.status, status::textTooLong);
    // The refused letter must not have changed anything.
    EXPECT_EQ(text.characters(), std::string(longestFieldText, 'a'));

    // The page is full before its text is: characters and their look go in together, or not at all.
    text.erase({0, text.length()});
    const uint16_t large = format(20);
    data::StyleRun style = plain();
    int length = 0;
    // The format changes with each pair, so each pair needs a run of its own, and the runs use up
    // the record before the characters reach their limit.
    while (text.insert(length, "ab", style)) {
        style.format = style.format == plainFormat ? large : plainFormat;
        length += 2;
        ASSERT_LE(length, longestFieldText);
    }
    EXPECT_EQ(call.status, status::recordTooLarge);
    EXPECT_EQ(text.length(), length);
    // Every second pair is large, beginning with the second. At length 10 there are five pairs,
    // two of them large, and with the use taken by format(20) the count is 3.
    EXPECT_EQ(uses(large), static_cast<uint32_t>(length / 4) + 1);
}

// What a damaged book says about counts and places is not believed.
TEST_F(TextStorage, StandsDamage) {
    // Each kind of damage starts from a fresh text, "somebold words", whose second run is the bold
    // one. The first Text is closed before the records are spoiled, and a new one must cope with
    // them.
    const auto damage = [&](auto spoil) {
        {
            Text text(call, *field);
            text.erase({0, text.length()});
            ASSERT_TRUE(text.insert(0, "some words", plain()));
            ASSERT_TRUE(text.insert(4, "bold", {0, format(12, fontStyle::bold), {}, 0, 0}));
        }
        data::TextHeader &header = *nearRecord(field, field->text);
        spoil(*nearRecord(field, header.characters), *nearRecord(field, header.runs));
        Text text(call, *field);
        EXPECT_TRUE(text.insert(0, std::string(100, 'a'), {0, format(20), {}, 0, 0}));
        EXPECT_TRUE(text.characters().starts_with("aaaa"));
        // A hundred letters don't fit on one line of a field that is twenty characters wide.
        EXPECT_GT(text.lines().all.size(), 1u);
    };
    using Characters = data::TextChars &;
    using Runs = data::StyleRunTable &;
    damage([](Characters characters, Runs) { characters.count = 0xFFFF; });
    damage([](Characters characters, Runs) { characters.capacity = 0xFFFF; });
    damage([](Characters, Runs runs) { runs.count = runs.capacity = 0xFFFF; });
    // Far behind the fourteen characters that there are.
    damage([](Characters, Runs runs) { runs.runs(2)[1].start = 40000; });
    damage([](Characters, Runs runs) { runs.runs(2)[1].format = 77; });
    damage([](Characters, Runs runs) {
        runs.runs(2)[1].flags = runFlag::object;
        runs.runs(2)[1].value = 40001;
    });
    // Here the place of the header itself is wrong, and the text must read as empty.
    field->text = Near<data::TextHeader>(3);
    EXPECT_EQ(Text(call, *field).characters(), "");
}

} // namespace
} // namespace engine
