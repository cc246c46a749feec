/*
 * Translates what the C library knows about the user's locale into the entries of section [intl].
 * The locale is opened from the environment, its texts are brought to Windows-1252, and date
 * formats are rewritten as pictures such as "dd.MM.yyyy". Where no locale can be used, or the
 * machine is headless, the initial values of the struct stand. Nothing is kept: each call asks the
 * host again.
 */
#include "platform/files/locale.h"

#include "platform/machine.h"
#include "platform/text.h"

#include <algorithm>
#include <cstring>

#include <iconv.h>
#include <langinfo.h>
#include <locale.h>

namespace platform {
namespace {

struct Customs {
    // The order of a date is 0 with the month first, 1 with the day and 2 with the year.
    int country = 1, currencyDigits = 2, currencyPlace = 0, dateOrder = 0, measure = 1, negativeMoney = 0;
    bool wholeDay = false; // 24 hours
    bool hasA4 = false;    // or else letter
    std::string countryName, language = "usa", currency = "$", decimal = ".", thousand = ",", date = "/",
                             time = ":", morning = "AM", afternoon = "PM", shortDate = "M/d/yy",
                             longDate = "dddd, MMMM d, yyyy";
};

// Answers for one locale, in Windows-1252.
class Sayings {
public:
    // The locale is borrowed, so it must live longer than this object. The converter belongs to
    // the object and may have failed to open, which makes all texts empty.
    explicit Sayings(locale_t locale)
        : locale_(locale), toUtf8_(iconv_open("UTF-8", nl_langinfo_l(CODESET, locale))) {}
    ~Sayings() {
        if (toUtf8_ != iconv_t(-1)) iconv_close(toUtf8_);
    }
    // A copy would close the same converter a second time.
    Sayings(const Sayings &) = delete;
    Sayings &operator=(const Sayings &) = delete;

