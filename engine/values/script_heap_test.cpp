/*
 * Tests the script heap through the values that scripts make: texts, lists, reals and engine
 * references. The tests keep needed values in variables, one vector for each frame, and call
 * finishStep where a script would be between two steps. A value that is only in a local variable
 * is therefore not safe across finishStep. Limits on the held bytes show that dropped values make
 * room, and reading the kept ones back shows that nothing needed was lost.
 */
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/values_test_fixture.h"

#include <map>
#include <random>

namespace engine {
namespace {

// Two million texts of at least 11 characters take 24 bytes or more each, some 48 MB in all.
// Staying below 1 MB is possible only if their room is used again.
TEST_F(ValuesTest, TwoMillionTemporaryTextsStayInBoundedMemoryAndNothingIsLost) {
    std::vector<Value> globals;
    for (int i = 0; i < 1000; ++i) globals.push_back(text("global " + std::to_string(i)));
    enterFrame();
    keep(text("kept by the handler"));
    size_t most = 0;
    for (int i = 0; i < 2'000'000; ++i) {
        finishStep();
        const Value temporary = text("temporary " + std::to_string(i));
        // Checking each thousandth text is enough to see damage and keeps the loop fast.
        if (i % 1000) continue;
        ASSERT_EQ(textOf(call, temporary), "temporary " + std::to_string(i));
        most = std::max(most, heapFigures(*call.heap).held);
        if (i % 100'000 == 0) keep(temporary);
    }
    EXPECT_LT(most, 1u << 20);
    for (int i = 0; i < 1000; ++i) EXPECT_EQ(textOf(call, globals[i]), "global " + std::to_string(i));
    EXPECT_EQ(textOf(call, variables[1][0]), "kept by the handler");
    // Place 0 holds the text kept first, then come those made at 0, 100,000 and so on, so place 20
    // holds the one made at 1,900,000.
    EXPECT_EQ(textOf(call, variables[1][20]), "temporary 1900000");
}

// What a value should be: a text, or a list.
struct Expected {
    std::string text;
    std::vector<Expected> elements;
    bool isList = false;

    size_t bytes() const {
        // Each value counts 24 bytes beside its text: a list of two texts of 10 characters comes
        // to 24 + 2 * 34 = 92.
        size_t sum = text.size() + 24;
        for (const Expected &element : elements) sum += element.bytes();
        return sum;
    }
};

bool isAs(CallRecord &call, Value value, const Expected &expected) {
    // Asked first, so that a value whose block has gone fails the comparison instead of being
    // read.
    if (!HeapCheckValue(*call.heap, value)) return false;
    if (!expected.isList) return value.isText() && textOf(call, value) == expected.text;
    if (!isList(value) || STACKGETSIZE(call, value) != expected.elements.size()) return false;
    for (uint32_t i = 0; i < expected.elements.size(); ++i)
        if (!isAs(call, STACKELEMENT(call, value, i), expected.elements[i])) return false;
    return true;
}

// Does at random what scripts do and compares with ordinary memory. The sanitizers see any use of freed room.
TEST_F(ValuesTest, RandomWorkLosesNothingAndNeedsLittleMoreThanWhatLives) {
    // The fixed seed gives the same steps in each run, so a failure can be repeated.
    std::mt19937 random(1);
    const auto below = [&](size_t n) { return static_cast<size_t>(random() % n); };
    // expected[frame][i] describes variables[frame][i]; whatever changes one has to change the
    // other in the same step.
    std::vector<std::vector<Expected>> expected(1); // of the variables
    const auto remember = [&](size_t frame, Value value, const Expected &as) {
        ASSERT_TRUE(value) << call.error.message;
        variables[frame].push_back(value);
        expected[frame].push_back(as);
    };
    const auto check = [&] {
        size_t live = 0;
        for (size_t frame = 0; frame < expected.size(); ++frame)
            for (size_t i = 0; i < expected[frame].size(); ++i) {
                ASSERT_TRUE(isAs(call, variables[frame][i], expected[frame][i])) << frame << " " << i;
                live += expected[frame][i].bytes();
            }
        // The room may be three times what lives, plus 2 MB, plus 256 KB for each frame. With all
        // nine frames open the fixed part is 4.25 MB.
        ASSERT_LT(heapFigures(*call.heap).held, 3 * live + (2 << 20) + expected.size() * (256 << 10));
    };
    for (int step = 0; step < 40'000; ++step) {
        const size_t action = below(100), newest = expected.size() - 1;
        // Now and then for an older handler, as arrays that are passed on do.
        const size_t frame = below(4) ? newest : below(expected.size());
        std::vector<Value> &values = variables[frame];
        // A condition that fails passes the action on: with eight frames above frame 0, action 0
        // releases one instead, and with none, action 1 makes a text.
        if (action < 1 && newest < 8) {
            enterFrame();
            expected.emplace_back();
        } else if (action < 2 && newest > 0) {
            if (variables[newest].empty()) continue;
            const Value answer = releaseFrameKeeping(call, variables[newest].back());
            const Expected as = expected.back().back();
            variables.pop_back();
            expected.pop_back();
            remember(newest - 1, answer, as);
        } else if (action < 35) {
            // Seven texts in eight are shorter than 60 characters, two in 24 shorter than 9,000
            // and one in 24 shorter than 60,000, so both small and large blocks are made often.
            const size_t length = below(8) ? below(60) : below(3) ? below(9000) : below(60000);
            const Expected as{std::string(length, static_cast<char>('a' + below(26)))};
            remember(frame, copyOf(call, static_cast<uint16_t>(frame), text(as.text)), as);
        } else if (action < 45 && !values.empty()) { // pushed onto a list, or onto a new one
            const size_t place = below(values.size());
            if (expected[frame][place].bytes() > 100'000) continue;
            // remember appends the new list, which is why the next line finds it in the last
            // place.
            if (!expected[frame][place].isList) remember(frame, VALUENEWSTACK(call), {.isList = true});
            const size_t list = expected[frame][place].isList ? place : values.size() - 1;
            const size_t count = below(50) ? below(4) : below(6000);
            const std::string element(below(30), 'x');
            for (size_t i = 0; i < count; ++i) ASSERT_TRUE(STACKPUSHONE(call, values[list], text(element)));
            std::vector<Expected> &elements = expected[frame][list].elements;
            // Pushing puts a value in front, so the new elements come first here too. They are all
            // equal, so their order among themselves does not matter.
            elements.insert(elements.begin(), count, {element});
            // A value made in the running frame has to lie where its variable is.
            if (frame != newest) values[list] = copyOf(call, static_cast<uint16_t>(frame), values[list]);
        } else if (action < 50 && !values.empty()) { // a copy, or the element of a list
            const size_t place = below(values.size());
            const Expected as = expected[frame][place];
            if (as.bytes() > 100'000) continue;
            // Copying an element out of a list shows that it outlives the list it came from.
            const bool ofList = !as.elements.empty() && below(2);
            remember(newest,
                     copyOf(call, static_cast<uint16_t>(newest),
                            ofList ? STACKELEMENT(call, values[place], 0) : values[place]),
                     ofList ? as.elements[0] : as);
        } else if (values.size() > below(100)) {
            const auto victim = static_cast<ptrdiff_t>(below(values.size()));
            // One in four is freed at once; the others are only forgotten, and it is left to a
            // collection to find them.
            if (!below(4)) VALUEFREE(call, values[static_cast<size_t>(victim)]);
            values.erase(values.begin() + victim);
            expected[frame].erase(expected[frame].begin() + victim);
        }
        finishStep();
        if (step % 500 == 0) check();
    }
    check();
}

// Odd rounds make a thousand texts and even rounds one, yet after each the heap holds as much as
// before the first and has no blocks.
TEST_F(ValuesTest, AFrameCostsTheSameHoweverMuchLiesInIt) {
    enterFrame();
    const size_t before = heapFigures(*call.heap).held;
    for (int round = 0; round < 100; ++round) {
        enterFrame();
        for (int i = 0; i < (round % 2 ? 1000 : 1); ++i) text("some text");
        leaveFrame();
        EXPECT_EQ(heapFigures(*call.heap).held, before);
        EXPECT_EQ(heapFigures(*call.heap).blocks, 0u);
    }
    while (newestFrame(*call.heap) < mostFrames - 1) enterFrame();
    // Frame 0 counts among the 1,024, so frame 1,023 is the last that opens.
    EXPECT_FALSE(HEAPCREATEFRAME(*call.heap, {}, nullptr, 0));
}

TEST_F(ValuesTest, AnAddressAnywhereInABlockKeepsIt) {
    enterFrame();
    const Value small = text("a text"), large = text(std::string(60'000, 'x'));
    const auto far = [&](Value value, size_t offset) {
        return platform::farSpace().addressOf(VALUESTRINGPOINTER(call, value) + offset).value;
    };
    markWord(*call.heap, call.frame, far(small, 3));
    markWord(*call.heap, call.frame, far(large, 59'999));
    // A word that is no address in the heap must be ignored without harm.
    markWord(*call.heap, call.frame, 0xFFFFFFFF);
    HEAPSWEEPFRAME(*call.heap, call.frame);
    EXPECT_EQ(heapFigures(*call.heap).blocks, 2u);
    // Marks serve one sweep only, so without new ones both blocks go.
    HEAPSWEEPFRAME(*call.heap, call.frame);
    EXPECT_EQ(heapFigures(*call.heap).blocks, 0u);
}

TEST_F(ValuesTest, GlobalValuesThatAreReplacedMakeRoomForNewOnes) {
    // Frame 0 must not be the running frame here, since global values are made while a handler
    // runs.
    enterFrame();
    std::vector<Value> &globals = variables[0];
    globals.resize(500);
    for (int i = 0; i < 1'000'000; ++i) {
        // 7 and 500 have no common factor, so each 500 steps replace each global once. The old
        // values are not freed, only overwritten.
        globals[static_cast<size_t>(i * 7 % 500)] = copyOf(call, 0, VALUENEWDOUBLE(call, i + 0.5));
        finishStep();
    }
    EXPECT_LT(heapFigures(*call.heap).held, 1u << 20);
    // Place 7 is written when i leaves 1 on division by 500, the last time at 999,501.
    EXPECT_EQ(realOf(call, globals[7]), 999'501.5);
}

TEST_F(ValuesTest, AFullHeapFailsWithAnErrorAndGoesOn) {
    enterFrame();
    const std::string much(60'000, 'x');
    while (const Value value = text(much)) keep(value);
    EXPECT_EQ(call.error.number, 8058);
    CDBRESETPLERR(call);
    // 64 MB have room for about 1,118 texts of 60,000 bytes, so the heap must have been nearly
    // full when it failed.
    EXPECT_GT(variables[1].size(), 1000u);
    // Only ten texts stay needed; after the collection there must be room again, and the ten must
    // be unharmed.
    variables[1].resize(10);
    finishStep();
    EXPECT_TRUE(text(much));
    EXPECT_TRUE(textOf(call, variables[1][9]) == much);
    leaveFrame();
    EXPECT_LT(heapFigures(*call.heap).held, 1u << 20);
}

// Each sweep of one takes long, and wins little.
TEST_F(ValuesTest, AFullHeapIsSweptNowAndThen) {
    enterFrame();
    const std::string line(40, 'x');
    while (const Value value = text(line)) keep(value);
    std::erase_if(variables[1], [i = 0](Value) mutable { return ++i % 5000 == 0; }); // holes for one each
    int sweeps = 0;
    for (int i = 0; i < 1000; ++i) {
        text(line);
        // Read before finishStep, while the wish of this step still stands. A thousand steps in a
        // full heap may ask for fewer than 20 collections.
        sweeps += wantsCollection(*call.heap);
        finishStep();
    }
    EXPECT_GT(sweeps, 0);
    EXPECT_LT(sweeps, 20);
}

// Counts references like the engine does.
struct Counter : EngineReferences {
    void add(Value reference) override { ++counts[reference.word]; }
    void release(Value reference) override { --counts[reference.word]; }
    bool sameLayer(CallRecord &, Value, Value) override { return true; }
    Value toText(CallRecord &call, Value object) override {
        // Shows the lower 16 bits of the reference, so 9 << 16 | 24 reads "object 24".
        return VALUENEWSTRING(call, "object " + std::to_string(referenceOf(call, object).word & 0xFFFF));
    }
    Value fromText(CallRecord &, TypeCode, Value) override { return noValue; }
    std::map<uint32_t, int> counts;
};

// There are fewer references than a heap has room for.
TEST_F(ValuesTest, ReferencesThatNobodyHoldsGoSoonEvenWhereMuchIsHeld) {
    setEngineReferences(std::make_unique<Counter>());
    auto &counts = static_cast<Counter &>(engineReferences()).counts;
    enterFrame();
    const std::string line(60000, 'x');
    // These 30 million bytes make the small reference data look like no growth at all, so the
    // number of new references has to ask for the collection.
    for (int i = 0; i < 500; ++i) keep(text(line));
    finishStep();
    for (uint32_t i = 1; i <= 40000; ++i) {
        VALUEFROMCDBVALUE(call, Value(valueType::graphicReference, i));
        finishStep();
    }
    // A count of 1 is a reference that the heap still holds, though no variable needs it.
    EXPECT_LT(std::ranges::count(counts, 1, [](const auto &known) { return known.second; }), 5000);
}

TEST_F(ValuesTest, ReferencesAreCountedOnceAFrameAndGivenBackWithIt) {
    setEngineReferences(std::make_unique<Counter>());
    const Value button(valueType::graphicReference, 9 << 16 | 24);
    // A std::map does not move its elements, so this stays valid while other references are
    // counted.
    int &count = static_cast<Counter &>(engineReferences()).counts[button.word];

    const Value first = VALUEFROMCDBVALUE(call, button), second = VALUEFROMCDBVALUE(call, button);
    EXPECT_NE(first, second); // in frame 0 each value is freed for itself
    EXPECT_EQ(count, 2);
    VALUEFREE(call, first);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(referenceOf(call, second), button);

    enterFrame();
    const Value shared = keep(VALUEFROMCDBVALUE(call, button));
    EXPECT_EQ(VALUEFROMCDBVALUE(call, button), shared);
    EXPECT_EQ(count, 2);
    VALUEFREE(call, shared); // other values may be the same
    EXPECT_EQ(count, 2);
    const Value list = VALUENEWSTACK(call);
    EXPECT_TRUE(STACKPUSH(call, list, shared));
    EXPECT_EQ(shown(list), "object 24");
    // Now only the list holds the object, so the count stays at 2 only if marking goes through its
    // elements.
    variables[1] = {list};
    collect();
    EXPECT_EQ(count, 2);
    variables[1].clear();
    collect();
    EXPECT_EQ(count, 1);
    VALUEFROMCDBVALUE(call, button);
    // The answer gets a datum of its own in frame 0 and the released frame gives its count back.
    // With the one that second holds, that makes 2.
    const Value answer = releaseFrameKeeping(call, VALUEFROMCDBVALUE(call, button));
    EXPECT_EQ(referenceOf(call, answer), button);
    EXPECT_EQ(count, 2);
}

TEST_F(ValuesTest, CodeStaysAsLongAsAFrameRunsIt) {
    const std::byte bytes[] = {std::byte{'H'}, std::byte{'i'}, std::byte{0}, std::byte{26}};
    CodePointer code = CodeImage::make(bytes);
    const platform::FarAddress start = code->start();
    HEAPCREATEFRAME(*call.heap, start + 3, code.get(), 77);
    call.frame = newestFrame(*call.heap);
    // From here on only the frame keeps the image alive.
    code = {};
    EXPECT_EQ(HEAPGETBPFRAME(*call.heap, call.frame), 77u);
    // A literal: the frame, and the distance from its first instruction.
    const Value literal(valueType::handlerText, uint32_t{call.frame} << 16 | 0xFFFD);
    EXPECT_EQ(textOf(call, literal), "Hi");
    // The literal lies in the image, which goes with the frame, so the answer has to be a copy of
    // the text.
    EXPECT_EQ(shown(releaseFrameKeeping(call, literal)), "Hi");
    EXPECT_EQ(platform::farSpace().kind(start), platform::SelectorKind::free);
}

} // namespace
} // namespace engine
