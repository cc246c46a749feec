// `break to system`, and the container `command`, which only the command window would have.
#include "app/runtime/builtin.h"

namespace app {
namespace {

void exitToSystem(Runtime &runtime) {
    runtime.errors.leavesAll = runtime.errors.breaksToSystem = true;
    engine::setSilentError(runtime.call);
}

engine::Value getCommand() {
    return engine::nullValue;
}
void setCommand(std::string_view) {}

constexpr Binding list[] = {
    {"exitToSystem", bind<exitToSystem>},
    {"GetCommand", bind<getCommand>},
    {"SetCommand", bind<setCommand>},
};

} // namespace

extern constinit const std::span<const Binding> leavingRoutines = list;

} // namespace app
