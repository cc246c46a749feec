// The types of values on the evaluation stack (data/types.tsv), as code generation sees them: a positive
// number is a value word of that type, the negative one its raw form.
#pragma once

#include "data/types.h"

#include <array>
#include <cstdint>
#include <cstdlib>

namespace compiler {

namespace type = data::type;
using TypeNumber = int16_t;

constexpr uint32_t NULL_VALUE = 0x04000001;
constexpr uint32_t NO_VALUE = 0x04000000; // no reference: the system as a receiver

inline constexpr auto TYPE_ROWS = [] {
    std::array<uint8_t, 128> rows{}; // numbers without a type lead to Void
    for (size_t row = 0; row < std::size(data::types); ++row) rows[data::types[row].number] = uint8_t(row);
    return rows;
}();

constexpr const data::Type &typeInfo(TypeNumber number) {
    return data::types[TYPE_ROWS[number < 0 ? -number : number]];
}

// Whether a number from outside can be looked up.
constexpr bool isTypeNumber(TypeNumber number) {
    return number > -128 && number < 128;
}
constexpr bool isRaw(TypeNumber number) {
    return number < 0;
}
constexpr bool isRawNumber(TypeNumber number) {
    return number < 0 && typeInfo(number).numeric;
}
constexpr bool isWholeNumber(TypeNumber number) {
    const TypeNumber kind = number < 0 ? -number : number;
    return kind == type::Int || kind == type::PlusInt || kind == type::Word || kind == type::Dword ||
           kind == type::Long;
}
constexpr bool isNumber(TypeNumber number) {
    return isWholeNumber(number) || number == type::Number || number == -type::Number;
}

// Bytes on the evaluation stack and in a frame.
constexpr int sizeOf(TypeNumber number) {
    return number < 0 ? typeInfo(number).rawSize : typeInfo(number).valueSize;
}

} // namespace compiler
