/*
 * Checks the stored form of values from both sides: the exact bytes that writing gives, and what
 * reading makes of those bytes, sound or damaged. The fixture builds nested arrays and puts
 * whatever the reader accepts through validating, storing, showing, copying and freeing. Array
 * tests write, read and write again, so that a second form equal to the first proves that nothing
 * was lost on the way. The last test changes sound bytes at random and relies on the fixture to
 * use what is still accepted.
 */
#include "engine/values/arrays.h"
#include "engine/values/colors.h"
#include "engine/values/keywords.h"
#include "engine/values/numbers.h"
#include "engine/values/points.h"
#include "engine/values/stored_values.h"
#include "engine/values/values_test_fixture.h"

#include <random>

namespace engine {
namespace {

// Two lowercase digits for a byte, the high half first, in the order of the bytes. Numbers of
// several bytes therefore show their lowest byte first: the integer -1 has the word 0x0BFFFFFF and
// shows as ffffff0b.
std::string hex(std::span<const std::byte> bytes) {
    std::string text;
    for (const std::byte byte : bytes) {
        constexpr char digits[] = "0123456789abcdef";
        text += digits[std::to_integer<int>(byte) >> 4];
        text += digits[std::to_integer<int>(byte) & 15];
    }
    return text;
}

class StoredValuesTest : public ValuesTest {
protected:
    // Whatever is accepted can be used like any other value.
    bool readAndUse(std::span<const std::byte> stored) {
        const TemporaryValues values(call);
        const StoredValue read = ValueReadStored(call, stored);
        EXPECT_LE(read.size, stored.size());
        if (!read.value) return false;
        // For a keyword VALUEVALIDATE asks VALUENEWKEYWORD, which may refuse a number that damage
        // has put outside the set. Such a keyword is still harmless as a word, so it passes here
        // either way.
        EXPECT_TRUE(VALUEVALIDATE(call, read.value) || read.value.type() == valueType::keyword);
        ValueWriteStored(call, read.value);
        VALUETOSTRING(call, read.value);
        // The copy is freed, not the value that was read, so both the copying and the freeing walk
        // through all that the reader built.
        VALUEFREE(call, copyOf(call, 0, read.value));
        return true;
    }
    // Sizes of 0 leave both dimensions open, so the array grows as elements are set. Only [1,2]
    // and [3,1] get values; the others, such as [2,1], must read as null later on.
    Value openArray() {
        const uint16_t open[] = {0, 0};
        const Value array = VALUENEWARRAY(call, valueType::any, sizeof(Value), open);
        const Value one = text("x"), list = VALUEFROMSTRING(call, valueType::stack, text("a,b"));
        VALUEARRAYSET(call, array, {{{1, 2}}}, &one);
        VALUEARRAYSET(call, array, {{{3, 1}}}, &list);
        return array;
    }
    Value arrayOfEverything() {
        // One more than the eight elements below, so the ninth is never set and an empty element
        // is stored too. The open array becomes number 7, which the tests look up by that index.
        const uint16_t size[] = {9};
        const Value array = VALUENEWARRAY(call, valueType::any, sizeof(Value), size);
        const Value elements[] = {
            text("text"),         VALUENEWDOUBLE(call, 2.5),       VALUENEWLONG(call, 1 << 30),
            Value::boolean(true), VALUENEWCOLOR(call, 0xFF, true), VALUENEWPROPENUM(call, 3, "center"),
            openArray(),          VALUENEWPOINT(call, {1, 2})};
        for (uint16_t i = 0; i < std::size(elements); ++i)
            VALUEARRAYSET(call, array, {{{uint16_t(i + 1)}}}, &elements[i]);
        return array;
    }
};

// Fixes the form byte by byte, since books already written must stay readable. True, for example,
// is type 1f and the word 0x7c800001. In the array, both chunk places are 0x1a, or 26: they count
// from behind the 2-byte type, and 26 bytes of head follow it before the chunk begins.
TEST_F(StoredValuesTest, HaveTheirExactForm) {
    const uint16_t sizes[] = {2};
    const Value numbers = VALUENEWARRAY(call, constraintType::int_, 2, sizes);
    const int16_t seven = 7;
    VALUEARRAYSET(call, numbers, {{{2}}}, &seven);
    const struct {
        Value value;
        std::string_view stored, comesBackAs;
    } cases[] = {
        {nullValue, "010001000004", ""},
        {Value::integer(-1), "0200ffffff0b", "-1"},
        {VALUENEWLONG(call, 1 << 30), "0b0000000040", "1073741824"},
        {VALUENEWDOUBLE(call, 1.5), "0a00000000000000f83f", "1.5"},
        {text("a\xE4"), "0900020061e400", "a\xE4"},
        {Value::boolean(true), "1f000100807c", "true"},
        {VALUENEWCOLOR(call, 0x0000FF, false), "0300ff00000c", "0,50,100"},
        {VALUENEWPOINT(call, {3, -4}), "0c000400332c2d3400", "3,-4"},
        {VALUEFROMSTRING(call, valueType::stack, text("a,b")), "10000300612c6200", "a,b"},
        {VALUENEWPROPENUM(call, 3, "center"), "21000800332c63656e74657200", "center"},
        {numbers,
         "1100" // type
         "02000000"
         "0000"
         "01"
         "02" // two elements, fixed, of type 35
         "0200"
         "0000" // of 2 bytes, no values
         "1a000000"
         "1a000000" // first and last chunk
         "0100"
         "0200"
         "0100" // one dimension of two elements
         "1a000000"
         "1a000000"
         "0200"
         "0200"
         "0000"
         "0700",
         "error 8385: Cannot perform requested operation on an array variable."},
    };
    for (const auto &c : cases) {
        const std::vector<std::byte> stored = ValueWriteStored(call, c.value);
        EXPECT_EQ(hex(stored), c.stored);
        const StoredValue back = ValueReadStored(call, stored);
        EXPECT_EQ(back.size, stored.size());
        EXPECT_EQ(shown(back.value), c.comesBackAs);
    }
    // A connection has no stored form: the answer is empty bytes, and the error tells this from a
    // success.
    EXPECT_TRUE(ValueWriteStored(call, {valueType::connection, 0}).empty());
    EXPECT_TRUE(call.error);
}

TEST_F(StoredValuesTest, ArraysComeBackWithAllTheyHold) {
    const std::vector<std::byte> stored = ValueWriteStored(call, arrayOfEverything());
    const StoredValue back = ValueReadStored(call, stored);
    ASSERT_EQ(back.size, stored.size());
    // Lists and points have become texts; from then on nothing changes any more.
    const std::vector<std::byte> second = ValueWriteStored(call, back.value);
    // The first reading turns lists and points into texts, so `second` may differ from `stored`.
    // From there on, reading and writing must give the same bytes.
    EXPECT_EQ(hex(ValueWriteStored(call, ValueReadStored(call, second).value)), hex(second));
    const Value inner = VALUEARRAYGETVALUE(call, back.value, {{{7}}});
    EXPECT_EQ(shown(VALUEARRAYGETVALUE(call, inner, {{{3, 1}}})), "a,b");
    EXPECT_TRUE(VALUEARRAYGETVALUE(call, inner, {{{2, 1}}}).isNull());

    // Lists may name books, which can change without another value taking harm.
    const auto replaced = [](std::vector<std::byte> bytes, std::string_view from, const std::string &to) {
        changeStoredReferences(
            bytes, [&](std::string_view words) { return words == from ? to : std::string(words); });
        return bytes;
    };
    // The list lies in an array within an array, so two more characters must move what follows at
    // both levels. Reading the element back through both arrays shows that the places still fit.
    const std::vector<std::byte> longer = replaced(stored, "a,b", "a,b,c");
    EXPECT_EQ(shown(VALUEARRAYGETVALUE(
                  call, VALUEARRAYGETVALUE(call, ValueReadStored(call, longer).value, {{{7}}}), {{{3, 1}}})),
              "a,b,c");
    // Shrinking the text again must restore the first bytes exactly, which it could not if a
    // length or place kept its larger number.
    EXPECT_EQ(hex(replaced(longer, "a,b,c", "a,b")), hex(stored));

    // More than one chunk of 32 KB, and more elements than 16 bits count.
    const uint16_t size[] = {300, 250};
    // 300 times 250 are 75,000 elements, above the 65,535 that 16 bits hold, and at 2 bytes each
    // they take 150,000 bytes. Setting just the last one tests the farthest place.
    const Value large = VALUENEWARRAY(call, constraintType::word, 2, size);
    const uint16_t last = 4711;
    VALUEARRAYSET(call, large, {{{300, 250}}}, &last);
    const StoredValue again = ValueReadStored(call, ValueWriteStored(call, large));
    EXPECT_EQ(shown(VALUEARRAYGETVALUE(call, again.value, {{{300, 250}}})), "4711");
}

TEST_F(StoredValuesTest, TheLongestArrayComesBack) {
    // 65535 is the highest index that a uint16_t holds. A loop that counts up to and including it
    // in 16 bits would wrap to 0 and never end.
    const uint16_t open[] = {0}, last[] = {65535};
    const Value array = VALUENEWARRAY(call, constraintType::int_, 2, open);
    const int16_t seven = 7;
    ASSERT_TRUE(VALUEARRAYSET(call, array, {last}, &seven));
    const Value read = ValueReadStored(call, ValueWriteStored(call, array)).value;
    ASSERT_TRUE(read);
    EXPECT_EQ(VALUEARRAYGETVALUE(call, read, {last}), Value::integer(7));
}

// Whoever copies elements has room for those that there are.
TEST_F(StoredValuesTest, ElementsAreNoLongerThanAnyTypeWantsThem) {
    const uint16_t open[] = {0};
    std::vector<std::byte> stored =
        ValueWriteStored(call, VALUENEWARRAY(call, constraintType::int_, 2, open));
    // Before the element size stand the type (2 bytes), the count (4), and fields of 2, 1 and 1
    // bytes, which makes 10. The assertion below notices when the form moves.
    constexpr size_t sizeAt = 10;
    ASSERT_EQ(stored[sizeAt], std::byte(2));
    ASSERT_TRUE(ValueReadStored(call, stored).value);
    // Only the low byte changes, so the array claims elements of 17 and 127 bytes. It has no
    // elements whose bytes could run out, so the size itself must be the reason for refusing.
    for (const int size : {17, 0x7F}) {
        stored[sizeAt] = std::byte(size);
        EXPECT_FALSE(ValueReadStored(call, stored).value);
    }
    CDBRESETPLERR(call);
}

// The fixed seed makes each run try the same damage, so a failure can be repeated.
TEST_F(StoredValuesTest, DamageIsRefusedOrHarmless) {
    std::mt19937 random(11);
    const Value values[] = {arrayOfEverything(),       openArray(),
                            text("some text"),         VALUENEWPROPENUM(call, 3, "center"),
                            VALUENEWDOUBLE(call, 2.5), Value::boolean(true)};
    int refused = 0;
    for (const Value value : values) {
        const std::vector<std::byte> sound = ValueWriteStored(call, value);
        for (int i = 0; i < 20'000; ++i) {
            std::vector<std::byte> damaged = sound;
            // One to three bytes change. Three times in four the new byte is arbitrary; otherwise
            // it is 0 to 3, small numbers such as the counts and flags of the form hold, which get
            // further into the reader.
            for (unsigned changes = 1 + random() % 3; changes; --changes)
                damaged[random() % damaged.size()] =
                    random() % 4 ? std::byte(random()) : std::byte(random() % 4);
            // Cuts the end off, possibly down to nothing. This must come after the changes above,
            // which divide by the size.
            if (random() % 4 == 0) damaged.resize(random() % damaged.size());
            // Half of the rounds also send the damaged bytes through the replacing of references,
            // with a text that often needs more room than the old one.
            if (random() % 2) changeStoredReferences(damaged, [](auto) { return "longer than it was"; });
            // A frame for each round: the values of 120,000 rounds would otherwise pile up in one.
            enterFrame();
            refused += !readAndUse(damaged);
            CDBRESETPLERR(call);
            leaveFrame();
        }
    }
    // No exact count is asked for, as a changed character leaves a text sound. The floor only
    // shows that damage is noticed at all.
    EXPECT_GT(refused, 10'000);
}

} // namespace
} // namespace engine
