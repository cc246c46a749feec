/*
 * Turns numbers into text and text into numbers by way of a picture. Except for "?", both
 * directions first run Parser, which cuts the picture into a list of elements. writeNumber then
 * sorts places and literals into the parts of the result, rounds a string of decimal digits
 * instead of the double, and pads, groups and joins the parts. readNumber walks the same elements
 * along the text, gathers digits, signs, point and exponent into one string and leaves its
 * conversion to LPSTRTODOUBLE. A failure sets an error on the call and returns nothing.
 */
#include "app/runtime/library/number_picture.h"

#include "engine/status.h"
#include "engine/values/dates.h"
#include "engine/values/numbers.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

namespace app {
namespace {

using engine::CallRecord;

// A longer picture is cut here without an error; a longer result is refused with one.
constexpr size_t longestPicture = 100, longestResult = 256;

// The first character of a setting; 0: there is none.
char characterOf(const std::string &setting) {
    return setting.empty() ? '\0' : setting[0];
}
// What stands between groups of digits. Who makes it the decimal point gives it up here.
char separatorOf(const engine::International &country) {
    return country.thousands == country.decimal ? '\0' : characterOf(country.thousands);
}

// ---- What a picture says ----

struct Element {
    enum class Kind : uint8_t { digits, point, exponent, literal };
    Kind kind;
    std::string characters; // `0` and `#`; the letter of the exponent, perhaps with a sign
};

// A base never stands beside a point or an exponent: the parser refuses such a picture.
struct Picture {
    int base = 0; // 0: an ordinary number
    bool capitals = false;
    // One separator anywhere in the whole part sets this; the groups are three digits wide
    // wherever it stood.
    bool grouped = false;
    std::vector<Element> elements;

    bool has(Element::Kind kind) const { return std::ranges::count(elements, kind, &Element::kind) > 0; }
};

// Serves a single parse: rest_ is eaten from the front, and the finished picture is moved out.
class Parser {
public:
    Parser(const engine::International &country, std::string_view text)
        : point_(characterOf(country.decimal)), separator_(separatorOf(country)),
          rest_(text.substr(0, longestPicture)) {}

    std::optional<Picture> parse() {
        while (!rest_.empty())
            if (!takeElement()) return std::nullopt;
        return std::move(picture_);
    }

private:
    using Kind = Element::Kind;

    bool isDigitNext(size_t at) const { return at < rest_.size() && (rest_[at] == '0' || rest_[at] == '#'); }
    bool isInDigits() const {
        return !picture_.elements.empty() && picture_.elements.back().kind == Kind::digits;
    }
    // Behind the point or the exponent a separator or another point is an ordinary literal.
    bool isInWhole() const { return !picture_.has(Kind::point) && !picture_.has(Kind::exponent); }
    bool add(Kind kind, size_t length) {
        picture_.elements.push_back({kind, std::string(rest_.substr(0, length))});
        rest_.remove_prefix(length);
        return true;
    }

    // Removes at least one character or fails, so the loop in parse ends. "#,##0.00" becomes the
    // digits "###0", a point and the digits "00", with grouped set: digits in a row grow one
    // element, and the separator leaves no element behind.
    bool takeElement() {
        const char c = rest_[0];
        const bool hasDigits = picture_.has(Kind::digits);
        if (isDigitNext(0)) {
            if (!isInDigits()) return add(Kind::digits, 1);
            picture_.elements.back().characters += c;
        } else if (c == separator_ && isInDigits() && isInWhole()) {
            picture_.grouped = true;
        } else if (c == point_ && isInWhole() && (hasDigits || isDigitNext(1))) {
            // A point counts only behind a digit or right before one, so a full stop in leading
            // words stays a literal. Beside a base it spoils the picture.
            return !picture_.base && add(Kind::point, 1);
        } else if (c == '@' && rest_.size() > 1) {
            return takeBase(hasDigits);
        } else if ((c == 'E' || c == 'e') && hasDigits) {
            // The letter counts only once digits have come, so an e in leading words is a literal.
            // A second one, or one beside a base, spoils the picture.
            const bool hasSign = rest_.size() > 1 && (rest_[1] == '+' || rest_[1] == '-');
            return !picture_.base && !picture_.has(Kind::exponent) && add(Kind::exponent, 1 + hasSign);
        } else {
            return add(Kind::literal, 1);
        }
        rest_.remove_prefix(1);
        return true;
    }

