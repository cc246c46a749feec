// Mathematical functions, rounding, random numbers and what lists of numbers add up to.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/arithmetic.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "platform/format.h"
#include "utilities/texts.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;

Number real(double number) {
    return {false, 0, number};
}

// ---- Functions of the C library ----

// Their names are shown to the author: "Domain error in sqrt(-1,0)".
struct Name {
    // A string literal can't be a template argument, but this structure can. It holds seven
    // letters and a zero; a longer name doesn't compile.
    template<size_t size>
    consteval Name(const char (&name)[size]) {
        std::copy_n(name, size, text);
    }
    char text[8] = {};
};

void recordFault(CallRecord &call, unsigned flags, const char *name, double a, double b) {
    static constexpr struct {
        unsigned flag;
        uint16_t text;
    } kinds[] = {{platform::invalidNumber, 5551},
                 {platform::divisionByZero, 5552},
                 {platform::numberOverflow, 5553},
                 {platform::numberUnderflow, 5554}};
    // The first kind whose flag is set is reported and ends the search, so the order of the table
    // decides when several are. Without a flag no error is set, and the result stands as it is.
    for (const auto &kind : kinds)
        if (flags & kind.flag) {
            constexpr uint16_t pattern = 8031;
            const std::string_view text = *utilities::LOADRESSTR(kind.text);
            return CDBSETPLERR(call, errorNumber::inOtherWords,
                               platform::wsprintf(*utilities::LOADRESSTR(pattern), text, name, a, b));
        }
}

template<class Calculate>
Number checked(CallRecord &call, const char *name, double a, double b, Calculate calculate) {
    // The usual case costs one calculation and no look at the flags. Only a result that isn't a
    // plain real is calculated again, so `calculate` must give the same result twice and have no
    // other effect.
    double result = calculate();
    if (!isPlainReal(result)) [[unlikely]] {
        platform::clearCalculationFlags(); // forget what others have done, and look at it once more
        result = calculate();
        recordFault(call, platform::calculationFlags(), name, a, b);
    }
    return real(result);
}

template<double (*function)(double), Name name>
Number call1(CallRecord &call, Number x) {
    // volatile makes both runs read the number anew, so the compiler can't reuse the first result
    // and leave the second run without flags.
    const volatile double a = asReal(x);
    return checked(call, name.text, a, 0, [&] { return function(a); });
}
template<double (*function)(double, double), Name name>
Number call2(CallRecord &call, Number x, Number y) {
    const volatile double a = asReal(x), b = asReal(y);
    return checked(call, name.text, a, b, [&] { return function(a, b); });
}

Number log(CallRecord &call, Number x, Number base) {
    const double a = call1<::log, "log">(call, x).real;
    const double b = call1<::log, "log">(call, base).real;
    // log(8, 2) is about 2.079 / 0.693, which is 3. After an error the division is skipped, so its
    // own error can't come on top. A base of 1 has the logarithm 0 and is left to Divide.
    return call.error ? real(0) : calculate<Divide>(call, real(a), real(b));
}

// ---- Whole numbers ----

Number abs(Number x) {
    return real(std::abs(asReal(x)));
}
Number ceiling(Number x) {
    return real(std::ceil(asReal(x)));
}
Number floor(Number x) {
    return real(std::floor(asReal(x)));
}

// To a multiple of a power of ten, halves away from zero. Calculated numbers that miss a half by their last
// digits count as one.
Number round(Number x, int16_t place) {
    // A positive place rounds before the decimal point: 1250 with place 2 becomes 12.5, then 13,
    // then 1300. A negative one rounds after it: 2.347 with place -2 becomes 234.7, then 235, then
    // 2.35.
    const double unit = std::pow(10.0, std::abs(place));
    const double scaled = place > 0 ? asReal(x) / unit : asReal(x) * unit;
    double whole;
    const double fraction = std::abs(std::modf(scaled, &whole));
    constexpr double almostHalf = 0.499999999999;
    // modf cuts towards zero, so the step goes away from it: -2.5 becomes -2, then -3.
    if (fraction > almostHalf) whole += scaled < 0 ? -1 : 1;
    return real(place > 0 ? whole * unit : whole / unit);
}

// Without its fraction. What misses the next whole number by its last significant digit is that number.
Number truncate(Number x) {
    // Works without the sign, which copysign puts back at the end.
    const double size = std::abs(asReal(x));
    double whole;
    const double fraction = std::modf(size, &whole);
    constexpr int significant = 15;
    // How many of the 15 digits are left after the point: 123.4 leaves 13, so only a fraction
    // above 1 - 10^-13 counts as a whole. From 10^15 on none are left, and zero gives infinity;
    // both fail the test below and are simply cut.
    const double digits = significant - std::trunc(std::log10(size));
    if (digits >= 1 && digits <= significant && fraction > 1 - std::pow(10.0, -digits)) ++whole;
    return real(std::copysign(whole, asReal(x)));
}

