/*
 * Carries out Clear, Copy and Cut and the commands that change the style of letters. An editing
 * command first settles whether it works on text with the focus or on selected objects, and an
 * argument from a script is selected before that is settled anew. Text gets a command for the
 * focus, while objects are copied, cut or cleared through the selection, and pages are removed by
 * the shell. The style commands work out a font change and leave it to ChosenTexts to apply it.
 * All answer a logical value.
 */
#include "app/runtime/objects/editing_commands.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/chosen_texts.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/objects/selecting.h"
#include "data/classes.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "engine/editing/focus.h"
#include "engine/editing/selection.h"
#include "engine/text/looks.h"

namespace app {

using engine::CallRecord;
using engine::Value;
namespace command = data::command;
namespace property = data::property;

// Selected objects win over the focus. The empty selection has no object, which is what callers
// test.
TextSelection editedText(Runtime &runtime) {
    return runtime.hasSelectedObjects ? TextSelection() : runtime.shell.selectedText();
}

bool isSame(const TextSelection &a, const TextSelection &b) {
    return a.start == b.start && a.length == b.length &&
           CDBSAMEVALUEP(a.object, b.object, engine::Sameness::object);
}

// ---- Clear, Copy and Cut ----

namespace {

uint16_t focusCommandFor(uint16_t selectionCommand) {
    return selectionCommand == command::clear  ? engine::focusCommand::clear
           : selectionCommand == command::copy ? engine::focusCommand::copy
                                               : engine::focusCommand::cut;
}

bool editText(Runtime &runtime, uint16_t number, const TextSelection &text) {
    // Copy and Cut need characters, but Clear also goes to the focus when none are selected.
    if (number != command::clear && text.length == 0) return false;
    CallRecord &call = runtime.call;
    callWithRetry(runtime, call, CallKind::toFocus,
                  [&] { return CDBSENDFOCUS(call, call.client, focusCommandFor(number)); });
    if (call.status) CDBSETPLERR(call, errorNumber::clipboardFailed);
    return !call.error;
}

// More goes than the user sees, or for good.
bool mayRemove(Runtime &runtime, bool isPage) {
    constexpr uint16_t takesBackground = 4006, takesRecords = 4008, isLastPage = 7006, cannotBeUndone = 7007;
    // The counts use a record of their own, so that a failure in them doesn't become the script's
    // error.
    CallRecord own;
    if (isPage) {
        if (CDBGETVALUE(own, runtime.call.book, property::pageCount) == 1)
            return runtime.shell.mayGoOn(isLastPage);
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
    // A script isn't asked. From the menu the question comes first and the check after it, as the
    // selection may have changed while the question was open.
    if (isFromMenu && !(mayRemove(runtime, isPage) && isStillSelected(runtime, selected))) return false;
    if (isPage) return runtime.shell.removeShownPage(runtime, number == command::cut);
    return removeSelectedObjects(runtime, number);
}

} // namespace

Value editSelection(Runtime &runtime, const DefaultCall &call) {
    const uint16_t number = call.handler.code;
    TextSelection text = editedText(runtime);
    // Selected words outrank an argument for Copy and Cut, but not for Clear.
    const bool isText = text.object && text.length > 0 && number != command::clear;
    const bool isGiven = !call.arguments.empty() && !isText;
    if (isGiven) {
        setSelection(runtime, call.arguments[0]);
        if (runtime.call.error) return Value::boolean(false);
        // Selecting the argument may have changed what commands work on, so this is looked up
        // again.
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
    // The selection made for the argument goes away again, though after a failed copy it stays.
    if (done && isGiven) setSelection(runtime, engine::nullValue);
    return Value::boolean(done);
}

// ---- Looks of letters ----

namespace {

using engine::FontChange;

Value changeFont(Runtime &runtime, ChosenTexts &texts, const FontChange &change) {
    if (texts.setFont(change)) CDBSETPLERR(runtime.call, errorNumber::notAsRequested);
    return Value::boolean(!runtime.call.error);
}

} // namespace

Value setTextStyle(Runtime &runtime, const DefaultCall &call) {
    const uint16_t attribute = call.handler.code;
    ChosenTexts texts(runtime);
    const engine::FontDescription present = texts.font().font;
    // One is the present style plus the attribute, the other has every bit but the attribute's.
    // Were the attribute 0x04 and the present style 0x01, the change would carry style 0x05 and
    // mask 0x04. At a present style of 0x05 nothing would be added, so the attribute is turned off
    // and 0x01 goes out with the same mask.
    engine::FontDescription with = present, without{.style = UINT8_MAX};
    engine::StyleApply(with, attribute, 1);
    engine::StyleApply(without, attribute, 0);
    const bool isOn = with.style == present.style;
    if (isOn) engine::StyleApply(with, attribute, 0);
    return changeFont(runtime, texts, {FontChange::style, with, static_cast<uint8_t>(~without.style)});
}

Value clearTextStyle(Runtime &runtime, const DefaultCall &) {
    ChosenTexts texts(runtime);
    return changeFont(runtime, texts, {FontChange::style});
}

} // namespace app