    // A base must come before the digits, and only once. "@@" drops one character and keeps the
    // other as a literal. Before an unknown letter the @ is a literal itself, and the letter is
    // parsed on its own next.
    bool takeBase(bool hasDigits) {
        int base = 0;
        switch (rest_[1]) {
        case 'B':
        case 'b': base = 2; break;
        case 'O':
        case 'o': base = 8; break;
        case 'D':
        case 'd': base = 10; break;
        case 'H':
        case 'h': base = 16; break;
        case '@': rest_.remove_prefix(1); return add(Kind::literal, 1);
        default: return add(Kind::literal, 1);
        }
        if (picture_.base || hasDigits) return false;
        picture_.base = base;
        picture_.capitals = rest_[1] == 'H';
        rest_.remove_prefix(2);
        return true;
    }

    char point_, separator_;
    std::string_view rest_;
    Picture picture_;
};

std::optional<Picture> parse(CallRecord &call, std::string_view text) {
    std::optional<Picture> picture = Parser(VALUELOADINTLPKT(call), text).parse();
    if (!picture) CDBSETPLERR(call, engine::status::wrongNumberFormat);
    return picture;
}

// ---- Writing ----

struct Digits {
    std::string whole; // empty for 0
    std::string fraction;
};

// The digits of a number that is not negative, divided by a power of ten and rounded to so many places.
// Halves go up, judged by the digits that name the number: 1.005 becomes 1.01.
struct Decimal {
    // to_chars gives the shortest digits that name the number: 1234.5 is "1.2345e+03", kept as
    // digits "12345" and point 4. Zero gives "0" and point 1.
    explicit Decimal(double number) {
        char text[32];
        const char *const end =
            std::to_chars(text, text + sizeof text, number, std::chars_format::scientific).ptr;
        const char *const letter = std::find<const char *>(text, end, 'e');
        for (const char *at = text; at < letter; ++at)
            if (*at != '.') digits += *at;
        // from_chars takes a minus but no plus, so the plus is stepped over.
        std::from_chars(letter + 1 + (letter[1] == '+'), end, point);
        ++point;
    }

    // Uses up the object. 9.995 to two places: digits "9995" and point 1, so three are kept and
    // the 5 rounds up; the nines turn to zeros, a 1 goes in front and point becomes 2, which gives
    // "10" and "00". The fraction has exactly as many characters as places, and writeNumber relies
    // on that.
    Digits rounded(size_t places) && {
        // Here even the first digit lies beyond the one that decides the rounding: 0.001 has point
        // -2, so with one place all is zero.
        if (point < -static_cast<int>(places)) return {{}, std::string(places, '0')};
        // Zeros in front bring point up to 0, so that the cut can be counted from the start of the
        // string: 0.005 becomes "005".
        if (point < 0) digits.insert(0, static_cast<size_t>(-std::exchange(point, 0)), '0');
        size_t kept = static_cast<size_t>(point) + places;
        // Must be judged before resize, which drops the deciding digit.
        const bool up = kept < digits.size() && digits[kept] >= '5';
        digits.resize(kept, '0');
        while (up && kept > 0 && digits[kept - 1] == '9') digits[--kept] = '0';
        if (up && kept > 0) ++digits[kept - 1];
        if (up && kept == 0) digits.insert(0, 1, '1'), ++point;
        // Drops the zeros in front but doesn't reach into the fraction; a result below 1 gets an
        // empty whole part.
        const size_t first = std::min(digits.find_first_not_of('0'), static_cast<size_t>(point));
        return {digits.substr(first, static_cast<size_t>(point) - first),
                digits.substr(static_cast<size_t>(point))};
    }

