// How values show as texts, and which values texts are read as. What one type needs for it stands with the
// type.
#include "engine/values/colors.h"
#include "engine/values/conversion.h"
#include "engine/values/dates.h"
#include "engine/values/keywords.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/operations.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

#include <charconv>
#include <cmath>

namespace engine {
// Adds to what `text` holds already, so a value made of parts can be written into one string.
// False means that the value has no text; what was added before stays in `text`.
bool appendText(CallRecord &call, std::string &text, Value value) {
    // Joined by commas without blanks: the point 3, -4 gives "3,-4".
    const auto numbers = [&](std::initializer_list<int> all) {
        const char *separator = "";
        for (const int number : all) {
            text.append(separator).append(std::to_string(number));
            separator = ",";
        }
        return true;
    };
    const auto append = [&](const std::optional<std::string> &part) {
        if (part) text += *part;
        return part.has_value();
    };
    switch (value.type()) {
    case valueType::name:
        if (value.isNull()) return true;
        [[fallthrough]];
    case valueType::keyword: return appendKeyword(call, text, value);
    case valueType::integer: return numbers({value.integer()});
    case valueType::longInteger: return numbers({datumOf<int32_t>(call, value)});
    case valueType::handlerReal:
    case valueType::stackReal:
    case valueType::double_: {
        const double real = realOf(call, value);
        // Infinities and NaN have no text that could be read back as a number, so they are
        // recorded as an error instead.
        if (std::isfinite(real))
            text += textOfReal(real);
        else
            recordNoNumber(call, real);
        return std::isfinite(real);
    }
    case valueType::handlerText:
    case valueType::stackText:
    case valueType::string: text += textOf(call, value); return true;
    case valueType::icon: {
        const auto &datum = datumOf<TextDatum>(call, value);
        // Ends at the first NUL, or at the stored length when there is none, so bytes behind the
        // NUL are not shown.
        text.append(datum.characters, strnlen(datum.characters, datum.length));
        return true;
    }
    case valueType::stackPoint:
    case valueType::point: {
        const Point point = std::get<Point>(VALUEVALUE(call, value));
        return numbers({point.x, point.y});
    }
    case valueType::rect: {
        const Rect &rect = datumOf<Rect>(call, value);
        return numbers({rect.left, rect.top, rect.right, rect.bottom});
    }
    case valueType::rgbColor: {
        const uint32_t color = value.payload();
        // The lowest byte comes first: 0x0000FF shows as "255,0,0".
        return numbers({static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8),
                        static_cast<uint8_t>(color >> 16)});
    }
    case valueType::color: {
        const ColorTexts parts = COLORSTRINGS(value.payload());
        // Lightness stands before saturation: 0x0000FF as such a color shows as "0,50,100".
        text += parts.hue + ',' + parts.lightness + ',' + parts.saturation;
        return true;
    }
    case valueType::date:
        return append(
            STRINGFROMDATEWITHFMT(call, datumOf<Date>(call, value), valueSettings(call).dateFormat));
    case valueType::time:
        return append(
            STRINGFROMTIMEWITHFMT(call, datumOf<Time>(call, value), valueSettings(call).timeFormat));
    case valueType::stack: return appendList(call, text, value);
    case valueType::propertyEnumeration: return appendText(call, text, PROPENUMTOSTRING(call, value));
    case valueType::array: CDBSETPLERR(call, errorNumber::arrayMisused); return false;
    case valueType::book:
    case valueType::layer:
    case valueType::graphic:
    case valueType::resourceRef:
    case valueType::bookReference:
    case valueType::layerReference:
    case valueType::graphicReference: {
        // An empty text may come back as the null value, which still counts as shown; only noValue
        // is a failure.
        const Value shown = engineReferences().toText(call, value);
        if (shown) text += textOf(call, shown);
        return static_cast<bool>(shown);
    }
    }
    return false; // there is no datum that could be shown
}

