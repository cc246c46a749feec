/*
 * Tests lists, arrays, chunks of text and text comparison through their public functions. Lists
 * are compared with a std::deque under random operations, and most other tests walk through tables
 * of cases or small fixed examples. Tests with the ValuesTest fixture share its call record, where
 * errors stay until CDBRESETPLERR clears them, so a test that provokes several errors clears them
 * in between. Array indices count from 1, list indices from 0.
 */
#include "engine/values/arrays.h"
#include "engine/values/chunks.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/points.h"
#include "engine/values/values_test_fixture.h"

#include <deque>
#include <random>

namespace engine {
namespace {

TEST_F(ValuesTest, ListsGrowAndShrinkAtBothEnds) {
    // A fixed seed repeats the same sequence in each run.
    std::mt19937 random(5);
    std::deque<int> model; // element 0 first
    const Value list = VALUENEWSTACK(call);
    for (int i = 0; i < 20'000; ++i) {
        // Of ten actions four push in front, three append, two pop and one overwrites. The list
        // therefore grows by about half an element a step, to around 10,000, while both ends keep
        // moving. Popping and overwriting are skipped while the model is empty.
        const size_t action = random() % 10;
        if (action < 4) {
            ASSERT_TRUE(STACKPUSHONE(call, list, Value::integer(i)));
            model.push_front(i);
        } else if (action < 7) {
            ASSERT_TRUE(appendBelow(call, list, Value::integer(i)));
            model.push_back(i);
        } else if (!model.empty() && action < 9) {
            EXPECT_EQ(STACKPOP(call, list).integer(), model.front());
            model.pop_front();
        } else if (!model.empty()) {
            const size_t index = random() % model.size();
            // The negative number tells an overwritten element from a pushed one.
            ASSERT_TRUE(STACKSETELEMENT(call, list, static_cast<uint32_t>(index), Value::integer(-i)));
            model[index] = -i;
        }
        ASSERT_EQ(STACKGETSIZE(call, list), model.size());
    }
    for (size_t i = 0; i < model.size(); ++i)
        ASSERT_EQ(STACKELEMENT(call, list, static_cast<uint32_t>(i)).integer(), model[i]);
    // The index equal to the size is the first one outside.
    EXPECT_FALSE(STACKELEMENT(call, list, STACKGETSIZE(call, list)));
    EXPECT_EQ(call.error.number, 56);
    CDBRESETPLERR(call);
    EXPECT_FALSE(STACKPOP(call, VALUENEWSTACK(call)));
    EXPECT_EQ(call.error.number, 8098);
    // Null counts as a list without elements.
    EXPECT_EQ(STACKGETSIZE(call, nullValue), 0u);
}

TEST_F(ValuesTest, PushingSpreadsAValueAndKeepsTheOrderOfItsParts) {
    const Value list = VALUENEWSTACK(call);
    // The comma inside the quotes does not separate, so three elements arrive.
    EXPECT_TRUE(STACKPUSH(call, list, text("a,\"b,c\",d")));
    EXPECT_EQ(STACKGETSIZE(call, list), 3u);
    // The parts of the point go in front and keep their order, 3 before 4, although pushing them
    // one by one would turn them round.
    EXPECT_TRUE(STACKPUSH(call, list, VALUENEWPOINT(call, {3, 4})));
    // The parts go behind the last element, whatever the name suggests.
    EXPECT_TRUE(StackInsertAtTop(call, list, VALUENEWRECT(call, {1, 2, 3, 4})));
    EXPECT_EQ(shown(list), "3,4,a,\"b,c\",d,1,2,3,4");
    // The source grows while it is read, so its size has to be taken beforehand: 9 elements become
    // 18. Index 11 is then index 2 of the old list, which is "a".
    EXPECT_TRUE(STACKPUSH(call, list, list)); // onto itself
    EXPECT_EQ(STACKGETSIZE(call, list), 18u);
    EXPECT_EQ(shown(STACKELEMENT(call, list, 11)), "a");
}

TEST_F(ValuesTest, ListsAreNestedOnlySoDeep) {
    Value list = VALUENEWSTACK(call);
    // Each round wraps the list in a new one until pushing is refused. The test asks only that the
    // limit lies below 5,000 levels, and that reaching it raises an error instead of exhausting
    // the stack.
    for (int depth = 0; list && depth < 5000; ++depth) {
        const Value outer = VALUENEWSTACK(call);
        list = STACKPUSHONE(call, outer, list) ? outer : noValue;
    }
    EXPECT_EQ(call.error.number, 8058);
}

TEST_F(ValuesTest, FixedArraysHaveAllTheirElements) {
    // Sizes other than 0 make a fixed array, here of 3 by 4 elements.
    const uint16_t sizes[] = {3, 4};
    const Value array = VALUENEWARRAY(call, valueType::any, sizeof(Value), sizes);
    for (uint16_t i = 1; i <= 3; ++i)
        for (uint16_t j = 1; j <= 4; ++j) {
            const Value element = text(std::to_string(i) + std::to_string(j));
            // The element is passed by address, as the array takes raw data of its element type.
            ASSERT_TRUE(VALUEARRAYSET(call, array, {{{i, j}}}, &element));
        }
    EXPECT_EQ(shown(VALUEARRAYGETVALUE(call, array, {{{2, 3}}})), "23");
    const Value copy = copyOf(call, 0, array);
    // The copy must own its texts: it is read after the original is gone.
    VALUEFREE(call, array);
    EXPECT_EQ(shown(VALUEARRAYGETVALUE(call, copy, {{{3, 4}}})), "34");

    // One index below the first element, then one too high in each dimension.
    for (const std::vector<uint16_t> &outside : {std::vector<uint16_t>{0, 1}, {4, 1}, {1, 5}}) {
        EXPECT_FALSE(VALUEARRAYGETVALUE(call, copy, {outside}));
        EXPECT_EQ(call.error.number, 8272);
        CDBRESETPLERR(call);
    }
    // An array has no text form, so showing it gives the error.
    EXPECT_EQ(shown(copy), "error 8385: Cannot perform requested operation on an array variable.");
    EXPECT_FALSE(VALUEARRAYGETVALUE(call, text("x"), {{{1}}}));
    EXPECT_EQ(call.error.message, "Not an array: x.");
}

TEST_F(ValuesTest, OpenArraysGrowAsTheyAreWritten) {
    // A size of 0 leaves that dimension open.
    const uint16_t open[] = {0, 0};
    const Value array = VALUENEWARRAY(call, constraintType::long_, 4, open);
    const int32_t number = 77;
    // Writing element 5, 2 stretches the array to exactly these sizes.
    ASSERT_TRUE(VALUEARRAYSET(call, array, {{{5, 2}}}, &number));
    ArrayInfo info;
    ASSERT_TRUE(VALUEARRAYINFO(call, array, info));
    EXPECT_TRUE(info.open && !info.holdsValues);
    EXPECT_EQ(std::vector(info.sizes.begin(), info.sizes.end()), (std::vector<uint16_t>{5, 2}));

    // Starts as 1, so that the 0 read from beyond the end is seen to have been written.
    int32_t element = 1;
    EXPECT_TRUE(VALUEARRAYGET(call, &element, array, {{{7, 7}}}));
    EXPECT_EQ(element, 0);
    // With the flag set, the same place outside the array is an error instead of a zero.
    EXPECT_FALSE(VALUEARRAYGET(call, &element, array, {{{7, 7}}, true}));
    EXPECT_EQ(call.error.number, 8272);
    CDBRESETPLERR(call);
    EXPECT_EQ(shown(VALUEARRAYGETVALUE(call, copyOf(call, 0, array), {{{5, 2}}})), "77");
    EXPECT_TRUE(VALUEARRAYCHKDIMS(call, array, constraintType::long_, {open}));
    // The dimensions agree, but the element type does not.
    EXPECT_FALSE(VALUEARRAYCHKDIMS(call, array, constraintType::word, {open}));
    EXPECT_EQ(call.error.number, 8312);
    EXPECT_TRUE(emptyArray(call, array));
    // The info is not fetched again: its sizes refer to the array itself and follow it.
    EXPECT_EQ(info.sizes[0], 0);
}

TEST_F(ValuesTest, ElementsAreFoundInTheirPlacesAsWhatTheyAre) {
    const uint16_t three[] = {3};
    // Both arrays have elements of four bytes, so the size alone cannot tell values from plain
    // numbers; the last argument has to.
    const Value values = VALUENEWARRAY(call, valueType::any, sizeof(Value), three),
                numbers = VALUENEWARRAY(call, constraintType::long_, 4, three);
    EXPECT_TRUE(elementInPlace(call, values, 3, 4, true));
    EXPECT_TRUE(elementInPlace(call, numbers, 3, 4));
    EXPECT_FALSE(elementInPlace(call, values, 3, 4)) << "a value is no number";
    EXPECT_FALSE(elementInPlace(call, numbers, 3, 4, true));
    // The right place with the wrong element size is refused, as is the place behind the end.
    EXPECT_FALSE(elementInPlace(call, numbers, 3, 2));
    EXPECT_FALSE(elementInPlace(call, numbers, 4, 4));
}

TEST_F(ValuesTest, ArraysHoldDataOfEveryType) {
    // The data is given as bytes, low byte first. FE FF is 0xFFFE, which reads as -2 with a sign
    // and as 65534 without. A number of 10 bytes begins with a two-byte flag: 1 means that an
    // integer follows, 0 a double.
    const struct {
        TypeCode type;
        uint16_t size;
        std::vector<uint8_t> data;
        std::string_view shown;
    } elements[] = {
        {constraintType::int_, 2, {0xFE, 0xFF}, "-2"},
        {constraintType::word, 2, {0xFE, 0xFF}, "65534"},
        {constraintType::plusInt, 2, {7, 0}, "7"},
        {constraintType::long_, 4, {0, 0, 0, 0x80}, "-2147483648"},
        {constraintType::dword, 4, {0, 0, 0, 0x80}, "2147483648"},
        {valueType::double_, 8, {0, 0, 0, 0, 0, 0, 0xF8, 0x3F}, "1.5"},
        {constraintType::number, 10, {1, 0, 5, 0, 0, 0, 0, 0, 0, 0}, "5"},
        {constraintType::number, 10, {0, 0, 0, 0, 0, 0, 0, 0, 0xF8, 0x3F}, "1.5"},
        {valueType::point, 4, {1, 0, 0xFF, 0xFF}, "1,-1"},
        {valueType::rect, 8, {1, 0, 2, 0, 3, 0, 4, 0}, "1,2,3,4"},
        {valueType::rgbColor, 4, {1, 2, 3, 0}, "1,2,3"},
        {keywordType::bool_, 2, {1, 0}, "true"},
        {keywordType::align, 2, {3, 0}, "bottom"},
    };
    for (const auto &element : elements) {
        const uint16_t size[] = {2};
        const Value array = VALUENEWARRAY(call, element.type, element.size, size);
        // The second element is used, so that a wrong element size would also show as a wrong
        // place.
        ASSERT_TRUE(VALUEARRAYSET(call, array, {{{2}}}, element.data.data()));
        EXPECT_EQ(shown(VALUEARRAYGETVALUE(call, array, {{{2}}})), element.shown);
        std::vector<uint8_t> back(element.size);
        // Reading back must give the same bytes, not just a value that looks the same.
        EXPECT_TRUE(VALUEARRAYGET(call, back.data(), array, {{{2}}}));
        EXPECT_EQ(back, element.data);
    }
}

TEST_F(ValuesTest, WhatAnArrayHoldsSurvivesWithIt) {
    enterFrame();
    const uint16_t open[] = {0, 0};
    const Value array = keep(VALUENEWARRAY(call, valueType::any, sizeof(Value), open));
    // The texts are made in this inner frame but stored in an array of the outer one. They have to
    // outlive the inner frame and both collections, or the loop at the end reads something else.
    enterFrame(); // the array is passed on, and filled there
    for (uint16_t i = 1; i <= 300; ++i)
        for (uint16_t j = 1; j <= 30; ++j) {
            const Value element = text("element " + std::to_string(i * j));
            ASSERT_TRUE(VALUEARRAYSET(call, array, {{{i, j}}}, &element));
        }
    leaveFrame();
    collect();
    collect();
    for (uint16_t i = 1; i <= 300; i += 7)
        EXPECT_EQ(shown(VALUEARRAYGETVALUE(call, array, {{{i, 30}}})), "element " + std::to_string(i * 30));
}

TEST(Chunks, AreFoundAndRemovedWithTheirSeparators) {
    using enum ChunkType;
    // The index says how many chunks to skip. Skipping 4 in "a,b" asks for the fifth item of two,
    // so 3 are missing. A comma at the end opens one more, empty item, and a line feed alone ends
    // no line. Removing a chunk takes the separator behind it, or the one before it when none
    // follows. A count that is too large is cut to what the text has.
    const struct {
        ChunkType type;
        std::string_view text;
        size_t count, index;
        std::string_view found;
        size_t missing;
        size_t all;            // chunks in the text
        std::string_view rest; // the text without what was found
    } cases[] = {
        {item, "a,\"b,c\",d", 1, 1, "\"b,c\"", 0, 3, "a,d"},
        {item, "a,b", 1, 1, "b", 0, 2, "a"},
        {item, "a,b", 1, 0, "a", 0, 2, "b"},
        {item, "a,b,", 1, 2, "", 0, 3, "a,b"},
        {item, "a,b", 1, 4, "", 3, 2, "a,b"},
        {item, "a,b,c,d", 2, 1, "b,c", 0, 4, "a,d"},
        {item, "", 1, 0, "", 1, 0, ""},
        {line, "one\r\ntwo\nstill\r\n", 1, 1, "two\nstill", 0, 2, "one\r\n"},
        {line, "one\r\ntwo", 1, 1, "two", 0, 2, "one"},
        {line, "\n", 1, 0, "\n", 0, 1, ""},
        {word, "  a few  words ", 1, 1, "few", 0, 3, "  a words "},
        {word, "last word", 1, 1, "word", 0, 2, "last"},
        {word, " \t ", 1, 0, "", 0, 0, " \t "},
        {character, "abc", 1, 1, "b", 0, 3, "ac"},
        {character, "abc", 5, 2, "c", 0, 3, "ab"},
    };
    for (const auto &c : cases) {
        const Chunk chunk = CDBCHUNKFIND(c.type, c.count, c.index, c.text);
        EXPECT_EQ(c.text.substr(chunk.offset, chunk.length), c.found) << c.text;
        EXPECT_EQ(chunk.missing, c.missing) << c.text;
        EXPECT_EQ(CDBCHUNKLAST(c.type, c.text).count, c.all) << c.text;
        // Where nothing was found there is nothing to remove, and the last column is not looked
        // at.
        if (chunk.count) {
            const TextSpan span = CDBCHUNKREMOVE(c.type, c.text, {chunk.offset, chunk.length});
            EXPECT_EQ(std::string(c.text).erase(span.offset, span.length), c.rest);
        }
    }
}

TEST(Texts, AreSearchedWithoutRegardToCaseAndNamesSortByTheirLastWord) {
    // The literal is split because the e would otherwise be read as a further hex digit of \xDF.
    // The match begins at index 2, where \xDC equals \xFC apart from case.
    EXPECT_EQ(VALUESTRSTRI("Gr\xFC\xDF"
                           "e",
                           "\xDC\xDF"),
              2u);
    EXPECT_FALSE(VALUESTRSTRI("abc", "abcd"));
    // An empty text is found nowhere.
    EXPECT_FALSE(VALUESTRSTRI("abc", ""));
    EXPECT_EQ(VALUECLEANSTRING(" \t a b\t"), "a b");
    EXPECT_EQ(VALUECLEANSTRING("  "), "");
    // The currency goes from both ends in either case; the blanks beside it stay.
    EXPECT_EQ(VALUESTRIPCURRENCY("dm 5 DM", "DM"), " 5 ");
    const std::string_view inOrder[] = {"Adams",          "anna baker", "Anna Maria Baker",
                                        "anna Zoe baker", "Bert Baker", "Cook"};
    // Each pair is compared in both directions, and each name with itself, which must not count as
    // smaller.
    for (size_t i = 0; i < std::size(inOrder); ++i)
        for (size_t j = 0; j < std::size(inOrder); ++j)
            EXPECT_EQ(COMPAREASNAME(inOrder[i], inOrder[j]) < 0, i < j) << inOrder[i] << ", " << inOrder[j];
}

} // namespace
} // namespace engine
