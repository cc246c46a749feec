/*
 * Carries out the built-in behaviour of standard messages that no script handler has taken.
 * runDefaultHandler() finds the table entry for a message number, and the entry either ends the
 * matter, perhaps with an error, or names a routine. That routine is looked up among the commands
 * of the features first and then in the table here, and it receives the receiver and arguments in
 * a DefaultCall. Some routines lead back into the machine: a chosen menu item is sent on as a
 * message of its own and can return here as a default.
 */
#include "app/runtime/messages/default_handlers.h"

#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/editing_commands.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/objects/object_commands.h"
#include "app/runtime/shell.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "engine/editing/selection.h"
#include "engine/values/conversion.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/input.h"

#include <optional>

namespace app {

using data::DefaultHandler;
using data::DefaultRoutine;
using engine::nullValue;
using engine::Value;

namespace {

// A command of a menu: its text, and the message that it stands for. That goes to the page with the text.
Value menuItemSelected(Runtime &runtime, const DefaultCall &call) {
    // The text of the item is the second argument, so with fewer than two there is nothing to
    // send.
    if (call.arguments.size() < 2) return nullValue;
    const Value given = VALUEAS(runtime.call, engine::valueType::string, call.arguments[1]);
    if (!given) return nullValue;
    // An own copy, because the message only holds a view of the name and scripts may run before
    // send() returns.
    const std::string name(textOf(runtime.call, given));
    const data::Symbol *const symbol = data::findSymbol(data::SymbolTable::messages, name);
    // An unknown text goes out with number 0 and is then handled by its name alone. Only the first
    // argument travels on. The menu origin matters if no script answers, since it comes back to
    // runDefaultHandler() as isFromMenu.
    return runtime.machine->send(
        {.number = symbol ? runtime.shell.commandForState(symbol->number) : uint16_t{0},
         .name = name,
         .receiver = runtime.machine->currentObject(),
         .origin = Origin::menu},
        call.arguments.first(1));
}

// What a script has not decided about an object that is dragged, the object itself says.
Value answerDragProperty(Runtime &runtime, const DefaultCall &call) {
    // The table entry supplies the property to read in its code, so one routine serves several
    // messages. A property that can't be read counts as false.
    return Value::boolean(GetObjectProp(runtime, call.receiver, call.handler.code).value_or(0) != 0);
}

// With what is first among the things that its program can do. The user learns why it can't be done.
Value openOleObject(Runtime &runtime, const DefaultCall &call) {
    const std::string_view primary;
    // With a record of its own, a failure here does not become a script error in runtime.call; it
    // is only told to the user. Receivers of another class are passed over.
    engine::CallRecord own;
    if (call.receiver.isEngineReference() && call.receiver.referenceClass() == engine::objectClass::OLE)
        CDBSETVALUEEX(own, runtime.call.client, call.receiver, data::property::action, &primary);
    if (own.status) runtime.shell.tellFailure(own.status, false);
    return nullValue;
}

// The pages on a background get the size of what the window shows.
Value sizeToViewer(Runtime &runtime, const DefaultCall &) {
    engine::CallRecord &call = runtime.call;
    const auto shown =
        runtime.shell.windowProperty(runtime, runtime.shell.currentViewer(), data::property::clientsize);
    const auto size =
        shown ? engine::VALUEASC<engine::Point>(call, engine::valueType::point, *shown) : std::nullopt;
    // False if the window gave no size, if that size is no point, or if the background refuses it.
    // The && keeps size from being read when it is empty.
    return Value::boolean(size &&
                          SetObjectProp(runtime, call.background, data::property::size, size->x, size->y));
}

// And the other way round.
Value sizeToPage(Runtime &runtime, const DefaultCall &) {
    engine::CallRecord &call = runtime.call;
    const auto size = GetObjectProp(runtime, call.page, data::property::size);
    if (!size) return Value::boolean(false);
    const engine::MessageValue page(*size);
    // Both halves of the property are taken as signed 16-bit numbers, so 65535 would become -1.
    const engine::Point shown{static_cast<int16_t>(page.lo()), static_cast<int16_t>(page.hi())};
    return Value::boolean(runtime.shell.setWindowProperty(runtime, runtime.shell.currentViewer(),
                                                          data::property::clientsize,
                                                          VALUENEWPOINT(call, shown)) == true);
}

// Pairs a routine of the data table with the function that does it. The first match wins, and a
// feature that offers the same routine comes before this table.
constexpr Command commands[] = {
    {DefaultRoutine::MenuItemSelected, menuItemSelected},
    {DefaultRoutine::ReorderObjects, reorderObjects},
    {DefaultRoutine::TransformObjects, transformObjects},
    {DefaultRoutine::AlignSelection, alignSelection},
    {DefaultRoutine::DuplicateSelection, duplicateSelection},
    {DefaultRoutine::SelectAll, selectAllObjects},
    {DefaultRoutine::SelectPage, selectShownPage},
    {DefaultRoutine::ToggleSelectionFlag, toggleDrawingFlag},
    {DefaultRoutine::ToggleDrawCentered,
     [](Runtime &runtime, const DefaultCall &) {
         bool &on = runtime.switches.drawsFromCenter;
         on = !on;
         // Says that the command was done, not whether the switch is now on.
         return Value::boolean(true);
     }},
    {DefaultRoutine::EditSelection, editSelection},
    {DefaultRoutine::SetTextStyle, setTextStyle},
    {DefaultRoutine::ClearTextStyle, clearTextStyle},
    {DefaultRoutine::GroupSelection, groupSelection},
    {DefaultRoutine::UngroupSelection, ungroupSelection},
    {DefaultRoutine::UndoRedo, undoLast},
    {DefaultRoutine::SizeToViewer, sizeToViewer},
    {DefaultRoutine::SizeToPage, sizeToPage},
    {DefaultRoutine::AnswerDragProperty, answerDragProperty},
    {DefaultRoutine::OpenOleObject, openOleObject},
    {DefaultRoutine::SendMail, // there is no mail service
     [](Runtime &runtime, const DefaultCall &) {
         constexpr uint16_t noMailService = 189;
         return engine::CDBSETPLERR(runtime.call, noMailService), nullValue;
     }},
    {DefaultRoutine::Beep,
     [](Runtime &, const DefaultCall &) {
         platform::MessageBeep();
         return Value::integer(1);
     }},
};

} // namespace

Value runDefaultHandler(Runtime &runtime, uint16_t message, Value receiver, std::span<const Value> arguments,
                        bool isFromMenu) {
    const DefaultHandler *const handler = data::find(data::defaultHandlers, &DefaultHandler::number, message);
    // Entries of another kind have no routine to run. An error number of 0 means that the message
    // is quietly ignored.
    if (handler && handler->kind != data::DefaultKind::runs) {
        if (handler->error) engine::CDBSETPLERR(runtime.call, handler->error);
        return nullValue;
    }
    const auto isAsked = [&](const Command &command) {
        // Without a table entry nothing matches, so the search ends at the error below and the
        // entry is never dereferenced as null.
        return handler && command.routine == handler->routine;
    };
    const Command *command = findInFeatures(runtime.features, &Feature::commands, isAsked);
    if (!command) command = std::ranges::find_if(commands, isAsked);
    // The text of the item counts only where several items have the same message.
    if (isFromMenu && !(handler && handler->routine == DefaultRoutine::OleAction)) arguments = {};
    // A command from a feature lies outside this table and so also differs from its end. Only a
    // failed search in both places gives the end.
    if (command != std::end(commands))
        return command->run(runtime, {*handler, receiver, arguments, isFromMenu});
    engine::CDBSETPLERR(runtime.call, errorNumber::notInRuntimeVersion);
    return nullValue;
}

} // namespace app
