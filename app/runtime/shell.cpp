#include "app/runtime/shell.h"

#include "app/runtime/runtime.h"

namespace app {

int64_t Shell::runDialog(const platform::DialogTemplate &dialog, platform::DialogProcedure procedure,
                         platform::LParam value) {
    return DialogBoxParam(module(), dialog, dialogOwner(), procedure, value);
}

bool Shell::notAvailable(Runtime &runtime) {
    constexpr uint16_t notInThisVersion = 8021;
    engine::CDBSETPLERR(runtime.call, notInThisVersion);
    return false;
}

} // namespace app
