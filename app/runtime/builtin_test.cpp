#include "app/runtime/builtins.h"
#include "engine/values/lists.h"
#include "engine/values/values_test_fixture.h"

#include <gtest/gtest.h>

namespace app {
namespace {

using engine::Number;
using engine::Value;

// Each answers what it got.
Value opCat(engine::CallRecord &call, std::string_view a, std::string_view b) {
    return engine::VALUENEWSTRING(call, std::string(a) + "|" + std::string(b));
}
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

class BuiltinTest : public engine::ValuesTest {
protected:
    BuiltinTest() {
        runtime.call = call;
        runtime.space = &platform::farSpace();
        const auto stack = runtime.space->allocate(platform::SelectorKind::stack, 0x10000 + 16);
        runtime.stack = runtime.space->pointer(stack);
    }

    template<class T>
    void push(T item) {
        top -= sizeof item;
        std::memcpy(runtime.stack + top, &item, sizeof item);
    }
    void pushNumber(Number number) {
        top -= 10;
        storeNumber(runtime.stack + top, number);
    }
    uint32_t callWith(const Binding &routine, unsigned size = 0) {
        return routine.adapter(runtime, runtime.stack + top, size);
    }

    Runtime runtime;
    uint16_t top = 0xFF00;
};

TEST_F(BuiltinTest, FunctionsGetTheirArgumentsAsTheByteCodePushesThem) {
    const auto addressOf = [&](Value text) {
        return runtime.space->addressOf(engine::VALUESTRINGPOINTER(call, text));
    };
    push(addressOf(text("first")));
    push(platform::FarAddress());
    EXPECT_EQ(shown(Value(callWith(bind<builtin::opCat, opCat>))), "first|");

    const uint16_t place = top -= 10;
    pushNumber({false, 0, 2.5});
    pushNumber({true, 2});
    push(place);
    callWith(bind<builtin::opMinus, opMinus>);
    EXPECT_EQ(loadNumber(runtime.stack + place).real, 0.5);

    // Those that leave their arguments to the caller have the first one on top.
    push(Value::integer(7));
    push(Value::integer(8));
    push(uint16_t{2});
    push(uint16_t{1});
    EXPECT_EQ(shown(Value(callWith(bind<builtin::makeList, makeList>, 12))), "1 2 8 7");

    push(uint16_t{4});
    push(uint16_t{3});
    push(uint16_t{2});
    push(engine::nullValue);
    const uint32_t element = callWith(bind<builtin::getArrayNumber, getArrayNumber>, 10);
    EXPECT_EQ(loadNumber(runtime.stack + element).integer, 34);
}

TEST_F(BuiltinTest, UnwrittenRoutinesSaySo) {
    builtinRoutine(builtin::zorvInternalTest)(runtime, runtime.stack + top, 4);
    EXPECT_EQ(runtime.call.error.message, "Command or expression not supported in this version of Quorvane.");
}

} // namespace
} // namespace app
