// Between value words and the raw forms that typed variables, routines and libraries take. A value may come
// from damaged code, so what it names is looked at first. All of them record a script error when they fail.
#pragma once

#include "app/runtime/machine/stack_forms.h"
#include "app/runtime/runtime.h"
#include "engine/values/native.h"

namespace app {

// A value of a raw item of 2 or 4 bytes. A number outside the range of its type is an error, and a value all
// the same.
engine::Value RawToValue16(Runtime &runtime, uint16_t raw, engine::TypeCode type);
engine::Value RawToValue32(Runtime &runtime, uint32_t raw, engine::TypeCode type);
engine::Value byteToValue(Runtime &runtime, uint16_t raw, engine::TypeCode type);

// The integer forms of raw numbers.
struct IntegerForm {
    enum class Sign : uint8_t { unsigned_, notNegative, positive, signed_ };
    bool isLong = false;
    Sign sign = Sign::signed_;
};
// 0 with an error when the number does not fit.
int32_t ValueToRawInteger(Runtime &runtime, const engine::Number &number, IntegerForm form);

// The instruction that converts raw numbers among each other: the low byte of its code is half the size of
// the target and 8 times the size of the source; the high byte 128 for a signed source, and the sign of the
// target.
void convertNumber(Runtime &runtime, uint16_t code, const std::byte *from, std::byte *to);

engine::Number numberOf(Runtime &runtime, engine::Value value);
engine::Value coerce(Runtime &runtime, engine::Value value, engine::TypeCode type);
// Writes the raw form of a type.
void valueToRaw(Runtime &runtime, engine::Value value, engine::TypeCode type, std::byte *to);
// Where the characters of a value lie that is shown as text; 0 for the null value.
platform::FarAddress textAddress(Runtime &runtime, engine::Value value);

// A value of its own in place of one that lies in code, or of any other.
engine::Value ownLiteral(Runtime &runtime, engine::Value value);
engine::Value ownCopy(Runtime &runtime, engine::Value value);

} // namespace app
