#include "app/runtime/library/startup_settings.h"

#include "app/runtime/error_numbers.h"
#include "app/runtime/shell.h"
#include "app/runtime/library/system_property_names.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/ini.h"
#include "platform/text.h"

namespace app {

using engine::CallRecord;
using engine::Value;
using systemProperties::findRow;
using systemProperties::property;

namespace {

struct StartupSetting {
    uint16_t property;
    const char *key;
};
constexpr StartupSetting startupSettings[] = {
    {property("startupwidth"), "startupWidth"},
    {property("startupheight"), "startupHeight"},
    {property("startupunits"), "startupUnits"},
    {property("startupbook"), "startupBook"},
    {property("startupsysbooks"), "startupSysBooks"},
    {property("startupdrawdirect"), "startupDrawDirect"},
    {property("startup3dinterface"), "startup3DInterface"},
};

std::string textFor(const StartupSetting &setting) {
    return platform::GetPrivateProfileString(platform::settingsSection, setting.key, "",
                                             platform::settingsFile);
}

} // namespace

std::optional<Value> getStartupText(CallRecord &call, uint16_t number) {
    const StartupSetting *const row = findRow(startupSettings, number);
    if (!row) return std::nullopt;
    const std::string text = textFor(*row);
    return text.empty() ? engine::nullValue : TextToValue(call, text);
}

bool setStartupText(Runtime &runtime, std::string_view text, uint16_t number) {
    const StartupSetting *const row = findRow(startupSettings, number);
    if (!row) return false;
    const std::string value(text); // scripts may run while the user is asked
    const bool opensBooks = number == property("startupbook") || number == property("startupsysbooks");
    if (opensBooks && !value.empty() && value != textFor(*row) && !runtime.shell.mayOpenAtStart(value))
        return true;
    if (!platform::WritePrivateProfileString(platform::settingsSection, row->key, value,
                                             platform::settingsFile))
        CDBSETPLERR(runtime.call, errorNumber::cannotSet);
    return true;
}

std::optional<uint16_t> getStartupNumber(CallRecord &call, uint16_t number) {
    const std::optional<Value> text = getStartupText(call, number);
    if (!text) return std::nullopt;
    if (number != property("startupunits"))
        return text->isNull()
                   ? uint16_t{0}
                   : engine::VALUEASC<uint16_t>(call, engine::constraintType::word, *text).value_or(0);
    constexpr uint16_t english = 1;
    const Value units = text->isNull() ? *text : VALUEAS(call, engine::keywordType::units, *text);
    return units.isNull() || !units ? english : units.keywordNumber();
}

bool setStartupNumber(Runtime &runtime, uint16_t value, uint16_t number) {
    if (!findRow(startupSettings, number)) return false;
    const bool isUnits = number == property("startupunits");
    constexpr uint16_t longestSide = 20160;
    CallRecord &call = runtime.call;
    if (value > (isUnits ? 1 : longestSide)) {
        CDBSETPLERR(call, engine::errorNumber::outOfRange, Value::integer(value));
        return true;
    }
    const Value text = VALUETOSTRING(call, isUnits ? Value::keyword(engine::keywordType::units, value)
                                                   : Value::integer(value));
    return !text || setStartupText(runtime, textOf(call, text), number);
}

std::optional<bool> getStartupSwitch(CallRecord &call, uint16_t number) {
    const std::optional<Value> text = getStartupText(call, number);
    if (!text) return std::nullopt;
    return text->isNull() || platform::AnsiLower(textOf(call, *text)).starts_with('t');
}

bool setStartupSwitch(Runtime &runtime, bool value, uint16_t number) {
    return setStartupText(runtime, value ? "TRUE" : "FALSE", number);
}

} // namespace app