// ---- Random numbers ----

uint16_t random(Runtime &runtime, uint16_t most) {
    // Read as signed, so anything above 32767 is refused along with zero.
    const auto number = static_cast<int16_t>(most);
    if (number <= 0) {
        constexpr uint16_t outsideRandom = 8030;
        CDBSETPLERR(runtime.call, outsideRandom, number);
        return 0;
    }
    constexpr unsigned range = 32768;
    // With `most` 6, a next number of 0 gives 1 and 32767 gives 196602 / 32768 + 1, which is 6.
    return static_cast<uint16_t>(unsigned{runtime.random.next()} * most / range + 1);
}
void seed(Runtime &runtime, uint16_t start) {
    runtime.random.state = start;
    // The first ten numbers after a new start are dropped; the script's first random number is the
    // eleventh.
    for (int i = 0; i < 10; ++i) runtime.random.next();
}

// ---- Lists ----

template<auto combine>
Number overList(CallRecord &call, Value list) {
    const std::vector<double> numbers = numbersOf(call, list);
    // numbersOf() sets an error when it finds no number, so `combine` never sees an empty vector.
    // largest() and smallest() rely on that, as they dereference what they find, and so does the
    // division in average().
    if (call.error) return {};
    return checkedReal(call, [&] { return combine(numbers); });
}
double largest(const std::vector<double> &numbers) {
    return *std::ranges::max_element(numbers);
}
double smallest(const std::vector<double> &numbers) {
    return *std::ranges::min_element(numbers);
}
double sum(const std::vector<double> &numbers) {
    return std::accumulate(numbers.begin(), numbers.end(), 0.0);
}
double average(const std::vector<double> &numbers) {
    return sum(numbers) / static_cast<double>(numbers.size());
}

// The name in the template argument is the one shown in messages and can differ from the script's:
// a fault in ln is reported as log, one in opExp as pow.
constexpr Binding list[] = {
    {"acos", bind<call1<::acos, "acos">>},
    {"asin", bind<call1<::asin, "asin">>},
    {"atan", bind<call1<::atan, "atan">>},
    {"cos", bind<call1<::cos, "cos">>},
    {"sin", bind<call1<::sin, "sin">>},
    {"tan", bind<call1<::tan, "tan">>},
    {"cosh", bind<call1<::cosh, "cosh">>},
    {"sinh", bind<call1<::sinh, "sinh">>},
    {"tanh", bind<call1<::tanh, "tanh">>},
    {"exp", bind<call1<::exp, "exp">>},
    {"ln", bind<call1<::log, "log">>},
    {"sqrt", bind<call1<::sqrt, "sqrt">>},
    {"atan2", bind<call2<::atan2, "atan2">>},
    {"hypotenuse", bind<call2<::hypot, "hypot">>},
    {"opExp", bind<call2<::pow, "pow">>},
    {"log", bind<log>},
    {"abs", bind<abs>},
    {"ceiling", bind<ceiling>},
    {"floor", bind<floor>},
    {"round", bind<round>},
    {"truncate", bind<truncate>},
    {"random", bind<random>},
    {"seed", bind<seed>},
    {"average", bind<overList<average>>},
    {"max", bind<overList<largest>>},
    {"min", bind<overList<smallest>>},
    {"sum", bind<overList<sum>>},
};

} // namespace

std::vector<double> numbersOf(CallRecord &call, Value list) {
    std::vector<double> numbers;
    // Answers whether to go on: the first element that can't be converted ends both loops.
    const auto add = [&](Value value) {
        const auto number = engine::VALUEASC<double>(call, engine::valueType::double_, value);
        if (number) numbers.push_back(*number);
        return number.has_value();
    };
    bool goesOn = true;
    for (uint32_t i = 0; goesOn && i < STACKGETSIZE(call, list); ++i) {
        const Value element = STACKELEMENT(call, list, i);
        if (element.isNumber()) {
            goesOn = add(element);
            continue;
        }
        // A list in the place of a number: sum(prices).
        const Value inner = VALUEAS(call, engine::valueType::stack, element);
        // Only one level is opened: 1, (2, 3), 4 gives four numbers, while a list inside the inner
        // one is converted to a number like any other element.
        for (uint32_t j = 0; goesOn && j < STACKGETSIZE(call, inner); ++j)
            goesOn = add(STACKELEMENT(call, inner, j));
    }
    // An empty list is an error, even for sum, not a 0.
    if (numbers.empty()) CDBSETPLERR(call, 8043);
    return numbers;
}

extern constinit const std::span<const Binding> mathematicalRoutines = list;

} // namespace app
