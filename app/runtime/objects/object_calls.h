// The objects of books as built-in routines use them. A call that fails leaves the script error that a
// script's author understands; what the engine answers is passed on.
#pragma once

#include "app/runtime/error_numbers.h"
#include "app/runtime/messages/messages.h"
#include "app/runtime/runtime.h"
#include "engine/clients/references.h"
#include "engine/values/lists.h"

#include <cstdint>
#include <optional>

namespace app {

// The engine's reference behind a value of a script; noValue, with the error recorded, for anything else.
engine::Value objectBehind(Runtime &runtime, engine::Value object);

// The one object that a script means, also by a text or a list that holds nothing else. noValue, with the
// error recorded, for anything else.
engine::Value soleObject(Runtime &runtime, engine::Value given);

// Palettes and bars of the program, which scripts know by words.
inline bool isScreenElement(engine::Value value) {
    return value.type() == engine::valueType::keyword &&
           value.keywordType() == engine::keywordType::windowName;
}

// The viewer that a value means: itself, by its name in the current book, or by a text such as `viewer id 2`.
// noValue for anything else.
engine::Value viewerBehind(Runtime &runtime, engine::Value object);

std::optional<int64_t> GetObjectProp(Runtime &runtime, engine::Value object, uint16_t property,
                                     engine::MessageValue a = {}, engine::MessageValue b = {});
bool SetObjectProp(Runtime &runtime, engine::Value object, uint16_t property, engine::MessageValue a,
                   engine::MessageValue b = {});
std::optional<int64_t> SendObjectMessage(Runtime &runtime, engine::Value object, uint16_t message,
                                         engine::MessageValue a = {}, engine::MessageValue b = {});

// The looks of the next object that is drawn, imported or pasted from another program.
engine::DrawingStyle styleOfNewObjects(const Runtime &runtime);

// Tells the scripts of an object what has happened to it, by a message. Their errors are left in the call
// record.
void tellObject(Runtime &runtime, engine::Value object, uint16_t message);

// Does something to an object, or to each object of a list, until it can't be done with one of them.
template<class Action>
void forEachObject(Runtime &runtime, engine::Value objects, Action action) {
    engine::CallRecord &call = runtime.call;
    const bool isList = engine::isList(objects);
    const uint32_t count = isList ? STACKGETSIZE(call, objects) : 1;
    for (uint32_t i = 0; i < count; ++i) {
        action(isList ? STACKELEMENT(call, objects, i) : objects);
        if (call.error) return;
    }
}
// The same, but single objects of a list that do not support it are passed over.
template<class Action>
void forEachAble(Runtime &runtime, engine::Value objects, Action action) {
    engine::CallRecord &call = runtime.call;
    const bool isList = engine::isList(objects);
    if (isList && STACKGETSIZE(call, objects) == 0)
        CDBSETPLERR(call, errorNumber::hasNoProperties, engine::nullValue);
    forEachObject(runtime, objects, [&](engine::Value object) {
        action(object);
        const uint16_t error = call.error.number;
        if (isList && (error == errorNumber::notSupported || error == errorNumber::notAsRequested))
            CDBRESETPLERR(call);
    });
}

} // namespace app
