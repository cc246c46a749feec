// Numbers. Integers that fit 26 bits live in the value word, others and reals in the heap. All makers answer
// noValue when the heap is full.
#pragma once

#include "engine/call_record.h"
#include "engine/values/script_heap.h"

#include <array>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

Value VALUENEWLONG(CallRecord &call, int32_t number); // always in the heap
Value VALUENEWDOUBLE(CallRecord &call, double number);
// The smallest form that holds the number exactly.
Value VALUENEWFROMLONG(CallRecord &call, int32_t number);
Value VALUENEWFROMDOUBLE(CallRecord &call, double number);

// The number of a numeric value, of whatever numeric type.
double realOf(const CallRecord &call, Value number);

// A number in the forms that authors write: blanks around it, one sign, one currency symbol or percent sign,
// hexadecimal digits after 0x. With a base (2, 8, 10 or 16), an integer of such digits. Records 8144.
std::optional<double> LPSTRTODOUBLE(CallRecord &call, std::string_view text, int base = 0);
// The same for an integer of 32 bits. Nothing is recorded for a number that is none.
std::optional<int32_t> readInteger(CallRecord &call, std::string_view text);
// Leading digits after blanks and a sign; 0 when there are none.
int32_t VALUEATOL(std::string_view text);
std::string VALUESTRIPCURRENCY(std::string_view text, std::string_view symbol);

// To the nearest integer, halves up: 2.5 is 3, -2.5 is -2. Records 8095 when the result does not fit, and
// nothing when a fraction is refused.
std::optional<int32_t> VALUEROUND(CallRecord &call, double number);
std::optional<uint32_t> roundUnsigned(CallRecord &call, double number);

// A finite number with up to 15 significant digits, in the way scripts show reals: 0.1, 1.5, 2, 5e-002,
// 1e+015.
std::string textOfReal(double number);
using RealText = std::array<char, 24>;
std::string_view writeReal(double number, RealText &text); // the same without a string of its own

// What calculations have done since the last call: true when one of them had no proper result, which
// MATHERROR then records.
bool MATHERRFLOAT();
void MATHERROR(CallRecord &call);

// ---- Inline ----

inline Value VALUENEWLONG(CallRecord &call, int32_t number) {
    void *block = newBlock(call, sizeof number, valueType::longInteger);
    return block ? HEAPPOINTERTOVALUE(*call.heap, new (block) int32_t(number)) : noValue;
}
inline Value VALUENEWDOUBLE(CallRecord &call, double number) {
    void *block = newBlock(call, sizeof number, valueType::double_);
    return block ? HEAPPOINTERTOVALUE(*call.heap, new (block) double(number)) : noValue;
}
inline Value VALUENEWFROMLONG(CallRecord &call, int32_t number) {
    return number >= smallestInteger && number <= largestInteger ? Value::integer(number)
                                                                 : VALUENEWLONG(call, number);
}

double realInPlace(const CallRecord &call, Value number);
inline double realOf(const CallRecord &call, Value number) {
    if (number.type() == valueType::integer) return number.integer();
    if (number.type() == valueType::double_)
        return *reinterpret_cast<const double *>(HEAPVALUETOPOINTER(*call.heap, number));
    if (number.type() == valueType::longInteger)
        return *reinterpret_cast<const int32_t *>(HEAPVALUETOPOINTER(*call.heap, number));
    return realInPlace(call, number);
}

} // namespace engine
