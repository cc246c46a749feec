// System properties: the state of the program as scripts find and change it.
//
// A property is a row in a list: here, in the files about settings beside this one, and in those of the
// program that bring some. Scripts ask for them by a few routines, one for each type; what reaches the
// functions of a row has that type already.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/settings_properties.h"
#include "app/runtime/library/system_property_names.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/shell.h"
#include "data/default-handlers.h"
#include "engine/display/line_ends.h"
#include "engine/display/pens_and_brushes.h"
#include "engine/values/conversion.h"
#include "engine/values/dates.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/clock.h"
#include "platform/format.h"
#include "platform/modules.h"
#include "platform/system.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/texts.h"
#include "utilities/units.h"

#include <array>

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;
using std::string_view;
using systemProperties::property;

void outOfRange(CallRecord &call, Value value) {
    CDBSETPLERR(call, engine::errorNumber::outOfRange, value);
}

// ---- Errors, and what the program is ----

Value getErrorNumber(Runtime &runtime) {
    return Value::integer(runtime.errors.number);
}
void setErrorNumber(Runtime &runtime, Value number) {
    runtime.errors.number = static_cast<uint16_t>(number.integer());
}
Value getError(Runtime &runtime) {
    return VALUETOSTRING(runtime.call, runtime.errors.text);
}
void setError(Runtime &runtime, Value text) {
    runtime.keepGlobal(runtime.errors.text, text);
}
Value getSuspend(Runtime &runtime) {
    return Value::boolean(runtime.errors.suspend);
}
void setSuspend(Runtime &runtime, Value value) {
    const bool suspends = value == Value::boolean(true);
    if (suspends && !runtime.errors.suspend) runtime.errors.busy = false;
    runtime.errors.suspend = suspends;
}

Value getVersion(Runtime &runtime) {
    constexpr uint16_t versionText = 5022;
    return VALUENEWSTRING(runtime.call, *utilities::LOADRESSTR(versionText));
}
Value getOperatingSystem(Runtime &runtime) {
    constexpr uint16_t operatingSystemText = 5023;
    const uint32_t version = platform::GetVersion();
    return TextToValue(runtime.call, platform::wsprintf(*utilities::LOADRESSTR(operatingSystemText),
                                                        version & 0xFF, version >> 8 & 0xFF));
}
Value getDirectory(Runtime &runtime) {
    const std::string program = GetModuleFileName(runtime.shell.module());
    return VALUENEWSTRING(runtime.call, utilities::folderOf(program));
}

Value getArgumentCount(Runtime &runtime) {
    return Value::integer(static_cast<int32_t>(runtime.machine->arguments().size()));
}
Value getArguments(Runtime &runtime) {
    const std::vector<Value> arguments = runtime.machine->arguments();
    if (arguments.empty()) return engine::nullValue;
    const Value list = engine::VALUENEWSTACK(runtime.call);
    for (const Value argument : arguments) appendBelow(runtime.call, list, argument);
    return list;
}
Value getVariables(Runtime &runtime) {
    return runtime.variables.list(runtime);
}

Value getSystemBooks(Runtime &runtime) {
    CallRecord &call = runtime.call;
    const Value names = runtime.systemBooks.names;
    return names.isNull() ? names
                          : VALUECOPY(call, call.frame, VALUEAS(call, engine::valueType::stack, names));
}
void setSystemBooks(Runtime &runtime, Value names) {
    runtime.systemBooks.set(runtime, names);
}

// Passwords that books are tried with, scrambled, each on a line of its own.
Value getPasswords(Runtime &runtime) {
    std::string lines;
    for (const std::string &password : runtime.knownPasswords) lines += password + "\r\n";
    return lines.empty() ? engine::nullValue : TextToValue(runtime.call, lines);
}
void setPasswords(Runtime &runtime, Value text) {
    constexpr size_t most = 10;
    string_view lines = textOf(runtime.call, text);
    runtime.knownPasswords.clear();
    while (!lines.empty() && runtime.knownPasswords.size() < most) {
        const string_view line = lines.substr(0, lines.find("\r\n"));
        if (!line.empty()) runtime.knownPasswords.emplace_back(line);
        lines.remove_prefix(std::min(line.size() + 2, lines.size()));
    }
}

Value getActiveWindow(Runtime &) {
    return Value::integer(platform::GetActiveWindow().number());
}
void setActiveWindow(Runtime &runtime, Value number) {
    const platform::Window window(static_cast<uint16_t>(number.integer()));
    if (!IsWindow(window) || !SetActiveWindow(window)) CDBSETPLERR(runtime.call, errorNumber::cannotSet);
}

// ---- Switches ----

template<bool ProgramSwitches::*state>
Value getSwitch(Runtime &runtime) {
    return Value::boolean(runtime.switches.*state);
}
template<bool ProgramSwitches::*state>
void setSwitch(Runtime &runtime, Value value) {
    runtime.switches.*state = value == Value::boolean(true);
}

