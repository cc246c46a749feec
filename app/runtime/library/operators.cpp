// The operators on texts, bits and values of any kind. Those on plain numbers are in arithmetic.cpp.
#include "app/runtime/library/operators.h"

#include "app/runtime/builtin.h"
#include "app/runtime/machine/arithmetic.h"
#include "engine/values/conversion.h"
#include "engine/values/dates.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;
using std::string_view;
namespace valueType = engine::valueType;

// ---- Texts ----

Value join(CallRecord &call, std::initializer_list<string_view> parts) {
    // The length is summed up before anything is joined, so a text that is too long gives an error
    // and null, not a shortened text.
    constexpr size_t longest = 65500;
    size_t length = 0;
    for (const string_view part : parts) length += part.size();
    if (length <= longest) return joinTexts(call, parts);
    CDBSETPLERR(call, engine::errorNumber::textTooLong);
    return engine::nullValue;
}
Value opCat(CallRecord &call, string_view a, string_view b) {
    return join(call, {a, b});
}
// The blank counts towards the length and stands even beside an empty text.
Value opCatCat(CallRecord &call, string_view a, string_view b) {
    return join(call, {a, " ", b});
}

bool opContains(string_view text, string_view part) {
    return engine::VALUESTRSTRI(text, part).has_value();
}
bool opIsIn(string_view part, string_view text) {
    return opContains(text, part);
}
bool opIsNotIn(string_view part, string_view text) {
    return !opContains(text, part);
}

bool opNot(bool a) {
    return !a;
}

// ---- Comparisons ----

enum class Relation { equal, unequal, less, lessEqual };

// Turns the sign of a three-way comparison into an answer. There is no relation for greater: a > b
// is b < a.
template<Relation relation>
constexpr bool holds(int order) {
    switch (relation) {
    case Relation::equal: return order == 0;
    case Relation::unequal: return order != 0;
    case Relation::less: return order < 0;
    case Relation::lessEqual: return order <= 0;
    }
}
template<Relation relation>
bool compareTexts(string_view a, string_view b) {
    return holds<relation>(platform::lstrcmpi(a, b));
}
template<Relation relation>
bool compareNames(string_view a, string_view b) {
    return holds<relation>(engine::COMPAREASNAME(a, b));
}
template<Relation relation>
bool compareDates(CallRecord &call, Value a, Value b) {
    return holds<relation>(VALUECOMPAREDATE(call, a, b));
}

// Whether two values are the same to an author: as keywords where one of them is a keyword or null, else as
// numbers, else as texts. Nothing: they can't be compared, and are neither equal nor unequal.
std::optional<bool> areEqual(CallRecord &call, Value a, Value b) {
    if (a.type() == valueType::integer && b.type() == valueType::integer) return a == b;
    // A colour is the same, whether it is written by hue or by red, green and blue.
    const auto isColor = [](Value value) {
        return value.type() == valueType::color || value.type() == valueType::rgbColor;
    };
    if (a.type() != b.type() && isColor(a) && isColor(b)) return a.payload() == b.payload();
    // Unlike in orderOf, the attempt lasts to the end of the function and covers the texts too.
    const engine::TryOnly attempt(call);
    const auto isWord = [](Value value) {
        return value.type() == valueType::name || value.type() == valueType::keyword;
    };
    if (isWord(a) || isWord(b)) {
        // When both are words, the first one sets the type.
        const Value word = isWord(a) ? a : b, other = isWord(a) ? b : a;
        if (engine::isList(other) && STACKGETSIZE(call, other) > 1) return false; // no word has a comma
        // The other value is converted to the word's own type and compared there. When that fails,
        // the texts decide; numbers aren't tried once a word is involved.
        const engine::TypeCode type =
            word.type() == valueType::keyword ? word.keywordType() : engine::TypeCode{valueType::name};
        if (const Value converted = VALUEAS(call, type, other)) return converted == word;
    } else if (const auto first = engine::VALUEASC<Number>(call, engine::constraintType::number, a)) {
        // When only one of the two reads as a number, the texts decide.
        if (const auto second = engine::VALUEASC<Number>(call, engine::constraintType::number, b))
            return isEqual(*first, *second);
    }
    const auto first = engine::VALUEASC<string_view>(call, valueType::string, a);
    const auto second = engine::VALUEASC<string_view>(call, valueType::string, b);
    if (!first || !second) return std::nullopt;
    return platform::lstrcmpi(*first, *second) == 0;
}
bool equal(CallRecord &call, Value a, Value b) {
    return areEqual(call, a, b) == true;
}
// Not the negation of equal: an empty optional matches neither true nor false, so both routines
// answer false for values that can't be compared.
bool unequal(CallRecord &call, Value a, Value b) {
    return areEqual(call, a, b) == false;
}

// Lists go by their count, texts by their length, everything else by isNull().
bool isEmpty(CallRecord &call, Value value) {
    if (value.type() == valueType::stack) return STACKGETSIZE(call, value) == 0;
    return value.isText() ? textOf(call, value).empty() : value.isNull();
}
bool isNotEmpty(CallRecord &call, Value value) {
    return !isEmpty(call, value);
}

// Made for less and lessEqual only; any other relation would be answered as lessEqual. An
// unordered pair gives false for both, so a < b can't be replaced by the negation of b <= a.
template<Relation relation>
bool compareValues(CallRecord &call, Value a, Value b) {
    const std::partial_ordering order = orderOf(call, a, b);
    return relation == Relation::less ? order < 0 : order <= 0;
}

