/*
 * Carries values between the raw forms in a script's memory (words, longs, reals, far addresses)
 * and the engine's tagged values. RawToValue16, RawToValue32 and byteToValue lead in, and
 * valueToRaw and textAddress lead out; convertNumber goes from one raw number to another by way of
 * engine::Number. A number out of range is recorded in `runtime.call` and the function still
 * returns, so callers have to look at the error there. Engine values pass through `sound` before
 * they are converted.
 */
#include "app/runtime/machine/raw_values.h"

#include "app/runtime/machine/arithmetic.h"
#include "app/runtime/machine/stack_forms.h"
#include "engine/values/colors.h"
#include "engine/values/conversion.h"
#include "engine/values/numbers.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

#include <cmath>
#include <cstring>

namespace app {

using engine::CDBSETPLERR;
using engine::TypeCode;
using engine::Value;
namespace valueType = engine::valueType;
namespace constraintType = engine::constraintType;

namespace {

// The integer types with a range, and the error of a number outside of it.
struct Range {
    TypeCode type;
    // Both ends belong to the range. They have 64 bits so that the limits of signed and unsigned
    // types compare alike.
    int64_t least, most;
    uint16_t error;
};
// A type that isn't listed here is not checked at all.
constexpr Range ranges[] = {{constraintType::int_, INT16_MIN, INT16_MAX, 8142},
                            {constraintType::word, 0, UINT16_MAX, 8018},
                            {constraintType::plusInt, 0, INT16_MAX, 8143},
                            {constraintType::plusLong, 1, INT32_MAX, 8141},
                            {constraintType::nonZeroWord, 1, UINT16_MAX, 8153}};

// Answers the number even when it has recorded an error: 0 as plusLong records 8141 and still
// comes back as a value.
Value checkedInteger(Runtime &runtime, int64_t number, TypeCode type) {
    for (const Range &range : ranges)
        if (range.type == type && (number < range.least || number > range.most))
            CDBSETPLERR(runtime.call, range.error,
                        VALUENEWFROMDOUBLE(runtime.call, static_cast<double>(number)));
    return VALUENEWFROMDOUBLE(runtime.call, static_cast<double>(number));
}

} // namespace

Value RawToValue16(Runtime &runtime, uint16_t raw, TypeCode type) {
    // For these types the raw word is the keyword itself, not a quantity, so no range applies.
    if (engine::isKeywordType(type)) return Value::keyword(type, raw);
    // A count that is too large must not look negative in its error.
    const bool isSigned = type != constraintType::word && type != constraintType::nonZeroWord &&
                          type != constraintType::plusInt;
    // The word 0xFFFF is -1 as int_ and 65535 as word. As plusInt it is 65535 as well, and fails
    // with 8143 naming that number.
    return checkedInteger(runtime, isSigned ? static_cast<int16_t>(raw) : raw, type);
}

Value RawToValue32(Runtime &runtime, uint32_t raw, TypeCode type) {
    engine::CallRecord &call = runtime.call;
    switch (type) {
    case valueType::color: return VALUENEWCOLOR(call, raw, false);
    case valueType::rgbColor: return VALUENEWCOLOR(call, raw, true);
    case valueType::string: {
        // A null address is the null value, not an empty text.
        const platform::FarAddress address(raw);
        return address ? VALUENEWSTRING(call, textAt(runtime, address)) : engine::nullValue;
    }
    case valueType::point:
        // A point has x in the low half and y in the high half. A pointer, below, is turned round:
        // its selector, the high half, comes first.
        return VALUENEWPOINT(call, {static_cast<int16_t>(raw), static_cast<int16_t>(raw >> 16)});
    case constraintType::pointer:
        return VALUENEWPOINT(call, {static_cast<int16_t>(raw >> 16), static_cast<int16_t>(raw)});
    // Without a sign, so 0xFFFFFFFF is 4294967295 here and -1 in the default case.
    case constraintType::dword: return VALUENEWFROMDOUBLE(call, raw);
    default: return checkedInteger(runtime, static_cast<int32_t>(raw), type);
    }
}

// Only the low byte counts, whatever the upper one holds. It is widened without a sign for word
// and with one otherwise: 0x12FF gives 255 as word and -1 as int_.
Value byteToValue(Runtime &runtime, uint16_t raw, TypeCode type) {
    const auto byte = static_cast<uint8_t>(raw);
    return RawToValue16(
        runtime, type == constraintType::word ? byte : static_cast<uint16_t>(static_cast<int8_t>(byte)),
        type);
}

// Answers 0 after recording an error. A short result comes in 32 bits too, and the caller stores
// its low half.
int32_t ValueToRawInteger(Runtime &runtime, const engine::Number &number, IntegerForm form) {
    using Sign = IntegerForm::Sign;
    // The row is chosen by isLong and the column by the number of the Sign, so the columns must
    // keep the order of that enumeration.
    static constexpr struct {
        int64_t least, most;
        uint16_t error;
    } limits[2][4] = {
        {{0, UINT16_MAX, 8018}, {0, INT16_MAX, 8143}, {1, UINT16_MAX, 8153}, {INT16_MIN, INT16_MAX, 8142}},
        {{0, UINT32_MAX, 8215}, {0, INT32_MAX, 8141}, {1, INT32_MAX, 8141}, {INT32_MIN, INT32_MAX, 8140}}};
    const auto &range = limits[form.isLong][static_cast<int>(form.sign)];
    // Halves go up: 2.5 becomes 3 and -2.5 becomes -2.
    const double rounded = number.isInteger ? number.integer : std::floor(number.real + 0.5);
    // An integer of 32 bits may stand for one without a sign.
    const bool isAnyLong = number.isInteger && form.isLong && form.sign == Sign::unsigned_;
    // Asked as "not inside" so that a NaN, for which both comparisons are false, is refused too.
    if (!isAnyLong && !(rounded >= range.least && rounded <= range.most)) {
        CDBSETPLERR(runtime.call, range.error, VALUENEWFROMDOUBLE(runtime.call, asReal(number)));
        return 0;
    }
    // A real up to 4294967295 may get here, which doesn't fit int32_t directly. Through 64 bits,
    // 3000000000 keeps its low 32 bits, 0xB2D05E00.
    return number.isInteger ? number.integer : static_cast<int32_t>(static_cast<int64_t>(rounded));
}

// The low four bits of `code` are the target's size in units of two bytes, the next four the
// source's. Bits 8 and 9 hold the Sign for an integer target, and the top bit says that the source
// is signed. So 0x8024 turns a signed long into a real of 8 bytes.
void convertNumber(Runtime &runtime, uint16_t code, const std::byte *from, std::byte *to) {
    const int sourceSize = 2 * (code >> 4 & 15), targetSize = 2 * (code & 15);
    const bool isSigned = code & 0x8000;
    engine::Number number;
    switch (sourceSize) {
    case 2: number.integer = isSigned ? get<int16_t>(from) : get<uint16_t>(from); break;
    case 4:
        number.integer = get<int32_t>(from);
        // Above 2147483647 an unsigned long has no place in the integer of a Number, so it goes on
        // as a real.
        if (!isSigned && number.integer < 0) number = {false, 0, static_cast<double>(get<uint32_t>(from))};
        break;
    case 8: number = {false, 0, get<double>(from)}; break;
    case 10: number = loadNumber(from); break;
    default: return;
    }
    switch (targetSize) {
    case 2:
    case 4: {
        const IntegerForm form{targetSize == 4, static_cast<IntegerForm::Sign>(code >> 8 & 3)};
        const int32_t made = ValueToRawInteger(runtime, number, form);
        // After an error the target keeps its old bytes. For a short target only the first two
        // bytes are copied, the low half in little-endian order.
        if (!runtime.call.error) std::memcpy(to, &made, static_cast<size_t>(targetSize));
        break;
    }
    case 8: {
        const double real = asReal(number);
        put(to, real);
        break;
    }
    case 10: storeNumber(to, number); break;
    }
}

engine::Number numberOf(Runtime &runtime, Value value) {
    const std::optional<engine::Number> number =
        engine::VALUEASC<engine::Number>(runtime.call, constraintType::number, sound(runtime, value));
    // What can't be a number counts as a default Number, so the caller gets something to calculate
    // with in either case.
    return number.value_or(engine::Number{});
}

Value coerce(Runtime &runtime, Value value, TypeCode type) {
    return VALUEAS(runtime.call, type, sound(runtime, value));
}

// The form that the engine answers decides how many bytes are written, so `to` needs room for the
// form of `type`. When the conversion fails nothing is written.
void valueToRaw(Runtime &runtime, Value value, TypeCode type, std::byte *to) {
    engine::Native native;
    if (!VALUEASC(runtime.call, type, native, sound(runtime, value))) return;
    std::visit(
        [&](const auto &form) {
            using Form = std::remove_cvref_t<decltype(form)>;
            if constexpr (std::is_same_v<Form, engine::Number>) {
                storeNumber(to, form);
            } else if constexpr (std::is_same_v<Form, std::string_view>) {
                // Only the address goes out, not the characters. It points into the text of the
                // converted value and is good no longer than that text.
                const auto address =
                    form.data() ? runtime.space->addressOf(form.data()) : platform::FarAddress();
                put(to, address);
            } else if constexpr (std::is_same_v<Form, engine::Point>) {
                // The reverse of RawToValue32, which puts the selector into x and the offset into
                // y.
                if (type == constraintType::pointer) // selector and offset
                    put(to,
                        platform::FarAddress(static_cast<uint16_t>(form.x), static_cast<uint16_t>(form.y)));
                else
                    put(to, form);
            } else if constexpr (!std::is_same_v<Form, std::monostate>) {
                // An empty form, std::monostate, falls through all branches and leaves the target
                // as it was.
                put(to, form);
            }
        },
        native);
}

platform::FarAddress textAddress(Runtime &runtime, Value value) {
    value = sound(runtime, value);
    // Tested after `sound`, which may answer something else than it was given. Null gets a null
    // address here and isn't converted to a text.
    if (value.isNull()) return {};
    const Value text = coerce(runtime, value, valueType::string);
    const std::string_view characters = text ? textOf(runtime.call, text) : std::string_view();
    // A failed conversion leaves a view without data, and so a null address as well.
    return characters.data() ? runtime.space->addressOf(characters.data()) : platform::FarAddress();
}

// Literals of a handler get a copy in the current heap frame; other values come back uncopied,
// unlike in ownCopy.
Value ownLiteral(Runtime &runtime, Value value) {
    const bool isLiteral = value.type() == valueType::handlerText || value.type() == valueType::handlerReal;
    return isLiteral ? VALUECOPY(runtime.call, runtime.call.frame, value) : value;
}

Value ownCopy(Runtime &runtime, Value value) {
    return copyOf(runtime.call, runtime.call.frame, sound(runtime, value));
}

} // namespace app
