// What the system knows of objects beyond their properties: which ones an object has, of what kind, and what
// lies on pages and in groups.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/objects/list_words.h"
#include "app/runtime/objects/object_calls.h"
#include "data/properties.h"
#include "engine/objects/object_list.h"
#include "engine/values/strings.h"

namespace app {
namespace {

using engine::CallRecord;
using engine::Value;
using std::string_view;
namespace property = data::property;

// Null when the value doesn't lead to a single object or the object doesn't answer. The number
// that comes back is the word of a finished value and is wrapped, not converted.
Value propertyList(Runtime &runtime, Value object) {
    const Value sole = soleObject(runtime, object);
    const auto names = sole ? GetObjectProp(runtime, sole, property::propertyList) : std::nullopt;
    return names ? Value(static_cast<uint32_t>(*names)) : engine::nullValue;
}

template<uint16_t question>
Value describeProperty(Runtime &runtime, Value object, Value name) {
    // A name that is no text leaves no object to ask, and so the answer is null without a question
    // being sent.
    const Value sole = name.isText() ? soleObject(runtime, object) : engine::noValue;
    const string_view text = textOf(runtime.call, name);
    const auto answer = sole ? GetObjectProp(runtime, sole, question, &text) : std::nullopt;
    return answer ? Value(static_cast<uint32_t>(*answer)) : engine::nullValue;
}

// By class id; empty for all. Nothing, with the error recorded, when a word names no class.
std::optional<std::vector<bool>> classesFrom(Runtime &runtime, Value holder, string_view names) {
    CallRecord &call = runtime.call;
    const engine::Reference book(CDBBOOKOFVALUE(call, objectBehind(runtime, holder)));
    std::vector<bool> classes;
    ListWords words(names);
    // The comma decides whether there is another round, so a comma at the end brings one more with
    // an empty name. Empty text brings none.
    for (bool goesOn = !words.rest().empty(); goesOn; goesOn = words.hadComma()) {
        // The rest is kept before next() moves on, because an error shows the text from the
        // failing word onwards.
        const string_view rest = words.rest(), name = words.next();
        const auto found = GetObjectProp(runtime, book, property::classByName, &name);
        // Names must be parted by commas: "Field Button" fails, since something is left although
        // no comma came.
        if (!found || *found < 0 || (!words.hadComma() && !words.rest().empty())) {
            // A comma with nothing behind it shows all.
            if (found) CDBSETPLERR(call, errorNumber::invalidParameter, rest.empty() ? names : rest);
            return std::nullopt;
        }
        const auto classId = static_cast<size_t>(*found);
        // Ids 3 and 5 make six entries, with just these two true.
        if (classId >= classes.size()) classes.resize(classId + 1);
        classes[classId] = true;
    }
    return classes;
}

Value listObjects(Runtime &runtime, Value holder, string_view classNames, bool onlyWithHandlers) {
    const Value sole = soleObject(runtime, holder);
    // An empty optional means failure, an empty vector inside it means that all classes are
    // wanted. The two must not be mixed up.
    auto classes = sole ? classesFrom(runtime, sole, classNames) : std::nullopt;
    if (!classes) return engine::nullValue;
    const engine::ObjectEnumeration wanted{.classes = std::move(*classes),
                                           .onlyWithHandlers = onlyWithHandlers,
                                           .list = engine::VALUENEWSTACK(runtime.call)};
    // What counts is that an answer came, not its number: the objects are in the list that went
    // along.
    return GetObjectProp(runtime, sole, property::memberObjects, &wanted) ? wanted.list : engine::nullValue;
}

constexpr Binding list[] = {
    {"propertyList", bind<propertyList>},
    {"propertyInfo", bind<describeProperty<property::propertyInfo>>},
    {"propertyEnum", bind<describeProperty<property::propertyEnum>>},
    {"propertyEnumString", bind<describeProperty<property::propertyEnumString>>},
    {"propertyEnumInt", bind<describeProperty<property::propertyEnumInt>>},
    {"propertyEnumRange", bind<describeProperty<property::propertyEnumRange>>},
    {"GetObjectList", bind<listObjects>},
};

} // namespace

extern constinit const std::span<const Binding> descriptionRoutines = list;

} // namespace app