    std::string digits;
    int point = 0; // stands before this digit
};

// Zeros in front, as many as the picture demands.
std::string padded(std::string digits, std::string_view places) {
    // A # demands nothing: "##00" with 5 gives "05".
    const auto least = static_cast<size_t>(std::ranges::count(places, '0'));
    return digits.size() < least ? std::string(least - digits.size(), '0') + digits : digits;
}
// For places that nothing has taken.
std::string blanks(std::string_view places, size_t taken) {
    return std::string(places.size() > taken ? places.size() - taken : 0, ' ');
}

std::string inBase(uint64_t number, const Picture &picture) {
    // Room for the longest case, 64 bits in base 2. Zero comes out as "0", while Decimal leaves
    // its whole part empty.
    char text[64];
    const char *const end = std::to_chars(text, text + sizeof text, number, picture.base).ptr;
    const std::string_view digits(text, static_cast<size_t>(end - text));
    return picture.capitals ? platform::AnsiUpper(digits) : std::string(digits);
}

} // namespace

std::optional<std::string> writeNumber(CallRecord &call, double number, std::string_view text) {
    const engine::International &country = VALUELOADINTLPKT(call);
    if (text == "?") {
        std::string plain = engine::textOfReal(number);
        if (const size_t point = plain.find('.'); point != plain.npos)
            plain.replace(point, 1, country.decimal);
        return plain;
    }
    const std::optional<Picture> picture = parse(call, text);
    if (!picture) return std::nullopt;

    // The places of each part, and what stands around them.
    std::string whole, fraction, exponent, letter, before, behind;
    // Literals change sides with the first digit place, so those between digits end up behind the
    // number: 1234 in "00-00" is written as "1234-".
    std::string *places = &whole, *literals = &before;
    for (const Element &element : picture->elements) switch (element.kind) {
        case Element::Kind::digits:
            *places += element.characters;
            literals = &behind;
            break;
        case Element::Kind::point: places = &fraction; break;
        case Element::Kind::exponent:
            letter = element.characters;
            places = &exponent;
            break;
        case Element::Kind::literal: *literals += element.characters; break;
        }

    const double size = std::abs(number);
    // 2 to the power of 64. From here on the cast to uint64_t would be undefined.
    constexpr double tooLargeForBases = 18446744073709551616.0;
    // An exponent letter without a sign can be read but not written.
    if (letter.size() == 1 || (picture->base && size >= tooLargeForBases)) {
        CDBSETPLERR(call, engine::status::wrongNumberFormat);
        return std::nullopt;
    }
    Digits digits;
    if (picture->base) {
        // The cast drops the fraction without rounding. The sign is written apart, so -255 in "@H"
        // is "-FF".
        digits.whole = inBase(static_cast<uint64_t>(size), *picture);
    } else {
        Decimal decimal(size);
        if (!letter.empty()) {
            // The power leaves as many digits before the point as the picture has whole places.
            // 12345 in "0.0E+00" has point 5 and one place: power 4, point 1, written "1.2E+04".
            // Zero keeps the power 0.
            const int power = size == 0 ? 0 : decimal.point - static_cast<int>(whole.size());
            decimal.point -= power;
            const char sign = power < 0 ? '-' : letter[1] == '+' ? '+' : ' ';
            const std::string shown = padded(std::to_string(std::abs(power)), exponent);
            exponent = letter[0] + (sign + blanks(exponent, shown.size())) + shown;
        }
        digits = std::move(decimal).rounded(fraction.size());
        // Only # places at the very end turn blank, and only while they hold zeros: 1.5 in "0.0##"
        // gives "1.5" and two blanks.
        for (size_t i = fraction.size(); i-- > 0 && fraction[i] == '#' && digits.fraction[i] == '0';)
            digits.fraction[i] = ' ';
    }
    digits.whole = padded(digits.whole, whole);
    const bool negative = number < 0;
    // The minus uses up one of the spare places: -5 in "####" is two blanks and "-5".
    std::string result = before + blanks(whole, digits.whole.size() + negative) + (negative ? "-" : "");
    // Works from the right, so that an insertion doesn't shift the places still to come: 1234567
    // gets its separators at 4 and then at 1. This comes after the padding, so separators don't
    // count as places.
    if (picture->grouped)
        for (size_t at = digits.whole.size(); at > 3; at -= 3) digits.whole.insert(at - 3, country.thousands);
    result += digits.whole;
    if (picture->has(Element::Kind::point)) result += country.decimal;
    result += digits.fraction + exponent + behind;
    if (result.size() <= longestResult) return result;
    CDBSETPLERR(call, engine::status::bufferTooSmall);
    return std::nullopt;
}

// ---- Reading ----

namespace {

// Takes out of a text what a picture knows as the number. False: the two don't fit.
bool collect(const Picture &picture, const engine::International &country, std::string_view &text,
             std::string &number) {
    const auto take = [&](size_t length) {
        number += text.substr(0, length);
        text.remove_prefix(length);
    };
    const auto skipBlanks = [&] { text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size())); };
    const auto takeSign = [&] {
        skipBlanks();
        if (text.starts_with('-') || text.starts_with('+')) take(1);
    };
    const char separator = picture.grouped ? separatorOf(country) : '\0';
    const std::string_view allDigits = "0123456789abcdefABCDEF";
    // Capitals stand at 16 to 21 in allDigits; less 6, they count 10 to 15 like the small letters.
    const auto isDigit = [&](char c) {
        const size_t place = allDigits.find(c);
        const int digit = static_cast<int>(place < 16 ? place : place - 6);
        return place != allDigits.npos && digit < (picture.base ? picture.base : 10);
    };
    size_t unused = 0; // places of the last digits, where blanks may stand
    for (const Element &element : picture.elements) switch (element.kind) {
        case Element::Kind::digits:
            if (number.empty()) takeSign();
            unused = element.characters.size();
            // Takes as many digits as there are, whatever the number of places. Separators go
            // along; readNumber erases them.
            while (!text.empty() && (isDigit(text[0]) || (separator && text[0] == separator))) {
                take(1);
                if (unused) --unused;
            }
            break;
        case Element::Kind::point:
            if (!text.starts_with(characterOf(country.decimal))) return false;
            take(1);
            break;
        case Element::Kind::exponent:
            skipBlanks();
            if (!text.starts_with('E') && !text.starts_with('e')) return false;
            take(1);
            takeSign(); // whichever: the same picture writes both
            skipBlanks();
            break;
        case Element::Kind::literal:
            // writeNumber leaves blanks for unused # places, and they must be passed over to reach
            // the literal: "1.5  %" fits "0.0##%" with two places left over.
            for (; unused && element.characters != " " && text.starts_with(' '); --unused)
                text.remove_prefix(1);
            if (!text.starts_with(element.characters)) return false;
            text.remove_prefix(1);
            break;
        }
    return true;
}

} // namespace

