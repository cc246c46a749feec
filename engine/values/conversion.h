// Any value into any type: the general calls on values, whatever their type.
//
// A conversion asks for a value type, for a constraint type (what a property or parameter accepts) or for a
// keyword type. It answers the value in that type, or it fails and leaves the script error that belongs to
// the wanted type, with the value in its text. New values are made in the call record's frame.
#pragma once

#include "engine/call_record.h"
#include "engine/values/native.h"

#include <optional>

namespace engine {

// The value as another value.
Value VALUEAS(CallRecord &call, TypeCode wanted, Value value);

// The value in C++ form: `VALUEASC<int16_t>(call, constraintType::int_, value)`. The form must be the one
// that belongs to the wanted type (native.h).
template<class Form>
std::optional<Form> VALUEASC(CallRecord &call, TypeCode wanted, Value value);
bool VALUEASC(CallRecord &call, TypeCode wanted, Native &result, Value value);

// Whether a value that has an acceptable type passes the further tests of the wanted type (ranges, classes of
// objects, elements of lists). Converts among numbers, but never by way of text.
Value VALUECHECK(CallRecord &call, TypeCode wanted, Value value);

// The text that shows a value, and a value of any value or keyword type from a text.
Value VALUETOSTRING(CallRecord &call, Value value);
Value VALUEFROMSTRING(CallRecord &call, TypeCode type, Value text);

// The datum as it is, without any conversion. The value must hold such a form.
Native VALUEVALUE(CallRecord &call, Value value);

// ---- Life ----

// A value that lives in another frame. When it lives there already, it is the answer itself: whoever will
// free its value, or change it apart from the original, needs a copy by all means.
Value VALUECOPY(CallRecord &call, uint16_t frame, Value value);
Value copyOf(CallRecord &call, uint16_t frame, Value value);
// Gives back at once what the value holds. Only for values that nobody else can know.
void VALUEFREE(CallRecord &call, Value value);
bool VALUEVALIDATE(CallRecord &call, Value value);

// Scratch memory in the call's frame. Null, with the error recorded, when there is none.
void *VALUENEW(CallRecord &call, size_t size);
void VALUEDISPOSE(CallRecord &call, void *block);

// Records the error that belongs to a failed conversion into a type.
void RaiseConversionError(CallRecord &call, TypeCode wanted, Value value);

// ---- Inline ----

// Whether a type takes a small integer as it is.
inline bool takesInteger(TypeCode wanted, int32_t number) {
    if ((wanted < constraintType::int_ || wanted > constraintType::plusLong) &&
        wanted != constraintType::nonZeroWord)
        return false;
    const data::ConstraintType &type = data::constraintTypes[wanted - constraintType::number];
    return number >= type.low && number <= type.high;
}

// Numbers convert among each other here: what was asked for as a word fits an int as well.
template<class Form>
std::optional<Form> VALUEASC(CallRecord &call, TypeCode wanted, Value value) {
    if constexpr (std::is_integral_v<Form>)
        if (value.type() == valueType::integer && takesInteger(wanted, value.integer()))
            return static_cast<Form>(value.integer());
    Native native;
    if (!VALUEASC(call, wanted, native, value)) return std::nullopt;
    return std::visit(
        [](const auto &form) -> std::optional<Form> {
            using Given = std::remove_cvref_t<decltype(form)>;
            if constexpr (std::is_same_v<Given, Form> ||
                          (std::is_arithmetic_v<Given> && std::is_arithmetic_v<Form>))
                return static_cast<Form>(form);
            else
                return std::nullopt;
        },
        native);
}

} // namespace engine
