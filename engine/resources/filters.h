// The engine's way to the filters, which lie in libraries that the setting "filters" names.
#pragma once

#include "engine/call_record.h"
#include "engine/resources/filter.h"

namespace engine {

// Null, with status 135, when no library knows the type.
const FilterDescriptor *filterFor(CallRecord &call, uint16_t type);
// The filter's answer. Its outcome becomes a status.
int64_t askFilter(CallRecord &call, FilterRequest &request);
// The engine goes.
void unloadFilters();

} // namespace engine
