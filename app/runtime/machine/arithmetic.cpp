// The operators on numbers.
#include "app/runtime/machine/arithmetic.h"

#include "app/runtime/builtin.h"

namespace app {

// checkedReal clears the math error state, runs the operation and records in call what went wrong.
// A zero isn't a plain real, so even 1.5 - 1.5 is calculated again here.
double calculateChecked(engine::CallRecord &call, double (*operation)(double, double), double a, double b) {
    return checkedReal(call, [=] { return operation(a, b); }).real;
}

namespace {

using engine::CallRecord;

// The 1 is an integer, so integers stay integers until they overflow: 2147483647 becomes the real
// 2147483648.
Number increment(CallRecord &call, Number number) {
    return calculate<Plus>(call, number, {true, 1});
}
Number decrement(CallRecord &call, Number number) {
    return calculate<Minus>(call, number, {true, 1});
}

// Two integers are compared as such and other pairs as reals, so 2 equals 2.0. Nothing is lost by
// that, as a double holds each 32-bit integer exactly.
bool equalNumber(Number a, Number b) {
    return isEqual(a, b);
}
bool lessNumber(Number a, Number b) {
    return isLess(a, b);
}
bool lessEqualNumber(Number a, Number b) {
    return isLessEqual(a, b);
}

// Whether a loop goes on.
bool loopLimitLong(int32_t variable, int32_t limit, bool downward) {
    // The limit is included: a loop from 1 to 3 still runs at 3, and one upward from 4 to 3
    // doesn't start.
    return downward ? variable >= limit : variable <= limit;
}
bool loopLimitNumber(Number variable, Number limit, bool downward) {
    return downward ? isLessEqual(limit, variable) : isLessEqual(variable, limit);
}

// Plain steps of integers, with which loops and page ranges count. They wrap around.
int32_t addLong(int32_t a, int32_t b) {
    // Adds as unsigned because signed overflow is undefined: 2147483647 + 1 gives -2147483648.
    return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
}
int32_t decrementLong(int32_t number) {
    return addLong(number, -1);
}
// Below zero it goes on from the top: 0 - 1 gives 65535.
uint16_t subtractInt(uint16_t a, uint16_t b) {
    return a - b;
}
uint16_t incrementInt(uint16_t number) {
    return number + 1;
}

// Each operator is its own instance of calculate. Divide declines integers, so opDivide gives a
// real even for 6 / 3, while opDiv and opMod keep integers where they can.
constexpr Binding list[] = {
    {"opPlus", bind<calculate<Plus>>},
    {"opMinus", bind<calculate<Minus>>},
    {"opTimes", bind<calculate<Times>>},
    {"opDivide", bind<calculate<Divide>>},
    {"opDiv", bind<calculate<DivideWhole>>},
    {"opMod", bind<calculate<Remainder>>},
    {"increment", bind<increment>},
    {"decrement", bind<decrement>},
    {"equalNumber", bind<equalNumber>},
    {"lessNumber", bind<lessNumber>},
    {"lessNumberOld", bind<lessNumber>},
    {"lessEqualNumber", bind<lessEqualNumber>},
    {"loopLimitLong", bind<loopLimitLong>},
    {"loopLimitNumber", bind<loopLimitNumber>},
    {"addLong", bind<addLong>},
    {"decrementLong", bind<decrementLong>},
    {"subtractInt", bind<subtractInt>},
    {"incrementInt", bind<incrementInt>},
};

} // namespace

extern constinit const std::span<const Binding> arithmeticRoutines = list;

} // namespace app
