#include "app/runtime/objects/editing_commands.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/objects/selecting.h"
#include "data/classes.h"
#include "data/commands.h"
#include "engine/editing/focus.h"
#include "engine/editing/selection.h"
#include "engine/text/fonts.h"

namespace app {

using engine::CallRecord;
using engine::Value;
namespace command = data::command;
namespace property = data::property;

TextSelection editedText(Runtime &runtime) {
    return runtime.hasSelectedObjects ? TextSelection() : runtime.shell.selectedText();
}

// ---- Clear, Copy and Cut ----

namespace {

uint16_t focusCommandFor(uint16_t selectionCommand) {
    return selectionCommand == command::clear  ? engine::focusCommand::clear
           : selectionCommand == command::copy ? engine::focusCommand::copy
                                               : engine::focusCommand::cut;
}

bool editText(Runtime &runtime, uint16_t number, const TextSelection &text) {
    if (number != command::clear && text.length == 0) return false;
    CallRecord &call = runtime.call;
    callWithRetry(runtime, call, CallKind::toFocus,
                  [&] { return CDBSENDFOCUS(call, call.client, focusCommandFor(number)); });
    if (call.status) CDBSETPLERR(call, errorNumber::clipboardFailed);
    return !call.error;
}

// More goes than the user sees, or for good.
bool mayRemove(Runtime &runtime, bool isPage) {
    constexpr uint16_t takesBackground = 4006, takesRecords = 4008, cannotBeUndone = 7007;
    CallRecord own;
    if (isPage) {
        const bool isItsOnlyPage = CDBGETVALUE(own, runtime.call.background, property::pageCount) == 1;
        return runtime.shell.mayGoOn(isItsOnlyPage ? takesBackground : cannotBeUndone);
    }
    return !CDBSENDSELECT(own, runtime.call.client, command::countClass, data::objectClass::RecordField) ||
           runtime.shell.mayGoOn(takesRecords);
}

bool removeSelection(Runtime &runtime, uint16_t number, Value selected, bool isFromMenu) {
    CallRecord &call = runtime.call;
    const Value first = objectBehind(runtime, STACKELEMENT(call, selected, 0));
    const bool isPage = first.referenceClass() == data::objectClass::Page;
    if (isFromMenu && !mayRemove(runtime, isPage)) return false;
    if (isPage) return runtime.shell.removeShownPage(runtime, number == command::cut);
    return removeSelectedObjects(runtime, number);
}

} // namespace

Value editSelection(Runtime &runtime, const DefaultCall &call) {
    const uint16_t number = call.handler.code;
    TextSelection text = editedText(runtime);
    const bool isText = text.object && text.length > 0 && number != command::clear;
    const bool isGiven = !call.arguments.empty() && !isText;
    if (isGiven) {
        setSelection(runtime, call.arguments[0]);
        if (runtime.call.error) return Value::boolean(false);
        text = editedText(runtime);
    }
    if (text.object) return Value::boolean(editText(runtime, number, text));
    const Value selected = getSelection(runtime);
    if (selected.isNull()) {
        CDBSETPLERR(runtime.call, errorNumber::nothingSelected);
        return Value::boolean(false);
    }
    if (number != command::copy)
        return Value::boolean(removeSelection(runtime, number, selected, call.isFromMenu));
    const bool done = sendToSelection(runtime, number);
    if (done && isGiven) setSelection(runtime, engine::nullValue);
    return Value::boolean(done);
}

// ---- Looks of letters ----

namespace {

using engine::FontDescription;

// The attributes that all have in common.
uint8_t commonStyle(Runtime &runtime, Value selected) {
    uint8_t style = 0xFF;
    forEachObject(runtime, selected, [&](Value object) {
        CallRecord own;
        FontDescription font{};
        CDBGETVALUE(own, objectBehind(runtime, object), property::fontDescription, &font);
        if (!own.status) style &= font.style;
    });
    return style;
}

bool isOn(uint8_t style, uint16_t attribute) {
    FontDescription with{.style = style};
    engine::StyleApply(with, attribute, 1);
    return with.style == style;
}

// Where each attribute is set; `change` gets the present style and answers what is to be set, as StyleApply.
struct Attribute {
    uint16_t kind, value;
};
template<class Change>
Value changeStyle(Runtime &runtime, Change change) {
    CallRecord &call = runtime.call;
    const auto apply = [&](uint8_t style, auto set) {
        for (const Attribute attribute : change(style)) set(attribute);
    };
    if (editedText(runtime).object) {
        FontDescription font{};
        CDBGETFOCUSPROP(call, call.client, property::selectionFormat, &font);
        apply(font.style, [&](Attribute attribute) {
            CDBSETFOCUSPROP(call, call.client, property::selectionFormat, 0,
                            engine::pack(attribute.kind, attribute.value));
        });
    } else if (const Value selected = getSelection(runtime);
               !selected.isNull() &&
               objectBehind(runtime, STACKELEMENT(call, selected, 0)).referenceClass() !=
                   data::objectClass::Page) {
        apply(commonStyle(runtime, selected), [&](Attribute attribute) {
            CDBSETSELECTPROP(call, call.client, property::fontDescription, 0,
                             engine::pack(attribute.kind, attribute.value));
        });
    } else {
        FontDescription &font = runtime.drawing.text.font;
        apply(font.style,
              [&](Attribute attribute) { engine::StyleApply(font, attribute.kind, attribute.value); });
        return Value::boolean(true);
    }
    if (call.status) CDBSETPLERR(call, errorNumber::notAsRequested);
    return Value::boolean(!call.error);
}

} // namespace

Value setTextStyle(Runtime &runtime, const DefaultCall &call) {
    const uint16_t attribute = call.handler.code;
    return changeStyle(runtime, [&](uint8_t style) {
        return std::array{Attribute{attribute, static_cast<uint16_t>(!isOn(style, attribute))}};
    });
}

Value clearTextStyle(Runtime &runtime, const DefaultCall &) {
    return changeStyle(runtime, [](uint8_t) {
        return std::array{Attribute{1, 0}, Attribute{2, 0}, Attribute{3, 0}, Attribute{4, 0},
                          Attribute{9, 0}};
    });
}

} // namespace app
