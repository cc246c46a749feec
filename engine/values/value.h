// The script value: one 32-bit word. The top six bits name its type; the other 26 hold the datum itself or
// the place of the datum in a script heap.
//
// A value owns nothing. What it names lives as long as the heap frame in which it was made (script_heap.h),
// and belongs to one heap: never pass a heap value of one client to another.
//
// Two words look alike and differ everywhere:
//   nullValue  a value like any other: the empty text, the empty list, "nothing" in a script
//   noValue    the absence of a value: what a call that failed answers, an object that is not there
// As a condition, a value is false only when it is noValue.
#pragma once

#include "engine/values/types.h"

namespace engine {

struct Value {
    uint32_t word = 0x04000000;

    constexpr Value() = default;
    constexpr explicit Value(uint32_t valueWord) : word(valueWord) {}
    constexpr Value(TypeCode type, uint32_t payload)
        : word(static_cast<uint32_t>(type) << 26 | (payload & payloadMask)) {}

    // The immediate makers. An integer must lie in smallestInteger..largestInteger: VALUENEWFROMLONG takes
    // any.
    static constexpr Value integer(int32_t number) {
        return {valueType::integer, static_cast<uint32_t>(number)};
    }
    // The number must be a member of the set: VALUENEWKEYWORD checks it.
    static constexpr Value keyword(TypeCode type, uint16_t number) {
        return {valueType::keyword, static_cast<uint32_t>(type) << 16 | number};
    }
    static constexpr Value boolean(bool yes) { return keyword(keywordType::bool_, yes); }

    constexpr TypeCode type() const { return static_cast<TypeCode>(word >> 26); }
    constexpr uint32_t payload() const { return word & payloadMask; }
    constexpr int32_t integer() const { return static_cast<int32_t>(word << 6) >> 6; } // of an integer value
    constexpr TypeCode keywordType() const { return static_cast<TypeCode>(word >> 16 & 0x3FF); }
    constexpr uint16_t keywordNumber() const { return static_cast<uint16_t>(word); }
    // The class id in an engine reference.
    constexpr uint8_t referenceClass() const { return static_cast<uint8_t>(word >> 16); }

    constexpr bool isNull() const { return word == 0x04000001; }
    constexpr bool isText() const { return isOneOf(1 << 4 | 1 << 6 | 1 << 9); }
    constexpr bool isNumber() const { return isOneOf(1 << 2 | 1 << 5 | 1 << 7 | 1 << 10 | 1 << 11); }
    // A reference that scripts hold (a slot of the heap keeps it counted), or the engine's own.
    constexpr bool isObject() const { return isOneOf(7 << 20); }
    constexpr bool isEngineReference() const { return isOneOf(7 << 26); }
    // The datum lies in the heap.
    constexpr bool isHeapValue() const { return isOneOf(0x03FFFE00); }

    constexpr explicit operator bool() const { return word != 0x04000000; }
    friend constexpr bool operator==(Value, Value) = default;

    static constexpr uint32_t payloadMask = 0x03FFFFFF;

private:
    constexpr bool isOneOf(uint32_t types) const { return word >> 26 < 32 && types >> (word >> 26) & 1; }
};

inline constexpr Value nullValue{0x04000001};
inline constexpr Value noValue{0x04000000};
inline constexpr int32_t smallestInteger = -33554432, largestInteger = 33554431;

} // namespace engine
