#include "app/runtime/shell.h"

#include "app/runtime/runtime.h"

namespace app {

bool Shell::notAvailable(Runtime &runtime) {
    constexpr uint16_t notInThisVersion = 8021;
    engine::CDBSETPLERR(runtime.call, notInThisVersion);
    return false;
}

} // namespace app