Value getUnits(Runtime &runtime) {
    return Value::integer(!runtime.switches.isMetric);
}
void setUnits(Runtime &runtime, Value units) {
    runtime.switches.isMetric = units.integer() == 0;
}

// ---- What there is for authors alone, and what nobody has here ----

constexpr int reader = 1, readersTool = 100;

template<int number>
Value always(Runtime &) {
    return Value::integer(number);
}
template<bool state>
Value alwaysSwitched(Runtime &) {
    return Value::boolean(state);
}
Value alwaysNull(Runtime &) {
    return engine::nullValue;
}
void ignore(Runtime &, Value) {}
void setLevel(Runtime &runtime, Value level) {
    if (level.integer() != reader) CDBSETPLERR(runtime.call, errorNumber::notInRuntimeVersion);
}

// ---- New objects ----

Value getLineStyle(Runtime &runtime) {
    return Value::integer(runtime.drawing.lineStyle);
}
void setLineStyle(Runtime &runtime, Value style) {
    if (!engine::ValidPenIndex(style.integer())) return outOfRange(runtime.call, style);
    runtime.drawing.lineStyle = static_cast<uint8_t>(style.integer());
}
Value getPattern(Runtime &runtime) {
    return Value::integer(runtime.drawing.pattern);
}
void setPattern(Runtime &runtime, Value pattern) {
    if (!engine::ValidPattern(pattern.integer())) return outOfRange(runtime.call, pattern);
    runtime.drawing.pattern = static_cast<uint8_t>(pattern.integer());
}
Value getSides(Runtime &runtime) {
    return Value::integer(runtime.drawing.sides);
}
void setSides(Runtime &runtime, Value sides) {
    constexpr int fewest = 3, most = 99;
    if (sides.integer() < fewest || sides.integer() > most) return outOfRange(runtime.call, sides);
    runtime.drawing.sides = static_cast<uint16_t>(sides.integer());
}

template<engine::ColorRef engine::DrawingStyle::*color>
Value getColor(Runtime &runtime) {
    return Value::integer(static_cast<int32_t>(runtime.drawing.*color));
}
template<engine::ColorRef engine::DrawingStyle::*color>
void setColor(Runtime &runtime, Value value) {
    runtime.drawing.*color = value.payload();
}

// The ends of the next line that is drawn: lists with an item for each of them.
Value getLineEnds(Runtime &runtime, Value (*partOf)(engine::LineEnd)) {
    const engine::LineEnds &ends = runtime.drawing.lineEnds;
    return engine::ValuesToList(runtime.call, std::array{partOf(ends.start), partOf(ends.finish)});
}
Value getLineEndStyles(Runtime &runtime) {
    return getLineEnds(runtime, [](engine::LineEnd end) {
        return Value::keyword(engine::keywordType::lineEndStyle, end.style);
    });
}
Value getLineEndSizes(Runtime &runtime) {
    return getLineEnds(
        runtime, [](engine::LineEnd end) { return Value::integer(engine::lineEndSizeInScripts(end.size)); });
}

template<bool areSizes>
void setLineEnds(Runtime &runtime, Value items) {
    engine::LineEnds &ends = runtime.drawing.lineEnds;
    uint32_t index = 0;
    for (engine::LineEnd *const end : {&ends.start, &ends.finish}) {
        const Value item = STACKELEMENT(runtime.call, items, index++);
        const auto number = engine::VALUEASC<uint16_t>(
            runtime.call, areSizes ? engine::constraintType::word : engine::keywordType::lineEndStyle, item);
        if (!number) return;
        if (areSizes)
            end->size = static_cast<uint8_t>(engine::lineEndSizeFromScripts(*number));
        else
            end->style = static_cast<uint8_t>(*number);
    }
}

// ---- Time and space ----

Value getTime(Runtime &runtime) {
    const platform::DateTime now = platform::dateNow();
    return VALUENEWTIME(runtime.call, {static_cast<uint8_t>(now.hour), static_cast<uint8_t>(now.minute),
                                       static_cast<uint8_t>(now.second)});
}
Value getDate(Runtime &runtime) {
    const platform::DateTime now = platform::dateNow();
    return VALUENEWDATE(runtime.call, {static_cast<uint16_t>(now.year),
                                       static_cast<uint8_t>(now.month),
                                       static_cast<uint8_t>(now.day),
                                       {static_cast<uint8_t>(now.hour), static_cast<uint8_t>(now.minute),
                                        static_cast<uint8_t>(now.second)}});
}
Value getPageUnits(Runtime &runtime) {
    const platform::Size pixels = utilities::GETGDIMETRICS().pixelsPerInch;
    const Value list = engine::VALUENEWSTACK(runtime.call);
    for (const int perInch : {pixels.width, pixels.height})
        appendBelow(runtime.call, list, VALUENEWDOUBLE(runtime.call, 1440.0 / perInch));
    return list;
}

