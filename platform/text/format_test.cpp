/*
 * Checks formatted texts, the rounding and limits of MulDiv, the floating-point flags and the
 * counted names of AtomTable. The flag test clears the flags before it starts, and the atom test
 * is one chain of steps on a single table, so their order matters.
 */
#include "platform/format.h"

#include "platform/atoms.h"

#include <gtest/gtest.h>

#include <cmath>

namespace platform {
namespace {

TEST(Format, PatternsOfStoredTexts) {
    EXPECT_EQ(wsprintf("%d of %ld (%s)", 70'000, 70'000, "x"), "4464 of 70000 (x)");
    EXPECT_EQ(wsprintf("[%5d|%-5d|%05d|%.2d]", -7, -7, -7, 7), "[   -7|-7   |-0007|07]");
    EXPECT_EQ(wsprintf("%#x %X %lX %u %c%%", 255, 255, -1, -1, 'A'), "0xff FF FFFFFFFF 65535 A%");
    EXPECT_EQ(wsprintf("\"%.3s\" %6s|%-6s|", "abcdef", "ab", "ab"), "\"abc\"     ab|ab    |");
    EXPECT_EQ(wsprintf("%g %g", 2.5, 3), "2.5 3");
    EXPECT_EQ(wsprintf("%d and %s.", 1), "1 and .") << "a missing argument prints nothing";
    EXPECT_EQ(wsprintf("%d,%d,%d", FormatArgument::packed(0x00020001), 3), "1,2,3");
    EXPECT_EQ(wsprintf("%ld,%d", FormatArgument::packed(0x00020001), 3), "131073,3");
    // The blank after 100% is taken for an unknown letter, so both are copied; the last % has
    // nothing behind it.
    EXPECT_EQ(wsprintf("100% %q %s %", "x"), "100% %q x %");
    EXPECT_EQ(wsprintf("%s %d", 5, "text"), " ") << "an argument of the wrong kind prints nothing";
    EXPECT_EQ(wsprintf("%999999999d", 1).size(), 1024u);
}

TEST(Format, MulDivRoundsAndStopsAtSixteenBits) {
    // Each row holds a, b, c and the result. 7 * 96 = 672 is less than half of 1440 and gives 0;
    // 768 is more and gives 1.
    const int cases[][4] = {{7, 96, 1440, 0},       {8, 96, 1440, 1},         {-8, 96, 1440, -1},
                            {5, 1, 2, 3},           {-5, 1, 2, -3},           {5, -1, -2, 3},
                            {30'000, 10, 1, 32767}, {30'000, -10, 1, -32768}, {-32768, -32768, -1, -32768},
                            {1, 1, 0, 32767}};
    for (const auto &[a, b, c, result] : cases)
        EXPECT_EQ(MulDiv(static_cast<int16_t>(a), static_cast<int16_t>(b), static_cast<int16_t>(c)), result)
            << a << ' ' << b << ' ' << c;
}

TEST(Format, CalculationsLeaveFlags) {
    clearCalculationFlags();
    // volatile leaves the calculations to run time; worked out by the compiler, they would raise
    // no flags.
    volatile double zero = 0, one = 1, quotient = one / 3;
    EXPECT_EQ(calculationFlags(), 0u) << "inexact never counts";
    quotient = one / zero;
    volatile long double root = std::sqrt(static_cast<long double>(-one));
    EXPECT_EQ(calculationFlags(), divisionByZero | invalidNumber);
    (void)quotient, (void)root;
}

TEST(Atoms, OneNumberForEverySpelling) {
    AtomTable table;
    const uint16_t atom = table.add("Quorvane");
    EXPECT_GE(atom, 0xC000);
    EXPECT_EQ(table.add("QUORVANE"), atom);
    EXPECT_EQ(table.name(atom), "Quorvane");
    // 0 means that the removal went through. One of the two additions is left, so the name is
    // still found.
    EXPECT_EQ(table.remove(atom), 0);
    EXPECT_EQ(table.find("quorvane"), atom) << "it was added twice";
    EXPECT_EQ(table.remove(atom), 0);
    EXPECT_EQ(table.find("quorvane"), 0);
    // With nothing left to remove, the atom itself comes back.
    EXPECT_EQ(table.remove(atom), atom);
    EXPECT_EQ(table.add("#123"), 123);
    EXPECT_EQ(table.name(123), "#123");
    EXPECT_EQ(table.add(""), 0);
    EXPECT_EQ(table.add(std::string(256, 'x')), 0);
}

} // namespace
} // namespace platform
