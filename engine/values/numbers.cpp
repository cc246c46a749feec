/*
 * Turns texts into numbers, and numbers into values and texts. A text passes through readDigits,
 * which strips sign, currency symbol and percent sign and checks the rough shape; valueOf or
 * readInteger then converts the digits that are left. Reals become integers through roundedReal,
 * after which roundInto checks the range of the wanted type. In the other direction writeReal lays
 * out at most 15 significant digits in a buffer of the caller. MATHERRFLOAT moves the fault flags
 * of calculations into shared storage, from where MATHERROR records them, so the two are called in
 * that order.
 */
#include "engine/values/numbers.h"

#include "data/characters.h"
#include "engine/values/dates.h"
#include "engine/values/operations.h"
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

// An empty symbol counts as not found. Without that, VALUESTRIPCURRENCY would loop forever on it,
// since nothing would be removed.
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
    // The cast keeps characters above 127 from becoming negative indexes.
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
    // One decoration is accepted, before or after the number, so a second one stays in the text
    // and makes it fail. It stands before the sign: with $ as the currency, "$-5" is read and
    // "-$5" is not. A percent sign does not scale: "50%" is 50.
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
    // Point, exponent and the 0x prefix are accepted only when the caller names no base; an
    // explicit base 10 takes plain digits.
    const bool mayBeReal = base == 0 && digits.base == 10;
    size_t length = 0, points = 0, exponents = 0, count = 0;
    // The scan is looser than the grammar of numbers: once an exponent letter was seen, signs pass
    // anywhere. "1e5-3" gets through here and is refused by valueOf, where from_chars stops before
    // the end.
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
    // A lone "0x" or "." ends here, because no digit was counted.
    if (!text.empty() || points > 1 || exponents > 1 || count == 0) return std::nullopt;
    return digits;
}

std::optional<double> valueOf(const Digits &digits) {
    const char *end = digits.text.data() + digits.text.size();
    double number = 0;
    if (digits.base == 10) {
        const auto [stop, error] = std::from_chars(digits.text.data(), end, number);
        if (stop != end || error != std::errc()) return std::nullopt;
    } else {
        // Digits of other bases must fit 32 unsigned bits: FFFFFFFF gives 4294967295, not -1, and
        // a ninth significant digit is refused.
        uint32_t whole = 0;
        if (std::from_chars(digits.text.data(), end, whole, digits.base).ec != std::errc())
            return std::nullopt;
        number = whole;
    }
    return digits.negative ? -number : number;
}

template<class Integer>
std::optional<Integer> roundInto(CallRecord &call, double number) {
    // Must come first: NaN and infinities are recorded as calculation faults, not as numbers out
    // of range.
    if (!std::isfinite(number)) {
        recordNoNumber(call, number);
        return std::nullopt;
    }
    const std::optional<double> whole = roundedReal(call, number);
    if (!whole) return std::nullopt;
    // The comparison is made on doubles before the cast, because casting a double that does not
    // fit the integer type is undefined.
    if (*whole >= std::numeric_limits<Integer>::min() && *whole <= std::numeric_limits<Integer>::max())
        return static_cast<Integer>(*whole);
    CDBSETPLERR(call, errorNumber::outOfRange, textOfReal(*whole));
    return std::nullopt;
}

struct MathFault {
    unsigned flags = 0;
};

} // namespace

std::optional<double> roundedReal(const CallRecord &call, double number) {
    // Rounds up and steps back when that went too far: 2.4 becomes 3, which lies 0.6 above, so the
    // result is 2. At exactly 0.5 the upper integer stays, which sends halves up for negative
    // numbers too.
    const double above = std::ceil(number);
    if (call.integralOnly && above != number) return std::nullopt;
    return above - number > 0.5 ? above - 1 : above;
}

double realInPlace(const CallRecord &call, Value number) {
    // The last resort of realOf, for numbers that lie outside the usual heap blocks. The bytes are
    // copied, so they need no alignment; if the address does not resolve, the result is 0.
    const std::byte *bytes = call.heap->space->resolve(addressInPlace(*call.heap, number), sizeof(double));
    double real = 0;
    if (bytes) std::memcpy(&real, bytes, sizeof real);
    return real;
}

Value VALUENEWFROMDOUBLE(CallRecord &call, double number) {
    // The outermost numbers of each range go to the next larger form.
    if (number > smallestLong && number < largestLong) {
        // The bounds above make this cast defined; NaN fails both comparisons and is kept as a
        // double. The ends are excluded here, so 2147483647.0 stays a double, whereas
        // VALUENEWFROMLONG includes the ends of the small range.
        const auto whole = static_cast<int32_t>(number);
        if (whole == number)
            return whole > smallestInteger && whole < largestInteger ? Value::integer(whole)
                                                                     : VALUENEWLONG(call, whole);
    }
    return VALUENEWDOUBLE(call, number);
}

std::optional<double> LPSTRTODOUBLE(CallRecord &call, std::string_view text, int base) {
    // Most texts that are read as numbers hold nothing but a few digits.
    if (!text.empty() && text.size() < 16 && (base == 0 || base == 10)) {
        // Fifteen digits at most fit both the 64-bit integer and, below 2^53, a double without
        // loss. Anything but digits falls through to the full reader.
        int64_t whole = 0;
        size_t i = 0;
        for (; i < text.size() && text[i] >= '0' && text[i] <= '9'; ++i) whole = whole * 10 + (text[i] - '0');
        if (i == text.size()) return static_cast<double>(whole);
    }
    if (const std::optional<Digits> digits = readDigits(call, text, base))
        if (const std::optional<double> number = valueOf(*digits)) return number;
    call.numberRefused = true;
    CDBSETPLERR(call, errorNumber::noNumber, text);
    return std::nullopt;
}

