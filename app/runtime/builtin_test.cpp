/*
 * Pushes arguments downward onto the runtime's stack, calls adapters on them and compares what
 * comes back. Sample functions that echo their arguments show the order and offsets that bind
 * works out; the tests of arithmetic and refusal go through the machine's routine table instead.
 * Nothing pops the stack: within a test top only moves down, so each call finds its own arguments
 * at the lowest address.
 */
#include "app/runtime/builtin.h"
#include "app/runtime/machine/arithmetic.h"
#include "app/runtime/runtime_test_fixture.h"
#include "data/builtins.h"
#include "engine/values/numbers.h"

namespace app {
namespace {

using engine::Value;
namespace builtin = data::builtin;

// Each answers what it got.
Value opCat(engine::CallRecord &call, std::string_view a, std::string_view b) {
    return engine::VALUENEWSTRING(call, std::string(a) + "|" + std::string(b));
}
// Reads b as an integer without looking at its flag, so the right operand has to be one.
Number opMinus(Number a, Number b) {
    return {false, 0, (a.isInteger ? a.integer : a.real) - b.integer};
}
Value makeList(Runtime &runtime, uint16_t order, uint16_t count, Span<Value> values) {
    return engine::VALUENEWSTRING(runtime.call, std::to_string(order) + " " + std::to_string(count) + " " +
                                                    std::to_string(values[0].integer()) + " " +
                                                    std::to_string(values[1].integer()));
}
Number getArrayNumber(Value, uint16_t, Span<uint16_t> indexes) {
    return {true, indexes[0] * 10 + indexes[1]};
}

Value clearTextChunk(engine::CallRecord &call, ChunkRange chunk) {
    return engine::VALUENEWSTRING(call,
                                  std::to_string(chunk.start) + " " + std::to_string(chunk.holderWord()));
}

class BuiltinTest : public RuntimeTest {
protected:
    template<class T>
    void push(T item) {
        top -= sizeof item;
        std::memcpy(runtime.stack + top, &item, sizeof item);
    }
    // A number takes ten bytes on the stack, while Number keeps a flag, an integer and a real side
    // by side; push would copy the wrong layout.
    void pushNumber(Number number) {
        top -= 10;
        storeNumber(runtime.stack + top, number);
    }
    uint32_t callWith(const Routine &routine, unsigned size = 0) {
        return routine.adapter(runtime, runtime.stack + top, size);
    }

    uint16_t top = 0xFF00;
};

TEST_F(BuiltinTest, FunctionsGetTheirArgumentsAsTheByteCodePushesThem) {
    const auto text = [&](std::string_view characters) { return VALUENEWSTRING(runtime.call, characters); };
    const auto addressOf = [&](Value text) {
        return runtime.space->addressOf(engine::VALUESTRINGPOINTER(runtime.call, text));
    };
    push(addressOf(text("first")));
    // The last argument lies on top, so this null address is b, and it arrives as an empty text.
    push(platform::FarAddress());
    EXPECT_EQ(shown(Value(callWith(bind<opCat>))), "first|");

    // Reserves ten bytes for the result. Their near address goes on top of the operands, so the
    // adapter finds b at 2 and a at 12.
    const uint16_t place = top -= 10;
    pushNumber({false, 0, 2.5});
    pushNumber({true, 2});
    push(place);
    callWith(bind<opMinus>);
    EXPECT_EQ(loadNumber(runtime.stack + place).real, 0.5);

    // Those that leave their arguments to the caller have the first one on top.
    push(Value::integer(7));
    push(Value::integer(8));
    push(uint16_t{2});
    push(uint16_t{1});
    // Two words and two values make 12 bytes: the Span begins at 4 and has (12 - 4) / 4 = 2 items.
    // The value pushed last is item 0, hence 8 before 7.
    EXPECT_EQ(shown(Value(callWith(bind<makeList>, 12))), "1 2 8 7");

    ChunkRange chunk{.start = 5};
    chunk.setHolder(70000);
    push(chunk);
    EXPECT_EQ(shown(Value(callWith(bind<clearTextChunk>))), "5 70000");

    push(uint16_t{4});
    push(uint16_t{3});
    push(uint16_t{2});
    push(engine::nullValue);
    // The Value and the word take 6 of the 10 bytes, which leaves two indexes. No place for the
    // result is pushed here: the adapter answers where it lies.
    const uint32_t element = callWith(bind<getArrayNumber>, 10);
    EXPECT_EQ(loadNumber(runtime.stack + element).integer, 34);
}

TEST_F(BuiltinTest, NumbersStayIntegersAsLongAsTheyFit) {
    const Number large{true, INT32_MAX}, two{true, 2}, half{false, 0, 0.5};
    // Rows without a last field expect a real. 65536 * -32768 would fit an integer, but Times
    // refuses INT32_MIN. opDiv cuts towards zero (-7 by 2 is -3), while opMod takes the sign of
    // the divisor (7 by -3 is -2).
    struct {
        uint16_t routine;
        Number a, b;
        const char *shown;
        bool isInteger = false;
    } const cases[] = {
        {builtin::opPlus, large, two, "2147483649"},
        {builtin::opMinus, {true, -2}, large, "-2147483649"},
        {builtin::opTimes, {true, 65536}, {true, -32768}, "-2147483648"},
        {builtin::opTimes, {true, 46340}, {true, 46340}, "2147395600", true},
        {builtin::opDivide, {true, 7}, two, "3.5"},
        {builtin::opMinus, half, half, "0"},
        {builtin::opDiv, {true, -7}, two, "-3", true},
        {builtin::opMod, {true, 7}, {true, -3}, "-2", true},
        {builtin::opMod, {true, 5}, {true, 0}, "5"},
        {builtin::opDivide, two, {true, 0}, "error 8110: Error: Divide by zero."},
        {builtin::opTimes, {false, 0, 1e300}, {false, 0, 1e300}, "error 8110: Error: Overflow."},
        {builtin::opTimes, {false, 0, 1e-300}, {false, 0, 1e-300}, "error 8110: Error: Underflow."},
    };
    for (const auto &test : cases) {
        const uint16_t place = top -= 10;
        pushNumber(test.a);
        pushNumber(test.b);
        push(place);
        runtime.machine->routines[test.routine](runtime, runtime.stack + top, 22);
        const Number result = loadNumber(runtime.stack + place);
        EXPECT_EQ(shown(engine::VALUENEWFROMDOUBLE(runtime.call, asReal(result))), test.shown);
        EXPECT_EQ(result.isInteger, test.isInteger);
    }
}

TEST_F(BuiltinTest, UnwrittenRoutinesSaySo) {
    // Needs a slot that no family or feature binds; once this one has a function, the test must
    // take another.
    runtime.machine->routines[builtin::newResource](runtime, runtime.stack + top, 2);
    EXPECT_EQ(runtime.call.error.message, "Cannot execute this command in runtime version.");
}

} // namespace
} // namespace app
