/*
 * Supplies the base shell's dialog call, which uses the module and owner window a derived shell
 * provides, and the shared refusal for whatever it lacks.
 */
#include "app/runtime/shell.h"

#include "app/runtime/error_numbers.h"
#include "app/runtime/runtime.h"

namespace app {

int64_t Shell::runDialog(const platform::DialogTemplate &dialog, platform::DialogProcedure procedure,
                         platform::LParam value) {
    return DialogBoxParam(module(), dialog, dialogOwner(), procedure, value);
}

bool Shell::notAvailable(Runtime &runtime) {
    engine::CDBSETPLERR(runtime.call, errorNumber::notInRuntimeVersion);
    return false;
}

} // namespace app
