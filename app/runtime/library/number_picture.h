// Pictures of numbers: "#,##0.00", "0.0E+00", "@H". They tell how a number is written and how a text is read.
//
//   0        a digit that always shows
//   #        a digit that shows when it counts; else a blank
//   , and .  directly behind a digit: groups of three, and the fraction. The characters are those of the
//            reader's country
//   E+ E-    the exponent; with + its sign always shows
//   @B @O @D @H @h   binary, octal, decimal, hexadecimal with capitals or small letters
//   @@       an @
//
// All else stands for itself, before the number or behind it. "?" alone is the number as scripts show it.
#pragma once

#include "engine/call_record.h"

#include <optional>
#include <string>
#include <string_view>

namespace app {

// Nothing, with an error, when the picture is none.
std::optional<std::string> writeNumber(engine::CallRecord &call, double number, std::string_view picture);
// The same when the text does not fit the picture, or is no number. An empty picture takes any number.
std::optional<double> readNumber(engine::CallRecord &call, std::string_view text, std::string_view picture);

} // namespace app
