// Properties that authors have invented: values that an object keeps under any name. A name may bring
// arguments, which then belong to it: `score(2,"north")` is kept as the property "score(2,north)".
#include "app/runtime/builtin.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/extension_properties.h"
#include "app/runtime/objects/object_calls.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"

namespace app {
namespace {

using engine::Value;
using std::string_view;

// Palettes and bars are no objects of a book.
bool canKeep(Runtime &runtime, Value object) {
    constexpr uint16_t noUserProperties = 8247;
    if (isScreenElement(object)) CDBSETPLERR(runtime.call, noUserProperties, object);
    return !runtime.call.error;
}

Value getProperty(Runtime &runtime, string_view name, Value object) {
    if (!canKeep(runtime, object)) return engine::nullValue;
    if (const auto known = extensionProperty(runtime, object, name))
        return getExtensionProperty(runtime, object, *known);
    const auto value = GetObjectProp(runtime, object, data::property::userProperty, &name);
    return value ? Value(static_cast<uint32_t>(*value)) : engine::nullValue;
}

// Each object of a list may take the new value by a handler of its own.
void setProperty(Runtime &runtime, Value value, string_view name, Value objects) {
    if (!objects || !canKeep(runtime, objects)) return;
    if (!engine::isList(objects)) {
        if (const auto known = extensionProperty(runtime, objects, name))
            return setExtensionProperty(runtime, objects, *known, value);
        SetObjectProp(runtime, objects, data::property::userProperty, &name, value.word);
        return;
    }
    const std::string kept(name);
    for (uint32_t i = 0; i < STACKGETSIZE(runtime.call, objects) && !runtime.call.error; ++i) {
        const Value object = STACKELEMENT(runtime.call, objects, i);
        runtime.machine->send({.kind = MessageKind::set, .name = kept, .receiver = object}, {&value, 1});
    }
}

// Nothing, with the error recorded, when an argument has no text.
std::optional<std::string> fullName(Runtime &runtime, string_view name, Span<Value> arguments) {
    std::string full(name);
    for (size_t i = 0; i < arguments.size(); ++i) {
        const Value text = VALUEAS(runtime.call, engine::valueType::string, arguments[i]);
        if (!text) return std::nullopt;
        full.append(i ? "," : "(").append(textOf(runtime.call, text));
    }
    return full + ")";
}

Value getWithArguments(Runtime &runtime, Value object, string_view name, uint16_t, Span<Value> arguments) {
    const auto full = fullName(runtime, name, arguments);
    return full ? getProperty(runtime, *full, object) : engine::nullValue;
}
void setWithArguments(Runtime &runtime, Value objects, string_view name, Value value, uint16_t,
                      Span<Value> arguments) {
    if (const auto full = fullName(runtime, name, arguments)) setProperty(runtime, value, *full, objects);
}

constexpr Binding list[] = {
    bind<builtin::GetPropertyByName, getProperty>,
    bind<builtin::SetPropertyByName, setProperty>,
    bind<builtin::GetPropertyByNameWithArgs, getWithArguments>,
    bind<builtin::SetPropertyByNameWithArgs, setWithArguments>,
};

} // namespace

extern constinit const std::span<const Binding> userPropertyRoutines = list;

} // namespace app
