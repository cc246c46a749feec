#include "engine/values/numbers.h"

#include "data/characters.h"
#include "engine/values/dates.h"
#include "engine/values/operations.h"
#include "engine/values/strings.h"
#include "platform/format.h"
#include "platform/machine.h"
#include "platform/text.h"
#include "utilities/texts.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace engine {
namespace {

constexpr double smallestLong = std::numeric_limits<int32_t>::min(),
                 largestLong = std::numeric_limits<int32_t>::max();

void skipBlanks(std::string_view &text) {
    while (!text.empty() && (text[0] == ' ' || text[0] == '\t')) text.remove_prefix(1);
}

bool skipSymbol(std::string_view &text, std::string_view symbol) {
    if (symbol.empty() || platform::lstrcmpi(text.substr(0, symbol.size()), symbol) != 0) return false;
    text.remove_prefix(symbol.size());
    return true;
}

// The bit of a base in the character table.
uint8_t digitMark(int base) {
    return base == 2 ? 16 : base == 8 ? 8 : base == 10 ? 2 : 4;
}
bool isDigit(char character, int base) {
    return data::characters[static_cast<unsigned char>(character)].digits & digitMark(base);
}

// A number as it was written, without what only decorates it.
struct Digits {
    bool negative = false;
    int base = 10;
    std::string_view text; // digits; in base 10 perhaps with a point and an exponent
};

// Nothing when the text is no number.
std::optional<Digits> readDigits(CallRecord &call, std::string_view text, int base) {
    const std::string_view currency = VALUELOADINTLPKT(call).currency;
    skipBlanks(text);
    bool decorated = skipSymbol(text, currency) || skipSymbol(text, "%");
    skipBlanks(text);
    Digits digits;
    if (!text.empty() && (text[0] == '-' || text[0] == '+')) {
        digits.negative = text[0] == '-';
        text.remove_prefix(1);
    }
    skipBlanks(text);

    digits.base = base ? base : 10;
    if (base == 0 && text.size() > 1 && text[0] == '0' && (text[1] == 'x' || text[1] == 'X')) {
        text.remove_prefix(2);
        digits.base = 16;
    }
    const bool mayBeReal = base == 0 && digits.base == 10;
    size_t length = 0, points = 0, exponents = 0, count = 0;
    for (; length < text.size(); ++length) {
        const char c = text[length];
        if (isDigit(c, digits.base))
            ++count;
        else if (mayBeReal && c == '.')
            ++points;
        else if (mayBeReal && (c == 'e' || c == 'E'))
            ++exponents;
        else if (!mayBeReal || !exponents || (c != '+' && c != '-'))
            break;
    }
    digits.text = text.substr(0, length);
    text.remove_prefix(length);

    skipBlanks(text);
    if (!decorated) decorated = skipSymbol(text, currency);
    if (!decorated) skipSymbol(text, "%");
    skipBlanks(text);
    if (!text.empty() || points > 1 || exponents > 1 || count == 0) return std::nullopt;
    return digits;
}

std::optional<double> valueOf(const Digits &digits) {
    const char *end = digits.text.data() + digits.text.size();
    double number = 0;
    if (digits.base == 10 && digits.text.find_first_not_of("0123456789") != digits.text.npos) {
        const auto [stop, error] = std::from_chars(digits.text.data(), end, number);
        if (stop != end || error != std::errc()) return std::nullopt;
    } else if (digits.base == 10) {
        if (std::from_chars(digits.text.data(), end, number).ec != std::errc()) return std::nullopt;
    } else {
        uint32_t whole = 0;
        if (std::from_chars(digits.text.data(), end, whole, digits.base).ec != std::errc())
            return std::nullopt;
        number = whole;
    }
    return digits.negative ? -number : number;
}

// The nearest integer, which is still a double; nothing when a fraction is refused.
std::optional<double> rounded(const CallRecord &call, double number) {
    const double above = std::ceil(number);
    if (call.integralOnly && above != number) return std::nullopt;
    return above - number > 0.5 ? above - 1 : above;
}

template<class Integer>
std::optional<Integer> roundInto(CallRecord &call, double number) {
    if (!std::isfinite(number)) {
        recordNoNumber(call, number);
        return std::nullopt;
    }
    const std::optional<double> whole = rounded(call, number);
    if (!whole) return std::nullopt;
    if (*whole >= std::numeric_limits<Integer>::min() && *whole <= std::numeric_limits<Integer>::max())
        return static_cast<Integer>(*whole);
    CDBSETPLERR(call, 8095, textOfReal(*whole));
    return std::nullopt;
}

struct MathFault {
    unsigned flags = 0;
};

} // namespace

double realInPlace(const CallRecord &call, Value number) {
    const std::byte *bytes = call.heap->space->resolve(addressInPlace(*call.heap, number), sizeof(double));
    double real = 0;
    if (bytes) std::memcpy(&real, bytes, sizeof real);
    return real;
}

Value VALUENEWFROMDOUBLE(CallRecord &call, double number) {
    // The outermost numbers of each range go to the next larger form.
    if (number > smallestLong && number < largestLong) {
        const auto whole = static_cast<int32_t>(number);
        if (whole == number)
            return whole > smallestInteger && whole < largestInteger ? Value::integer(whole)
                                                                     : VALUENEWLONG(call, whole);
    }
    return VALUENEWDOUBLE(call, number);
}

