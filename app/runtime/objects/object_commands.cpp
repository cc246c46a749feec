/*
 * Carries out commands on objects, mainly in two ways: one by one on the objects that came as
 * arguments, or with a single engine command on the selection. The code of the handler picks the
 * variant where one function serves several messages. Results are booleans, and details of a
 * failure are left in the call record. Ungrouping takes the most care, since scripts can run
 * between its steps and change the selection, the page or the group itself.
 */
#include "app/runtime/objects/object_commands.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/editing_commands.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/objects/selecting.h"
#include "app/runtime/script_texts.h"
#include "data/classes.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"

namespace app {

using engine::CallRecord;
using engine::Reference;
using engine::Value;
namespace command = data::command;
namespace objectMessage = data::objectMessage;
namespace property = data::property;

namespace {

Value outcome(const Runtime &runtime) {
    return Value::boolean(!runtime.call.error);
}

// One after the other, until it can't be done with one of them.
template<class Action>
Value withEach(Runtime &runtime, std::span<const Value> given, Action action) {
    CallRecord &call = runtime.call;
    for (const Value objects : given) {
        forEachObject(runtime, objects, [&](Value one) {
            if (one.isText()) one = VALUEAS(call, engine::valueType::graphic, one); // an item of a list
            if (const Value object = one ? objectBehind(runtime, one) : engine::noValue) action(object);
        });
        // The inner loop has stopped at the first error, and this stops the outer one too. Objects
        // handled before it keep their change.
        if (call.error) return Value::boolean(false);
    }
    return Value::boolean(true);
}

bool isSelected(Runtime &runtime) {
    return !getSelection(runtime).isNull();
}

} // namespace

Value reorderObjects(Runtime &runtime, const DefaultCall &call) {
    if (call.arguments.empty())
        return Value::boolean(isSelected(runtime) &&
                              sendToSelection(runtime, command::reorder, call.handler.code));
    return withEach(runtime, call.arguments, [&](Value object) {
        // The order belongs to the parent, so the parent gets the message, with the id of the
        // object to move. Objects go one by one, so the last one given ends up outermost: bringing
        // a and then b to the front leaves b above a.
        const Reference parent(CDBPARENTVALUE(runtime.call, object));
        SendObjectMessage(runtime, parent, objectMessage::reorderById, CDBQUERYVALUE(runtime.call, object).id,
                          call.handler.code);
    });
}

Value transformObjects(Runtime &runtime, const DefaultCall &call) {
    if (!call.arguments.empty())
        return withEach(runtime, call.arguments, [&](Value object) {
            SendObjectMessage(runtime, object, objectMessage::transform, call.handler.code);
        });
    return Value::boolean(isSelected(runtime) &&
                          sendToSelection(runtime, command::transformAll, call.handler.code));
}

Value alignSelection(Runtime &runtime, const DefaultCall &call) {
    return Value::boolean(isSelected(runtime) && sendToSelection(runtime, command::align, call.handler.code));
}

Value duplicateSelection(Runtime &runtime, const DefaultCall &call) {
    constexpr int beside = 144;
    // The command works on the selection, so an argument is selected first. Without one, a text
    // being edited stops the command before any object is copied.
    if (!call.arguments.empty())
        setSelection(runtime, call.arguments[0]);
    else if (editedText(runtime).object)
        return Value::boolean(false);
    if (runtime.call.error || !isSelected(runtime) || !sendToSelection(runtime, command::duplicate, beside))
        return Value::boolean(false);
    // The message goes out after the copying has succeeded, and an error that a handler leaves
    // then turns the result to false.
    tellSelection(runtime, message::Make);
    return outcome(runtime);
}

Value selectAllObjects(Runtime &runtime, const DefaultCall &) {
    const TextSelection text = editedText(runtime);
    Shell &shell = runtime.shell;
    if (!text.object) { // a view of the background goes to its page
        shell.setWindowProperty(runtime, shell.currentViewer(), property::onbackground,
                                Value::boolean(false));
        // Leaving the background can fail, and then nothing may be selected in the wrong layer.
        return Value::boolean(!runtime.call.error && sendToSelection(runtime, command::selectAll));
    }
    constexpr uint16_t toTheEnd = UINT16_MAX;
    return Value::boolean(shell.selectText(runtime, {text.object, 0, toTheEnd}));
}

// The commands that follow mean the page, so no text keeps the focus.
Value selectShownPage(Runtime &runtime, const DefaultCall &) {
    Shell &shell = runtime.shell;
    if (runtime.call.editsBackground) return Value::boolean(false);
    if (shell.setWindowProperty(runtime, shell.currentViewer(), property::focus, engine::nullValue) == false)
        return Value::boolean(false);
    return Value::boolean(sendToSelection(runtime, command::selectPage));
}

Value toggleDrawingFlag(Runtime &runtime, const DefaultCall &call) {
    const Value selected = getSelection(runtime);
    const uint16_t number = call.handler.code;
    // A selected page counts as no selection here, so the switch for new objects is flipped
    // instead.
    if (!selected.isNull() && !CDBSAMEVALUEP(objectBehind(runtime, STACKELEMENT(runtime.call, selected, 0)),
                                             runtime.call.page, engine::Sameness::object)) {
        // The first selected object decides for the whole selection: with true, false, false the
        // new value is !true, and all three become false. If it can't be read, nothing is set.
        const auto before = GetObjectProp(runtime, STACKELEMENT(runtime.call, selected, 0), number);
        if (before) CDBSETSELECTPROP(runtime.call, runtime.call.client, number, !*before);
        return outcome(runtime);
    }
    ProgramSwitches &switches = runtime.switches;
    // A reference, so that the flip below changes the switch itself. A number that is neither of
    // the two named here ends at the system colours.
    bool &on = number == property::drawdirect    ? switches.drawsDirect
               : number == property::transparent ? switches.drawsTransparent
                                                 : switches.usesSystemColors;
    on = !on;
    return Value::boolean(true);
}

// ---- Groups ----

Value groupSelection(Runtime &runtime, const DefaultCall &call) {
    const Value selected = getSelection(runtime);
    if (selected.isNull() || STACKGETSIZE(runtime.call, selected) < 2) return ungroupSelection(runtime, call);
    if (sendToSelection(runtime, command::group)) tellSelection(runtime, message::Make);
    return outcome(runtime);
}

Value ungroupSelection(Runtime &runtime, const DefaultCall &call) {
    CallRecord &record = runtime.call;
    if (!call.arguments.empty()) setSelection(runtime, call.arguments[0]);
    if (record.error) return Value::boolean(false);
    const Value selected = getSelection(runtime);
    // The order of the tests matters: a null selection has no size to ask for, and the first
    // element is looked at when it is the sole one.
    const bool isGroup =
        !selected.isNull() && STACKGETSIZE(record, selected) == 1 &&
        objectBehind(runtime, STACKELEMENT(record, selected, 0)).referenceClass() == data::objectClass::Group;
    if (!isGroup) {
        CDBSETPLERR(record, engine::status::groupOperationImpossible);
        return Value::boolean(false);
    }
    constexpr uint16_t losesScript = 4013;
    const Value group = objectBehind(runtime, STACKELEMENT(record, selected, 0));
    // Just the menu asks, and just for a group with a script. The selection is compared again
    // after the answer, because scripts may have changed it while the question was open.
    if (call.isFromMenu && HasScript(runtime, group) &&
        !(runtime.shell.mayGoOn(losesScript) && isStillSelected(runtime, selected)))
        return Value::boolean(false);
    const std::vector<Reference> leaving = tellLeaving(runtime);
    // A record of its own takes the status when a handler has removed the group meanwhile. That
    // ends the command quietly, without a script error for the caller.
    CallRecord own;
    if (!leaving.empty()) CDBQUERYVALUE(own, leaving.front());
    if (leaving.empty() || own.status) return outcome(runtime);
    const Reference layer(CDBLAYEROFVALUE(own, leaving.front()));
    // If the layer of the group is still the current one, the group is selected again, since its
    // handler may have selected something else. Otherwise the selection can't reach it, and its
    // layer is told the id directly.
    if (CDBSAMEVALUEP(layer, runtime.machine->currentObject(), engine::Sameness::object)) {
        setSelection(runtime, VALUEFROMCDBVALUE(record, leaving.front()));
        if (!record.error) sendToSelection(runtime, command::ungroup);
    } else { // the handler of the group has turned the page
        const engine::UndoGroup together(record.client);
        SendObjectMessage(runtime, layer, objectMessage::ungroup, CDBQUERYVALUE(own, leaving.front()).id);
    }
    return outcome(runtime);
}

Value undoLast(Runtime &runtime, const DefaultCall &) {
    CallRecord &call = runtime.call;
    callWithRetry(runtime, call, CallKind::general,
                  [&] { return CDBSENDUNDO(call, call.client, command::undo); });
    if (call.status) CDBSETPLERR(call, call.status);
    return outcome(runtime);
}

} // namespace app
