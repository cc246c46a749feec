// Calculating with the numbers of the script language: with integers as long as they suffice, then with
// reals. A result that is none (a division by zero, an overflow, an underflow) is a script error.
#pragma once

#include "engine/call_record.h"
#include "engine/values/native.h"
#include "engine/values/numbers.h"

#include <bit>
#include <cmath>
#include <cstdint>
#include <vector>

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
struct DivideWhole {
    static bool integers(int32_t a, int32_t b, int32_t &result) {
        if (!canDivide(a, b)) return false;
        result = a / b;
        return true;
    }
    static double reals(double a, double b) { return std::trunc(a / b); }

    static bool canDivide(int32_t a, int32_t b) { return b != 0 && (b != -1 || a != INT32_MIN); }
};
struct Remainder { // has the sign of b
    static bool integers(int32_t a, int32_t b, int32_t &result) {
        if (!DivideWhole::canDivide(a, b)) return false;
        result = a % b;
        if (result && (result ^ b) < 0) result += b;
        return true;
    }
    static double reals(double a, double b) { return b == 0 ? a : a - std::floor(a / b) * b; }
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

// The outcome of a calculation with reals. What goes wrong in it is recorded.
template<class Calculation>
Number checkedReal(engine::CallRecord &call, Calculation calculation) {
    engine::MATHERRFLOAT(); // forget what others have done
    // The compiler can't know what the pointer leads to, so nothing is calculated earlier or later than here.
    double (*volatile run)(Calculation &) = [](Calculation &calculate) -> double { return calculate(); };
    const double result = run(calculation);
    if (engine::MATHERRFLOAT()) engine::MATHERROR(call);
    return {false, 0, result};
}
// Does an operation on reals once more, to look at what went wrong.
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

inline bool isEqual(Number a, Number b) {
    return a.isInteger && b.isInteger ? a.integer == b.integer : asReal(a) == asReal(b);
}
inline bool isLess(Number a, Number b) {
    return a.isInteger && b.isInteger ? a.integer < b.integer : asReal(a) < asReal(b);
}
inline bool isLessEqual(Number a, Number b) {
    return a.isInteger && b.isInteger ? a.integer <= b.integer : asReal(a) <= asReal(b);
}

// The numbers in a list and in lists within it, up to the first element that is none; that one, and a list
// without numbers, are errors.
std::vector<double> numbersOf(engine::CallRecord &call, engine::Value list);

} // namespace app
