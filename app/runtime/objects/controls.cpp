// What scripts ask of controls that come from other makers. A method is a message with a list: its number,
// how many arguments follow, and these. Objects of the system's own classes know one, the move, and refuse
// the others.
#include "app/runtime/builtin.h"
#include "app/runtime/objects/object_calls.h"
#include "data/object-messages.h"
#include "data/properties.h"
#include "engine/extensions/vbx.h"
#include "engine/status.h"
#include "engine/values/conversion.h"

namespace app {
namespace {

using engine::Value;
using std::string_view;
namespace property = data::property;
namespace objectMessage = data::objectMessage;

// Recorded when a control answers a method with a general failure, and when it has no property of
// the name that a script gave.
constexpr uint16_t notForControl = 246;

// Packs a method into one list and sends that. Reading element 3 of property 9 through method 14
// sends 14, 2, 9, 3. The count must match what follows, so it is taken from the arguments
// themselves.
int64_t callMethod(Runtime &runtime, Value control, int method, const std::vector<Value> &arguments) {
    std::vector<Value> all{Value::integer(method), Value::integer(static_cast<int>(arguments.size()))};
    all.insert(all.end(), arguments.begin(), arguments.end());
    const Value list = ValuesToList(runtime.call, all);
    const auto answer = SendObjectMessage(runtime, control, objectMessage::callMethod, {}, list.word);
    // The refusal of an object would end the script without a word.
    if (runtime.call.error.number == engine::status::generalFailure) {
        // The general failure gives way to an error that carries the control, while errors with
        // other numbers stay as they were recorded.
        CDBRESETPLERR(runtime.call);
        CDBSETPLERR(runtime.call, notForControl, control);
    }
    // A message without an answer counts as 0, the same as a method that answers 0. Callers that
    // must tell these apart look at the error.
    return answer.value_or(0);
}

// The template fixes the number and the argument types, so that a command without special needs is
// just a row in the table.
template<int method, class... Arguments>
bool call(Runtime &runtime, Value control, Arguments... arguments) {
    return callMethod(runtime, control, method, {arguments...}) != 0;
}

// The sides go out as four integers: 10,20,110,70 sends 4, 4, 10, 20, 110, 70. A value that is no
// rectangle ends here, before the control hears of it.
bool move(Runtime &runtime, Value control, Value rectangle) {
    constexpr int method = 4;
    const auto rect = engine::VALUEASC<engine::Rect>(runtime.call, engine::valueType::rect, rectangle);
    return rect && callMethod(runtime, control, method,
                              {Value::integer(rect->left), Value::integer(rect->top),
                               Value::integer(rect->right), Value::integer(rect->bottom)}) != 0;
}

// ---- Properties that only their maker knows ----

std::optional<uint16_t> numberOfProperty(Runtime &runtime, Value control, string_view name) {
    // Stands for a name that the control doesn't have. A 0 passes as a number here, which is why
    // failure is told by an empty optional.
    constexpr uint16_t unknown = 0xFFFF;
    const auto number = GetObjectProp(runtime, control, property::propertyByName, &name);
    if (!number) return std::nullopt;
    if (*number != unknown) return static_cast<uint16_t>(*number);
    CDBSETPLERR(runtime.call, notForControl, name);
    return std::nullopt;
}

// Asks in two steps, since the second message takes a number and not a name. The 0 it gives on
// failure may also be a real answer.
template<uint16_t question>
int64_t ask(Runtime &runtime, Value control, string_view name) {
    const auto number = numberOfProperty(runtime, control, name);
    return number ? GetObjectProp(runtime, control, question, *number).value_or(0) : 0;
}
template<uint16_t question>
Value askForValue(Runtime &runtime, Value control, string_view name) {
    const int64_t answer = ask<question>(runtime, control, name);
    // The recorded error, not the 0, decides between null and the word that was answered.
    return runtime.call.error ? engine::nullValue : Value(static_cast<uint32_t>(answer));
}
uint16_t propertyInfo(Runtime &runtime, Value control, string_view name) {
    return static_cast<uint16_t>(ask<property::customInfo>(runtime, control, name));
}

bool showDialog(Runtime &runtime, Value control, string_view name) {
    const auto number = numberOfProperty(runtime, control, name);
    return number && SendObjectMessage(runtime, control, objectMessage::customDialog, *number).value_or(0);
}

Value getElement(Runtime &runtime, Value control, string_view name, Value index) {
    constexpr int method = 14;
    const auto number = numberOfProperty(runtime, control, name);
    if (!number) return engine::nullValue;
    const int64_t answer = callMethod(runtime, control, method, {Value::integer(*number), index});
    return runtime.call.error ? engine::nullValue : Value(static_cast<uint32_t>(answer));
}
bool setElement(Runtime &runtime, Value control, string_view name, Value index, Value value) {
    constexpr int method = 15;
    const auto number = numberOfProperty(runtime, control, name);
    return number && callMethod(runtime, control, method, {Value::integer(*number), index, value}) != 0;
}

// Pictures for controls come from the library that runs them.
int32_t loadPicture(Runtime &runtime, string_view file) {
    // The library reports into a record of its own, and a status there becomes an error of the
    // script's call.
    engine::CallRecord own;
    const int32_t picture = engine::VBXLOADPICTURE(own, file);
    if (own.status) CDBSETPLERR(runtime.call, own.status);
    return picture;
}

constexpr Binding list[] = {
    {"vbxAddItem", bind<call<1, Value, Value>>},
    {"vbxRemoveItem", bind<call<2, Value>>},
    {"vbxRefresh", bind<call<3>>},
    {"vbxMove", bind<move>},
    {"vbxDrag", bind<call<5, Value>>},
    {"vbxLinkSend", bind<call<6>>},
    {"vbxZOrder", bind<call<7, Value>>},
    {"vbxClear", bind<call<10>>},
    {"vbxSetParameterValue", bind<call<16, Value, Value>>},
    {"vbxLinkExecute", bind<call<0x8001, Value>>},
    {"vbxLinkPoke", bind<call<0x8002>>},
    {"vbxLinkRequest", bind<call<0x8003>>},
    {"vbxSetFocus", bind<call<0x8004>>},
    {"vbxLoadPicture", bind<loadPicture>},
    {"vbxGetPropertyArray", bind<getElement>},
    {"vbxSetPropertyArray", bind<setElement>},
    {"vbxGetCustomPropertyString", bind<askForValue<property::customString>>},
    {"GetCustomPropertyInfo", bind<propertyInfo>},
    {"GetCustomListProperty", bind<askForValue<property::customList>>},
    {"ShowCustomPropertyDialog", bind<showDialog>},
};

} // namespace

// Without extern the constant would stay private to this file, and constinit has the table ready
// before any initialization at run time.
extern constinit const std::span<const Binding> controlRoutines = list;

} // namespace app
