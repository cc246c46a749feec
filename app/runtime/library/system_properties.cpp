// System properties: the state of the program as scripts find and change it.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/country_settings.h"
#include "app/runtime/library/startup_settings.h"
#include "app/runtime/library/system_property_names.h"
#include "app/runtime/library/text_settings.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/shell.h"
#include "engine/display/line_ends.h"
#include "engine/display/pens_and_brushes.h"
#include "engine/text/font_lists.h"
#include "engine/values/conversion.h"
#include "engine/values/dates.h"
#include "engine/values/lists.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/clock.h"
#include "platform/format.h"
#include "platform/ini.h"
#include "platform/modules.h"
#include "platform/system.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/texts.h"
#include "utilities/units.h"

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;
using std::string_view;
using systemProperties::findRow;
using systemProperties::property;

void cannotSet(CallRecord &call) {
    CDBSETPLERR(call, errorNumber::cannotSet);
}
void outOfRange(CallRecord &call, uint16_t value) {
    CDBSETPLERR(call, engine::errorNumber::outOfRange, Value::integer(value));
}
// What only authors have, and what only a program with windows can do.
void notInThisVersion(CallRecord &call) {
    CDBSETPLERR(call, errorNumber::notInRuntimeVersion);
}
// Nobody records sounds, shows films or runs scripts before the first book here.
constexpr uint16_t alwaysNull[] = {
    property("sysOpenMedia"),      property("sysSupportedMedia"),     property("sysMMEngineVersion"),
    property("sysAutoScriptFile"), property("startupAutoScriptFile"),
};
Value nullOrNotInThisVersion(CallRecord &call, uint16_t number) {
    if (std::ranges::find(alwaysNull, number) == std::end(alwaysNull)) notInThisVersion(call);
    return engine::nullValue;
}

// ---- What the program brings ----

const SystemProperty *findInProgram(const Runtime &runtime, uint16_t number) {
    return findInFeatures(runtime.features, &Feature::properties,
                          [&](const SystemProperty &row) { return row.number == number; });
}
Value getFromProgram(Runtime &runtime, uint16_t number) {
    const SystemProperty *const found = findInProgram(runtime, number);
    return found ? found->get(runtime) : nullOrNotInThisVersion(runtime.call, number);
}
template<class T>
T getFromProgram(Runtime &runtime, uint16_t number, uint16_t type) {
    const Value value = getFromProgram(runtime, number);
    if (runtime.call.error) return {};
    return engine::VALUEASC<T>(runtime.call, type, value).value_or(T());
}
void setInProgram(Runtime &runtime, Value value, uint16_t number) {
    const SystemProperty *const found = findInProgram(runtime, number);
    found && found->set ? found->set(runtime, value) : notInThisVersion(runtime.call);
}

// ---- Switches ----

struct Switch {
    uint16_t property;
    bool ProgramSwitches::*state;
};
constexpr Switch switches[] = {
    {property("syschangesdb"), &ProgramSwitches::savesChanges},
    {property("syssuspendmessages"), &ProgramSwitches::suspendsMessages},
    {property("syscentered"), &ProgramSwitches::drawsFromCenter},
    {property("sysdrawdirect"), &ProgramSwitches::drawsDirect},
    {property("systransparent"), &ProgramSwitches::drawsTransparent},
    {property("syshistoryrecord"), &ProgramSwitches::recordsHistory},
    {property("sysUseWindowsColors"), &ProgramSwitches::usesSystemColors},
    {property("syssendquorvanemessages"), &ProgramSwitches::sendsSystemMessages},
    {property("sysSafePaletteManager"), &ProgramSwitches::hasSafePalettes},
};

// What authors have and readers don't: always off. Some of them may be set without effect.
struct AuthorSwitch {
    uint16_t property;
    bool canBeSet;
};
constexpr AuthorSwitch authorSwitches[] = {
    {property("sysgrid"), false},
    {property("sysgridsnap"), false},
    {property("sysruler"), false},
    {property("sysShowMRUFiles"), false},
    {property("sysReaderRightClick"), false},
    {property("startupReaderRightClick"), false},
    {property("sysOptimizedSave"), true},
    {property("sysMediaSuspend"), true},
    {property("sysSoundManager"), false},
};

// ---- By the families in which scripts pass them ----

