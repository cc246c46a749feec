/*
 * Lets scripts read and set how texts look and where the caret is. Each property has a getter and
 * a setter, which the table at the end ties to its name. Most pairs convert between script values
 * and the font and paragraph settings in runtime.drawing; the caret pair asks the engine about the
 * text that has the focus and stores nothing here. Setters have no result, so they report a
 * refused value through runtime.call.
 */
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/settings_properties.h"
#include "app/runtime/library/system_property_names.h"
#include "app/runtime/runtime.h"
#include "engine/editing/focus.h"
#include "engine/status.h"
#include "engine/text/font_lists.h"
#include "engine/values/conversion.h"
#include "engine/values/numbers.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;
using systemProperties::property;

Value getFace(Runtime &runtime) {
    return TextToValue(runtime.call, std::string_view(runtime.drawing.text.font.face));
}
void setFace(Runtime &runtime, Value face) {
    FontFaceFromText(runtime.call, runtime.drawing.text.font, textOf(runtime.call, face));
}
Value getSize(Runtime &runtime) {
    return Value::integer(engine::PointsFromFontHeight(runtime.drawing.text.font.height));
}
// The font holds a height and not points, so a size is converted on the way in and on the way out.
void setSize(Runtime &runtime, Value points) {
    runtime.drawing.text.font.height = engine::FontHeightFromPoints(points.integer());
}
Value getStyle(Runtime &runtime) {
    return FontStyleToList(runtime.call, runtime.drawing.text.font);
}
void setStyle(Runtime &runtime, Value list) {
    if (!FontStyleFromList(runtime.call, runtime.drawing.text.font, list))
        CDBSETPLERR(runtime.call, engine::errorNumber::notValidHere, list);
}

Value getIndents(Runtime &runtime) {
    return IndentsToValue(runtime.call, runtime.drawing.text.paragraph);
}
void setIndents(Runtime &runtime, Value indents) {
    IndentsFromValue(runtime.call, runtime.drawing.text.paragraph, indents);
}
Value getAlignment(Runtime &runtime) {
    return Value::integer(runtime.drawing.text.paragraph.alignment);
}
// Just the two low bits are kept, so a number outside 0 to 3 isn't refused but wraps: 5 is stored
// as 1.
void setAlignment(Runtime &runtime, Value alignment) {
    runtime.drawing.text.paragraph.alignment = alignment.integer() & 3;
}
Value getTabSpacing(Runtime &runtime) {
    return Value::integer(runtime.drawing.text.paragraph.tabSpacing);
}
void setTabSpacing(Runtime &runtime, Value spacing) {
    runtime.drawing.text.paragraph.tabSpacing = engine::stored(spacing.integer());
}
Value getTabType(Runtime &runtime) {
    return Value::integer(runtime.drawing.text.paragraph.decimalTabs);
}
// The low bit decides: 3 is stored as 1, and 2 as 0.
void setTabType(Runtime &runtime, Value type) {
    runtime.drawing.text.paragraph.decimalTabs = type.integer() & 1;
}

// In halves: the records say 0 for 1, 1 for 1.5 and 2 for 2.
Value getLineSpacing(Runtime &runtime) {
    // The divisor must be a real one: a stored 1 gives 1 + 0.5, where whole numbers would lose the
    // half.
    return VALUENEWFROMDOUBLE(runtime.call, 1 + runtime.drawing.text.paragraph.spacing / 2.0);
}
void setLineSpacing(Runtime &runtime, Value value) {
    const auto wanted = engine::VALUEASC<double>(runtime.call, engine::valueType::double_, value);
    if (!wanted) return;
    const double spacing = (*wanted - 1) * 2;
    // Exact comparison will do, since halves are exact in a double: 1.5 gives 1 and is stored,
    // 1.25 gives 0.5 and is refused. It has to come before the cast, which would turn 0.5 into 0.
    if (spacing != 0 && spacing != 1 && spacing != 2)
        return CDBSETPLERR(runtime.call, engine::errorNumber::notValidHere, value);
    runtime.drawing.text.paragraph.spacing = static_cast<uint8_t>(spacing);
}

// A point: the line of text, counted from 1, and the characters before the caret on it. Null when no text has
// the focus. `home` and `end` are places, too.
Value getCaretLocation(Runtime &runtime) {
    CallRecord &call = runtime.call;
    // The question has a call record of its own, so that a missing focus leads to null and not to
    // a script error.
    CallRecord own;
    uint32_t place = 0;
    CDBGETFOCUSPROP(own, call.client, engine::property::selectionLine, nullptr, &place);
    if (!place) return engine::nullValue;
    return VALUENEWPOINT(call, {static_cast<int16_t>(place >> 16), static_cast<int16_t>(place)});
}
void setCaretLocation(Runtime &runtime, Value value) {
    CallRecord &call = runtime.call;
    constexpr uint16_t noText = 8313, notALocation = 8314;
    // A keyword with the number 0 leaves this place as it is: the first line, with nothing before
    // the caret.
    engine::Point place{1, 0};
    if (value.type() == engine::valueType::keyword) {
        // No point can be mistaken for this pair, because the check below refuses negative
        // numbers.
        if (value.keywordNumber()) place = {-1, -1}; // the end
    } else if (const auto point = engine::VALUEASC<engine::Point>(call, engine::valueType::point, value)) {
        if (point->x <= 0 || point->y < 0) return CDBSETPLERR(call, notALocation, value);
        place = *point;
    } else {
        // The value could not be converted, so the caret stays where it is.
        return;
    }
    // The engine's status arrives here, apart from the script's call, so that the switch can
    // choose the script error that fits; a status without a case of its own is passed on
    // unchanged.
    CallRecord own;
    CDBSETFOCUSPROP(own, call.client, engine::property::selectionLine, engine::pack(place.y, place.x));
    switch (own.status) {
    case 0: return;
    case engine::status::unknownProperty: return CDBSETPLERR(call, errorNumber::cannotSet);
    case engine::status::numberOutOfRange: return CDBSETPLERR(call, notALocation, value);
    case engine::status::noFocus: return CDBSETPLERR(call, noText);
    default: return CDBSETPLERR(call, own.status);
    }
}

constexpr SystemProperty properties[] = {
    {property("sysfontface"), getFace, setFace},
    {property("sysfontsize"), getSize, setSize},
    {property("sysfontstyle"), getStyle, setStyle},
    {property("sysindents"), getIndents, setIndents},
    {property("sysalignment"), getAlignment, setAlignment},
    {property("systabspacing"), getTabSpacing, setTabSpacing},
    {property("systabtype"), getTabType, setTabType},
    {property("syslinespacing"), getLineSpacing, setLineSpacing},
    {property("caretlocation"), getCaretLocation, setCaretLocation},
};

} // namespace

// A const at namespace scope is private to its file by default, hence extern. With constinit the
// span is ready before static objects with constructors that run at startup.
extern constinit const std::span<const SystemProperty> textProperties = properties;

} // namespace app