std::optional<int32_t> readInteger(CallRecord &call, std::string_view text) {
    std::optional<Digits> digits = readDigits(call, text, 0);
    if (!digits) {
        call.numberRefused = true;
        CDBSETPLERR(call, errorNumber::noNumber, text);
        return std::nullopt;
    }
    // 12.00 is an integer, 12.5 and 1e3 are not.
    if (digits->base == 10) {
        // "12.00" is cut to "12", and ".0" to an empty text that counts as 0. "1.0e3" is refused
        // here because of the e, "1e3" below because from_chars stops at it.
        const size_t point = digits->text.find('.');
        if (point != digits->text.npos) {
            if (digits->text.find_first_not_of('0', point + 1) != digits->text.npos) return std::nullopt;
            digits->text = digits->text.substr(0, point);
        }
    }
    // 64 bits hold the magnitude 2147483648, so the smallest 32-bit integer can be read before its
    // sign is applied.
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
        // Holding the number at 2^31 after each digit keeps long texts from overflowing. That
        // limit becomes -2147483648 with a minus sign and is cut to 2147483647 without one.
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

std::string_view writeReal(double number, RealText &text) {
    // Covers negative zero as well. This view is of a literal; the others point into the caller's
    // buffer and last as long as it does.
    if (number == 0) return "0";
    // The shortest digits that name the number are those that count. Beyond 15 they are rounded; where they
    // stand half way, they do not tell which way, and the number itself has to be asked.
    char scientific[32];
    const char *end =
        std::to_chars(scientific, scientific + sizeof scientific, number, std::chars_format::scientific).ptr;
    // From here on the sign is left out; it is written again from the number itself.
    const char *const first = scientific + (number < 0);
    const char *letter = std::find(first, end, 'e');
    const auto given = letter - first - (letter - first > 1); // without the point
    const bool halfWay =
        (given == 16 && letter[-1] == '5') || (given == 17 && letter[-2] == '5' && letter[-1] == '0');
    if (halfWay) {
        // Precision 14 means one digit before the point and 14 behind it, rounded from the exact
        // binary value. The count in given stays that of the first attempt, and halfWay prevents a
        // second rounding below.
        end = std::to_chars(scientific, scientific + sizeof scientific, number, std::chars_format::scientific,
                            14)
                  .ptr;
        letter = std::find(first, end, 'e');
    }
    int exponent = 0;
    // The plus sign is skipped because from_chars does not accept one.
    std::from_chars(letter + 1 + (letter[1] == '+'), end, exponent);

    constexpr int most = 15;
    char digits[most + 1] = {'0'}; // and one in front, for what is carried over
    int count = 0;
    for (const char *at = first; at < letter && count < most; ++at)
        if (*at != '.') digits[++count] = *at;
    if (given > most && !halfWay && first[most + 1] >= '5') {
        // The sixteenth digit stands at index 16, behind the point. For 9.999999999999999 the
        // carry turns fifteen nines into zeros and reaches the spare digit in front; the exponent
        // becomes 1, the zeros are trimmed and "10" is written.
        int last = count;
        while (digits[last] == '9') digits[last--] = '0';
        ++digits[last];
    }
    const char *from = digits + 1;
    if (digits[0] == '1') {
        from = digits;
        ++exponent;
    }
    while (count > 1 && from[count - 1] == '0') --count;

    char *to = text.data();
    // Negative lengths count as 0; the layout of plain numbers below relies on that.
    const auto put = [&to](const char *some, int length) { to = std::copy_n(some, std::max(length, 0), to); };
    if (number < 0) *to++ = '-';
    if (exponent < -1 || exponent >= most) {
        put(from, 1);
        if (count > 1) *to++ = '.';
        put(from + 1, count - 1);
        *to++ = 'e';
        *to++ = exponent < 0 ? '-' : '+';
        for (int size = std::abs(exponent), unit = 100; unit; unit /= 10)
            *to++ = static_cast<char>('0' + size / unit % 10);
    } else if (exponent == -1) {
        put("0.", 2);
        put(from, count);
    } else {
        // The number of digits before the point. 1200 has the digits 12 and whole 4, so two zeros
        // are added; 12.5 has 125 and whole 2, so the point follows the second digit.
        const int whole = exponent + 1;
        put(from, std::min(whole, count));
        put("000000000000000", whole - count);
        if (count > whole) *to++ = '.';
        put(from + whole, count - whole);
    }
    return {text.data(), static_cast<size_t>(to - text.data())};
}

std::string textOfReal(double number) {
    RealText text;
    return std::string(writeReal(number, text));
}

bool MATHERRFLOAT() {
    const unsigned flags = platform::calculationFlags();
    if (!flags) return false;
    // Cleared so that the next call reports later faults only. The copy in MathFault stays until
    // another fault replaces it, so MATHERROR belongs directly after a true answer.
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
                  {platform::numberUnderflow, 5554}};
    // The order of the table decides: a division by zero together with an underflow is recorded as
    // the division. Flags outside the table record nothing.
    for (const auto &fault : faults)
        if (flags & fault.flag)
            return CDBSETPLERR(call, errorNumber::mathFault, *utilities::LOADRESSTR(fault.text));
}

void MATHERROR(CallRecord &call) {
    recordFault(call, platform::shared<MathFault>().flags);
}

void recordNoNumber(CallRecord &call, double number) {
    // Whatever is not NaN is taken for an overflow, so finite numbers must not be passed.
    recordFault(call, std::isnan(number) ? platform::invalidNumber : platform::numberOverflow);
}

} // namespace engine