// ---- Bits ----

// The low 32 bits of a number without its fraction.
int32_t bitsOf(Number number) {
    if (number.isInteger) return number.integer;
    // Stays below the limit of int64_t, about 9.22e18, beyond which the cast would be undefined;
    // larger numbers and NaN give 0. The fraction goes first, then the upper bits: 4294967295.7
    // becomes 4294967295 and then -1.
    constexpr double most = 9e18;
    return std::abs(number.real) < most ? static_cast<int32_t>(static_cast<int64_t>(number.real)) : 0;
}
Number opBitAnd(Number a, Number b) {
    return {true, bitsOf(a) & bitsOf(b)};
}
Number opBitOr(Number a, Number b) {
    return {true, bitsOf(a) | bitsOf(b)};
}
Number opBitXor(Number a, Number b) {
    return {true, bitsOf(a) ^ bitsOf(b)};
}
Number opBitNot(Number a) {
    return {true, ~bitsOf(a)};
}
// The low byte of the distance counts. Backwards the sign fills in.
Number shift(Number number, int32_t distance, bool forwards) {
    const int32_t bits = bitsOf(number);
    // A negative distance turns the direction round: left by -1 is right by 1.
    if (distance < 0) forwards = !forwards;
    // Widened to 64 bits because the lowest int32_t has no positive counterpart. A distance of 257
    // counts as 1, and 256 as 0.
    const auto count = static_cast<uint8_t>(distance < 0 ? -static_cast<int64_t>(distance) : distance);
    // A shift of 32 bits by 32 or more would be undefined. Backwards 31 leads to the same end, 0
    // or -1 by the sign: -8 by 40 is -1. Forwards nothing is left from 32 on.
    if (!forwards) return {true, bits >> std::min<int>(count, 31)};
    return {true, count < 32 ? static_cast<int32_t>(static_cast<uint32_t>(bits) << count) : 0};
}
Number opBitShiftLeft(Number a, Number b) {
    return shift(a, bitsOf(b), true);
}
Number opBitShiftRight(Number a, Number b) {
    return shift(a, bitsOf(b), false);
}

// Pairs each name with its routine. The comparison templates are spelled out once for each
// relation, and the end of a name tells the rule: Text, Name, Date or Value.
constexpr Binding list[] = {
    {"opCat", bind<opCat>},
    {"opCatCat", bind<opCatCat>},
    {"opContains", bind<opContains>},
    {"opIsIn", bind<opIsIn>},
    {"opIsNotIn", bind<opIsNotIn>},
    {"opNot", bind<opNot>},
    {"equalText", bind<compareTexts<Relation::equal>>},
    {"unequalText", bind<compareTexts<Relation::unequal>>},
    {"lessText", bind<compareTexts<Relation::less>>},
    {"lessEqualText", bind<compareTexts<Relation::lessEqual>>},
    {"equalName", bind<compareNames<Relation::equal>>},
    {"unequalName", bind<compareNames<Relation::unequal>>},
    {"lessName", bind<compareNames<Relation::less>>},
    {"lessEqualName", bind<compareNames<Relation::lessEqual>>},
    {"equalDate", bind<compareDates<Relation::equal>>},
    {"unequalDate", bind<compareDates<Relation::unequal>>},
    {"lessDate", bind<compareDates<Relation::less>>},
    {"lessEqualDate", bind<compareDates<Relation::lessEqual>>},
    {"equal", bind<equal>},
    {"unequal", bind<unequal>},
    {"lessValue", bind<compareValues<Relation::less>>},
    {"lessEqualValue", bind<compareValues<Relation::lessEqual>>},
    {"isEmpty", bind<isEmpty>},
    {"isNotEmpty", bind<isNotEmpty>},
    {"opBitAnd", bind<opBitAnd>},
    {"opBitOr", bind<opBitOr>},
    {"opBitXor", bind<opBitXor>},
    {"opBitNot", bind<opBitNot>},
    {"opBitShiftLeft", bind<opBitShiftLeft>},
    {"opBitShiftRight", bind<opBitShiftRight>},
};

} // namespace

std::partial_ordering orderOf(CallRecord &call, Value a, Value b) {
    {
        // The block ends the attempt before the texts are tried, so that their failure is
        // recorded. When "10" and "9" both read as numbers, 9 comes first; as texts "10" would.
        const engine::TryOnly attempt(call);
        const auto first = engine::VALUEASC<Number>(call, engine::constraintType::number, a);
        const auto second =
            first ? engine::VALUEASC<Number>(call, engine::constraintType::number, b) : std::nullopt;
        // A NaN on either side makes the pair unordered, and the texts aren't tried.
        if (second) return asReal(*first) <=> asReal(*second);
    }
    const auto first = engine::VALUEASC<string_view>(call, valueType::string, a);
    // The second value is converted only if the first has a text, so no more than one of the two
    // conversions can fail.
    const auto second = first ? engine::VALUEASC<string_view>(call, valueType::string, b) : std::nullopt;
    return second ? std::partial_ordering(platform::lstrcmpi(*first, *second) <=> 0)
                  : std::partial_ordering::unordered;
}

// A const at namespace scope is private to its file unless it is declared extern. constinit
// guarantees that the table stands before any dynamic initialisation runs.
extern constinit const std::span<const Binding> operatorRoutines = list;

} // namespace app
