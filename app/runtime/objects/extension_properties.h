// Properties that only the library of an extension knows: scripts reach them by name.
#pragma once

#include "app/runtime/runtime.h"
#include "engine/classes/property_descriptions.h"

#include <optional>
#include <string_view>

namespace app {

// Nothing for objects of the system's own classes, and for names that their library doesn't know.
std::optional<engine::PropertyDescription> extensionProperty(Runtime &runtime, engine::Value object,
                                                             std::string_view name);
// The index is the number in `level(2) of gauge "boiler"`; the class gets it as its second argument.
engine::Value getExtensionProperty(Runtime &runtime, engine::Value object,
                                   const engine::PropertyDescription &property, int index = 0);
void setExtensionProperty(Runtime &runtime, engine::Value object, const engine::PropertyDescription &property,
                          engine::Value value, int index = 0);

} // namespace app
