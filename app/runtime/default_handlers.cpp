#include "app/runtime/default_handlers.h"

#include "data/default-handlers.h"
#include "data/lookup.h"

namespace app {

engine::Value runDefaultHandler(Runtime &runtime, uint16_t message, std::span<const engine::Value>) {
    const data::DefaultHandler *const handler =
        data::find(data::defaultHandlers, &data::DefaultHandler::number, message);
    constexpr uint16_t unsupported = 8274;
    if (!handler || handler->kind == data::DefaultKind::runs)
        engine::CDBSETPLERR(runtime.call, unsupported);
    else if (handler->error)
        engine::CDBSETPLERR(runtime.call, handler->error);
    return engine::nullValue;
}

} // namespace app
