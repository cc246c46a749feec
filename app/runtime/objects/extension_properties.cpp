/*
 * Translates between the values of scripts and the forms in which extension classes take and give
 * their properties. A name is first turned into a description with a number and a type, and
 * reading and setting then work from that description. The type decides the form: a plain number,
 * packed coordinates, or an address of text or a rectangle. When setting, a value that can't be
 * converted ends the work before the class is asked, so the property stays as it was.
 */
#include "app/runtime/objects/extension_properties.h"

#include "app/runtime/objects/object_calls.h"
#include "engine/values/colors.h"
#include "engine/values/conversion.h"
#include "engine/values/numbers.h"
#include "engine/values/objects.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

namespace app {

using data::PropertyType;
using engine::CallRecord;
using engine::PropertyDescription;
using engine::Value;
namespace valueType = engine::valueType;

std::optional<PropertyDescription> extensionProperty(Runtime &runtime, Value object, std::string_view name) {
    const Value reference = object.isObject() ? referenceOf(runtime.call, object) : object;
    // Anything but a reference to an object of a library's class ends here, before the engine is
    // asked.
    if (!reference.isEngineReference() || !engine::isFromLibrary(reference.referenceClass())) return {};
    return CDBPROPERTYOFVALUE(runtime.call, reference, name);
}

Value getExtensionProperty(Runtime &runtime, Value object, const PropertyDescription &property, int index) {
    CallRecord &call = runtime.call;
    std::string text;
    engine::Rect rect;
    // Text and rectangles don't come in the answer itself, so room for them is handed along. For
    // other types this is null and the answer counts.
    void *const into = property.type == PropertyType::string      ? static_cast<void *>(&text)
                       : property.type == PropertyType::rectangle ? &rect
                                                                  : nullptr;
    const auto answer = GetObjectProp(runtime, object, property.number, into, index);
    if (!answer) return engine::nullValue;
    const engine::MessageValue number = *answer;
    switch (property.type) {
    case PropertyType::string: return TextToValue(call, text);
    case PropertyType::rectangle: return VALUENEWRECT(call, rect);
    case PropertyType::logical: return Value::boolean(number != 0);
    case PropertyType::point:
        // Each half is read as a signed 16-bit number first, so that 0xFFFF becomes -1 and not
        // 65535.
        return VALUENEWPOINT(call, {static_cast<int16_t>(number.lo()), static_cast<int16_t>(number.hi())});
    case PropertyType::keyword: {
        const auto word =
            std::ranges::find(property.words, static_cast<int32_t>(*answer), &data::Choice::number);
        // A number without a word isn't an error: it leaves the switch and reaches the script as a
        // plain number.
        if (word != property.words.end()) return VALUENEWSTRING(call, word->text);
        break;
    }
    case PropertyType::color:
    case PropertyType::rgbColor:
        return VALUENEWCOLOR(call, static_cast<uint32_t>(*answer), property.type == PropertyType::rgbColor);
    case PropertyType::list:
    case PropertyType::value:
    case PropertyType::resource: return Value(static_cast<uint32_t>(*answer));
    case PropertyType::integer:
    case PropertyType::number:
    case PropertyType::none: break;
    }
    return VALUENEWFROMLONG(call, static_cast<int32_t>(*answer));
}

void setExtensionProperty(Runtime &runtime, Value object, const PropertyDescription &property, Value value,
                          int index) {
    CallRecord &call = runtime.call;
    const auto set = [&](engine::MessageValue a) {
        SetObjectProp(runtime, object, property.number, a, index);
    };
    switch (property.type) {
    case PropertyType::string:
        if (const Value text = VALUEAS(call, valueType::string, value)) {
            // The class gets the address of this local view, which lasts no longer than this
            // block.
            const std::string_view characters = textOf(call, text);
            set(&characters);
        }
        return;
    case PropertyType::rectangle:
        // The corners fill both arguments: 10,20,300,400 goes out with 10 and 20 packed in the
        // first and 300 and 400 in the second.
        if (const auto rect = engine::VALUEASC<engine::Rect>(call, valueType::rect, value))
            SetObjectProp(runtime, object, property.number, engine::pack(rect->left, rect->top),
                          engine::pack(rect->right, rect->bottom)); // which leave no room for an index
        return;
    case PropertyType::point:
        if (const auto point = engine::VALUEASC<engine::Point>(call, valueType::point, value))
            set(engine::pack(point->x, point->y));
        return;
    case PropertyType::logical:
        if (const Value answer = VALUEAS(call, engine::keywordType::bool_, value))
            set(answer.keywordNumber() != 0);
        return;
    case PropertyType::keyword: {
        const Value text = VALUETOSTRING(call, value);
        if (!text) return;
        // A word that the description doesn't list is refused with an error, unlike an unlisted
        // number when reading.
        if (const auto number = property.numberOf(textOf(call, text))) return set(*number);
        return CDBSETPLERR(call, errorNumber::notAsRequested, object);
    }
    case PropertyType::color:
    case PropertyType::rgbColor: {
        const uint8_t type = property.type == PropertyType::color ? valueType::color : valueType::rgbColor;
        if (const auto color = engine::VALUEASC<uint32_t>(call, type, value)) set(*color);
        return;
    }
    case PropertyType::list:
        if (const Value list = VALUEAS(call, valueType::stack, value)) set(list.word);
        return;
    case PropertyType::resource:
        // Null skips the conversion and is handed to the class as it is.
        if (const Value resource = value.isNull() ? value : VALUEAS(call, valueType::resourceRef, value))
            set(resource.word);
        return;
    case PropertyType::value: return set(value.word);
    default:
        // Integers, numbers and properties without a type end here as whole 32-bit numbers.
        if (const auto number = engine::VALUEASC<int32_t>(call, engine::constraintType::long_, value))
            set(*number);
    }
}

} // namespace app
