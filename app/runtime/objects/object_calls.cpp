/*
 * Turns what a script names into an engine reference, calls the engine on it and records a refusal
 * as a script error. Property reads, property writes and messages share one path: the reference is
 * found, the engine is called, and the status in the call record decides between an answer and an
 * error. Resource references branch off before that to functions of their own. An empty result
 * tells the caller that there is nothing to work with.
 */
#include "app/runtime/objects/object_calls.h"

#include "app/runtime/engine_calls.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/objects/resources.h"
#include "data/classes.h"
#include "engine/clients/object_texts.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"

namespace app {

using engine::MessageValue;
using engine::Value;

Value objectBehind(Runtime &runtime, Value object) {
    if (object.isObject()) object = referenceOf(runtime.call, object);
    if (object.isEngineReference()) return object;
    // A palette or bar exists but has no engine object behind it, so it gets a different error
    // than a number or a plain text.
    CDBSETPLERR(runtime.call,
                isScreenElement(object) ? errorNumber::notSupported : errorNumber::hasNoProperties, object);
    return engine::noValue;
}

Value soleObject(Runtime &runtime, Value given) {
    engine::CallRecord &call = runtime.call;
    Value object =
        engine::isList(given) && STACKGETSIZE(call, given) == 1 ? STACKELEMENT(call, given, 0) : given;
    if (object.isText()) {
        const engine::TryOnly attempt(call);
        // Text that names no object falls through to the error below, which quotes the value as it
        // was given, a list included, and not its element.
        object = VALUEAS(call, engine::constraintType::propObject, object);
    }
    if (object.isObject()) return object;
    CDBSETPLERR(call, errorNumber::invalidParameter, given);
    return engine::noValue;
}

Value viewerBehind(Runtime &runtime, Value object) {
    constexpr uint16_t viewer = data::objectClass::Viewer;
    engine::CallRecord &call = runtime.call;
    if (object.isText()) {
        const engine::TryOnly attempt(call);
        // A name in the book goes before the general reading of the text, which is tried when no
        // viewer has that name.
        const Value named = VALUENEWGRAPHIC(call, call.book, viewer, textOf(call, object));
        object = named ? named : VALUEAS(call, engine::valueType::graphic, object);
    }
    if (object.isObject()) object = referenceOf(call, object);
    return object.isEngineReference() && object.referenceClass() == viewer ? object : engine::noValue;
}

namespace {

using EngineCall = int64_t (*)(engine::CallRecord &, engine::Client, Value, uint16_t, MessageValue,
                               MessageValue);

std::optional<int64_t> callEngine(Runtime &runtime, CallKind kind, EngineCall function, Value object,
                                  uint16_t number, MessageValue a, MessageValue b) {
    engine::CallRecord &call = runtime.call;
    const Value reference = objectBehind(runtime, object);
    if (!reference) return std::nullopt;
    const int64_t answer = callWithRetry(
        runtime, call, kind, [&] { return function(call, call.client, reference, number, a, b); });
    if (!call.status) return answer;
    // These two statuses become the errors that forEachAble passes over in a list. A value that is
    // not allowed is translated for writes alone; after a read or a message the same status keeps
    // the engine's number, as other statuses do, and so ends the loop.
    if (call.status == engine::status::unknownProperty)
        CDBSETPLERR(call, errorNumber::notSupported, object);
    else if (call.status == engine::status::valueNotAllowed && kind == CallKind::setProperty)
        CDBSETPLERR(call, errorNumber::notAsRequested, object);
    else
        CDBSETPLERR(call, call.status, object);
    return std::nullopt;
}

} // namespace

std::optional<int64_t> GetObjectProp(Runtime &runtime, Value object, uint16_t property, MessageValue a,
                                     MessageValue b) {
    if (object.type() == engine::valueType::resourceRef)
        return getResourceProperty(runtime, object, property, a);
    return callEngine(runtime, CallKind::getProperty, engine::CDBGETVALUEEX, object, property, a, b);
}
bool SetObjectProp(Runtime &runtime, Value object, uint16_t property, MessageValue a, MessageValue b) {
    if (object.type() == engine::valueType::resourceRef)
        return setResourceProperty(runtime, object, property, a);
    return callEngine(runtime, CallKind::setProperty, engine::CDBSETVALUEEX, object, property, a, b)
        .has_value();
}
std::optional<int64_t> SendObjectMessage(Runtime &runtime, Value object, uint16_t message, MessageValue a,
                                         MessageValue b) {
    return callEngine(runtime, CallKind::sendMessage, engine::CDBSENDVALUEEX, object, message, a, b);
}

void tellObject(Runtime &runtime, Value object, uint16_t message) {
    runtime.machine->send({.number = message, .receiver = object}, {});
}

} // namespace app