    const char *bytes(nl_item item) const { return nl_langinfo_l(item, locale_); }
    // Such items are a single byte that is the number itself, not digits.
    int number(nl_item item) const { return static_cast<int>(*bytes(item)); }
    // A text with a character that programs don't know is none. Any kind of blank becomes the plain one,
    // which people type.
    std::string text(nl_item item, std::string otherwise = "") const {
        std::string said = utf8(bytes(item));
        for (const std::string_view blank : {"\u00A0", "\u2007", "\u2009", "\u202F"})
            for (size_t at; (at = said.find(blank)) != said.npos;) said.replace(at, blank.size(), " ");
        // There and back again must give the same text. The Polish sign for the zloty comes back
        // with a plain l, so it is refused and the caller's other text is taken.
        std::string text = fromUtf8(said);
        return toUtf8(text) == said ? text : otherwise;
    }

private:
    std::string utf8(const char *said) const {
        char result[256], *from = const_cast<char *>(said), *to = result;
        size_t left = std::strlen(said), room = sizeof result;
        if (toUtf8_ == iconv_t(-1)) return "";
        // Sets the converter back to its start, in case an earlier text ended in the middle of a
        // character.
        iconv(toUtf8_, nullptr, nullptr, nullptr, nullptr);
        // A text that is invalid or does not fit into the buffer counts as empty. No zero is
        // written at the end, so the length comes from where the output stopped.
        return iconv(toUtf8_, &from, &left, &to, &room) == size_t(-1) ? "" : std::string(result, to);
    }
    locale_t locale_;
    iconv_t toUtf8_;
};

// "%d.%m.%Y" as "dd.MM.yyyy".
std::string picture(const std::string &said) {
    std::string result;
    for (const char *format = said.c_str(); *format; ++format) {
        if (*format != '%') {
            result += *format;
            continue;
        }
        while (format[1] && std::strchr("-_0^#EO", format[1])) ++format; // flags
        switch (*++format) {
        case 'd': result += "dd"; break;
        case 'e': result += 'd'; break;
        case 'm': result += "MM"; break;
        case 'b': result += "MMM"; break;
        case 'B': result += "MMMM"; break;
        case 'y': result += "yy"; break;
        case 'Y': result += "yyyy"; break;
        case 'D': result += "MM/dd/yy"; break;
        case 'F': result += "yyyy-MM-dd"; break;
        // A percent sign at the very end. Going on would step past the end of the string.
        case 0: return result;
        // Other letters, such as those of the weekday, leave nothing, but the signs around them
        // stay.
        default: break;
        }
    }
    return result;
}

// A date with signs between the numbers that programs don't know gets strokes.
std::string dateWithoutSigns(const char *format) {
    // "%Y.%m.%d." becomes "%Y/%m/%d": the letter after each percent sign is kept and all else
    // dropped.
    std::string numbers;
    for (; *format; ++format)
        if (*format == '%' && format[1])
            numbers += (numbers.empty() ? "%" : "/%") + std::string(1, *++format);
    return numbers;
}

Customs customsOf(const Sayings &locale) {
    Customs c;
    c.decimal = locale.text(RADIXCHAR, ".");
    // The other sign is taken when this one cannot be shown, so that it differs from the decimal
    // sign. A country without any sign keeps its empty text.
    c.thousand = locale.text(THOUSEP, c.decimal == "," ? "." : ",");
    // The sign of the currency comes with its place: - before, + after the amount.
    if (const char *sign = locale.bytes(CRNCYSTR); *sign && sign[1]) {
        // The first character is the place, not part of the sign, so "-$" gives "$". The blank
        // before the international symbol stands in for it: " PLN " gives "PLN".
        c.currency = locale.text(CRNCYSTR, ' ' + locale.text(__INT_CURR_SYMBOL)).substr(1, 3);
        c.currencyPlace = *sign == '+' ? 3 : 0;
        c.negativeMoney = *sign == '+' ? 5 : 1;
    }
    // Held to one digit: -1 becomes 0, and 127 becomes 9.
    c.currencyDigits = std::clamp(locale.number(__FRAC_DIGITS), 0, 9);
    const std::string hours = locale.bytes(T_FMT);
    // A format that has none of the ways to write an hour up to 12 is one of 24 hours, which needs
    // no texts for morning and afternoon.
    c.wholeDay = hours.find("%I") == std::string::npos && hours.find("%r") == std::string::npos &&
                 hours.find("%l") == std::string::npos;
    if (c.wholeDay) {
        c.morning.clear();
        c.afternoon.clear();
    }
    c.shortDate = picture(locale.text(D_FMT, dateWithoutSigns(locale.bytes(D_FMT))));
    // ", dd MMMM, yyyy" becomes "dd MMMM, yyyy".
    c.shortDate.erase(0, c.shortDate.find_first_of("dMy")); // a weekday has left its comma
    // "dd.MM.yyyy" gives a dot. A blank is not taken, so "dd MMMM, yyyy" leaves the stroke.
    const size_t separator = c.shortDate.find_first_not_of("dMy");
    if (separator != std::string::npos && c.shortDate[separator] != ' ')
        c.date = c.shortDate.substr(separator, 1);
    c.dateOrder = c.shortDate.starts_with('y') ? 2 : c.shortDate.starts_with('d') ? 1 : 0;
    c.longDate = c.dateOrder == 1 ? "dddd, d MMMM yyyy" : c.dateOrder == 2 ? "yyyy MMMM d" : c.longDate;
    c.measure = locale.number(_NL_MEASUREMENT_MEASUREMENT) == 2;
    c.countryName = locale.text(_NL_ADDRESS_COUNTRY_NAME, locale.text(_NL_ADDRESS_COUNTRY_AB3));
    c.language = locale.text(_NL_ADDRESS_LANG_TERM);
    // A text without a number gives 0.
    c.country = std::atoi(locale.bytes(_NL_TELEPHONE_INT_PREFIX));
    // The number itself stands there, not its address.
    c.hasA4 = static_cast<int>(reinterpret_cast<intptr_t>(locale.bytes(_NL_PAPER_HEIGHT))) == 297;
    return c;
}

// Those of the host's country, if it says one.
Customs customs() {
    Customs c;
    // Comes before the locale is opened, so a headless machine does not depend on the environment.
    if (machine().options().headless) return c;
    if (locale_t locale = newlocale(LC_ALL_MASK, "", nullptr)) {
        // The plain locale of programs says nothing about people.
        if (*nl_langinfo_l(_NL_ADDRESS_COUNTRY_AB2, locale)) c = customsOf(Sayings(locale));
        // The object that borrowed the locale ended with the statement above, and what it found
        // has been copied.
        freelocale(locale);
    }
    return c;
}

} // namespace

bool hasA4() {
    return customs().hasA4;
}

std::vector<std::pair<const char *, std::string>> internationalSettings() {
    const Customs c = customs();
    // A blank as the sign between thousands needs quotes, or it would be cut off when the entry is
    // read. Where the comma is the decimal sign, lists are separated by semicolons.
    return {{"iCountry", std::to_string(c.country)},
            {"iCurrDigits", std::to_string(c.currencyDigits)},
            {"iCurrency", std::to_string(c.currencyPlace)},
            {"iDate", std::to_string(c.dateOrder)},
            {"iDigits", "2"},
            {"iLzero", "1"},
            {"iMeasure", std::to_string(c.measure)},
            {"iNegCurr", std::to_string(c.negativeMoney)},
            {"iTime", std::to_string(c.wholeDay)},
            {"iTLZero", std::to_string(c.wholeDay)},
            {"s1159", c.morning},
            {"s2359", c.afternoon},
            {"sCountry", c.countryName},
            {"sCurrency", c.currency},
            {"sDecimal", c.decimal},
            {"sLanguage", c.language},
            {"sList", c.decimal == "," ? ";" : ","},
            {"sLongDate", c.longDate},
            {"sShortDate", c.shortDate},
            {"sThousand", c.thousand == " " ? "\" \"" : c.thousand},
            {"sTime", c.time},
            {"sDate", c.date}};
}

} // namespace platform
