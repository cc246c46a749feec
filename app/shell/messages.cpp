#include "app/shell/messages.h"

#include "app/runtime/machine/machine.h"
#include "app/runtime/script_errors.h"
#include "data/lookup.h"
#include "engine/values/strings.h"

namespace app {

using engine::Value;

bool tell(Program &program, Viewer &viewer, uint16_t message, Value receiver,
          std::span<const Value> arguments) {
    Runtime &runtime = program.runtime;
    if (!receiver.isEngineReference()) return true;
    const engine::Reference kept(engine::CDBREFVALUE(receiver)); // a handler may go elsewhere
    const CurrentViewer current(program.viewers, viewer);
    runtime.machine->send({.kind = MessageKind::send, .number = message, .receiver = kept}, arguments);
    const ScriptErrors::RunEnd end = runtime.errors.lastRun;
    const bool ends = runtime.call.error.kind == engine::ScriptError::Kind::silent;
    if (runtime.call.error) ReportPendingScriptError(runtime);
    runtime.errors.lastRun = end;
    return !ends;
}

void sendCommand(Program &program, Viewer &viewer, uint16_t command) {
    constexpr uint16_t last = 512; // behind it come the items of menus themselves
    const data::Symbol *const symbol =
        command <= last ? data::findSymbol(data::SymbolTable::messages, command) : nullptr;
    if (!symbol || command == message::DoHelp) return; // no menu offers help
    engine::CallRecord &call = program.runtime.call;
    const Value arguments[] = {VALUENEWSTRING(call, ""), VALUENEWSTRING(call, symbol->name)};
    tell(program, viewer, message::MenuItemSelected, viewer.object, arguments);
}

} // namespace app
