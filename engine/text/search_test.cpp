/*
 * Checks TextPattern with a table: each row makes a pattern with its options, searches its text
 * from the start and compares the range found with the two numbers of the row, the second of which
 * lies behind the last character.
 */
#include "engine/text/search.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

TEST(TextPatterns, FindWhatTheyMean) {
    constexpr TextPattern::Options plain, words{.wholeWords = true}, exact{.exactCase = true};
    const struct {
        const char *pattern, *text;
        TextPattern::Options options;
        int from, to; // -1: nothing
    } table[] = {
        {"cat", "The Cat sat", plain, 4, 7},
        {"cat", "The Cat sat", exact, -1, -1},
        {"\xE9", "caf\xC9", plain, 3, 4},
        {"cat", "concatenate cat", words, 12, 15},
        {"ann", "Anna", words, -1, -1},
        {"c?t", "a cot", plain, 2, 5},
        {"c?t", "c t cut", words, 4, 7},
        {"^p", "one\r\ntwo", plain, 3, 5},
        {"^n", "one\r\ntwo\nthree", plain, 8, 9},
        {"^t^^", "a\t^", plain, 1, 3},
        {"a*c", "abbc", plain, 0, 4},
        {"a*c", "a bc abc", plain, 5, 8},
        {"*ing", "a testing", plain, 2, 9},
        {"test*", "a testing of", plain, 2, 9},
        {"a*b*c", "axxbyyc", plain, 0, 7},
        {"t*s*g", "test sing testing", plain, 10, 17},
        {"a *x", "a a xb", plain, 2, 5},
        {"a*b c*d", "ab cab cd", plain, 4, 9},
        {"***", "anything", plain, -1, -1},
        {"longer than it", "short", plain, -1, -1},
        {"", "text", plain, -1, -1},
    };
    for (const auto &row : table) {
        // No match becomes {-1, -1}, so rows that expect nothing go through the same comparison.
        const auto found = TextPattern(row.pattern, row.options).find(row.text);
        EXPECT_EQ(found.value_or(TextRange{-1, -1}), (TextRange{row.from, row.to}))
            << row.pattern << " in " << row.text;
    }
    // The word lies from 4 to 7, so only a limit of 7 or more would let it be found.
    EXPECT_FALSE(TextPattern("end", plain).find("the end", 0, 5)) << "it lies behind the limit";
    // The letter at 1 lies before the start; of those at 3 and 5 the first one counts.
    EXPECT_EQ(TextPattern("a", plain).find("banana", 2)->from, 3);
}

} // namespace
} // namespace engine
