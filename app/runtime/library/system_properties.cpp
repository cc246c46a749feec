// System properties that the runtime itself keeps: errors, formats, the reader's country, time and arguments.
#include "app/runtime/builtin.h"
#include "app/runtime/machine.h"
#include "data/catalogue.h"
#include "engine/values/conversion.h"
#include "engine/values/dates.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/strings.h"
#include "platform/clock.h"
#include "utilities/texts.h"

namespace app {
namespace {

using engine::CallRecord;
using engine::International;
using engine::Value;
using std::string_view;

// The number of a property by its name in scripts.
consteval uint16_t property(string_view name) {
    for (const data::CatalogueEntry &entry : data::catalogue)
        if (entry.kind == data::CatalogueKind::systemProperty && entry.word == name) return entry.number;
    throw "no such system property";
}

void cannotGet(CallRecord &call) {
    CDBSETPLERR(call, 8045);
}
void cannotSet(CallRecord &call) {
    CDBSETPLERR(call, 8044);
}

// ---- The conventions of the reader's country. Scripts change a copy of their own. ----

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

template<class Row, size_t size>
const Row *findRow(const Row (&rows)[size], uint16_t number) {
    const Row *const found = std::ranges::find(rows, number, &Row::property);
    return found == std::end(rows) ? nullptr : found;
}

// ---- By the families in which scripts pass them ----

uint16_t getNumber(Runtime &runtime, uint16_t number) {
    if (number == property("argcount")) return static_cast<uint16_t>(runtime.machine->arguments().size());
    if (number == property("syserrornumber")) return runtime.errors.number;
    if (number == property("syslinestyle")) return runtime.drawing.lineStyle;
    if (number == property("syspattern")) return runtime.drawing.pattern;
    if (const CountryNumber *const row = findRow(countryNumbers, number))
        return static_cast<uint16_t>(VALUELOADINTLPKT(runtime.call).*row->setting);
    cannotGet(runtime.call);
    return 0;
}
void setNumber(Runtime &runtime, uint16_t value, uint16_t number) {
    if (number == property("syserrornumber")) {
        runtime.errors.number = value;
    } else if (number == property("syslinestyle") && engine::ValidPenIndex(value)) {
        runtime.drawing.lineStyle = static_cast<uint8_t>(value);
    } else if (number == property("syspattern") && engine::ValidPattern(value)) {
        runtime.drawing.pattern = static_cast<uint8_t>(value);
    } else if (const CountryNumber *const row = findRow(countryNumbers, number)) {
        if (value > row->most)
            return CDBSETPLERR(runtime.call, engine::errorNumber::outOfRange, Value::integer(value));
        valueSettings(runtime.call).international.value().*row->setting = value;
    } else {
        cannotSet(runtime.call);
    }
}

bool getSwitch(Runtime &runtime, uint16_t number) {
    switch (number) {
    case property("syssuspend"): return runtime.errors.suspend;
    case property("sysruntime"): return true;
    }
    cannotGet(runtime.call);
    return false;
}
void setSwitch(Runtime &runtime, bool value, uint16_t number) {
    if (number != property("syssuspend")) return cannotSet(runtime.call);
    if (value && !runtime.errors.suspend) runtime.errors.busy = false;
    runtime.errors.suspend = value;
}

// The colours of the next object that is drawn. Null: no such property.
engine::ColorRef *colorBehind(Runtime &runtime, uint16_t number) {
    switch (number) {
    case property("sysfillcolor"):
    case property("sysRgbFill"): return &runtime.drawing.fill;
    case property("sysstrokecolor"):
    case property("sysRgbStroke"): return &runtime.drawing.stroke;
    }
    return nullptr;
}
uint32_t getColor(Runtime &runtime, uint16_t number) {
    const engine::ColorRef *const color = colorBehind(runtime, number);
    return color ? *color : (cannotGet(runtime.call), 0);
}
void setColor(Runtime &runtime, uint32_t value, uint16_t number) {
    engine::ColorRef *const color = colorBehind(runtime, number);
    color ? void(*color = value) : cannotSet(runtime.call);
}

Value getText(Runtime &runtime, uint16_t number) {
    CallRecord &call = runtime.call;
    if (const CountryText *const row = findRow(countryTexts, number))
        return TextToValue(call, VALUELOADINTLPKT(call).*row->setting);
    switch (number) {
    case property("syserror"): return VALUETOSTRING(call, runtime.errors.text);
    case property("sysnumberformat"): return TextToValue(call, runtime.numberFormat);
    case property("sysdateformat"): return TextToValue(call, valueSettings(call).dateFormat);
    case property("systimeformat"): return TextToValue(call, valueSettings(call).timeFormat);
    case property("sysversion"): return VALUENEWSTRING(call, *utilities::LOADRESSTR(5022));
    }
    cannotGet(call);
    return engine::nullValue;
}
void setText(Runtime &runtime, string_view text, uint16_t number) {
    CallRecord &call = runtime.call;
    if (const CountryText *const row = findRow(countryTexts, number)) {
        valueSettings(call).international.value().*row->setting = text.substr(0, row->longest);
        return;
    }
    switch (number) {
    case property("syserror"): runtime.keepGlobal(runtime.errors.text, TextToValue(call, text)); return;
    case property("sysnumberformat"): runtime.numberFormat = text; return;
    case property("sysdateformat"): valueSettings(call).dateFormat = text; return;
    case property("systimeformat"): valueSettings(call).timeFormat = text; return;
    }
    cannotSet(call);
}

Value getList(Runtime &runtime, uint16_t number) {
    CallRecord &call = runtime.call;
    if (number == property("sysSystemVariables")) return runtime.variables.list(runtime);
    if (number == property("arglist")) {
        const std::vector<Value> arguments = runtime.machine->arguments();
        if (arguments.empty()) return engine::nullValue;
        const Value list = engine::VALUENEWSTACK(call);
        for (const Value argument : arguments) appendBelow(call, list, argument);
        return list;
    }
    cannotGet(call);
    return engine::nullValue;
}

Value getValue(CallRecord &call, uint16_t number) {
    const platform::DateTime now = platform::dateNow();
    const engine::Time time{static_cast<uint8_t>(now.hour), static_cast<uint8_t>(now.minute),
                            static_cast<uint8_t>(now.second)};
    switch (number) {
    case property("systime"): return VALUENEWTIME(call, time);
    case property("sysdate"):
        return VALUENEWDATE(call, {static_cast<uint16_t>(now.year), static_cast<uint8_t>(now.month),
                                   static_cast<uint8_t>(now.day), time});
    }
    cannotGet(call);
    return engine::nullValue;
}

constexpr Binding list[] = {
    bind<builtin::GetSysIntProp, getNumber>,  bind<builtin::SetSysIntProp, setNumber>,
    bind<builtin::GetSysBoolProp, getSwitch>, bind<builtin::SetSysBoolProp, setSwitch>,
    bind<builtin::GetSysStringProp, getText>, bind<builtin::SetSysStringProp, setText>,
    bind<builtin::GetSysColorProp, getColor>, bind<builtin::SetSysColorProp, setColor>,
    bind<builtin::GetSysListProp, getList>,   bind<builtin::GetSysValueProp, getValue>,
};

} // namespace

extern constinit const std::span<const Binding> systemPropertyRoutines = list;

} // namespace app
