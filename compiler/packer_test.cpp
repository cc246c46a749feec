/*
 * Checks the packed form in both directions: fixed pairs pin down the exact bytes, and random
 * texts must come back unchanged. The way back runs through a helper that turns a refusal into a
 * visible string, so one comparison covers both the answer and the content. Hand-made and randomly
 * damaged bytes go to the unpacking side alone, which has to refuse the first and survive the
 * second.
 */
#include "compiler/packer.h"

#include "data/packer-words.h"
#include "data/trial-texts.h"

#include <gtest/gtest.h>

#include <random>

namespace compiler {
namespace {

// The values come as int because bytes from 0x80 up would be narrowing errors in a braced list of
// signed char. The end byte 0 is appended like any other character and counts in the size.
std::string bytes(std::initializer_list<int> values) {
    std::string result;
    for (const int value : values) result += char(value);
    return result;
}

std::string unpack(std::string_view packed) {
    std::string text;
    return unpackText(text, packed) ? text : "(refused)";
}

// A word code can also stand for the blank behind the word: to and handle become 0x80 and 0x81
// with no blank stored. 0xE2 is a line break with two blanks, and 0xFE 0xF2 is 16 + 4 blanks.
// 0xFF, a character and 4 is that character five times. In price=price the second word starts at 6
// and the first at 0, so the reference takes five characters from six back.
TEST(Packer, WritesTheStoredForm) {
    const struct {
        std::string text, packed;
    } cases[] = {
        {"", bytes({0})},
        {"to handle a\r\n  b", bytes({0x80, 0x81, 'a', 0xE2, 'b', 0})},
        {"abs(x)", bytes({0xB0, 16, '(', 'x', ')', 0})},
        {"sysBooks x", bytes({0x93, 0x6B, 'x', 0})}, // 875
        {std::string(20, ' '), bytes({0xFE, 0xF2, 0})},
        {std::string(10, ' '), bytes({0xF7, ' ', 0})}, // 0xF8 as first byte means something else
        {"a\nb\rc", bytes({'a', '\n', 'b', '\r', 'c', 0})},
        {"\xC9", bytes({0xFF, 0xC9, 0, 0})},
        {"=====", bytes({0xFF, '=', 4, 0})},
        {"===", bytes({'=', '=', '=', 0})},
        {"price=price", bytes({'p', 'r', 'i', 'c', 'e', '=', 0xC2, 3, 0})},
        {"TO To", bytes({'T', 'O', ' ', 'T', 'o', 0})},
    };
    for (const auto &[text, packed] : cases) {
        EXPECT_EQ(packText(text, false), packed) << text;
        EXPECT_EQ(unpack(packed), text);
    }
    EXPECT_EQ(packText("", true), bytes({0xF8, 0}));
    EXPECT_EQ(unpack(packText(std::string(10, ' '), true)), std::string(10, ' '));
}

TEST(Packer, GivesBackEveryText) {
    std::mt19937 random(1);
    // A limit of 0 would divide by zero. The copying case therefore asks for size() + 1, which
    // also keeps its start inside the text.
    const auto below = [&](size_t limit) { return random() % limit; };
    for (int round = 0; round < 3000; ++round) {
        std::string text;
        for (size_t i = below(60); i > 0; --i) {
            switch (below(6)) {
            case 0: text += data::packerWords[below(std::size(data::packerWords))].word; break;
            case 1: text += text.substr(below(text.size() + 1), below(30)); break;
            case 2: text += std::string(below(300), char(random())); break;
            case 3: text += "\r\n" + std::string(below(20), ' '); break;
            case 4: text += "\xC9t\xE9_" + std::to_string(below(50)); break;
            default: text += char(random()); break;
            }
        }
        const std::string packed = packText(text, round % 2);
        ASSERT_FALSE(packed.empty());
        ASSERT_EQ(unpack(packed), text);
    }
}

// Far references: a name that comes back after more than 258 bytes.
TEST(Packer, RefersToDistantWords) {
    std::string text = "aDistantName=1;", filler;
    for (int i = 0; i < 200; ++i) filler += std::to_string(i * 7919) + ",";
    text += filler + "aDistantName=2";
    const std::string packed = packText(text, false);
    // The end byte counts as well, so at least ten bytes must be saved.
    EXPECT_LT(packed.size(), text.size() - 8);
    EXPECT_EQ(unpack(packed), text);
}

TEST(Packer, RefusesWhatCannotBeExpanded) {
    const std::string cases[] = {
        "",                                         // no end
        "abc",                                      //
        bytes({0x93, 0xCF, 0}),                     // word 975
        bytes({0x9F, 0xFF, 0}),                     // word 4095
        bytes({0x90}),                              // half a code
        bytes({'a', 'b', 'c', 0xC0, 1, 0}),         // starts in front of the text
        bytes({'a', 'b', 'c', 'd', 0xC3, 0, 0}),    // reaches into itself
        bytes({'a', 'b', 'c', 'd', 0xD0, 0, 0, 0}), // distance 0
        bytes({'a', 'b', 'c', 'd', 0xD0, 9, 0, 0}),
        bytes({0xFF, 'a'}),
        bytes({0xFF, 0xC9, 0, 0xC0, 0, 0}), // refers to an operand of 0
    };
    for (const std::string &packed : cases) EXPECT_EQ(unpack(packed), "(refused)");
    std::string bomb; // 64 characters for each byte
    // Each round would unpack to 256 characters, and all 300 to 76,800.
    for (int i = 0; i < 300; ++i) bomb += bytes({0xFF, 'a', 0xFF});
    EXPECT_EQ(unpack(bomb + bytes({0})), "(refused)");
}

TEST(Packer, ReadsDamagedTextWithoutHarm) {
    std::mt19937 random(2);
    std::string script;
    for (const data::TrialText &trial : data::trialTexts) script += std::string(trial.text) + "\r\n";
    const std::string packed = packText(script, false);
    ASSERT_EQ(unpack(packed), script);
    for (int round = 0; round < 3000; ++round) {
        // At least one byte stays, so the remainder by size() below is defined.
        std::string damaged = packed.substr(0, random() % 2000 + 1);
        for (int i = 0; i < 5; ++i) damaged[random() % damaged.size()] = char(random());
        // The answer is ignored, because damaged bytes can still happen to be valid packed text.
        unpack(damaged);
    }
}

} // namespace
} // namespace compiler
