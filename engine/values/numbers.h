// Numbers. Integers that fit 26 bits live in the value word, others and reals in the heap. All makers answer
// noValue when the heap is full.
#pragma once

#include "engine/call_record.h"
#include "engine/values/script_heap.h"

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

// A number in the forms that authors write: with blanks around it, one sign, one currency symbol or percent
// sign, hexadecimal after 0x. With a base (2, 8, 10, 16) only the digits of that base. Records 8144.
std::optional<double> LPSTRTODOUBLE(CallRecord &call, std::string_view text, int base = 0);
std::optional<int32_t> readInteger(CallRecord &call, std::string_view text); // records no range error
int32_t VALUEATOL(std::string_view text); // leading digits only; 0 when there are none
std::string VALUESTRIPCURRENCY(std::string_view text, std::string_view symbol);

// To the nearest integer, halves up: 2.5 is 3, -2.5 is -2. Records 8095 when the result does not fit.
std::optional<int32_t> VALUEROUND(CallRecord &call, double number);
std::optional<uint32_t> roundUnsigned(CallRecord &call, double number);

// Up to 15 significant digits, in the way scripts show reals: 0.1, 1.5, 2, 5e-002, 1e+015.
std::string textOfReal(double number);

} // namespace engine