// A text comes back as it is, even one read in place, so the result can be the argument itself and
// lives no longer than that. Integers and finite reals are written into local buffers to spare the
// std::string of the general way.
Value VALUETOSTRING(CallRecord &call, Value value) {
    if (value.isText() || value.isNull()) return value;
    if (value.type() == valueType::integer) {
        // Enough for any 32-bit integer, the longest being "-2147483648" with 11 characters. No
        // NUL is needed, as the length comes from the returned pointer.
        char digits[12];
        return VALUENEWSTRING(call, {digits, std::to_chars(digits, std::end(digits), value.integer()).ptr});
    }
    // A real that is not finite goes on to appendText, which records the error.
    if (value.type() == valueType::double_ && std::isfinite(realOf(call, value))) {
        RealText text;
        return VALUENEWSTRING(call, writeReal(realOf(call, value), text));
    }
    std::string text;
    if (!appendText(call, text, value)) return noValue;
    // A value whose text is empty gives the null value, not a text of length 0.
    return TextToValue(call, text);
}

// Reads `text` as a value of the wanted type and answers noValue when it does not fit. For a
// string the text itself comes back, not a copy.
Value VALUEFROMSTRING(CallRecord &call, TypeCode type, Value text) {
    if (isKeywordType(type)) return keywordFromText(call, type, text);
    // Takes `type` by reference, so the cases that set it before calling decide which type the
    // error names.
    const auto failed = [&] {
        RaiseConversionError(call, type, text);
        return noValue;
    };
    const bool isNumber = isOneOf(type, {valueType::integer, valueType::longInteger, valueType::double_});
    // The null value is no number, not 0. Whichever of the three number types was wanted, the
    // error names a real.
    if (text.isNull() && isNumber) {
        call.numberRefused = true;
        type = valueType::double_;
        return failed();
    }
    switch (type) {
    case valueType::name: return nameFromText(call, text);
    case valueType::string: return text;
    case valueType::integer:
    // A property enumeration is read as a plain integer. The range is that of the 26 bits in a
    // word: 33554432 is a sound 32-bit number but fails here, while the long integer below takes
    // it.
    case valueType::propertyEnumeration: {
        const std::optional<int32_t> number = readInteger(call, textOf(call, text));
        if (number && *number >= smallestInteger && *number <= largestInteger) return Value::integer(*number);
        type = valueType::integer;
        return failed();
    }
    case valueType::longInteger: {
        const std::optional<int32_t> number = readInteger(call, textOf(call, text));
        return number ? VALUENEWLONG(call, *number) : failed();
    }
    case valueType::double_: {
        const std::optional<double> number = LPSTRTODOUBLE(call, textOf(call, text));
        return number ? VALUENEWDOUBLE(call, *number) : noValue;
    }
    case valueType::point: {
        const std::optional<Point> point = pointFromText(call, text);
        return point ? VALUENEWPOINT(call, *point) : noValue;
    }
    case valueType::rect: {
        const std::optional<Rect> rect = rectFromText(call, text);
        return rect ? VALUENEWRECT(call, *rect) : noValue;
    }
    case valueType::color:
    case valueType::rgbColor: {
        const std::optional<uint32_t> color = colorFromText(call, text, type == valueType::rgbColor);
        return color ? VALUENEWCOLOR(call, *color, type == valueType::rgbColor) : noValue;
    }
    case valueType::date: {
        const auto date = PSTRTODATEWITHFMT(call, textOf(call, text), valueSettings(call).dateFormat);
        return date ? VALUENEWDATE(call, *date) : noValue;
    }
    case valueType::time: {
        const auto time = PSTRTOTIMEWITHFMT(call, textOf(call, text), valueSettings(call).timeFormat);
        return time ? VALUENEWTIME(call, *time) : noValue;
    }
    case valueType::stack: return listFromText(call, text);
    case valueType::book:
    case valueType::layer:
    case valueType::graphic:
    case valueType::resourceRef:
        // An empty text names no object, so it fails here before the engine is asked.
        return text.isNull() ? failed() : engineReferences().fromText(call, type, text);
    // Texts are never read as points on the stack; the error speaks of the ordinary point.
    case valueType::stackPoint: type = valueType::point; return failed();
    case valueType::array:
    case valueType::colorTable:
    case valueType::icon:
    case valueType::connection:
    case valueType::query: return failed();
    }
    // Reached by types without a case, such as constraint types and texts in place. No error is
    // recorded here for them.
    return noValue;
}

} // namespace engine
