// Keyword values: one word out of a set, such as an alignment or a border style.
#pragma once

#include "engine/call_record.h"

#include <string>
#include <string_view>

namespace engine {

// noValue, without an error, when the number is no member of the set.
Value VALUENEWKEYWORD(CallRecord &call, TypeCode type, uint16_t number);
// The word for a keyword or name value; empty when it has none.
std::string KeywordText(Value value);

// A property of an extension class may take one of several numbered words. Where a number is wanted, such a
// value is its number, everywhere else its word.
Value VALUENEWPROPENUM(CallRecord &call, uint16_t number, std::string_view word);
Value PROPENUMTOINTEGER(CallRecord &call, Value enumeration);
Value PROPENUMTOSTRING(CallRecord &call, Value enumeration);

} // namespace engine
