// The C++ forms of values, as calls hand them to callers that want a number, a point or a text.
//
//   int16_t, uint16_t  the 16-bit constraint types (int, word, plusInt, ...) and the numbers of keywords
//   int32_t, uint32_t  integers, long, dword, plusLong; colours as uint32_t with red in the low byte
//   double, float      double and float
//   Number             number: an integer where it is one, else a real
//   Point, Rect        points and rectangles
//   Date, Time         dates and times
//   std::string_view   texts; valid as long as the value that was converted, or that the conversion made
//   Value              objects, as an engine reference that the caller releases; lists and arrays as they are
#pragma once

#include "engine/values/value.h"

#include <cstdint>
#include <string_view>
#include <variant>

namespace engine {

struct Point {
    int16_t x = 0, y = 0;
    friend constexpr bool operator==(Point, Point) = default;
};

struct Rect {
    int16_t left = 0, top = 0, right = 0, bottom = 0;
    friend constexpr bool operator==(Rect, Rect) = default;
};

struct Time {
    uint8_t hour = 0, minute = 0, second = 0;
    friend constexpr auto operator<=>(Time, Time) = default;
};

struct Date {
    uint16_t year = 0;
    uint8_t month = 0, day = 0;
    Time time;
    friend constexpr auto operator<=>(Date, Date) = default;
};

struct Number {
    bool isInteger = true;
    int32_t integer = 0;
    double real = 0;
};

using Native = std::variant<std::monostate, int16_t, uint16_t, int32_t, uint32_t, float, double, Number,
                            Point, Rect, Date, Time, std::string_view, Value>;

} // namespace engine
