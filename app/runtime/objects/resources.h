// The few properties that resources of books have.
#pragma once

#include "app/runtime/runtime.h"
#include "engine/resources/resource_types.h"
#include "platform/messages.h"

#include <cstdint>
#include <optional>

namespace app {

// As for objects (object_calls.h): a failure leaves the script error.
std::optional<int64_t> getResourceProperty(Runtime &runtime, engine::Value resource, uint16_t property,
                                           engine::MessageValue into);
bool setResourceProperty(Runtime &runtime, engine::Value resource, uint16_t property,
                         engine::MessageValue value);

} // namespace app
