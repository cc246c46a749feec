/*
 * Turns printf-like patterns and typed arguments into text, with integers of 16 bits unless the
 * pattern says l. The main loop copies plain characters, has each place after a % parsed into a
 * Place, takes the next argument for it and pads the outcome to the width. Below it stand a scaled
 * 16-bit multiplication and two calls on the floating-point exception flags.
 */
#include "platform/format.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>

namespace platform {
namespace {

constexpr size_t widest = 1024; // a pattern cannot ask for more

struct Place {
    bool left = false, zeros = false, prefix = false, wide = false;
    size_t width = 0;
    size_t precision = std::string::npos;
    char kind = 0; // 0: the pattern ends here
};

// The limit applies after each digit, so a long row of them cannot overflow: 9999 becomes 1024,
// and one more 9 gives 10249, cut to 1024 again. Without digits the result is 0.
size_t readNumber(std::string_view pattern, size_t &at) {
    size_t number = 0;
    for (; at < pattern.size() && pattern[at] >= '0' && pattern[at] <= '9'; ++at)
        number = std::min(widest, number * 10 + (pattern[at] - '0'));
    return number;
}

// Flags, width, precision, l and letter are read in this order. A leading 0 counts as a flag, so
// the width of "%05d" is 5.
Place readPlace(std::string_view pattern, size_t &at) {
    Place place;
    for (; at < pattern.size() && std::string_view("-0#").find(pattern[at]) != std::string_view::npos; ++at) {
        place.left |= pattern[at] == '-';
        place.zeros |= pattern[at] == '0';
        place.prefix |= pattern[at] == '#';
    }
    place.width = readNumber(pattern, at);
    if (at < pattern.size() && pattern[at] == '.') place.precision = readNumber(pattern, ++at);
    if (at < pattern.size() && pattern[at] == 'l') place.wide = ++at;
    if (at < pattern.size()) place.kind = pattern[at++];
    return place;
}

std::string number(const Place &place, uint32_t value) {
    const bool isSigned = place.kind == 'd' || place.kind == 'i';
    const bool hex = place.kind == 'x' || place.kind == 'X';
    // Without l the upper half is dropped: 70000 is 0x11170, which leaves 0x1170, or 4464. The 64
    // bits let std::abs take -2147483648 too.
    int64_t shown = place.wide ? value : value & 0xFFFF;
    if (isSigned) shown = place.wide ? static_cast<int32_t>(value) : static_cast<int16_t>(value);
    char digits[16];
    char *end = std::to_chars(digits, digits + sizeof digits, std::abs(shown), hex ? 16 : 10).ptr;
    std::string text(digits, end);
    if (place.kind == 'X')
        std::transform(text.begin(), text.end(), text.begin(), [](char c) { return c >= 'a' ? c - 32 : c; });
    std::string front = shown < 0 ? "-" : hex && place.prefix && shown ? std::string{'0', place.kind} : "";
    size_t least = place.precision != std::string::npos ? place.precision : 1;
    // Zeros fill the width less the sign or prefix: -7 with "%05d" needs four digits and gives
    // -0007. A precision or a - switches this off.
    if (place.zeros && !place.left && place.precision == std::string::npos)
        least = std::max(least, place.width - std::min(place.width, front.size()));
    if (text.size() < least) text.insert(0, least - text.size(), '0');
    return front + text;
}

} // namespace

std::string wvsprintf(std::string_view pattern, std::span<const FormatArgument> arguments) {
    using Kind = FormatArgument::Kind;
    std::string result;
    size_t next = 0;
    bool secondHalf = false; // of a packed argument
    for (size_t at = 0; at < pattern.size();) {
        const char c = pattern[at++];
        if (c != '%' || at == pattern.size()) {
            result += c;
            continue;
        }
        const size_t begin = at;
        const Place place = readPlace(pattern, at);
        // The test for 0 comes first, because strchr would find the zero that ends its list.
        if (!place.kind || !std::strchr("diuxXcsg", place.kind)) {
            // "%%", and whatever is no place at all, stands for itself.
            result += place.kind == '%' ? "%" : '%' + std::string(pattern.substr(begin, at - begin));
            continue;
        }
        if (next == arguments.size()) continue;
        const FormatArgument &argument = arguments[next];
        std::string text;
        if (place.kind == 's') {
            if (argument.kind_ == Kind::text) text = argument.text_.substr(0, place.precision);
        } else if (place.kind == 'g') {
            char digits[64];
            // At most 40 digits, so that the text fits into the 64 bytes.
            std::snprintf(
                digits, sizeof digits, "%.*g",
                static_cast<int>(
                    std::min<size_t>(place.precision == std::string::npos ? 6 : place.precision, 40)),
                argument.kind_ == Kind::real ? argument.real_ : static_cast<int32_t>(argument.number_));
            text = digits;
        } else if (argument.kind_ == Kind::number || argument.kind_ == Kind::packed) {
            const uint32_t value = secondHalf ? argument.number_ >> 16 : argument.number_;
            text = place.kind == 'c' ? std::string(1, static_cast<char>(value)) : number(place, value);
            // A packed argument serves two places, low half first: 0x00020001 gives 1, then 2.
            // With l it is used up at once, as 131073.
            secondHalf = argument.kind_ == Kind::packed && !place.wide && !secondHalf;
        }
        if (!secondHalf) ++next;
        if (text.size() < place.width)
            text.insert(place.left ? text.size() : 0, place.width - text.size(), ' ');
        result += text;
    }
    return result;
}

// Half the divisor is added to the magnitudes, so halves round away from zero: 5 * 1 / 2 is (5 +
// 1) / 2 = 3, and -5 gives -3. A zero divisor gives the limit on the side of the product's sign.
int MulDiv(int16_t a, int16_t b, int16_t c) {
    const int product = a * b;
    const bool below = (product < 0) != (c < 0);
    if (c == 0) return product < 0 ? -32768 : 32767;
    const int quotient = (std::abs(product) + std::abs(c) / 2) / std::abs(c);
    const int result = below ? -quotient : quotient;
    return std::clamp(result, -32768, 32767);
}

// That a result is inexact means nothing to anybody.
static constexpr int faults = invalidNumber | divisionByZero | numberOverflow | numberUnderflow;

// Reading does not reset the flags; they pile up until clearCalculationFlags.
unsigned calculationFlags() {
    return static_cast<unsigned>(std::fetestexcept(faults));
}

void clearCalculationFlags() {
    std::feclearexcept(faults);
}

} // namespace platform
