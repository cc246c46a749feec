// Properties that authors have invented: values that an object keeps under any name. A name may bring
// arguments, which then belong to it: `score(2,"north")` is kept as the property "score(2,north)".
#include "app/runtime/builtin.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/extension_properties.h"
#include "app/runtime/objects/object_calls.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"

namespace app {
namespace {

using engine::Value;
using std::string_view;
using Arguments = std::span<const Value>;

// Palettes and bars are no objects of a book.
bool requireBookObject(Runtime &runtime, Value object) {
    constexpr uint16_t noUserProperties = 8247;
    if (isScreenElement(object)) CDBSETPLERR(runtime.call, noUserProperties, object);
    return !runtime.call.error;
}

// The name under which an object keeps it, put together in `room` where there are arguments. An argument
// without a text leaves its error.
string_view keptName(Runtime &runtime, string_view name, Arguments arguments, std::string &room) {
    if (arguments.empty()) return name;
    room = name;
    for (const Value &argument : arguments) {
        const Value text = VALUEAS(runtime.call, engine::valueType::string, argument);
        if (!text) return {};
        room.append(&argument == &arguments.front() ? "(" : ",").append(textOf(runtime.call, text));
    }
    return room += ')';
}

// One that the class of an extension knows, and which element of it is meant. An argument that is no number
// leaves its error.
struct KnownProperty {
    engine::PropertyDescription description;
    int index;
};
std::optional<KnownProperty> knownProperty(Runtime &runtime, Value object, string_view name,
                                           Arguments arguments) {
    const auto known = arguments.size() < 2 ? extensionProperty(runtime, object, name) : std::nullopt;
    if (!known) return std::nullopt;
    if (arguments.empty()) return KnownProperty{*known, 0};
    const auto index =
        engine::VALUEASC<int16_t>(runtime.call, engine::constraintType::int_, arguments.front());
    return index ? std::optional(KnownProperty{*known, *index}) : std::nullopt;
}

Value get(Runtime &runtime, Value object, string_view name, Arguments arguments) {
    if (!requireBookObject(runtime, object)) return engine::nullValue;
    if (const auto known = knownProperty(runtime, object, name, arguments))
        return getExtensionProperty(runtime, object, known->description, known->index);
    std::string room;
    const string_view kept = keptName(runtime, name, arguments, room);
    if (runtime.call.error) return engine::nullValue;
    const auto value = GetObjectProp(runtime, object, data::property::userProperty, &kept);
    return value ? Value(static_cast<uint32_t>(*value)) : engine::nullValue;
}

// Each object of a list may take the new value by a handler of its own.
void set(Runtime &runtime, Value objects, string_view name, Value value, Arguments arguments) {
    if (!objects || !requireBookObject(runtime, objects)) return;
    if (engine::isList(objects)) {
        const std::string kept(name);
        std::vector<Value> given{value};
        given.insert(given.end(), arguments.begin(), arguments.end());
        return forEachObject(runtime, objects, [&](Value object) {
            runtime.machine->send({.kind = MessageKind::set, .name = kept, .receiver = object}, given);
        });
    }
    if (const auto known = knownProperty(runtime, objects, name, arguments))
        return setExtensionProperty(runtime, objects, known->description, value, known->index);
    std::string room;
    const string_view kept = keptName(runtime, name, arguments, room);
    if (!runtime.call.error) SetObjectProp(runtime, objects, data::property::userProperty, &kept, value.word);
}

Value getProperty(Runtime &runtime, string_view name, Value object) {
    return get(runtime, object, name, {});
}
void setProperty(Runtime &runtime, Value value, string_view name, Value objects) {
    set(runtime, objects, name, value, {});
}
Value getWithArguments(Runtime &runtime, Value object, string_view name, uint16_t, Span<Value> arguments) {
    return get(runtime, object, name, arguments.all());
}
void setWithArguments(Runtime &runtime, Value objects, string_view name, Value value, uint16_t,
                      Span<Value> arguments) {
    set(runtime, objects, name, value, arguments.all());
}

constexpr Binding list[] = {
    {"GetPropertyByName", bind<getProperty>},
    {"SetPropertyByName", bind<setProperty>},
    {"GetPropertyByNameWithArgs", bind<getWithArguments>},
    {"SetPropertyByNameWithArgs", bind<setWithArguments>},
};

} // namespace

extern constinit const std::span<const Binding> userPropertyRoutines = list;

} // namespace app
