/*
 * Carries out a standard message by its number: the matching row of data::defaultHandlers says
 * whether anything runs, and `routines` pairs the routine named there with a function. These
 * functions pass the work to runtime.shell, to the machine or to the platform and turn the outcome
 * into a script value. The row goes along with the arguments, because its code can tell messages
 * apart that share one function. What cannot be carried out leaves a script error in runtime.call
 * beside a null answer.
 */
#include "app/runtime/default_handlers.h"

#include "app/runtime/machine.h"
#include "app/runtime/shell.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/input.h"

#include <optional>

namespace app {

using data::DefaultHandler;
using data::DefaultRoutine;
using engine::nullValue;
using engine::Value;

namespace {

using Arguments = std::span<const Value>;

// A missing argument counts as false, and so does one whose conversion gives anything but true.
bool isTrue(Runtime &runtime, Arguments arguments, size_t index) {
    return index < arguments.size() &&
           VALUEAS(runtime.call, engine::keywordType::bool_, arguments[index]) == Value::boolean(true);
}

Value handleKey(Runtime &runtime, const DefaultHandler &handler, Arguments arguments) {
    constexpr uint16_t keyChar = 8;
    // Without a first argument that converts to an int there is no key to report, so the shell is
    // not asked and the answer is null. Shift and Ctrl come second and third and may be left out.
    const auto code =
        arguments.empty()
            ? std::nullopt
            : engine::VALUEASC<int16_t>(runtime.call, engine::constraintType::int_, arguments[0]);
    if (!code) return nullValue;
    return Value::boolean(runtime.shell.handleKey(runtime, {.code = *code,
                                                            .isCharacter = handler.code == keyChar,
                                                            .shift = isTrue(runtime, arguments, 1),
                                                            .control = isTrue(runtime, arguments, 2)}));
}

// A command of a menu: its text, and the message that it stands for. That goes to the page with the text.
Value menuItemSelected(Runtime &runtime, const DefaultHandler &, Arguments arguments) {
    if (arguments.size() < 2) return nullValue;
    const Value name = VALUEAS(runtime.call, engine::valueType::string, arguments[1]);
    if (!name) return nullValue;
    const std::string message(textOf(runtime.call, name));
    // Only the first argument, the text, is passed on; the second was the name. The name was
    // copied into a string of its own, so it stays valid whatever happens in the script heap
    // during the send.
    return runtime.machine->send({.name = message, .receiver = runtime.machine->currentObject()},
                                 arguments.first(1));
}

using Run = Value (*)(Runtime &, const DefaultHandler &, Arguments);
// The shell call is a template argument, so each lambda yields a plain function that fits the
// pointer type Run.
template<auto call>
Value ask(Runtime &runtime, const DefaultHandler &, Arguments) {
    return Value::boolean(call(runtime.shell, runtime));
}

struct Routine {
    DefaultRoutine routine;
    Run run;
};
// Searched by routine, so the order is free. A routine without a row here ends in the error for
// unsupported messages.
constexpr Routine routines[] = {
    {DefaultRoutine::HandleKey, handleKey},
    {DefaultRoutine::MenuItemSelected, menuItemSelected},
    {DefaultRoutine::GoToPage,
     [](Runtime &runtime, const DefaultHandler &handler, Arguments) {
         return Value::boolean(runtime.shell.goToPage(runtime, handler.code));
     }},
    {DefaultRoutine::GoBack, ask<[](Shell &shell, Runtime &runtime) { return shell.goBack(runtime); }>},
    {DefaultRoutine::NewPage, ask<[](Shell &shell, Runtime &runtime) { return shell.newPage(runtime); }>},
    {DefaultRoutine::NewBook, ask<[](Shell &shell, Runtime &runtime) { return shell.newBook(runtime); }>},
    {DefaultRoutine::OpenBook, ask<[](Shell &shell, Runtime &runtime) { return shell.openBook(runtime); }>},
    {DefaultRoutine::SaveBook, ask<[](Shell &shell, Runtime &runtime) { return shell.saveBook(runtime); }>},
    {DefaultRoutine::SaveBookAs,
     ask<[](Shell &shell, Runtime &runtime) { return shell.saveBookAs(runtime); }>},
    {DefaultRoutine::RequestExit,
     ask<[](Shell &shell, Runtime &runtime) { return shell.requestExit(runtime); }>},
    {DefaultRoutine::Beep,
     [](Runtime &, const DefaultHandler &, Arguments) {
         platform::MessageBeep();
         return Value::integer(1);
     }},
};

} // namespace

Value runDefaultHandler(Runtime &runtime, uint16_t message, std::span<const Value> arguments) {
    const DefaultHandler *const handler = data::find(data::defaultHandlers, &DefaultHandler::number, message);
    constexpr uint16_t unsupported = 8274;
    if (handler && handler->kind != data::DefaultKind::runs) {
        // An error of 0 in the row means that the message is ignored silently.
        if (handler->error) engine::CDBSETPLERR(runtime.call, handler->error);
        return nullValue;
    }
    // An unknown message is given the end of the table as well, so below the end check `handler`
    // is not null.
    const auto *const routine =
        handler ? std::ranges::find(routines, handler->routine, &Routine::routine) : std::end(routines);
    if (routine != std::end(routines)) return routine->run(runtime, *handler, arguments);
    engine::CDBSETPLERR(runtime.call, unsupported);
    return nullValue;
}

} // namespace app
