// Calculating with the numbers of the script language: with integers as long as they suffice, then with
// reals. A result that is none (a division by zero, an overflow, an underflow) is a script error.
#pragma once

#include "engine/call_record.h"
#include "engine/values/native.h"

#include <bit>
#include <cstdint>

namespace app {

using engine::Number;

// What each operation does with two integers, if it can, and with two reals.
struct Plus {
    static bool integers(int32_t a, int32_t b, int32_t &result) {
        return !__builtin_add_overflow(a, b, &result);
    }
    static double reals(double a, double b) { return a + b; }
};
struct Minus {
    static bool integers(int32_t a, int32_t b, int32_t &result) {
        return !__builtin_sub_overflow(a, b, &result);
    }
    static double reals(double a, double b) { return a - b; }
};
struct Times {
    static bool integers(int32_t a, int32_t b, int32_t &result) {
        return !__builtin_mul_overflow(a, b, &result) && result != INT32_MIN;
    }
    static double reals(double a, double b) { return a * b; }
};
struct Divide {
    static bool integers(int32_t, int32_t, int32_t &) { return false; }
    static double reals(double a, double b) { return a / b; }
};

inline double asReal(Number number) {
    return number.isInteger ? number.integer : number.real;
}

// A result of this kind can have come about only in order: it is neither zero nor denormal, neither infinite
// nor no number.
inline bool isPlainReal(double number) {
    constexpr uint64_t exponent = 0x7FF;
    return (std::bit_cast<uint64_t>(number) >> 52 & exponent) - 1 < exponent - 1;
}

// Does an operation on reals once more, looks at what went wrong, and records it.
double calculateChecked(engine::CallRecord &call, double (*operation)(double, double), double a, double b);

template<class Operation>
Number calculate(engine::CallRecord &call, Number a, Number b) {
    Number result;
    if (a.isInteger && b.isInteger && Operation::integers(a.integer, b.integer, result.integer))
        return result;
    result.isInteger = false;
    result.real = Operation::reals(asReal(a), asReal(b));
    if (!isPlainReal(result.real)) [[unlikely]]
        result.real = calculateChecked(call, Operation::reals, asReal(a), asReal(b));
    return result;
}

inline bool isLess(Number a, Number b) {
    return a.isInteger && b.isInteger ? a.integer < b.integer : asReal(a) < asReal(b);
}
inline bool isLessEqual(Number a, Number b) {
    return a.isInteger && b.isInteger ? a.integer <= b.integer : asReal(a) <= asReal(b);
}

} // namespace app