std::optional<double> readNumber(CallRecord &call, std::string_view text, std::string_view picture) {
    const engine::International &country = VALUELOADINTLPKT(call);
    const std::string plain = engine::VALUESTRIPCURRENCY(text, country.currency);
    std::string_view rest = plain;
    std::string number;
    int base = 0;
    if (picture != "?") {
        const std::optional<Picture> parsed =
            parse(call, engine::VALUESTRIPCURRENCY(picture.substr(0, longestPicture), country.currency));
        if (!parsed) return std::nullopt;
        base = parsed->base;
        if (!collect(*parsed, country, rest, number)) {
            CDBSETPLERR(call, engine::status::wrongNumberFormat);
            return std::nullopt;
        }
    }
    number += rest; // what the picture does not mention, perhaps a fraction
    // The separator must go before the decimal character becomes a point. With a point for groups
    // and a comma for decimals, "1.234,5" turns into "1234,5" and then "1234.5"; the other way
    // round the new point would be erased too.
    if (const char separator = separatorOf(country)) std::erase(number, separator);
    std::ranges::replace(number, characterOf(country.decimal), '.');
    std::optional<double> result;
    {
        // The block ends the attempt before the error is set.
        const engine::TryOnly attempt(call);
        result = engine::LPSTRTODOUBLE(call, number, base);
    }
    if (!result) CDBSETPLERR(call, engine::errorNumber::noNumber, text);
    return result;
}

} // namespace app