uint16_t getNumber(Runtime &runtime, uint16_t number) {
    if (number == property("argcount")) return static_cast<uint16_t>(runtime.machine->arguments().size());
    if (number == property("syserrornumber")) return runtime.errors.number;
    if (number == property("syslinestyle")) return runtime.drawing.lineStyle;
    if (number == property("syspattern")) return runtime.drawing.pattern;
    if (number == property("syspolygonshape")) return runtime.drawing.sides;
    if (const auto value = getCountryNumber(runtime.call, number)) return *value;
    if (const auto value = getStartupNumber(runtime.call, number)) return *value;
    constexpr uint16_t reader = 1, readersTool = 100;
    switch (number) {
    case property("sysunits"): return !runtime.switches.isMetric;
    case property("sysfontsize"):
        return static_cast<uint16_t>(engine::PointsFromFontHeight(runtime.drawing.text.font.height));
    case property("sysalignment"): return runtime.drawing.text.paragraph.alignment;
    case property("systabspacing"): return static_cast<uint16_t>(runtime.drawing.text.paragraph.tabSpacing);
    case property("systabtype"): return runtime.drawing.text.paragraph.decimalTabs;
    case property("syslevel"): return reader;
    case property("sysTool"): return readersTool;
    case property("sysMediaBreakKey"): return 0; // there is nothing to be broken off
    case property("activeWindowHandle"): return platform::GetActiveWindow().number();
    }
    return getFromProgram<uint16_t>(runtime, number, engine::constraintType::word);
}
void activateWindow(CallRecord &call, platform::Window window) {
    if (!IsWindow(window) || !SetActiveWindow(window)) cannotSet(call);
}
void setNumber(Runtime &runtime, uint16_t value, uint16_t number) {
    if (number == property("syserrornumber")) {
        runtime.errors.number = value;
    } else if (number == property("syslinestyle")) {
        if (!engine::ValidPenIndex(value)) return outOfRange(runtime.call, value);
        runtime.drawing.lineStyle = static_cast<uint8_t>(value);
    } else if (number == property("syspattern")) {
        if (!engine::ValidPattern(value)) return outOfRange(runtime.call, value);
        runtime.drawing.pattern = static_cast<uint8_t>(value);
    } else if (number == property("syspolygonshape")) {
        constexpr uint16_t fewest = 3, most = 99;
        if (value < fewest || value > most) return outOfRange(runtime.call, value);
        runtime.drawing.sides = value;
    } else if (number == property("sysunits")) {
        runtime.switches.isMetric = value == 0;
    } else if (number == property("sysfontsize")) {
        runtime.drawing.text.font.height = engine::FontHeightFromPoints(value);
    } else if (number == property("sysalignment")) {
        runtime.drawing.text.paragraph.alignment = value & 3;
    } else if (number == property("systabspacing")) {
        runtime.drawing.text.paragraph.tabSpacing = engine::stored(value);
    } else if (number == property("systabtype")) {
        runtime.drawing.text.paragraph.decimalTabs = value & 1;
    } else if (number == property("activeWindowHandle")) {
        activateWindow(runtime.call, platform::Window(value));
    } else if (!setCountryNumber(runtime.call, value, number) &&
               !setStartupNumber(runtime, value, number) && number != property("sysMediaBreakKey") &&
               (number != property("syslevel") || value == 0)) {
        setInProgram(runtime, Value::integer(value), number);
    }
}

bool getSwitch(Runtime &runtime, uint16_t number) {
    switch (number) {
    case property("syssuspend"): return runtime.errors.suspend;
    case property("sysruntime"): return true;
    }
    if (const Switch *const row = findRow(switches, number)) return runtime.switches.*row->state;
    if (findRow(authorSwitches, number)) return false;
    if (const auto value = getStartupSwitch(runtime.call, number)) return *value;
    return getFromProgram(runtime, number) == Value::boolean(true);
}
void setSwitch(Runtime &runtime, bool value, uint16_t number) {
    if (number == property("syssuspend")) {
        if (value && !runtime.errors.suspend) runtime.errors.busy = false;
        runtime.errors.suspend = value;
    } else if (const Switch *const row = findRow(switches, number)) {
        runtime.switches.*row->state = value;
    } else if (const AuthorSwitch *const none = findRow(authorSwitches, number)) {
        if (!none->canBeSet) notInThisVersion(runtime.call);
    } else if (!setStartupSwitch(runtime, value, number)) {
        setInProgram(runtime, Value::boolean(value), number);
    }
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
    return color ? *color : (notInThisVersion(runtime.call), 0);
}
void setColor(Runtime &runtime, uint32_t value, uint16_t number) {
    engine::ColorRef *const color = colorBehind(runtime, number);
    color ? void(*color = value) : notInThisVersion(runtime.call);
}

// ---- Texts ----

constexpr uint16_t versionText = 5022, operatingSystemText = 5023;

