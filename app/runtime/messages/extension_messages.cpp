/*
 * Lets an extension send a message to a script and get the answer back as plain C++ data.
 * SendExtensionMessage() turns each typed argument into an engine value, sends the message through
 * the machine, and has the answer converted into the caller's buffer. Failures in either
 * conversion are reported by the status byte and cleared from the script error, while errors
 * raised by the script itself stay pending in the call record.
 */
#include "app/runtime/messages/extension_messages.h"

#include "app/runtime/error_numbers.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/machine/raw_values.h"
#include "app/runtime/runtime.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/numbers.h"
#include "engine/values/strings.h"

#include <algorithm>
#include <cstring>

namespace app {

using engine::Value;

namespace {

constexpr uint8_t otherResult = 107, noDatum = 255;

// Copying the bytes works for a datum at any address, where a cast pointer would need the
// alignment of T.
template<class T>
T read(const void *datum) {
    T item;
    std::memcpy(&item, datum, sizeof item);
    return item;
}

// noValue for a type that there is not.
Value toValue(engine::CallRecord &call, const ExtensionArgument &argument) {
    const void *const datum = argument.datum;
    switch (argument.type) {
    case ExtensionType::byte: return Value::integer(read<uint8_t>(datum));
    case ExtensionType::word: return Value::integer(read<uint16_t>(datum));
    case ExtensionType::integer: return Value::integer(read<int16_t>(datum));
    // By way of a double, since a dword such as 4294967295 is too big for a signed 32-bit number.
    // A double holds each of them exactly.
    case ExtensionType::dword: return VALUENEWFROMDOUBLE(call, read<uint32_t>(datum));
    case ExtensionType::longInteger: return VALUENEWFROMLONG(call, read<int32_t>(datum));
    case ExtensionType::float_: return VALUENEWDOUBLE(call, read<float>(datum));
    case ExtensionType::double_: return VALUENEWDOUBLE(call, read<double>(datum));
    case ExtensionType::text: return VALUENEWSTRING(call, static_cast<const char *>(datum));
    case ExtensionType::logical: return Value::boolean(read<uint16_t>(datum) != 0);
    case ExtensionType::value: return read<Value>(datum);
    }
    return engine::noValue;
}

// The conversion whose raw form an extension gets.
engine::TypeCode conversionTo(ExtensionType type) {
    namespace constraint = engine::constraintType;
    // Byte shares the conversion of word, and float that of double; storeResult() then narrows the
    // raw form to the size asked for.
    switch (type) {
    case ExtensionType::byte:
    case ExtensionType::word: return constraint::word;
    case ExtensionType::integer: return constraint::int_;
    case ExtensionType::dword: return constraint::dword;
    case ExtensionType::longInteger: return constraint::long_;
    case ExtensionType::float_:
    case ExtensionType::double_: return engine::valueType::double_;
    case ExtensionType::logical: return engine::keywordType::bool_;
    default: return engine::valueType::string;
    }
}

// False if the answer can't be converted or does not fit. An error from the conversion may be left
// behind, which the caller clears.
bool storeResult(Runtime &runtime, const ExtensionMessage &message, Value answer) {
    engine::CallRecord &call = runtime.call;
    const auto store = [&](const void *datum, size_t size) {
        // A result that is too big is not written at all; only texts are cut.
        if (size > message.result.size()) return false;
        std::memcpy(message.result.data(), datum, size);
        return true;
    };
    if (message.resultType == ExtensionType::value) return store(&answer, sizeof answer);
    const engine::TypeCode wanted = conversionTo(message.resultType);
    if (message.resultType == ExtensionType::text) {
        const Value text = VALUEAS(call, wanted, answer);
        if (!text) return false;
        const std::string_view characters = textOf(call, text);
        // One byte is kept for the NUL: with room for 5, "Contents" arrives as "Cont". The room
        // must not be empty, or the subtraction would wrap; the caller sees to that.
        const size_t length = std::min(characters.size(), message.result.size() - 1);
        std::memcpy(message.result.data(), characters.data(), length);
        message.result[length] = std::byte{0};
        return true;
    }
    std::byte raw[16] = {};
    valueToRaw(runtime, answer, wanted, raw);
    if (call.error) return false;
    switch (message.resultType) {
    case ExtensionType::byte: return store(raw, 1);
    case ExtensionType::word:
    case ExtensionType::integer:
    case ExtensionType::logical: return store(raw, 2);
    case ExtensionType::float_: {
        // The raw form is a double of 8 bytes, so it has to be narrowed as a number and not by
        // taking its first 4 bytes.
        const auto real = static_cast<float>(read<double>(raw));
        return store(&real, sizeof real);
    }
    case ExtensionType::double_: return store(raw, 8);
    default: return store(raw, 4);
    }
}

} // namespace

bool SendExtensionMessage(Runtime &runtime, const ExtensionMessage &message, uint8_t &status) {
    engine::CallRecord &call = runtime.call;
    status = 0;
    std::vector<Value> arguments;
    for (const ExtensionArgument &argument : message.arguments) {
        // Has to come before toValue(), which reads through the pointer at once.
        if (!argument.datum) {
            status = noDatum;
            return false;
        }
        arguments.push_back(toValue(call, argument));
        if (!arguments.back()) {
            // An empty value with an error pending means that the engine could not make it;
            // without one, the type was unknown or the extension passed an empty value word.
            status = call.error ? engine::status::noMemory : engine::status::wrongType;
            ResetScriptError(runtime);
            return false;
        }
    }
    const Value answer =
        runtime.machine->send({.kind = message.result.empty() ? MessageKind::send : MessageKind::get,
                               .number = message.number,
                               .name = message.name,
                               .receiver = message.receiver},
                              arguments);
    // That nobody answers is no failure, so this error is dropped. Any other stays pending, and
    // the false below then comes with status 0.
    if (call.error.number == errorNumber::noHandler) ResetScriptError(runtime);
    if (call.error || answer.isNull()) return false;
    // Without room for a result, an answer other than null is enough for true and its content is
    // ignored.
    if (!message.result.empty() && !storeResult(runtime, message, answer)) {
        ResetScriptError(runtime);
        status = otherResult;
        return false;
    }
    return true;
}

} // namespace app