std::optional<double> LPSTRTODOUBLE(CallRecord &call, std::string_view text, int base) {
    if (const std::optional<Digits> digits = readDigits(call, text, base))
        if (const std::optional<double> number = valueOf(*digits)) return number;
    call.numberRefused = true;
    CDBSETPLERR(call, 8144, text);
    return std::nullopt;
}

std::optional<int32_t> readInteger(CallRecord &call, std::string_view text) {
    std::optional<Digits> digits = readDigits(call, text, 0);
    if (!digits) {
        call.numberRefused = true;
        CDBSETPLERR(call, 8144, text);
        return std::nullopt;
    }
    // 12.00 is an integer, 12.5 and 1e3 are not.
    if (digits->base == 10) {
        const size_t point = digits->text.find('.');
        if (point != digits->text.npos) {
            if (digits->text.find_first_not_of('0', point + 1) != digits->text.npos) return std::nullopt;
            digits->text = digits->text.substr(0, point);
        }
    }
    int64_t number = 0;
    if (!digits->text.empty()) {
        const char *end = digits->text.data() + digits->text.size();
        const auto [stop, error] = std::from_chars(digits->text.data(), end, number, digits->base);
        if (stop != end || error != std::errc()) return std::nullopt;
    }
    if (digits->negative) number = -number;
    if (number < std::numeric_limits<int32_t>::min() || number > std::numeric_limits<int32_t>::max())
        return std::nullopt;
    return static_cast<int32_t>(number);
}

int32_t VALUEATOL(std::string_view text) {
    skipBlanks(text);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    int64_t number = 0;
    for (const char c : text) {
        if (c < '0' || c > '9') break;
        number = std::min<int64_t>(number * 10 + (c - '0'), int64_t{1} << 31);
    }
    if (negative) number = -number;
    return static_cast<int32_t>(std::min<int64_t>(number, std::numeric_limits<int32_t>::max()));
}

std::string VALUESTRIPCURRENCY(std::string_view text, std::string_view symbol) {
    std::string rest;
    while (!text.empty())
        if (!skipSymbol(text, symbol)) {
            rest += text[0];
            text.remove_prefix(1);
        }
    return rest;
}

std::optional<int32_t> VALUEROUND(CallRecord &call, double number) {
    return roundInto<int32_t>(call, number);
}
std::optional<uint32_t> roundUnsigned(CallRecord &call, double number) {
    return roundInto<uint32_t>(call, number);
}

std::string textOfReal(double number) {
    char text[32];
    if (number == 0) return "0";
    // The shortest text that names the number is what 15 digits say without zeros behind them, unless it
    // needs more digits.
    auto end = std::to_chars(text, text + sizeof text, number, std::chars_format::scientific).ptr;
    const auto digitsOf = [&] { return std::find(text, end, 'e') - text - (number < 0) - 1; };
    if (digitsOf() > 15)
        end = std::to_chars(text, text + sizeof text, number, std::chars_format::scientific, 14).ptr;

    const char *at = text + (number < 0);
    const char *letter = std::find(at, static_cast<const char *>(end), 'e');
    std::string digits(1, at[0]);
    if (at + 2 < letter) digits.append(at + 2, letter);
    digits.erase(digits.find_last_not_of('0') + 1);
    int exponent = 0;
    std::from_chars(letter + 1 + (letter[1] == '+'), end, exponent);

    std::string result = number < 0 ? "-" : "";
    const auto count = static_cast<int>(digits.size());
    if (exponent < -1 || exponent > 14) {
        result += digits[0];
        if (count > 1) result.append(1, '.').append(digits, 1);
        const std::string size = std::to_string(std::abs(exponent));
        return result + (exponent < 0 ? "e-" : "e+") + std::string(3 - size.size(), '0') + size;
    }
    if (exponent == -1) return result + "0." + digits;
    if (count <= exponent + 1)
        return result + digits + std::string(static_cast<size_t>(exponent + 1 - count), '0');
    return result.append(digits, 0, static_cast<size_t>(exponent + 1))
        .append(1, '.')
        .append(digits, static_cast<size_t>(exponent + 1));
}

bool MATHERRFLOAT() {
    const unsigned flags = platform::calculationFlags();
    if (!flags) return false;
    platform::clearCalculationFlags();
    platform::shared<MathFault>().flags = flags;
    return true;
}

// Records the gravest of the faults.
static void recordFault(CallRecord &call, unsigned flags) {
    static constexpr struct {
        unsigned flag;
        uint16_t text;
    } faults[] = {{platform::divisionByZero, 5549},
                  {platform::invalidNumber, 5547},
                  {platform::numberOverflow, 5553},
                  {platform::numberUnderflow, 5554},
                  {platform::denormalNumber, 5548}};
    for (const auto &fault : faults)
        if (flags & fault.flag) return CDBSETPLERR(call, 8110, *utilities::LOADRESSTR(fault.text));
}

void MATHERROR(CallRecord &call) {
    recordFault(call, platform::shared<MathFault>().flags);
}

void recordNoNumber(CallRecord &call, double number) {
    recordFault(call, std::isnan(number) ? platform::invalidNumber : platform::numberOverflow);
}

} // namespace engine
