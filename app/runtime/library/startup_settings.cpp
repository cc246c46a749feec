#include "app/runtime/error_numbers.h"
#include "app/runtime/library/settings_properties.h"
#include "app/runtime/library/system_property_names.h"
#include "app/runtime/runtime.h"
#include "app/runtime/shell.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/ini.h"
#include "platform/text.h"

namespace app {
namespace {

using engine::Value;
using systemProperties::property;

constexpr char width[] = "startupWidth", height[] = "startupHeight", units[] = "startupUnits",
               book[] = "startupBook", systemBooks[] = "startupSysBooks", drawDirect[] = "startupDrawDirect",
               threeDimensions[] = "startup3DInterface";

std::string read(const char *key) {
    return platform::GetPrivateProfileString(platform::settingsSection, key, "", platform::settingsFile);
}
void write(Runtime &runtime, const char *key, const std::string &text) {
    if (!platform::WritePrivateProfileString(platform::settingsSection, key, text, platform::settingsFile))
        CDBSETPLERR(runtime.call, errorNumber::cannotSet);
}

// ---- Books ----

// Null when the file says nothing.
template<const char *key>
Value getBooks(Runtime &runtime) {
    const std::string text = read(key);
    return text.empty() ? engine::nullValue : TextToValue(runtime.call, text);
}
// They would hear everything at all later starts, so the user decides.
template<const char *key>
void setBooks(Runtime &runtime, Value books) {
    const Value names = books.isNull() ? books : VALUETOSTRING(runtime.call, books);
    if (!names) return;
    const std::string text(textOf(runtime.call, names)); // scripts may run while the user is asked
    if (text.empty() || text == read(key) || runtime.shell.mayOpenAtStart(text)) write(runtime, key, text);
}
Value getSystemBooks(Runtime &runtime) {
    const Value names = getBooks<systemBooks>(runtime);
    return names.isNull() ? names : VALUEAS(runtime.call, engine::valueType::stack, names);
}

// ---- New books ----

template<const char *key>
Value getLength(Runtime &runtime) {
    const std::string text = read(key);
    if (text.empty()) return Value::integer(0);
    const auto length = engine::VALUEASC<uint16_t>(runtime.call, engine::constraintType::word,
                                                   TextToValue(runtime.call, text));
    return Value::integer(length.value_or(0));
}
template<const char *key>
void setLength(Runtime &runtime, Value length) {
    constexpr int longestSide = 20160;
    if (length.integer() > longestSide)
        CDBSETPLERR(runtime.call, engine::errorNumber::outOfRange, length);
    else
        write(runtime, key, std::to_string(length.integer()));
}

Value getUnits(Runtime &runtime) {
    constexpr int english = 1;
    const std::string text = read(units);
    const Value known =
        text.empty() ? engine::noValue
                     : VALUEAS(runtime.call, engine::keywordType::units, TextToValue(runtime.call, text));
    return Value::integer(known && !known.isNull() ? known.keywordNumber() : english);
}
void setUnits(Runtime &runtime, Value number) {
    if (number.integer() > 1) return CDBSETPLERR(runtime.call, engine::errorNumber::outOfRange, number);
    const Value word = VALUETOSTRING(
        runtime.call, Value::keyword(engine::keywordType::units, static_cast<uint16_t>(number.integer())));
    if (word) write(runtime, units, std::string(textOf(runtime.call, word)));
}

// On, unless the file says something else.
template<const char *key>
Value getSwitch(Runtime &) {
    const std::string text = read(key);
    return Value::boolean(text.empty() || platform::AnsiLower(text).starts_with('t'));
}
template<const char *key>
void setSwitch(Runtime &runtime, Value on) {
    write(runtime, key, on == Value::boolean(true) ? "TRUE" : "FALSE");
}

constexpr SystemProperty properties[] = {
    {property("startupwidth"), getLength<width>, setLength<width>},
    {property("startupheight"), getLength<height>, setLength<height>},
    {property("startupunits"), getUnits, setUnits},
    {property("startupbook"), getBooks<book>, setBooks<book>},
    {property("startupsysbooks"), getSystemBooks, setBooks<systemBooks>},
    {property("startupdrawdirect"), getSwitch<drawDirect>, setSwitch<drawDirect>},
    {property("startup3dinterface"), getSwitch<threeDimensions>, setSwitch<threeDimensions>},
};

} // namespace

extern constinit const std::span<const SystemProperty> startupProperties = properties;

} // namespace app
