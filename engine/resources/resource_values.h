// Resources as scripts hold them: values of the type resourceRef. Their texts are those of other references
// (engine/clients/object_texts.h).
//
// Like all calls on values these record a script error when they fail.
#pragma once

#include "engine/call_record.h"
#include "engine/resources/resource_types.h"

#include <cstdint>
#include <string_view>

namespace engine {

Value resourceValue(CallRecord &call, ResourceReference resource);
// None for any other value.
ResourceReference resourceBehind(const CallRecord &call, Value value);

// One that is looked for in a book, which is a reference of the engine or a value of a script.
Value VALUENEWRESOURCE(CallRecord &call, Value book, uint16_t type, uint32_t id);
Value VALUENEWRESOURCE(CallRecord &call, Value book, uint16_t type, std::string_view name);

std::string_view resourceTypeName(uint16_t type); // "bitmap"

} // namespace engine
