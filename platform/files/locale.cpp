#include "platform/files/locale.h"

#include "platform/machine.h"
#include "platform/text.h"

#include <algorithm>
#include <cstring>

#include <langinfo.h>
#include <locale.h>

namespace platform {
namespace {

struct Customs {
    int country = 1, currencyDigits = 2, currencyPlace = 0, dateOrder = 0, measure = 1, negativeMoney = 0;
    bool wholeDay = false; // 24 hours
    std::string countryName, language = "usa", currency = "$", decimal = ".", thousand = ",", date = "/",
                             time = ":", morning = "AM", afternoon = "PM", shortDate = "M/d/yy",
                             longDate = "dddd, MMMM d, yyyy";
};

// "%d.%m.%Y" as "dd.MM.yyyy".
std::string picture(const char *format) {
    std::string result;
    for (; *format; ++format) {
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
        case 0: return result;
        default: break;
        }
    }
    return result;
}

Customs customsOf(locale_t locale) {
    const auto text = [&](nl_item item) { return fromUtf8(nl_langinfo_l(item, locale)); };
    const auto number = [&](nl_item item) { return static_cast<int>(*nl_langinfo_l(item, locale)); };
    Customs c;
    c.decimal = text(RADIXCHAR);
    c.thousand = text(THOUSEP);
    // The sign of the currency comes with its place: - before, + after the amount.
    if (const std::string sign = text(CRNCYSTR); sign.size() > 1) {
        c.currency = sign.substr(1, 3);
        c.currencyPlace = sign[0] == '+' ? 3 : 0;
        c.negativeMoney = sign[0] == '+' ? 5 : 1;
    }
    c.currencyDigits = std::clamp(number(__FRAC_DIGITS), 0, 9);
    const std::string hours = text(T_FMT);
    c.wholeDay = hours.find("%I") == std::string::npos && hours.find("%r") == std::string::npos &&
                 hours.find("%l") == std::string::npos;
    if (c.wholeDay) {
        c.morning.clear();
        c.afternoon.clear();
    }
    c.shortDate = picture(nl_langinfo_l(D_FMT, locale));
    const size_t separator = c.shortDate.find_first_not_of("dMy");
    if (separator != std::string::npos) c.date = c.shortDate.substr(separator, 1);
    c.dateOrder = c.shortDate.starts_with('y') ? 2 : c.shortDate.starts_with('d') ? 1 : 0;
    c.longDate = c.dateOrder == 1 ? "dddd, d MMMM yyyy" : c.dateOrder == 2 ? "yyyy MMMM d" : c.longDate;
    c.measure = number(_NL_MEASUREMENT_MEASUREMENT) == 2;
    c.countryName = text(_NL_ADDRESS_COUNTRY_NAME);
    c.language = text(_NL_ADDRESS_LANG_TERM);
    c.country = std::atoi(nl_langinfo_l(_NL_TELEPHONE_INT_PREFIX, locale));
    return c;
}

} // namespace

std::vector<std::pair<const char *, std::string>> internationalSettings() {
    Customs c;
    if (!machine().options().headless)
        if (locale_t locale = newlocale(LC_ALL_MASK, "", nullptr)) {
            // The plain locale of programs says nothing about people.
            if (*nl_langinfo_l(_NL_ADDRESS_COUNTRY_AB2, locale)) c = customsOf(locale);
            freelocale(locale);
        }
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
            {"sThousand", c.thousand},
            {"sTime", c.time},
            {"sDate", c.date}};
}

} // namespace platform