// Passwords that books are tried with, scrambled, each on a line of its own.
Value getPasswords(Runtime &runtime) {
    std::string lines;
    for (const std::string &password : runtime.knownPasswords) lines += password + "\r\n";
    return lines.empty() ? engine::nullValue : TextToValue(runtime.call, lines);
}
void setPasswords(Runtime &runtime, string_view lines) {
    constexpr size_t most = 10;
    runtime.knownPasswords.clear();
    while (!lines.empty() && runtime.knownPasswords.size() < most) {
        const string_view line = lines.substr(0, lines.find("\r\n"));
        if (!line.empty()) runtime.knownPasswords.emplace_back(line);
        lines.remove_prefix(std::min(line.size() + 2, lines.size()));
    }
}

Value getText(Runtime &runtime, uint16_t number) {
    CallRecord &call = runtime.call;
    switch (number) {
    case property("sysfontface"): return TextToValue(call, string_view(runtime.drawing.text.font.face));
    case property("syspasswords"): return getPasswords(runtime);
    case property("syserror"): return VALUETOSTRING(call, runtime.errors.text);
    case property("sysnumberformat"): return TextToValue(call, runtime.numberFormat);
    case property("sysdateformat"): return TextToValue(call, valueSettings(call).dateFormat);
    case property("systimeformat"): return TextToValue(call, valueSettings(call).timeFormat);
    case property("sysversion"): return VALUENEWSTRING(call, *utilities::LOADRESSTR(versionText));
    case property("sysoperatingsystem"): {
        const uint32_t version = platform::GetVersion();
        return TextToValue(call, platform::wsprintf(*utilities::LOADRESSTR(operatingSystemText),
                                                    version & 0xFF, version >> 8 & 0xFF));
    }
    case property("sysQuorvaneDirectory"): {
        const std::string program = GetModuleFileName(runtime.shell.module());
        return VALUENEWSTRING(call, utilities::folderOf(program));
    }
    }
    if (const auto text = getCountryText(call, number)) return *text;
    if (const auto text = getStartupText(call, number)) return *text;
    return getFromProgram(runtime, number);
}
void setText(Runtime &runtime, string_view text, uint16_t number) {
    CallRecord &call = runtime.call;
    switch (number) {
    case property("sysfontface"): FontFaceFromText(call, runtime.drawing.text.font, text); return;
    case property("syspasswords"): return setPasswords(runtime, text);
    case property("syserror"): runtime.keepGlobal(runtime.errors.text, TextToValue(call, text)); return;
    case property("sysnumberformat"): runtime.numberFormat = text; return;
    case property("sysdateformat"): valueSettings(call).dateFormat = text; return;
    case property("systimeformat"): valueSettings(call).timeFormat = text; return;
    }
    if (!setCountryText(call, text, number) && !setStartupText(runtime, text, number))
        setInProgram(runtime, TextToValue(call, text), number);
}

// The ends of the next line that is drawn: lists with an item for each of them.
Value getLineEnds(Runtime &runtime, Value (*partOf)(engine::LineEnd)) {
    const engine::LineEnds &ends = runtime.drawing.lineEnds;
    return engine::ValuesToList(runtime.call, std::array{partOf(ends.start), partOf(ends.finish)});
}
Value lineEndStyle(engine::LineEnd end) {
    return Value::keyword(engine::keywordType::lineEndStyle, end.style);
}
Value lineEndSize(engine::LineEnd end) {
    return Value::integer(engine::lineEndSizeInScripts(end.size));
}