using Switches = ProgramSwitches;
using engine::DrawingStyle;

constexpr SystemProperty properties[] = {
    {property("syserrornumber"), getErrorNumber, setErrorNumber},
    {property("syserror"), getError, setError},
    {property("syssuspend"), getSuspend, setSuspend},
    {property("sysversion"), getVersion},
    {property("sysoperatingsystem"), getOperatingSystem},
    {property("sysQuorvaneDirectory"), getDirectory},
    {property("argcount"), getArgumentCount},
    {property("arglist"), getArguments},
    {property("sysSystemVariables"), getVariables},
    {property("sysLinkedDLLs"), linkedFiles},
    {property("sysbooks"), getSystemBooks, setSystemBooks},
    {property("syspasswords"), getPasswords, setPasswords},
    {property("activeWindowHandle"), getActiveWindow, setActiveWindow},
    {property("systime"), getTime},
    {property("sysdate"), getDate},
    {property("syspageunitsperpixel"), getPageUnits},

    {property("syschangesdb"), getSwitch<&Switches::savesChanges>, setSwitch<&Switches::savesChanges>},
    {property("syssuspendmessages"), getSwitch<&Switches::suspendsMessages>,
     setSwitch<&Switches::suspendsMessages>},
    {property("syscentered"), getSwitch<&Switches::drawsFromCenter>, setSwitch<&Switches::drawsFromCenter>},
    {property("sysdrawdirect"), getSwitch<&Switches::drawsDirect>, setSwitch<&Switches::drawsDirect>},
    {property("systransparent"), getSwitch<&Switches::drawsTransparent>,
     setSwitch<&Switches::drawsTransparent>},
    {property("syshistoryrecord"), getSwitch<&Switches::recordsHistory>,
     setSwitch<&Switches::recordsHistory>},
    {property("sysUseWindowsColors"), getSwitch<&Switches::usesSystemColors>,
     setSwitch<&Switches::usesSystemColors>},
    {property("syssendquorvanemessages"), getSwitch<&Switches::sendsSystemMessages>,
     setSwitch<&Switches::sendsSystemMessages>},
    {property("sysSafePaletteManager"), getSwitch<&Switches::hasSafePalettes>,
     setSwitch<&Switches::hasSafePalettes>},
    {property("sysunits"), getUnits, setUnits},

    {property("syslinestyle"), getLineStyle, setLineStyle},
    {property("syspattern"), getPattern, setPattern},
    {property("syspolygonshape"), getSides, setSides},
    {property("sysfillcolor"), getColor<&DrawingStyle::fill>, setColor<&DrawingStyle::fill>},
    {property("sysRgbFill"), getColor<&DrawingStyle::fill>, setColor<&DrawingStyle::fill>},
    {property("sysstrokecolor"), getColor<&DrawingStyle::stroke>, setColor<&DrawingStyle::stroke>},
    {property("sysRgbStroke"), getColor<&DrawingStyle::stroke>, setColor<&DrawingStyle::stroke>},
    {property("sysLineEndStyle"), getLineEndStyles, setLineEnds<false>},
    {property("sysLineEndSize"), getLineEndSizes, setLineEnds<true>},

    {property("syslevel"), always<reader>, setLevel},
    {property("sysTool"), always<readersTool>},
    {property("sysruntime"), alwaysSwitched<true>},
    {property("sysgrid"), alwaysSwitched<false>},
    {property("sysgridsnap"), alwaysSwitched<false>},
    {property("sysruler"), alwaysSwitched<false>},
    {property("sysShowMRUFiles"), alwaysSwitched<false>},
    {property("sysReaderRightClick"), alwaysSwitched<false>},
    {property("startupReaderRightClick"), alwaysSwitched<false>},
    {property("sysOptimizedSave"), alwaysSwitched<false>, ignore},
    {property("sysAutoScriptFile"), alwaysNull},
    {property("startupAutoScriptFile"), alwaysNull},
    {property("sysSoundManager"), alwaysSwitched<false>},
    {property("sysMediaSuspend"), alwaysSwitched<false>, ignore},
    {property("sysMediaBreakKey"), always<0>, ignore},
    {property("sysOpenMedia"), alwaysNull},
    {property("sysSupportedMedia"), alwaysNull},
    {property("sysMMEngineVersion"), alwaysNull},
};

// ---- How scripts reach them ----

using Index = std::vector<const SystemProperty *>; // by their numbers

