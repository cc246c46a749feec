// The settings as scripts have them: the system properties that begin with "printer".
#include "app/print/printer.h"
#include "app/print/report_fields.h"

#include "app/runtime/builtin.h"
#include "app/runtime/library/system_property_names.h"
#include "app/shell/program.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/ini.h"
#include "platform/text.h"

#include <algorithm>

namespace app {
namespace {

using engine::Value;
using Settings = data::PrintSettings;
using systemProperties::property;

// Leaves the error that scripts know when something could not be set.
void require(Runtime &runtime, bool isSet) {
    // Success leaves nothing behind. The setters here call this as their last step, so nothing of
    // theirs still runs after an error.
    constexpr uint16_t cannotSetPrinter = 8174;
    if (!isSet) CDBSETPLERR(runtime.call, cannotSetPrinter);
}

// A number comes as 16 bits.
int numberIn(Runtime &runtime, Value value) {
    // A value that gives no number becomes -1, and the setter decides whether to take it. Of a
    // larger number only the low 16 bits count: 40000 arrives as -25536 and 65536 as 0.
    return static_cast<int16_t>(
        engine::VALUEASC<int32_t>(runtime.call, engine::constraintType::long_, value).value_or(-1));
}

// The member is a template argument, so each property gets a function of its own that the table
// below can hold like any plain getter.
template<auto field>
Value getNumber(Runtime &runtime) {
    return Value::integer(printSettings(programOf(runtime)).values.*field);
}
template<bool (*set)(Program &, int)>
void setNumber(Runtime &runtime, Value value) {
    require(runtime, set(programOf(runtime), numberIn(runtime, value)));
}

template<PrintSwitch which>
Value getSwitch(Runtime &runtime) {
    return Value::boolean(printSwitch(printSettings(programOf(runtime)), which));
}
template<PrintSwitch which>
void setSwitch(Runtime &runtime, Value value) {
    // Whatever doesn't equal the boolean true switches off, and no error is left here for a value
    // of another kind.
    setPrintSwitch(programOf(runtime), which, value == Value::boolean(true));
}

template<auto x, auto y>
Value getPoint(Runtime &runtime) {
    // Two separate numbers of the settings are joined into one point, each cut to 16 bits.
    const Settings &values = printSettings(programOf(runtime)).values;
    return VALUENEWPOINT(runtime.call, {static_cast<int16_t>(values.*x), static_cast<int16_t>(values.*y)});
}
template<bool (*set)(Program &, int, int)>
void setPoint(Runtime &runtime, Value value) {
    const auto point = engine::VALUEASC<engine::Point>(runtime.call, engine::valueType::point, value);
    // Without a point neither number changes, and require isn't reached.
    if (point) require(runtime, set(programOf(runtime), point->x, point->y));
}

template<int PrintMargins::*margin>
Value getMargin(Runtime &runtime) {
    return Value::integer(marginsOf(printSettings(programOf(runtime)).values).*margin);
}
template<int PrintMargins::*margin>
void setMargin(Runtime &runtime, Value value) {
    Program &program = programOf(runtime);
    // setPrintMargins takes all four at once, so the present ones are read first and only the one
    // from the template argument is replaced.
    PrintMargins margins = marginsOf(printSettings(program).values);
    margins.*margin = numberIn(runtime, value);
    require(runtime, setPrintMargins(program, margins));
}
// As a rectangle they stand in this order: left, right, top, bottom.
Value getMargins(Runtime &runtime) {
    // The rectangle merely carries four numbers. Margins of left 10, right 20, top 30 and bottom
    // 40 are given as 10, 20, 30, 40, so its second number is the right margin and not the top
    // one.
    const PrintMargins margins = marginsOf(printSettings(programOf(runtime)).values);
    const auto number = [](int length) { return static_cast<int16_t>(length); };
    return VALUENEWRECT(runtime.call, {number(margins.left), number(margins.right), number(margins.top),
                                       number(margins.bottom)});
}
void setMargins(Runtime &runtime, Value value) {
    const auto given = engine::VALUEASC<engine::Rect>(runtime.call, engine::valueType::rect, value);
    // Without a rectangle no margin changes. The numbers go into PrintMargins by position, so the
    // order of its members decides which margin each one sets; reordering them would change what
    // scripts mean.
    if (given)
        require(runtime,
                setPrintMargins(programOf(runtime), {given->left, given->top, given->right, given->bottom}));
}

// Both gutters are set by one call. This and setGutterHeight pass the other one on as it is, and
// have the shape that setNumber needs.
bool setGutterWidth(Program &program, int width) {
    return setPrintGutters(program, width, printSettings(program).values.gutterHeight);
}
bool setGutterHeight(Program &program, int height) {
    return setPrintGutters(program, printSettings(program).values.gutterWidth, height);
}

// Scripts see empty text as null, and textIn turns null back into empty text, so what was read can
// be set again.
Value textOrNull(Runtime &runtime, const std::string &text) {
    return text.empty() ? engine::nullValue : engine::VALUENEWSTRING(runtime.call, text);
}
std::string textIn(Runtime &runtime, Value value) {
    return value.isNull() ? std::string() : std::string(engine::textOf(runtime.call, value));
}
Value getConditions(Runtime &runtime) {
    return textOrNull(runtime, printSettings(programOf(runtime)).conditions);
}
void setConditions(Runtime &runtime, Value value) {
    setPrintConditions(programOf(runtime), textIn(runtime, value));
}
Value getName(Runtime &runtime) {
    // Read from the profile each time and not from the settings of the program. Where the entry is
    // missing, the empty default becomes null.
    return textOrNull(runtime, platform::GetProfileString("windows", "device", ""));
}
void setName(Runtime &runtime, Value value) {
    require(runtime, choosePrinter(textIn(runtime, value)));
}

// ---- The fields of reports ----

Value getFields(Runtime &runtime) {
    const PrintSettings &settings = printSettings(programOf(runtime));
    // No chosen fields are answered with null and not with an empty list.
    if (settings.fields.empty()) return engine::nullValue;
    const Value list = engine::VALUENEWSTACK(runtime.call);
    for (const data::PrintField &field : settings.fields)
        appendBelow(runtime.call, list, engine::VALUENEWSTRING(runtime.call, std::string_view(field.name)));
    return list;
}
// By their names, in this order; each once. One that isn't there changes nothing.
void setFields(Runtime &runtime, Value names) {
    constexpr uint16_t noSuchField = 8189;
    Program &program = programOf(runtime);
    // Each field that is found moves from left to chosen. With fields A, B and C, the names B, A,
    // B fail at the third, as only C is left. The chosen ones are copies of what recordFieldsOf
    // gives, so they don't carry widths from the former choice.
    std::vector<data::PrintField> left = recordFieldsOf(program.viewers.current().background), chosen;
    for (uint32_t i = 0; i < STACKGETSIZE(runtime.call, names); ++i) {
        std::string name = textIn(runtime, VALUETOSTRING(runtime.call, STACKELEMENT(runtime.call, names, i)));
        // Text of nothing but spaces is emptied here. The next line can bear that: npos + 1 is 0,
        // and erasing from 0 in an empty string is allowed.
        name.erase(0, name.find_first_not_of(' '));
        name.erase(name.find_last_not_of(' ') + 1);
        // Case doesn't count, and only the first 32 characters of the given name are compared, so
        // a longer one still finds the field whose name is that beginning.
        const auto found = std::ranges::find_if(left, [&](const data::PrintField &field) {
            return platform::lstrcmpi(std::string_view(field.name), name.substr(0, 32)) == 0;
        });
        if (found == left.end()) return CDBSETPLERR(runtime.call, noSuchField);
        // Copied before it is erased, because erasing makes the iterator invalid.
        chosen.push_back(*found);
        left.erase(found);
    }
    setPrintFields(program, std::move(chosen));
}

Value getFieldWidths(Runtime &runtime) {
    const PrintSettings &settings = printSettings(programOf(runtime));
    if (settings.fields.empty()) return engine::nullValue;
    const Value list = engine::VALUENEWSTACK(runtime.call);
    for (const data::PrintField &field : settings.fields) {
        // Groups share one width, which layOutGroups takes from the first field unless a size is
        // set. So in that style each field answers with the width of the first.
        const auto &bounds =
            (settings.values.style == printStyle::groups ? settings.fields.front() : field).reportBounds;
        appendBelow(runtime.call, list, Value::integer(bounds.right - bounds.left));
    }
    return list;
}
void setFieldWidths(Runtime &runtime, Value widths) {
    Program &program = programOf(runtime);
    // The work is done on a copy, so a bad width further down the list leaves the earlier ones
    // unset too.
    std::vector<data::PrintField> fields = printSettings(program).fields;
    const size_t count = STACKGETSIZE(runtime.call, widths);
    if (fields.empty()) { // none have been chosen yet: the first ones, and room for others
        fields = recordFieldsOf(program.viewers.current().background);
        // With five fields and three widths, only the first three are chosen. With three fields
        // and five widths, two blank fields are added to hold the rest. Where fields had been
        // chosen before, surplus widths are ignored and fields without one keep theirs.
        fields.resize(count);
    }
    for (uint32_t i = 0; i < std::min(count, fields.size()); ++i) {
        const auto width = engine::VALUEASC<int32_t>(runtime.call, engine::constraintType::long_,
                                                     STACKELEMENT(runtime.call, widths, i));
        if (!width) return;
        data::StoredRectangle &bounds = fields[i].reportBounds;
        // The left edge stays and the right one moves, and it must still fit into 16 bits: with
        // left at 100, widths from 1 to 32667 are taken.
        if (*width < 1 || bounds.left + *width > INT16_MAX) return require(runtime, false);
        bounds.right = static_cast<int16_t>(bounds.left + *width);
    }
    setPrintFields(program, std::move(fields));
}

// Some settings can be reached by two names, such as the gutters and margins, singly or together.
// Both ways end in the same setter, so its checks hold for both.
constexpr SystemProperty properties[] = {
    {property("printerfields"), getFields, setFields},
    {property("printerfieldwidths"), getFieldWidths, setFieldWidths},
    {property("printerborders"), getSwitch<PrintSwitch::borders>, setSwitch<PrintSwitch::borders>},
    {property("printercliptext"), getSwitch<PrintSwitch::clipText>, setSwitch<PrintSwitch::clipText>},
    {property("printerfieldnames"), getSwitch<PrintSwitch::fieldNames>, setSwitch<PrintSwitch::fieldNames>},
    {property("printerpagebitmap"), getSwitch<PrintSwitch::pageBitmap>, setSwitch<PrintSwitch::pageBitmap>},
    {property("printerstyle"), getNumber<&Settings::style>, setNumber<setPrintStyle>},
    {property("printerscaling"), getNumber<&Settings::scaling>, setNumber<setPrintScaling>},
    {property("printergroupsacross"), getNumber<&Settings::groupsAcross>, setNumber<setPrintGroupsAcross>},
    {property("printerlabelwidth"), getNumber<&Settings::labelWidth>, setNumber<setPrintLabelWidth>},
    {property("printergutterwidth"), getNumber<&Settings::gutterWidth>, setNumber<setGutterWidth>},
    {property("printergutterheight"), getNumber<&Settings::gutterHeight>, setNumber<setGutterHeight>},
    {property("printergutters"), getPoint<&Settings::gutterWidth, &Settings::gutterHeight>,
     setPoint<setPrintGutters>},
    {property("printersize"), getPoint<&Settings::sizeX, &Settings::sizeY>, setPoint<setPrintSize>},
    {property("printerarrangement"), getPoint<&Settings::across, &Settings::down>,
     setPoint<setPrintArrangement>},
    {property("printerleftmargin"), getMargin<&PrintMargins::left>, setMargin<&PrintMargins::left>},
    {property("printerrightmargin"), getMargin<&PrintMargins::right>, setMargin<&PrintMargins::right>},
    {property("printertopmargin"), getMargin<&PrintMargins::top>, setMargin<&PrintMargins::top>},
    {property("printerbottommargin"), getMargin<&PrintMargins::bottom>, setMargin<&PrintMargins::bottom>},
    {property("printermargins"), getMargins, setMargins},
    {property("printerconditions"), getConditions, setConditions},
    {property("printername"), getName, setName},
};

} // namespace

// A const object at namespace level is otherwise visible only in its own file, hence extern.
// constinit has it ready before any code runs at startup.
extern constinit const Feature printerFeature{{}, {}, properties};

} // namespace app
