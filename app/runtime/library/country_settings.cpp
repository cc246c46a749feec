#include "app/runtime/library/country_settings.h"

#include "app/runtime/library/system_property_names.h"
#include "engine/display/display_state.h"
#include "engine/display/paint_pass.h"
#include "engine/values/dates.h"
#include "engine/values/strings.h"

namespace app {

using engine::CallRecord;
using engine::International;
using engine::Value;
using systemProperties::findRow;
using systemProperties::property;

namespace {

struct CountryNumber {
    uint16_t property;
    int International::*setting;
    uint16_t most;
};
constexpr CountryNumber countryNumbers[] = {
    {property("sysicountry"), &International::country, 0xFFFF},
    {property("sysicurrdigits"), &International::currencyDigits, 0xFFFF},
    {property("sysicurrency"), &International::currencyOrder, 3},
    {property("sysidate"), &International::dateOrder, 2},
    {property("sysidigits"), &International::digits, 0xFFFF},
    {property("sysilzero"), &International::leadingZero, 1},
    {property("sysimeasure"), &International::measurement, 1},
    {property("sysinegcurr"), &International::negativeCurrency, 7},
    {property("sysitime"), &International::timeForm, 1},
    {property("sysitlzero"), &International::timeLeadingZero, 1},
};

struct CountryText {
    uint16_t property;
    std::string International::*setting;
    size_t longest;
};
constexpr CountryText countryTexts[] = {
    {property("syscountry"), &International::countryName, 63},
    {property("syscurrency"), &International::currency, 3},
    {property("sysdecimal"), &International::decimal, 1},
    {property("sysevening"), &International::afternoon, 2},
    {property("syslanguage"), &International::language, 63},
    {property("syslist"), &International::list, 1},
    {property("syslongdate"), &International::longDate, 31},
    {property("sysmorning"), &International::morning, 2},
    {property("sysshortdate"), &International::shortDate, 15},
    {property("systhousand"), &International::thousands, 1},
    {property("systimechar"), &International::timeSeparator, 1},
};

} // namespace

std::optional<uint16_t> getCountryNumber(CallRecord &call, uint16_t number) {
    const CountryNumber *const row = findRow(countryNumbers, number);
    if (!row) return std::nullopt;
    return static_cast<uint16_t>(VALUELOADINTLPKT(call).*row->setting);
}

bool setCountryNumber(CallRecord &call, uint16_t value, uint16_t number) {
    const CountryNumber *const row = findRow(countryNumbers, number);
    if (!row) return false;
    if (value > row->most)
        CDBSETPLERR(call, engine::errorNumber::outOfRange, Value::integer(value));
    else
        valueSettings(call).international.value().*row->setting = value;
    return true;
}

std::optional<Value> getCountryText(CallRecord &call, uint16_t number) {
    const CountryText *const row = findRow(countryTexts, number);
    return row ? std::optional(TextToValue(call, VALUELOADINTLPKT(call).*row->setting)) : std::nullopt;
}

bool setCountryText(CallRecord &call, std::string_view text, uint16_t number) {
    const CountryText *const row = findRow(countryTexts, number);
    if (!row) return false;
    const std::string_view kept = text.substr(0, row->longest);
    valueSettings(call).international.value().*row->setting = kept;
    if (number != property("sysdecimal") || !call.client) return true;
    // Decimal tabs go by it.
    CallRecord own;
    CDBDISPLAYSTATE(own, call.client, engine::displayState::decimalCharacter,
                    kept.empty() ? 0 : static_cast<unsigned char>(kept[0]));
    CDBSYNCSCREENS(own, call.client);
    return true;
}

} // namespace app