void setLineEnds(Runtime &runtime, Value items, bool areSizes) {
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

Value getList(Runtime &runtime, uint16_t number) {
    CallRecord &call = runtime.call;
    if (number == property("sysSystemVariables")) return runtime.variables.list(runtime);
    if (number == property("sysLinkedDLLs")) return linkedFiles(runtime);
    if (number == property("arglist")) {
        const std::vector<Value> arguments = runtime.machine->arguments();
        if (arguments.empty()) return engine::nullValue;
        const Value list = engine::VALUENEWSTACK(call);
        for (const Value argument : arguments) appendBelow(call, list, argument);
        return list;
    }
    switch (number) {
    case property("sysLineEndStyle"): return getLineEnds(runtime, lineEndStyle);
    case property("sysLineEndSize"): return getLineEnds(runtime, lineEndSize);
    case property("sysbooks"): {
        const Value names = runtime.systemBooks.names;
        return names.isNull() ? names
                              : VALUECOPY(call, call.frame, VALUEAS(call, engine::valueType::stack, names));
    }
    case property("sysfontstyle"): return FontStyleToList(call, runtime.drawing.text.font);
    case property("sysindents"): return IndentsToValue(call, runtime.drawing.text.paragraph);
    case property("startupsysbooks"): {
        const Value text = *getStartupText(call, number);
        return text.isNull() ? text : VALUEAS(call, engine::valueType::stack, text);
    }
    case property("syspageunitsperpixel"): {
        const platform::Size pixels = utilities::GETGDIMETRICS().pixelsPerInch;
        const Value list = engine::VALUENEWSTACK(call);
        for (const int perInch : {pixels.width, pixels.height})
            appendBelow(call, list, VALUENEWDOUBLE(call, 1440.0 / perInch));
        return list;
    }
    }
    return getFromProgram(runtime, number);
}
void setList(Runtime &runtime, Value items, uint16_t number) {
    CallRecord &call = runtime.call;
    if (number == property("sysbooks")) {
        runtime.systemBooks.set(runtime, items);
    } else if (number == property("sysfontstyle")) {
        setNewStyle(runtime, items);
    } else if (number == property("sysindents")) {
        IndentsFromValue(call, runtime.drawing.text.paragraph, items);
    } else if (number == property("sysLineEndStyle") || number == property("sysLineEndSize")) {
        setLineEnds(runtime, items, number == property("sysLineEndSize"));
    } else if (number == property("startupsysbooks")) {
        const Value text = items.isNull() ? items : VALUETOSTRING(call, items);
        if (text) setStartupText(runtime, textOf(call, text), number);
    } else {
        setInProgram(runtime, items, number);
    }
}

// ---- Other values ----

Value getRect(Runtime &runtime, uint16_t number) {
    return getFromProgram(runtime, number);
}
void setRect(Runtime &runtime, Value rect, uint16_t number) {
    setInProgram(runtime, rect, number);
}

engine::Point getPoint(Runtime &runtime, uint16_t number) {
    return getFromProgram<engine::Point>(runtime, number, engine::valueType::point);
}
void setPoint(Runtime &runtime, engine::Point point, uint16_t number) {
    setInProgram(runtime, VALUENEWPOINT(runtime.call, point), number);
}

Value getValue(Runtime &runtime, uint16_t number) {
    CallRecord &call = runtime.call;
    const platform::DateTime now = platform::dateNow();
    const engine::Time time{static_cast<uint8_t>(now.hour), static_cast<uint8_t>(now.minute),
                            static_cast<uint8_t>(now.second)};
    switch (number) {
    case property("systime"): return VALUENEWTIME(call, time);
    case property("sysdate"):
        return VALUENEWDATE(call, {static_cast<uint16_t>(now.year), static_cast<uint8_t>(now.month),
                                   static_cast<uint8_t>(now.day), time});
    case property("caretlocation"): return getCaretLocation(call);
    case property("syslinespacing"): return getLineSpacing(runtime);
    }
    return getFromProgram(runtime, number);
}

void setValue(Runtime &runtime, Value value, uint16_t number) {
    if (number == property("syslinespacing")) return setLineSpacing(runtime, value);
    if (number == property("caretlocation")) return setCaretLocation(runtime.call, value);
    setInProgram(runtime, value, number);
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
    setInProgram(runtime, Value::keyword(engine::keywordType::cursorType, usualCursor),
                 property("syscursor"));
    setInProgram(runtime, Value::boolean(true), property("syshotwordsshown"));
    setPoint(runtime, {}, property("syspagescroll"));
    CDBRESETPLERR(call); // without windows there is neither of them
    tellObject(runtime, call.page, message::SystemRestored);
    CDBRESETPLERR(call);
}

Value internalTest(string_view) {
    return Value::boolean(true);
}

constexpr Binding list[] = {
    bind<builtin::zorvInternalTest, internalTest>, bind<builtin::restoreSystem, restoreSystem>,
    bind<builtin::GetSysIntProp, getNumber>,       bind<builtin::SetSysIntProp, setNumber>,
    bind<builtin::GetSysBoolProp, getSwitch>,      bind<builtin::SetSysBoolProp, setSwitch>,
    bind<builtin::GetSysStringProp, getText>,      bind<builtin::SetSysStringProp, setText>,
    bind<builtin::GetSysColorProp, getColor>,      bind<builtin::SetSysColorProp, setColor>,
    bind<builtin::GetSysListProp, getList>,        bind<builtin::SetSysListProp, setList>,
    bind<builtin::GetSysPointProp, getPoint>,      bind<builtin::SetSysPointProp, setPoint>,
    bind<builtin::GetSysValueProp, getValue>,      bind<builtin::SetSysValueProp, setValue>,
    bind<builtin::GetSysRectProp, getRect>,        bind<builtin::SetSysRectProp, setRect>,
};

} // namespace

extern constinit const std::span<const Binding> systemPropertyRoutines = list;

} // namespace app
