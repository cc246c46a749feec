/*
 * Turns a value into a wanted type, as another value or as a native C++ one. VALUEAS first keeps a
 * value that already has the type, then tries one whose type the constraint accepts, and otherwise
 * calls convert, whose last resort is the way through text. VALUECHECK tests the result: numeric
 * types against their range, others through passingValue. VALUEASC takes a shorter path for
 * numbers and leaves the rest to VALUEAS. RaiseConversionError looks up the error that belongs to
 * the wanted type.
 */
#include "engine/values/conversion.h"

#include "data/lookup.h"
#include "engine/values/keywords.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/operations.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

#include <algorithm>

namespace engine {
namespace {

// The table begins with constraintType::number. Only constraint types may be passed, since the
// index is not checked.
const data::ConstraintType &constraint(TypeCode type) {
    return data::constraintTypes[type - constraintType::number];
}

bool accepts(TypeCode wanted, Value value) {
    if (!isConstraintType(wanted)) return false;
    // A keyword counts as a member of its set, not as a keyword in general.
    const TypeCode type = value.type() == valueType::keyword ? value.keywordType() : value.type();
    return std::ranges::find(constraint(wanted).accepts, type) != constraint(wanted).accepts.end();
}

// Types that a number becomes without going through text.
bool isNumeric(TypeCode type) {
    return type == valueType::integer || type == valueType::longInteger || type == valueType::double_ ||
           (type >= constraintType::number && type <= constraintType::plusLong) ||
           type == constraintType::nonZeroWord || type == constraintType::lineEndSize ||
           type == constraintType::float_;
}

// ---- Numbers into the numeric types ----

// A real that is whole, and fits, counts as an integer.
Number numberOf(double real) {
    // The range is tested before the cast, which is undefined for reals that do not fit. These get
    // 0, which differs from them, and so stay reals: 3.0 becomes the integer 3, while 2.5 and 3e9
    // do not change.
    const auto whole = real >= INT32_MIN && real <= INT32_MAX ? static_cast<int32_t>(real) : 0;
    return whole == real ? Number{true, whole} : Number{false, 0, real};
}

// A number as the wanted type takes it; nothing when it is out of range. Records nothing.
std::optional<Number> fitNumber(CallRecord &call, TypeCode wanted, Number number) {
    // Real types take any number, without range or rounding.
    if (wanted == valueType::double_ || wanted == constraintType::float_)
        return Number{false, 0, number.isInteger ? number.integer : number.real};
    if (wanted == constraintType::number) return number;
    // Rounded first and compared afterwards, so the limits apply to the rounded number.
    const std::optional<double> whole =
        number.isInteger ? std::optional<double>(number.integer) : roundedReal(call, number.real);
    const bool bounded = isConstraintType(wanted);
    const double low = bounded ? static_cast<double>(constraint(wanted).low) : INT32_MIN;
    const double high = bounded ? static_cast<double>(constraint(wanted).high) : INT32_MAX;
    // Written as a negation so that a number which is not comparable is refused as well.
    if (!whole || !(*whole >= low && *whole <= high)) return std::nullopt;
    // A dword above 2,147,483,647 comes out as a real, because it does not fit the integer field.
    return numberOf(*whole);
}

// Reads a number from wherever the value keeps it; a property enumeration is resolved first and
// then read the same way. Anything else, text included, gives nothing.
std::optional<Number> numberOf(CallRecord &call, Value value) {
    if (value.type() == valueType::integer) return Number{true, value.integer()};
    if (value.type() == valueType::longInteger) return Number{true, datumOf<int32_t>(call, value)};
    if (value.isNumber()) return numberOf(realOf(call, value));
    if (value.type() == valueType::propertyEnumeration) return numberOf(call, PROPENUMTOINTEGER(call, value));
    return std::nullopt;
}

Value valueOf(CallRecord &call, const Number &number) {
    return number.isInteger ? VALUENEWFROMLONG(call, number.integer) : VALUENEWFROMDOUBLE(call, number.real);
}

// Expects a number that fitNumber has let through, as the casts check nothing.
Native nativeOf(TypeCode wanted, const Number &number) {
    const double real = number.isInteger ? number.integer : number.real;
    switch (wanted) {
    case constraintType::int_:
    case constraintType::plusInt:
    case constraintType::lineEndSize: return static_cast<int16_t>(number.integer);
    case constraintType::word:
    case constraintType::nonZeroWord: return static_cast<uint16_t>(number.integer);
    // Taken from the real, because for 3,000,000,000 the integer field is 0.
    case constraintType::dword: return static_cast<uint32_t>(real);
    case constraintType::number: return number;
    case constraintType::float_: return static_cast<float>(real);
    case valueType::double_: return real;
    }
    return number.integer;
}

// For these types a failed text is reported with their own error, even when a number in it was
// refused.
bool keepsOwnError(TypeCode wanted) {
    return isOneOf(wanted, {constraintType::pointer, constraintType::cursor, constraintType::caretLocation,
                            constraintType::sizeLimit, constraintType::defaultPosition,
                            constraintType::defaultClientSize});
}

// ---- Conversion by way of text ----

Value fromText(CallRecord &call, TypeCode wanted, Value text) {
    if (wanted == valueType::string) return text;
    if (!isConstraintType(wanted)) return VALUEFROMSTRING(call, wanted, text);

    // Cleared so that only refusals from the attempts below count. The old state is put back
    // afterwards, so that a conversion inside another one does not disturb it.
    const bool before = std::exchange(call.numberRefused, false);
    Value found;
    {
        const TryOnly attempt(call);
        // The first accepted type that can read the text wins, so the order in the table decides
        // between several readings.
        for (const TypeCode type : constraint(wanted).accepts)
            if ((found = VALUEFROMSTRING(call, type, text))) break;
    }
    const bool noNumber = std::exchange(call.numberRefused, before);
    // Reading gave an accepted type, but range, class or elements have not been tested yet.
    if (found) return VALUECHECK(call, wanted, found);
    RaiseConversionError(call, noNumber && !keepsOwnError(wanted) ? constraintType::number : wanted, text);
    return noValue;
}

Value convert(CallRecord &call, TypeCode wanted, Value value) {
    if (value.isNumber() && isNumeric(wanted)) return VALUECHECK(call, wanted, value);
    // Text is left out here, because it is split into elements by its own reader further down.
    if (wanted == valueType::stack && !value.isText()) {
        // Places and colours are lists of their numbers, everything else is one element.
        const bool isSpread = isOneOf(value.type(), {valueType::point, valueType::stackPoint, valueType::rect,
                                                     valueType::color, valueType::rgbColor});
        const Value list = VALUENEWSTACK(call);
        // Null makes an empty list. A point 3,4 gives two elements, an object just one.
        return list && (value.isNull() || (isSpread ? STACKPUSH : STACKPUSHONE)(call, list, value)) ? list
                                                                                                    : noValue;
    }
    if (value.type() == valueType::stack) {
        if (wanted == valueType::point) {
            const std::optional<Point> point = pointFromList(call, value);
            return point ? VALUENEWPOINT(call, *point) : noValue;
        }
        if (wanted == valueType::rect) {
            const std::optional<Rect> rect = rectFromList(call, value);
            return rect ? VALUENEWRECT(call, *rect) : noValue;
        }
        // A single element stands for itself.
        const Value only = STACKGETSIZE(call, value) == 1 ? STACKELEMENT(call, value, 0) : noValue;
        if ((only.isNumber() && isNumeric(wanted)) || (only && accepts(wanted, only)))
            return VALUECHECK(call, wanted, only);
    }
    // Both types hold the same number, so only the type changes.
    if ((value.type() == valueType::color && wanted == valueType::rgbColor) ||
        (value.type() == valueType::rgbColor && wanted == valueType::color))
        return {wanted, value.payload()};
    if (value.isNull() && isOneOf(wanted, {constraintType::fileObjects, constraintType::graphicDrawStyles}))
        return value; // none of them
    const Value text = VALUETOSTRING(call, value);
    return text ? fromText(call, wanted, text) : noValue;
}

} // namespace

// The type number tells which table has the error: value types, constraints or keyword sets.
void RaiseConversionError(CallRecord &call, TypeCode wanted, Value value) {
    uint16_t error = 0;
    if (isValueType(wanted))
        error = data::valueTypes[wanted].error;
    else if (isConstraintType(wanted))
        error = constraint(wanted).error;
    else if (const data::KeywordType *set =
                 data::find(data::keywordTypes, &data::KeywordType::number, wanted))
        error = set->error;
    CDBSETPLERR(call, error, value);
}

Value VALUEAS(CallRecord &call, TypeCode wanted, Value value) {
    if (value.type() == wanted || (value.type() == valueType::keyword && value.keywordType() == wanted))
        return value;
    if (accepts(wanted, value)) {
        Value checked;
        {
            // A refusal is not final here, so it is only tried. A number out of range, for
            // example, fails silently, goes on to convert and fails there again, this time with
            // its error recorded.
            const TryOnly attempt(call);
            checked = VALUECHECK(call, wanted, value);
        }
        if (checked) return checked;
    }
    return convert(call, wanted, value);
}

// Numbers are made anew, so a whole real comes back as an integer value. When that fails for a
// number which fits, the result is returned without a conversion error.
Value VALUECHECK(CallRecord &call, TypeCode wanted, Value value) {
    Value result;
    if (isNumeric(wanted)) {
        const std::optional<Number> number = numberOf(call, value);
        const std::optional<Number> fitting = number ? fitNumber(call, wanted, *number) : std::nullopt;
        if (fitting) return valueOf(call, *fitting);
    } else {
        result = passingValue(call, wanted, value);
    }
    if (!result) RaiseConversionError(call, wanted, value);
    return result;
}

bool VALUEASC(CallRecord &call, TypeCode wanted, Native &result, Value value) {
    if (isNumeric(wanted)) {
        // Numbers need no value in between, also those written as texts.
        std::optional<Number> number = numberOf(call, value);
        // Only constraint types read text directly; for plain value types such as double_ it goes
        // through VALUEAS.
        if (!number && value.isText() && isConstraintType(wanted)) {
            const std::optional<double> real = LPSTRTODOUBLE(call, textOf(call, value));
            if (!real) return false;
            number = numberOf(*real);
        }
        if (number) {
            const std::optional<Number> fitting = fitNumber(call, wanted, *number);
            if (fitting) {
                result = nativeOf(wanted, *fitting);
                return true;
            }
            // A number out of range ends here, since VALUEAS could do no better with it.
            RaiseConversionError(call, wanted, value);
            return false;
        }
    }
    if (wanted == valueType::string && value.isText()) {
        result = textOf(call, value);
        return true;
    }
    const Value converted = VALUEAS(call, wanted, value);
    if (!converted) return false;
    // Reached by values that only became numbers on the way, such as a list with a single number
    // in it.
    if (isNumeric(wanted)) {
        const std::optional<Number> number = numberOf(call, converted);
        result = nativeOf(wanted, number.value_or(Number{}));
        return number.has_value();
    }
    result = VALUEVALUE(call, converted);
    // Results of these types are also added to the engine's references before they leave. std::get
    // relies on VALUEVALUE giving a Value for them.
    if (isOneOf(wanted, {valueType::book, valueType::layer, valueType::graphic}))
        engineReferences().add(std::get<Value>(result));
    return true;
}

} // namespace engine
