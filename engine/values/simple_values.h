// Keywords, points, rectangles, colours, icons and property enumerations: values with one small datum.
// All makers answer noValue when the heap is full, with the error recorded.
#pragma once

#include "engine/call_record.h"
#include "engine/values/native.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace engine {

// ---- Keywords: one word out of a set ----

// noValue, without an error, when the number is no member of the set.
Value VALUENEWKEYWORD(CallRecord &call, KeywordType type, uint16_t number);
// The word for a keyword or name value; empty when it has none.
std::string KeywordText(Value value);

// ---- Points and rectangles ----

Value VALUENEWPOINT(CallRecord &call, Point point);
Value VALUENEWRECT(CallRecord &call, Rect rect);

// ---- Colours: a number with red in the low byte, then green, then blue ----

// `rgb` decides only how scripts see it: red, green, blue, or hue, lightness, saturation.
Value VALUENEWCOLOR(CallRecord &call, uint32_t color, bool rgb);
Value VALUENEWCOLORTABLE(CallRecord &call, std::span<const uint32_t> colors); // the first 64 of them

// Hue in degrees, 0 to 359; lightness and saturation from 0 to 1,020.
struct HlsColor {
    int hue = 0, lightness = 0, saturation = 0;
};
uint32_t COLORHLSTORGB(HlsColor color);
HlsColor COLORRGBTOHLS(uint32_t color);
// Hue in degrees, lightness and saturation in percent, as texts.
struct ColorTexts {
    std::string hue, lightness, saturation;
};
ColorTexts COLORSTRINGS(uint32_t color);

// ---- Icons, and properties of extension classes that take one of several numbered words ----

Value VALUENEWICON(CallRecord &call, std::span<const std::byte> image);
Value VALUENEWPROPENUM(CallRecord &call, uint16_t number, std::string_view word);
Value PROPENUMTOINTEGER(CallRecord &call, Value enumeration);
Value PROPENUMTOSTRING(CallRecord &call, Value enumeration);

} // namespace engine