Index indexOf(const Runtime &runtime) {
    Index index;
    const auto add = [&index](std::span<const SystemProperty> rows) {
        for (const SystemProperty &row : rows) {
            if (index.size() <= row.number) index.resize(row.number + 1u);
            index[row.number] = &row;
        }
    };
    add(properties);
    add(countryProperties);
    add(startupProperties);
    add(textProperties);
    for (const Feature *const feature : runtime.features) add(feature->properties);
    return index;
}

const SystemProperty *find(Runtime &runtime, uint16_t number) {
    Index &index = runtime.properties;
    if (index.empty()) index = indexOf(runtime);
    return number < index.size() ? index[number] : nullptr;
}

Value get(Runtime &runtime, uint16_t number) {
    if (const SystemProperty *const row = find(runtime, number)) return row->get(runtime);
    CDBSETPLERR(runtime.call, errorNumber::notInRuntimeVersion);
    return engine::nullValue;
}
void set(Runtime &runtime, Value value, uint16_t number) {
    const SystemProperty *const row = find(runtime, number);
    row && row->set ? row->set(runtime, value) : CDBSETPLERR(runtime.call, errorNumber::notInRuntimeVersion);
}

template<class T>
T getAs(Runtime &runtime, uint16_t number, uint16_t type) {
    const Value value = get(runtime, number);
    if (runtime.call.error) return {};
    return engine::VALUEASC<T>(runtime.call, type, value).value_or(T());
}
uint16_t getNumber(Runtime &runtime, uint16_t number) {
    return getAs<uint16_t>(runtime, number, engine::constraintType::word);
}
void setNumber(Runtime &runtime, uint16_t value, uint16_t number) {
    set(runtime, Value::integer(value), number);
}
bool getLogical(Runtime &runtime, uint16_t number) {
    return get(runtime, number) == Value::boolean(true);
}
void setLogical(Runtime &runtime, bool value, uint16_t number) {
    set(runtime, Value::boolean(value), number);
}
void setText(Runtime &runtime, string_view text, uint16_t number) {
    set(runtime, TextToValue(runtime.call, text), number);
}
uint32_t getColorOf(Runtime &runtime, uint16_t number) {
    const Value color = get(runtime, number);
    return color.isNull() ? 0 : color.payload();
}
void setColorOf(Runtime &runtime, uint32_t color, uint16_t number) {
    set(runtime, Value::integer(static_cast<int32_t>(color & 0xFFFFFF)), number);
}
engine::Point getPoint(Runtime &runtime, uint16_t number) {
    return getAs<engine::Point>(runtime, number, engine::valueType::point);
}
void setPoint(Runtime &runtime, engine::Point point, uint16_t number) {
    set(runtime, VALUENEWPOINT(runtime.call, point), number);
}

// Whatever scripts usually change for a while is as it was at the start.
void restoreSystem(Runtime &runtime) {
    CallRecord &call = runtime.call;
    const engine::DrawingStyle usualStyle;
    runtime.drawing.lineStyle = usualStyle.lineStyle;
    runtime.drawing.pattern = usualStyle.pattern;
    runtime.drawing.sides = usualStyle.sides;
    ProgramSwitches &now = runtime.switches;
    now.savesChanges = now.recordsHistory = true;
    now.drawsFromCenter = now.suspendsMessages = false;
    runtime.knownPasswords.clear();
    runtime.shell.restoreSettings();
    constexpr uint16_t usualCursor = 1;
    set(runtime, Value::keyword(engine::keywordType::cursorType, usualCursor), property("syscursor"));
    set(runtime, Value::boolean(true), property("syshotwordsshown"));
    setPoint(runtime, {}, property("syspagescroll"));
    CDBRESETPLERR(call); // without windows there is neither of them
    tellObject(runtime, call.page, message::SystemRestored);
    CDBRESETPLERR(call);
}

Value internalTest(string_view) {
    return Value::boolean(true);
}

constexpr Binding list[] = {
    {"zorvInternalTest", bind<internalTest>},
    {"restoreSystem", bind<restoreSystem>},
    {"GetSysIntProp", bind<getNumber>},
    {"SetSysIntProp", bind<setNumber>},
    {"GetSysBoolProp", bind<getLogical>},
    {"SetSysBoolProp", bind<setLogical>},
    {"GetSysStringProp", bind<get>},
    {"SetSysStringProp", bind<setText>},
    {"GetSysColorProp", bind<getColorOf>},
    {"SetSysColorProp", bind<setColorOf>},
    {"GetSysListProp", bind<get>},
    {"SetSysListProp", bind<set>},
    {"GetSysPointProp", bind<getPoint>},
    {"SetSysPointProp", bind<setPoint>},
    {"GetSysValueProp", bind<get>},
    {"SetSysValueProp", bind<set>},
    {"GetSysRectProp", bind<get>},
    {"SetSysRectProp", bind<set>},
};

} // namespace

extern constinit const std::span<const Binding> systemPropertyRoutines = list;

} // namespace app
