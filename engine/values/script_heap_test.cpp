#include "engine/values/arrays.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/values_test_fixture.h"

#include <map>
#include <random>

namespace engine {
namespace {

TEST_F(ValuesTest, TwoMillionTemporaryTextsStayInBoundedMemoryAndNothingIsLost) {
    std::vector<Value> globals;
    for (int i = 0; i < 1000; ++i) globals.push_back(text("global " + std::to_string(i)));
    enterFrame();
    keep(text("kept by the handler"));
    size_t most = 0;
    for (int i = 0; i < 2'000'000; ++i) {
        const Value temporary = text("temporary " + std::to_string(i));
        if (i % 1000) continue;
        ASSERT_EQ(textOf(call, temporary), "temporary " + std::to_string(i));
        most = std::max(most, heapFigures(*call.heap).held);
        if (i % 100'000 == 0) keep(temporary);
    }
    EXPECT_LT(most, 1u << 20);
    for (int i = 0; i < 1000; ++i) EXPECT_EQ(textOf(call, globals[i]), "global " + std::to_string(i));
    EXPECT_EQ(textOf(call, variables[1][0]), "kept by the handler");
    EXPECT_EQ(textOf(call, variables[1][20]), "temporary 1900000");
}

// Does at random what scripts do and compares with ordinary memory. The sanitizers see any use of freed room.
TEST_F(ValuesTest, KeepsWhatIsReachableThroughRandomWork) {
    std::mt19937 random(1);
    const auto below = [&](size_t n) { return static_cast<size_t>(random() % n); };
    std::vector<std::vector<std::string>> texts(1); // of the variables
    const auto remember = [&](size_t frame, Value value, const std::string &shows) {
        variables[frame].push_back(value);
        texts[frame].push_back(shows);
    };
    const auto check = [&] {
        for (size_t frame = 0; frame < texts.size(); ++frame)
            for (size_t i = 0; i < texts[frame].size(); ++i)
                ASSERT_TRUE(shown(variables[frame][i]) == texts[frame][i]) << frame << " " << i;
    };
    for (int step = 0; step < 60'000; ++step) {
        const size_t action = below(100), newest = texts.size() - 1;
        std::vector<Value> &values = variables[newest];
        if (action < 4 && newest < 40) {
            enterFrame();
            texts.emplace_back();
        } else if (action < 8 && newest > 0) {
            const bool answers = !values.empty();
            const Value answer = releaseFrameKeeping(call, answers ? values.back() : nullValue);
            const std::string shows = answers ? texts.back().back() : "";
            variables.pop_back();
            texts.pop_back();
            remember(newest - 1, answer, shows);
        } else if (action < 50) {
            const ProtectedSection section(*call.heap);
            const size_t length = below(20) ? below(60) : below(3) ? below(9000) : below(60000);
            const std::string characters(length, static_cast<char>('a' + below(26)));
            // Now and then for an older handler, as arrays that are passed on do.
            const size_t frame = below(4) ? newest : below(texts.size());
            remember(frame, copyOf(call, static_cast<uint16_t>(frame), text(characters)), characters);
        } else if (action < 60 && !values.empty()) {
            const ProtectedSection section(*call.heap);
            const Value list = VALUENEWSTACK(call);
            std::string joined;
            for (size_t i = 0; i < 3 && joined.size() < 20'000; ++i) {
                const size_t element = below(values.size());
                ASSERT_TRUE(STACKPUSHONE(call, list, values[element]));
                joined = texts[newest][element] + (i ? "," + joined : "");
            }
            remember(newest, list, joined);
        } else if (action < 90 && !values.empty()) {
            const auto victim = static_cast<ptrdiff_t>(below(values.size()));
            if (below(2)) VALUEFREE(call, values[static_cast<size_t>(victim)]);
            values.erase(values.begin() + victim);
            texts[newest].erase(texts[newest].begin() + victim);
        } else if (action < 92) {
            for (uint16_t frame = 0; frame < texts.size(); ++frame) {
                for (const Value value : variables[frame]) markWord(*call.heap, frame, value.word);
                HEAPSWEEPFRAME(*call.heap, frame);
            }
        }
        if (step % 1000 == 0) check();
    }
    check();
}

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
    EXPECT_FALSE(HEAPCREATEFRAME(*call.heap, {}, nullptr, 0));
}

TEST_F(ValuesTest, AProtectedSectionKeepsWhatNoVariableReachesYet) {
    enterFrame();
    const Value lost = text("made before");
    Value kept, global, inner, answer;
    {
        const ProtectedSection section(*call.heap);
        kept = text("made in the section");
        global = copyOf(call, 0, text("for everybody"));
        {
            const ProtectedSection nested(*call.heap);
            inner = text("made by a call inside the call");
        }
        enterFrame(); // a handler that runs meanwhile collects its own frame
        const Value temporary = text("temporary");
        HEAPSWEEPFRAME(*call.heap, call.frame);
        EXPECT_FALSE(HeapCheckValue(*call.heap, temporary));
        leaveFrame();
        enterFrame(); // another one answers a list
        answer = VALUENEWSTACK(call);
        STACKPUSH(call, answer, text("answered,by,a,handler"));
        answer = releaseFrameKeeping(call, answer);
        variables.pop_back();
        for (int i = 0; i < 100'000; ++i) text("this fills the frame, so that it is collected");
        HEAPSWEEPFRAME(*call.heap, 0);
    }
    EXPECT_FALSE(HeapCheckValue(*call.heap, lost));
    EXPECT_EQ(textOf(call, kept), "made in the section");
    EXPECT_EQ(textOf(call, inner), "made by a call inside the call");
    EXPECT_EQ(textOf(call, global), "for everybody");
    EXPECT_EQ(shown(answer), "answered,by,a,handler");
    collect();
    EXPECT_FALSE(HeapCheckValue(*call.heap, kept));
}

TEST_F(ValuesTest, AnAddressAnywhereInABlockKeepsIt) {
    enterFrame();
    const Value small = text("a text"), large = text(std::string(60'000, 'x'));
    const auto far = [&](Value value, size_t offset) {
        return platform::farSpace().addressOf(VALUESTRINGPOINTER(call, value) + offset).value;
    };
    markWord(*call.heap, call.frame, far(small, 3));
    markWord(*call.heap, call.frame, far(large, 59'999));
    markWord(*call.heap, call.frame, 0xFFFFFFFF);
    HEAPSWEEPFRAME(*call.heap, call.frame);
    EXPECT_EQ(heapFigures(*call.heap).blocks, 2u);
    HEAPSWEEPFRAME(*call.heap, call.frame);
    EXPECT_EQ(heapFigures(*call.heap).blocks, 0u);
}

TEST_F(ValuesTest, GlobalValuesThatAreFreedMakeRoomForNewOnes) {
    enterFrame();
    std::vector<Value> globals(500);
    for (int i = 0; i < 1'000'000; ++i) {
        Value &global = globals[static_cast<size_t>(i * 7 % 500)];
        if (global) VALUEFREE(call, global);
        global = copyOf(call, 0, VALUENEWDOUBLE(call, i + 0.5));
    }
    EXPECT_LT(heapFigures(*call.heap).held, 1u << 20);
    EXPECT_EQ(realOf(call, globals[7]), 999'501.5);
}

TEST_F(ValuesTest, AFullHeapFailsWithAnErrorAndGoesOn) {
    enterFrame();
    const std::string much(60'000, 'x');
    while (const Value value = text(much)) keep(value);
    EXPECT_EQ(call.error.number, 8058);
    CDBRESETPLERR(call);
    EXPECT_GT(variables[1].size(), 1000u);
    variables[1].resize(10);
    EXPECT_TRUE(text(much));
    EXPECT_TRUE(textOf(call, variables[1][9]) == much);
    leaveFrame();
    EXPECT_LT(heapFigures(*call.heap).held, 1u << 20);
}

// Counts references like the engine does.
struct Counter : EngineReferences {
    void add(Value reference) override { ++counts[reference.word]; }
    void release(Value reference) override { --counts[reference.word]; }
    bool sameLayer(CallRecord &, Value, Value) override { return true; }
    Value toText(CallRecord &call, Value object) override {
        return VALUENEWSTRING(call, "object " + std::to_string(referenceOf(call, object).word & 0xFFFF));
    }
    Value fromText(CallRecord &, TypeCode, Value) override { return noValue; }
    std::map<uint32_t, int> counts;
};

TEST_F(ValuesTest, ReferencesAreCountedOnceAFrameAndGivenBackWithIt) {
    setEngineReferences(std::make_unique<Counter>());
    const Value button(valueType::graphicReference, 9 << 16 | 24);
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
    variables[1] = {list};
    collect();
    EXPECT_EQ(count, 2);
    variables[1].clear();
    collect();
    EXPECT_EQ(count, 1);
    VALUEFROMCDBVALUE(call, button);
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
    code = {};
    EXPECT_EQ(HEAPGETBPFRAME(*call.heap, call.frame), 77u);
    // A literal: the frame, and the distance from its first instruction.
    const Value literal(valueType::handlerText, uint32_t{call.frame} << 16 | 0xFFFD);
    EXPECT_EQ(textOf(call, literal), "Hi");
    EXPECT_EQ(shown(releaseFrameKeeping(call, literal)), "Hi");
    EXPECT_EQ(platform::farSpace().kind(start), platform::SelectorKind::free);
}

} // namespace
} // namespace engine
