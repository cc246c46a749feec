/*
 * Creates script variables on first use and finds them again by their lower-cased name. The deque
 * owns the entries and the map points into it, so find fills both and clear empties both. Marking
 * and listing walk the deque alone.
 */
#include "app/runtime/system_variables.h"

#include "app/runtime/runtime.h"
#include "engine/values/lists.h"
#include "engine/values/operations.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <algorithm>
#include <vector>

namespace app {

using engine::Value;

SystemVariable *SystemVariables::find(Runtime &runtime, std::string_view name, uint8_t initial) {
    // For a new name this puts a null pointer into the map, and `known` stays bound to that slot
    // until it is filled below.
    SystemVariable *&known = byName_[platform::AnsiLower(name)];
    if (known) return known;
    const engine::InFrame global(runtime.call, 0);
    Value value = engine::nullValue;
    switch (initial) {
    case 1: value = Value::integer(0); break;
    case 2: value = Value::boolean(false); break;
    case 3: value = VALUENEWPOINT(runtime.call, {}); break;
    }
    // A deque doesn't move its elements when it grows at the end, so earlier pointers in the map
    // stay good.
    known = &variables_.emplace_back(SystemVariable{std::string(name), value});
    return known;
}

void SystemVariables::clear() {
    byName_.clear();
    variables_.clear();
    ++generation_;
}

void SystemVariables::mark(engine::ScriptHeap &heap) const {
    for (const SystemVariable &variable : variables_) VALUEMARK(heap, 0, variable.value);
}

Value SystemVariables::list(Runtime &runtime) const {
    std::vector<std::string_view> names;
    for (const SystemVariable &variable : variables_)
        if (!variable.value.isNull()) names.push_back(variable.name);
    // Nothing to list gives null, not an empty list.
    if (names.empty()) return engine::nullValue;
    std::ranges::sort(names,
                      [](std::string_view a, std::string_view b) { return platform::lstrcmpi(a, b) < 0; });
    const Value list = VALUENEWSTACK(runtime.call);
    for (const std::string_view name : names)
        if (!list || !appendBelow(runtime.call, list, VALUENEWSTRING(runtime.call, name)))
            return engine::nullValue;
    return list;
}

} // namespace app
