#include "platform/text.h"

#include <gtest/gtest.h>

namespace platform {
namespace {

TEST(Text, LettersPairAsStoredNamesNeedIt) {
    for (const auto &[upper, lower] :
         {std::pair{'A', 'a'}, {'Z', 'z'}, {'\xC9', '\xE9'}, {'\x8A', '\x9A'}, {'\x9F', '\xFF'}}) {
        EXPECT_EQ(AnsiLower(static_cast<unsigned char>(upper)), static_cast<unsigned char>(lower));
        EXPECT_EQ(AnsiUpper(static_cast<unsigned char>(lower)), static_cast<unsigned char>(upper));
    }
    // Codes without a partner. 215 and 247, × and ÷, lie 32 apart like a pair of letters but are
    // none; 142 and 158, Ž and ž, are left unpaired by the table.
    for (const unsigned char alone : {215, 223, 247, 142, 158, 181}) {
        EXPECT_EQ(AnsiLower(alone), alone);
        EXPECT_EQ(AnsiUpper(alone), alone);
    }
    EXPECT_TRUE(IsCharAlpha(223));
    EXPECT_FALSE(IsCharAlpha(181));
}

TEST(Text, ComparisonFoldsAccentedLetters) {
    EXPECT_EQ(lstrcmpi("CAF\xC9", "caf\xE9"), 0);
    EXPECT_GT(lstrcmp("\xE9", "z"), 0);
    EXPECT_LT(lstrcmpi("page", "Page 1"), 0);
}

TEST(Text, SortingPutsLettersWithAccentsBesideThoseWithout) {
    const char *const sorted[] = {"Cote",       "cot\xE9",  "c\xF4te",     "Coten",      "Fu\xDF",
                                  "Futter",     "Muller",   "M\xFCller",   "M\xDCllers", "Mzyk",
                                  "\xD6zdemir", "Winter",   "\x8Ei\x9Eka", "Zoo",        "\xC5rhus",
                                  "\xC6r\xF8",  "\xD8rsted"};
    // Each text meets all the others from both sides, and itself, so an order that contradicts
    // itself shows up too.
    for (size_t i = 0; i < std::size(sorted); ++i)
        for (size_t j = 0; j < std::size(sorted); ++j)
            EXPECT_EQ(lstrcmpi(sorted[i], sorted[j]), (i > j) - (i < j)) << sorted[i] << ' ' << sorted[j];
}

TEST(Text, EveryCodeSurvivesTheWayToTheHostAndBack) {
    std::string all;
    for (int c = 0; c < 256; ++c) all += static_cast<char>(c);
    EXPECT_EQ(fromUtf8(toUtf8(all)), all);
    EXPECT_EQ(toUtf8("\x80"), "\u20AC");
    // One ? for the unknown character, one for the broken byte.
    EXPECT_EQ(fromUtf8("\u4E2D\xFF"), "??");
}

TEST(Text, ForeignLettersBecomeTheNearestOnes) {
    // The expected text is split because the d would be read as one more digit of \xF3.
    EXPECT_EQ(fromUtf8("D\u011Bkuji, \u0141\u00F3d\u017A, \uFB01n"), "Dekuji, L\xF3"
                                                                     "dz, fin");
    // The first accent joins its e. The second has no such letter to form and is dropped, as is
    // the one behind a blank.
    EXPECT_EQ(fromUtf8("cafe\u0301 e\u030C \u0301"), "caf\xE9 e ") << "accents in parts";
    EXPECT_EQ(fromUtf8("\u2212"
                       "5\u202F\u200B\u2026 \u0434\u0430"),
              "-5 \x85 ??");
}

TEST(Text, FilesOfTodaysEditors) {
    using namespace std::literals;
    EXPECT_EQ(fromTextFile("M\u00FCller"), "M\xFCller");
    EXPECT_EQ(fromTextFile("M\xFCller"), "M\xFCller") << "it was so already";
    EXPECT_EQ(fromTextFile("\uFEFFM\xFC"), "M?") << "the mark says what it is";
    // The suffix sv keeps the zero bytes, at which a plain literal would seem to end.
    EXPECT_EQ(fromTextFile("\xFF\xFEM\0\xFC\0"sv), "M\xFC");
    EXPECT_EQ(fromTextFile("\xFE\xFF\0M\0\xFC\0"sv), "M\xFC") << "half a letter at the end";
}

TEST(Text, TheOlderCharacterSetLosesNothing) {
    std::string all;
    for (int c = 0; c < 256; ++c) all += static_cast<char>(c);
    EXPECT_EQ(OemToAnsi(AnsiToOem(all)), all);
    EXPECT_EQ(AnsiToOem("caf\xE9 \xFC\xDF"), "caf\x82 \x81\xE1");
}

} // namespace
} // namespace platform
