/*
 * Turns dates and times into text and back by means of a picture, creates and compares the heap
 * values that hold them, and derives a client's default pictures from its national settings.
 * Writing and reading both walk the picture from the left with tokenAt, so one table decides what
 * each direction understands. The helpers that do this know nothing of errors: the functions below
 * them that take a CallRecord check the datum or the result and record the error. The settings are
 * filled on first use, the national conventions before the two formats that are built from them.
 */
#include "engine/values/dates.h"

#include "engine/values/conversion.h"
#include "engine/values/operations.h"
#include "engine/values/script_heap.h"
#include "platform/clock.h"
#include "platform/format.h"
#include "platform/ini.h"
#include "platform/machine.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <cctype>

namespace engine {
namespace {

// Indexed by month - 1. The short names are the first three letters of these, so there is no
// second table to keep in step.
constexpr std::array<std::string_view, 12> months = {"January",   "February", "March",    "April",
                                                     "May",       "June",     "July",     "August",
                                                     "September", "October",  "November", "December"};

enum class Field : uint8_t {
    monthName,
    shortMonthName,
    month,
    day,
    year,
    yearOfCentury,
    hour12,
    hour24,
    minute,
    second,
    morning,
    secondsSince1970,
    nothing,
};

// Longer tokens stand before those with which they begin.
constexpr struct Token {
    std::string_view text;
    Field field;
    // 0 also marks the tokens that are not numbers; read relies on this to see whether two numbers
    // adjoin.
    uint8_t digits; // at least so many are written
} tokens[] = {
    {"MMM", Field::shortMonthName, 0},
    {"M", Field::monthName, 0},
    {"min", Field::minute, 2},
    {"mm", Field::month, 2},
    {"m", Field::month, 1},
    {"dd", Field::day, 2},
    {"d", Field::day, 1},
    {"yyyy", Field::year, 4},
    {"yy", Field::yearOfCentury, 2},
    {"y", Field::year, 1},
    {"hh24", Field::hour24, 2},
    {"h24", Field::hour24, 1},
    {"hh", Field::hour12, 2},
    {"h", Field::hour12, 1},
    {"seconds", Field::secondsSince1970, 1},
    {"sec", Field::second, 2},
    {"AMPM", Field::morning, 0},
    {"SIZE", Field::nothing, 0},
    {"{", Field::nothing, 0},
    {"}", Field::nothing, 0},
};

// The first match wins, and case counts: "M" is a name, "m" a number. "MMMM" therefore splits into
// "MMM" and "M" and would write "JanJanuary". Null means that the first character stands for
// itself, or that the picture is at its end.
const Token *tokenAt(std::string_view picture) {
    for (const Token &token : tokens)
        if (picture.starts_with(token.text)) return &token;
    return nullptr;
}

// Follows the clock: in 2024 it is 2000, so a year given as 99 becomes 2099.
int century() {
    return platform::dateNow().year / 100 * 100;
}

bool isLeapYear(int year) {
    return (year % 4 == 0 && year % 100 != 0) || year % 400 == 0;
}
// The month must be 1 to 12, as it indexes the table; read checks it before it calls this.
int daysIn(int month, int year) {
    static constexpr int days[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    return days[month - 1] + (month == 2 && isLeapYear(year));
}

// The days from 1 January 1970 to a date.
int64_t dayNumber(int year, int month, int day) {
    // Counts the leap years from year 1 up to y - 1. For 1970 that is 492 - 19 + 4 = 477.
    const auto leapYearsBefore = [](int64_t y) { return (y - 1) / 4 - (y - 1) / 100 + (y - 1) / 400; };
    // For 1 March 2000: 30 * 365 + (484 - 477) = 10957 days to the new year, then 31 + 29 for the
    // months, which gives 11017. Dates before 1970 come out negative.
    int64_t days = (year - 1970) * int64_t{365} + leapYearsBefore(year) - leapYearsBefore(1970);
    for (int m = 1; m < month; ++m) days += daysIn(m, year);
    return days + day - 1;
}

// Pads but never cuts: with 2 digits, 5 becomes "05" and 123 stays "123".
std::string numberText(int64_t number, unsigned digits) {
    std::string text = std::to_string(number);
    if (text.size() < digits) text.insert(0, digits - text.size(), '0');
    return text;
}

// The month must be 1 to 12, because the names are looked up with it unchecked. The callers see to
// that.
std::string write(const Date &date, std::string_view picture) {
    std::string text;
    while (!picture.empty()) {
        const Token *token = tokenAt(picture);
        if (!token) {
            text += picture[0];
            picture.remove_prefix(1);
            continue;
        }
        picture.remove_prefix(token->text.size());
        const auto number = [&](int64_t value) { text += numberText(value, token->digits); };
        // Serves the count of seconds only; the year tokens write the year as it is stored.
        const int year = date.year < 100 ? century() + date.year : date.year;
        switch (token->field) {
        case Field::monthName: text += months[date.month - 1u]; break;
        case Field::shortMonthName: text += months[date.month - 1u].substr(0, 3); break;
        case Field::month: number(date.month); break;
        case Field::day: number(date.day); break;
        case Field::year: number(date.year); break;
        case Field::yearOfCentury: number(date.year % 100); break;
        // Hours 0 and 12 both give 12, and 13 gives (13 + 11) % 12 + 1 = 1.
        case Field::hour12: number((date.time.hour + 11) % 12 + 1); break;
        case Field::hour24: number(date.time.hour); break;
        case Field::minute: number(date.time.minute); break;
        case Field::second: number(date.time.second); break;
        case Field::morning: text += date.time.hour < 12 ? "AM" : "PM"; break;
        case Field::secondsSince1970:
            // dayNumber answers 64 bits, so the whole sum is wide enough for dates whose seconds
            // exceed an int.
            number(dayNumber(year, date.month, date.day) * 86400 + date.time.hour * 3600 +
                   date.time.minute * 60 + date.time.second);
            break;
        case Field::nothing: break;
        }
    }
    return text;
}

// Takes digits off the front of the text and stops after `most` of them: "990203" with 2 gives 99
// and leaves "0203". Without a digit the answer is empty and the text stays as it was. Callers ask
// for 12 at most, which cannot overflow 64 bits.
std::optional<int64_t> readDigits(std::string_view &text, size_t most) {
    int64_t number = 0;
    size_t count = 0;
    while (count < most && count < text.size() && std::isdigit(static_cast<unsigned char>(text[count])))
        number = number * 10 + (text[count++] - '0');
    text.remove_prefix(count);
    return count ? std::optional(number) : std::nullopt;
}

// Ignores case, and moves the text on only when the word matches, so that callers can try one word
// after another.
bool skipWord(std::string_view &text, std::string_view word) {
    if (platform::lstrcmpi(text.substr(0, word.size()), word) != 0) return false;
    text.remove_prefix(word.size());
    return true;
}

// The inverse of dayNumber.
void setDay(Date &date, int64_t number) {
    // The first guess must not lie after the right year, since the loops only go forward. Hence
    // division by 366 for days from 1970 on, and by 365 with one year more taken off before. Day
    // 365 guesses 1970 and moves on to 1971; day -365 guesses 1968 and moves on to 1969.
    int year = static_cast<int>(1970 + (number < 0 ? number / 365 - 1 : number / 366)), month = 1;
    while (dayNumber(year + 1, 1, 1) <= number) ++year;
    while (month < 12 && dayNumber(year, month + 1, 1) <= number) ++month;
    date.year = static_cast<uint16_t>(year);
    date.month = static_cast<uint8_t>(month);
    date.day = static_cast<uint8_t>(number - dayNumber(year, month, 1) + 1);
}

// Reads the fields that the picture names; others are the first day, or midnight, of the current year.
// Blanks may be added or left out anywhere, and a month may be given by either name.
std::optional<Date> read(std::string_view text, std::string_view picture) {
    // Kept wide so that a number such as 99 for a month survives until the checks at the end; only
    // then are the fields narrowed.
    int64_t year = platform::dateNow().year, month = 1, day = 1, hour = 0, minute = 0, second = 0;
    // Empty as long as the picture has named no AMPM.
    std::optional<bool> afternoon;
    bool isFullDay = false; // 24 hours
    while (!picture.empty()) {
        const Token *token = tokenAt(picture);
        skipBlanks(text);
        if (!token) {
            const char expected = picture[0];
            picture.remove_prefix(1);
            // A blank in the picture asks for nothing, as the blanks in the text are already
            // skipped.
            if (expected == ' ' || expected == '\t') continue;
            if (!skipWord(text, {&expected, 1})) return std::nullopt;
            continue;
        }
        picture.remove_prefix(token->text.size());
        const Token *const next = tokenAt(picture);
        // True only when a number token follows directly. A separator gives no token, and names
        // have 0 digits.
        const bool runsOn = next && next->digits > 0;
        const auto number = [&](int64_t &field, size_t digits) {
            const std::optional<int64_t> found = readDigits(text, digits);
            if (found) field = *found;
            return found.has_value();
        };
        bool done = true;
        switch (token->field) {
        case Field::monthName:
        case Field::shortMonthName:
            done = false;
            // The full name is tried first; otherwise "January" would match as "Jan" and leave
            // "uary" behind. The loop ends at the first match, so month keeps the number of that
            // name.
            for (size_t i = 0; i < months.size() && !done; ++i) {
                done = skipWord(text, months[i]) || skipWord(text, months[i].substr(0, 3));
                month = static_cast<int64_t>(i) + 1;
            }
            break;
        case Field::month: done = number(month, 2); break;
        case Field::day: done = number(day, 2); break;
        // Up to four digits are taken even for "yy", so "M/d/yy" also reads "2/3/1999". Only when
        // another number adjoins, as in "yymmdd", does "yy" stop at two. A result below 100 is put
        // into the current century, whichever token read it.
        case Field::year:
        case Field::yearOfCentury:
            // In "990203" the next number begins without anything between.
            done = number(year, runsOn && token->digits == 2 ? 2 : 4);
            if (year < 100) year += century();
            break;
        case Field::hour24: isFullDay = true; [[fallthrough]];
        case Field::hour12: done = number(hour, 2); break;
        case Field::minute: done = number(minute, 2); break;
        case Field::second: done = number(second, 2); break;
        case Field::morning:
            if (skipWord(text, "PM"))
                afternoon = true;
            else if (skipWord(text, "AM"))
                afternoon = false;
            else
                done = false;
            break;
        case Field::secondsSince1970: {
            int64_t seconds = 0;
            const bool isBefore = skipWord(text, "-");
            done = number(seconds, 12);
            constexpr int64_t inDay = 86400;
            // Rounds down to whole days, so that the rest is never negative. For -1 this is day -1
            // and 86399 seconds: 23:59:59 on 31 December 1969.
            const int64_t days = isBefore ? -((seconds + inDay - 1) / inDay) : seconds / inDay;
            seconds = (isBefore ? -seconds : seconds) - days * inDay;
            // Keeps the year within 100 to 9999 before setDay narrows it. Years below 100 would be
            // mistaken for short ones elsewhere.
            if (days < dayNumber(100, 1, 1) || days > dayNumber(9999, 12, 31)) return std::nullopt;
            Date date;
            setDay(date, days);
            // Replaces whatever earlier tokens have read; later tokens may still change single
            // fields.
            year = date.year, month = date.month, day = date.day;
            hour = seconds / 3600, minute = seconds / 60 % 60, second = seconds % 60;
            break;
        }
        case Field::nothing: break;
        }
        if (!done) return std::nullopt;
    }
    skipBlanks(text);
    // Hours 1 to 12 are converted: 12 AM becomes 0, 12 PM stays 12, 3 PM becomes 15. Hour 0 and
    // hours above 12 pass only with a 24-hour token and a matching half of the day, so "14:05 AM"
    // and "0:05 PM" fail.
    if (afternoon && hour >= 1 && hour <= 12)
        hour = hour % 12 + (*afternoon ? 12 : 0);
    else if (afternoon && (!isFullDay || *afternoon != (hour > 12))) // "14:05 PM"
        return std::nullopt;
    // The month is tested before daysIn, which indexes a table with it. Text left over fails too.
    // Hours, minutes and seconds need no lower limit, as readDigits takes no sign.
    if (!text.empty() || month < 1 || month > 12 || day < 1 ||
        day > daysIn(static_cast<int>(month), static_cast<int>(year)) || hour > 23 || minute > 59 ||
        second > 59)
        return std::nullopt;
    return Date{static_cast<uint16_t>(year),
                static_cast<uint8_t>(month),
                static_cast<uint8_t>(day),
                {static_cast<uint8_t>(hour), static_cast<uint8_t>(minute), static_cast<uint8_t>(second)}};
}

// The form of short dates in WIN.INI, "M/d/yy", as a picture of ours: there M is a number and MMMM a name.
std::string defaultDateFormat(std::string_view shortDate) {
    std::string picture;
    while (!shortDate.empty()) {
        // A run that reaches the end gives npos, which min cuts to what is left.
        const size_t run = std::min(shortDate.find_first_not_of(shortDate[0]), shortDate.size());
        const std::string_view letters = shortDate.substr(0, run);
        // Tokens distinguish case but WIN.INI's letters need not, so the choice is made on the
        // lowercase letter. "M/d/yy" becomes "m/d/yy", and "dd-MMMM-yyyy" becomes "dd-M-yyyy".
        // Longer runs of d shrink to "dd", since no token writes the name of a weekday.
        const char lower = static_cast<char>(platform::AnsiLower(static_cast<unsigned char>(letters[0])));
        if (lower == 'm')
            picture += run > 3 ? "M" : run == 3 ? "MMM" : run == 2 ? "mm" : "m";
        else if (lower == 'd')
            picture += run > 1 ? "dd" : "d";
        else if (lower == 'y')
            picture += run == 3 ? "y" : platform::AnsiLower(letters);
        else
            picture += letters;
        shortDate.remove_prefix(run);
    }
    return picture;
}

// With the defaults of readInternational this gives "h:min:sec AMPM"; with iTime and iTLZero at 1
// it begins with "hh24". An empty s1159 leaves out AMPM.
std::string defaultTimeFormat(const International &settings) {
    return (settings.timeLeadingZero ? "hh" : "h") + std::string(settings.timeForm ? "24" : "") +
           settings.timeSeparator + "min" + settings.timeSeparator + "sec" +
           (settings.morning.empty() ? "" : " AMPM");
}

International readInternational() {
    using platform::GetProfileInt, platform::GetProfileString;
    constexpr std::string_view section = "intl";
    // Matched to the members of International by position alone, ten numbers and then twelve
    // strings. Swapping two neighbours of one type would still compile, so change both places
    // together.
    return {GetProfileInt(section, "iCountry", 1),
            GetProfileInt(section, "iCurrDigits", 2),
            GetProfileInt(section, "iCurrency", 0),
            GetProfileInt(section, "iDate", 0),
            GetProfileInt(section, "iDigits", 2),
            GetProfileInt(section, "iLzero", 0),
            GetProfileInt(section, "iMeasure", 1),
            GetProfileInt(section, "iNegCurr", 0),
            GetProfileInt(section, "iTime", 0),
            GetProfileInt(section, "iTLZero", 0),
            GetProfileString(section, "s1159", "AM"),
            GetProfileString(section, "s2359", "PM"),
            GetProfileString(section, "sCountry", ""),
            GetProfileString(section, "sCurrency", "$"),
            GetProfileString(section, "sDecimal", "."),
            GetProfileString(section, "sLanguage", "usa"),
            GetProfileString(section, "sList", ","),
            GetProfileString(section, "sLongDate", "dddd, MMMM d, yyyy"),
            GetProfileString(section, "sShortDate", "M/d/yy"),
            GetProfileString(section, "sThousand", ","),
            GetProfileString(section, "sTime", ":"),
            GetProfileString(section, "sDate", "/")};
}

template<class Datum>
Value newDatum(CallRecord &call, const Datum &datum, TypeCode type) {
    // The datum is copied into a block of the script heap; when no block is to be had, the answer
    // is noValue.
    void *block = newBlock(call, sizeof datum, type);
    return block ? HEAPPOINTERTOVALUE(*call.heap, new (block) Datum(datum)) : noValue;
}

} // namespace

ValueSettings &valueSettings(const CallRecord &call) {
    ValueSettings &settings = call.settings ? *call.settings : platform::shared<ValueSettings>();
    // Must come first, as both formats are derived from it. Only an empty format is filled in, so
    // a picture set by a script stays, and emptying it brings the default back at the next call.
    if (!settings.international) settings.international = readInternational();
    if (settings.dateFormat.empty())
        settings.dateFormat = defaultDateFormat(settings.international->shortDate);
    if (settings.timeFormat.empty()) settings.timeFormat = defaultTimeFormat(*settings.international);
    return settings;
}

const International &VALUELOADINTLPKT(CallRecord &call) {
    return *valueSettings(call).international;
}

// No range is checked here; a month that cannot be written is noticed only by
// STRINGFROMDATEWITHFMT.
Value VALUENEWDATE(CallRecord &call, Date date) {
    return newDatum(call, date, valueType::date);
}
Value VALUENEWTIME(CallRecord &call, Time time) {
    return newDatum(call, time, valueType::time);
}

std::optional<std::string> STRINGFROMDATEWITHFMT(CallRecord &call, Date date, std::string_view picture) {
    if (date.month >= 1 && date.month <= 12) return write(date, picture);
    CDBSETPLERR(call, errorNumber::unwritableDate);
    return std::nullopt;
}
// Date tokens in the picture write 1 January 1970, and "seconds" for 1:00:05 writes 3605.
std::optional<std::string> STRINGFROMTIMEWITHFMT(CallRecord &call, Time time, std::string_view picture) {
    // On the first day that is counted, so that seconds count from midnight.
    if (time.hour < 24) return write({1970, 1, 1, time}, picture);
    CDBSETPLERR(call, errorNumber::unwritableTime);
    return std::nullopt;
}

std::optional<Date> PSTRTODATEWITHFMT(CallRecord &call, std::string_view text, std::string_view picture) {
    const std::optional<Date> date = read(text, picture);
    if (!date) CDBSETPLERR(call, errorNumber::noDate, text);
    return date;
}
// The whole text must fit, date fields included, before the date is dropped. A picture without
// date tokens falls back on 1 January, which is always valid.
std::optional<Time> PSTRTOTIMEWITHFMT(CallRecord &call, std::string_view text, std::string_view picture) {
    const std::optional<Date> date = read(text, picture);
    if (date) return date->time;
    CDBSETPLERR(call, errorNumber::noTime, text);
    return std::nullopt;
}

int VALUECOMPAREDATE(CallRecord &call, Value a, Value b) {
    const std::optional<Date> first = VALUEASC<Date>(call, valueType::date, a),
                              second = VALUEASC<Date>(call, valueType::date, b);
    // The same answer as for equal dates; only the recorded error tells the two apart.
    if (!first || !second) return 0;
    // Month and day take less than 512 and the day less than 32, so the sums order like the dates.
    // Their difference is no count of days: from 28 February to 1 March it is 97 - 92 = 5. The
    // time of day is left out.
    const auto day = [](const Date &date) { return date.year * 512 + date.month * 32 + date.day; };
    return day(*first) - day(*second);
}
int VALUECOMPARETIME(CallRecord &call, Value a, Value b) {
    const std::optional<Time> first = VALUEASC<Time>(call, valueType::time, a),
                              second = VALUEASC<Time>(call, valueType::time, b);
    if (!first || !second) return 0;
    // Here the difference is a true number of seconds.
    const auto seconds = [](const Time &time) { return time.hour * 3600 + time.minute * 60 + time.second; };
    return seconds(*first) - seconds(*second);
}

} // namespace engine
