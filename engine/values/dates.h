// Dates, times and the reader's national conventions, which come from section "intl" of WIN.INI.
//
// A picture tells how a date or time is written and read: "MMM d, yyyy", "h:min:sec AMPM". Tokens are matched
// as written, the longest first; anything else stands for itself.
#pragma once

#include "engine/call_record.h"
#include "engine/values/native.h"

#include <optional>
#include <string>
#include <string_view>

namespace engine {

struct International {
    int country, currencyDigits, currencyOrder, dateOrder, digits, leadingZero, measurement, negativeCurrency,
        timeForm, timeLeadingZero;
    std::string morning, afternoon, countryName, currency, decimal, language, list, longDate, shortDate,
        thousands, timeSeparator, dateSeparator;
};

// What one client keeps for its values. The two formats are pictures that scripts may change.
struct ValueSettings {
    std::optional<International> international;
    std::string dateFormat, timeFormat;
};

// The client's settings. They are read when it has none yet; missing formats are derived from them.
ValueSettings &valueSettings(const CallRecord &call);
const International &VALUELOADINTLPKT(CallRecord &call);

Value VALUENEWDATE(CallRecord &call, Date date);
Value VALUENEWTIME(CallRecord &call, Time time);

// Nothing, with 8093 or 8094 recorded, when the datum is out of range.
std::optional<std::string> STRINGFROMDATEWITHFMT(CallRecord &call, Date date, std::string_view picture);
std::optional<std::string> STRINGFROMTIMEWITHFMT(CallRecord &call, Time time, std::string_view picture);
// Nothing, with 8050 or 8049 recorded, when the text does not fit the picture.
std::optional<Date> PSTRTODATEWITHFMT(CallRecord &call, std::string_view text, std::string_view picture);
std::optional<Time> PSTRTOTIMEWITHFMT(CallRecord &call, std::string_view text, std::string_view picture);

// Below, at or above 0, by the day or by the time. Values that are no dates or times give 0 and an error.
int VALUECOMPAREDATE(CallRecord &call, Value a, Value b);
int VALUECOMPARETIME(CallRecord &call, Value a, Value b);

} // namespace engine
