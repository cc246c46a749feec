/*
 * Ties the names of system properties to pairs of functions that read and write one setting. Most
 * pairs are templates over a member of International: the getters read it through
 * VALUELOADINTLPKT, and the setters write it through valueSettings, with a largest number or a
 * longest text taken from the table. The decimal character has a setter of its own, which also
 * tells the display. The picture for numbers is kept in the runtime, those for dates and times in
 * the value settings.
 */
#include "app/runtime/library/settings_properties.h"
#include "app/runtime/library/system_property_names.h"
#include "app/runtime/runtime.h"
#include "engine/display/display_state.h"
#include "engine/display/paint_pass.h"
#include "engine/values/dates.h"
#include "engine/values/strings.h"

namespace app {
namespace {

using engine::International;
using engine::Value;
using systemProperties::property;

// The member is a template argument, so each property gets a plain function of its own that fits
// into the table.
template<int International::*setting>
Value getNumber(Runtime &runtime) {
    return Value::integer(VALUELOADINTLPKT(runtime.call).*setting);
}
template<int International::*setting, int most = 0xFFFF>
void setNumber(Runtime &runtime, Value number) {
    // A number that is too large sets an error and leaves the setting as it was: with a `most` of
    // 2, as for sysidate, 3 is refused. Without a limit in the table, anything up to 65535 goes.
    if (number.integer() > most)
        CDBSETPLERR(runtime.call, engine::errorNumber::outOfRange, number);
    else
        valueSettings(runtime.call).international.value().*setting = number.integer();
}

template<std::string International::*setting>
Value getText(Runtime &runtime) {
    return TextToValue(runtime.call, VALUELOADINTLPKT(runtime.call).*setting);
}
template<std::string International::*setting, size_t longest>
void setText(Runtime &runtime, Value text) {
    // A longer text is cut without an error: with a `longest` of 3, "EURO" becomes "EUR".
    valueSettings(runtime.call).international.value().*setting =
        textOf(runtime.call, text).substr(0, longest);
}

// Decimal tabs go by it.
void setDecimal(Runtime &runtime, Value text) {
    // Must come first, as the character for the display is read back from the setting below,
    // already cut to its length.
    setText<&International::decimal, 1>(runtime, text);
    const engine::Client client = runtime.call.client;
    // Without a client there is no display to tell, but the setting has been changed.
    if (!client) return;
    // The display calls get a record of their own, so what they leave in it doesn't mix with the
    // state of the script's call.
    engine::CallRecord own;
    const std::string &decimal = VALUELOADINTLPKT(runtime.call).decimal;
    // An empty setting is passed as 0. The cast keeps characters above 127 from turning negative
    // where char is signed: 0xB7 arrives as 183, not -73.
    CDBDISPLAYSTATE(own, client, engine::displayState::decimalCharacter,
                    decimal.empty() ? 0 : static_cast<unsigned char>(decimal[0]));
    CDBSYNCSCREENS(own, client);
}

// Pictures that count where scripts give none.
Value getNumberFormat(Runtime &runtime) {
    return TextToValue(runtime.call, runtime.numberFormat);
}
// The text is taken as it is, without a limit or a check of the picture. setFormat does the same
// for dates and times.
void setNumberFormat(Runtime &runtime, Value text) {
    runtime.numberFormat = textOf(runtime.call, text);
}
template<std::string engine::ValueSettings::*format>
Value getFormat(Runtime &runtime) {
    return TextToValue(runtime.call, valueSettings(runtime.call).*format);
}
template<std::string engine::ValueSettings::*format>
void setFormat(Runtime &runtime, Value text) {
    valueSettings(runtime.call).*format = textOf(runtime.call, text);
}

// Each row has the name, the getter and the setter. Limits stand beside the setter they belong to,
// so a row without one takes any 16-bit number. Most texts are limited to the few characters that
// a separator or sign needs, names of countries and languages to 63.
constexpr SystemProperty properties[] = {
    {property("sysicountry"), getNumber<&International::country>, setNumber<&International::country>},
    {property("sysicurrdigits"), getNumber<&International::currencyDigits>,
     setNumber<&International::currencyDigits>},
    {property("sysicurrency"), getNumber<&International::currencyOrder>,
     setNumber<&International::currencyOrder, 3>},
    {property("sysidate"), getNumber<&International::dateOrder>, setNumber<&International::dateOrder, 2>},
    {property("sysidigits"), getNumber<&International::digits>, setNumber<&International::digits>},
    {property("sysilzero"), getNumber<&International::leadingZero>,
     setNumber<&International::leadingZero, 1>},
    {property("sysimeasure"), getNumber<&International::measurement>,
     setNumber<&International::measurement, 1>},
    {property("sysinegcurr"), getNumber<&International::negativeCurrency>,
     setNumber<&International::negativeCurrency, 7>},
    {property("sysitime"), getNumber<&International::timeForm>, setNumber<&International::timeForm, 1>},
    {property("sysitlzero"), getNumber<&International::timeLeadingZero>,
     setNumber<&International::timeLeadingZero, 1>},

    {property("syscountry"), getText<&International::countryName>, setText<&International::countryName, 63>},
    {property("syscurrency"), getText<&International::currency>, setText<&International::currency, 3>},
    {property("sysdecimal"), getText<&International::decimal>, setDecimal},
    {property("sysevening"), getText<&International::afternoon>, setText<&International::afternoon, 2>},
    {property("syslanguage"), getText<&International::language>, setText<&International::language, 63>},
    {property("syslist"), getText<&International::list>, setText<&International::list, 1>},
    {property("syslongdate"), getText<&International::longDate>, setText<&International::longDate, 31>},
    {property("sysmorning"), getText<&International::morning>, setText<&International::morning, 2>},
    {property("sysshortdate"), getText<&International::shortDate>, setText<&International::shortDate, 15>},
    {property("systhousand"), getText<&International::thousands>, setText<&International::thousands, 1>},
    {property("systimechar"), getText<&International::timeSeparator>,
     setText<&International::timeSeparator, 1>},

    {property("sysnumberformat"), getNumberFormat, setNumberFormat},
    {property("sysdateformat"), getFormat<&engine::ValueSettings::dateFormat>,
     setFormat<&engine::ValueSettings::dateFormat>},
    {property("systimeformat"), getFormat<&engine::ValueSettings::timeFormat>,
     setFormat<&engine::ValueSettings::timeFormat>},
};

} // namespace

extern constinit const std::span<const SystemProperty> countryProperties = properties;

} // namespace app
