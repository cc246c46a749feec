// The numbers that say what a value is or should be: value types (0 to 33), constraint types (34 to 95) and
// keyword types (128 to 196). They stand in compiled scripts, arrays and books. A conversion takes any of
// them.
#pragma once

#include "data/constraint-types.h"
#include "data/keyword-types.h"
#include "data/value-types.h"

#include <cstdint>

namespace engine {

namespace valueType = data::valueType;
namespace constraintType = data::constraintType;
namespace keywordType = data::keywordType;

using TypeCode = uint8_t;

constexpr bool isValueType(TypeCode type) {
    return type < 34;
}
constexpr bool isConstraintType(TypeCode type) {
    return type >= 34 && type < 96;
}
constexpr bool isKeywordType(TypeCode type) {
    return type >= 128 && type < 197;
}

} // namespace engine
