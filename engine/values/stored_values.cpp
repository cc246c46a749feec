/*
 * Writes a value as a 16-bit type and a datum in the form that data::valueTypes gives for the
 * type, and reads or copies it again. writeValue, readValue and copyValue each choose by that form
 * and must agree on its bytes; arrays go on to the array functions, which call back for the values
 * inside them. ValueWriteStored, ValueReadStored and changeStoredReferences start this with a
 * writer or reader of their own. A failure at any depth fails the whole value, and the bytes
 * written until then are dropped.
 */
#include "engine/values/stored_values.h"

#include "engine/values/conversion.h"
#include "engine/values/datum.h"
#include "engine/values/keywords.h"
#include "engine/values/numbers.h"
#include "engine/values/operations.h"
#include "engine/values/stored_arrays.h"
#include "engine/values/strings.h"

#include <charconv>
#include <cmath>

namespace engine {
namespace {

using data::StoredForm;

// Tested when reading and copying, where damaged bytes could otherwise nest until the stack is
// used up.
constexpr unsigned deepest = 500; // arrays in arrays

// "abc" becomes the length 3 and 4 bytes, the closing zero included. The length is cut to 16 bits,
// so callers have to keep to the limit before.
void writeText(StoredWriter &writer, const std::string &text) {
    writer.put(static_cast<uint16_t>(text.size()));
    writer.put(std::as_bytes(std::span(text.c_str(), text.size() + 1)));
}
bool writeText(CallRecord &call, StoredWriter &writer, Value value) {
    std::string text;
    if (!appendText(call, text, value)) return false;
    if (writer.changeReference && mayReferToBooks(value)) text = (*writer.changeReference)(text);
    // Tested after the change, which can make the text longer.
    if (text.size() > longestText) {
        CDBSETPLERR(call, errorNumber::textTooLong);
        return false;
    }
    writeText(writer, text);
    return true;
}

// The answer points into the stored bytes and lasts only as long as they do. An empty text still
// has its closing zero, so `characters` has a last byte whenever the reader is sound.
std::optional<std::string_view> readText(StoredReader &reader) {
    const auto length = reader.get<uint16_t>();
    const std::span<const std::byte> characters = reader.take(length + size_t{1});
    if (!reader.sound() || characters.back() != std::byte{0}) return std::nullopt;
    return std::string_view(reinterpret_cast<const char *>(characters.data()), length);
}

// The 4 bytes of a value that has its datum in its word. The type in them is not believed, or they could name
// any place in the heap.
Value readWord(StoredReader &reader, TypeCode type) {
    const Value value(type, reader.get<uint32_t>());
    switch (type) {
    case valueType::name: return {type, value.payload() & 0xFFFF};
    case valueType::keyword: return isKeywordType(value.keywordType()) ? value : noValue;
    case valueType::color:
    case valueType::rgbColor: return {type, value.payload() & 0xFFFFFF};
    }
    return value;
}

// "3,center": the number and the word.
Value readEnumeration(CallRecord &call, std::string_view text) {
    uint16_t number = 0;
    const char *end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number);
    // Refuses a text without a number in front, a number above 65,535, and one with no comma
    // behind it. "3," passes, with an empty word.
    if (error != std::errc() || stop == end || *stop != ',') return noValue;
    return VALUENEWPROPENUM(call, number, {stop + 1, static_cast<size_t>(end - stop - 1)});
}

} // namespace

bool writeValue(CallRecord &call, StoredWriter &writer, Value value) {
    const TypeCode type = value.type();
    // The type is tested first because it is the index into the table.
    const StoredForm form = isValueType(type) ? data::valueTypes[type].stored : StoredForm::none;
    writer.put(uint16_t{type});
    switch (form) {
    case StoredForm::word: writer.put(value.word); return true;
    case StoredForm::real: writer.put(realOf(call, value)); return true;
    case StoredForm::long_: writer.put(static_cast<int32_t>(realOf(call, value))); return true;
    case StoredForm::text:
    case StoredForm::asText: return writeText(call, writer, value);
    case StoredForm::array: return writeArray(call, writer, value);
    case StoredForm::enumeration:
        // The same payload under the type of a list gives the text that readEnumeration takes
        // apart again.
        return writeText(call, writer, {valueType::stack, value.payload()}); // as the list that it is
    case StoredForm::none: break;
    }
    RaiseConversionError(call, valueType::string, value);
    return false;
}

Value readValue(CallRecord &call, StoredReader &reader, unsigned depth) {
    const auto type = reader.get<uint16_t>();
    // The type comes from the bytes and is the index into the table, so it is tested before use.
    if (!reader.sound() || type > valueType::propertyEnumeration || depth > deepest) return noValue;
    Value value;
    switch (data::valueTypes[type].stored) {
    case StoredForm::word: value = readWord(reader, static_cast<TypeCode>(type)); break;
    case StoredForm::real: {
        const auto real = reader.get<double>();
        // An infinite number or NaN leaves `value` as it is, and the reading fails.
        if (std::isfinite(real)) value = VALUENEWDOUBLE(call, real);
        break;
    }
    case StoredForm::long_: value = VALUENEWLONG(call, reader.get<int32_t>()); break;
    case StoredForm::text:
    case StoredForm::asText:
        // Both forms come back as a string, whatever type was stored.
        if (const auto text = readText(reader)) value = VALUENEWSTRING(call, *text);
        break;
    case StoredForm::array: value = readArray(call, reader, depth); break;
    case StoredForm::enumeration:
        if (const auto text = readText(reader)) value = readEnumeration(call, *text);
        break;
    case StoredForm::none: break;
    }
    // Reading beyond the end gives zeros, which would pass for a real word or number.
    return reader.sound() ? value : noValue;
}

// Empty on failure. A stored value has at least the 2 bytes of its type, so the two cannot be
// confused.
std::vector<std::byte> ValueWriteStored(CallRecord &call, Value value, const ChangeReference &change) {
    StoredWriter writer;
    if (change) writer.changeReference = &change;
    if (!writeValue(call, writer, value)) return {};
    return std::move(writer.bytes);
}

// Must judge by the type alone: copyValue and changeStoredReferences ask with the payload 0. Lists
// and arrays count because of what may be in them.
bool mayReferToBooks(Value value) {
    return value.isObject() || value.isEngineReference() || value.type() == valueType::resourceRef ||
           value.type() == valueType::stack || value.type() == valueType::array;
}

// Needs no heap: texts are changed as they stand, and no value is made. Words and numbers go over
// as they are.
bool copyValue(StoredReader &from, StoredWriter &to, const ChangeReference &change, unsigned depth) {
    const auto type = from.get<uint16_t>();
    if (!from.sound() || type > valueType::propertyEnumeration || depth > deepest) return false;
    to.put(type);
    switch (data::valueTypes[type].stored) {
    case StoredForm::word: to.put(from.get<uint32_t>()); break;
    case StoredForm::real: to.put(from.get<double>()); break;
    case StoredForm::long_: to.put(from.get<int32_t>()); break;
    case StoredForm::text:
    case StoredForm::asText:
    case StoredForm::enumeration: {
        const auto text = readText(from);
        if (!text) return false;
        const bool mayRefer = mayReferToBooks({static_cast<TypeCode>(type), 0});
        writeText(to, mayRefer ? change(*text) : std::string(*text));
        break;
    }
    case StoredForm::array: return copyArray(from, to, change, depth);
    case StoredForm::none: return false;
    }
    return from.sound();
}

// False only if a changed text was too long; that one keeps its old wording while the others are
// still changed. Damaged bytes stay untouched, so true does not tell that anything was changed.
bool changeStoredReferences(std::vector<std::byte> &stored, const ChangeReference &change) {
    const auto type = StoredReader(stored).get<uint16_t>();
    if (type > valueType::propertyEnumeration || !mayReferToBooks({static_cast<TypeCode>(type), 0}))
        return true;
    bool isDone = true;
    const auto changeWithRoom = [&](std::string_view text) {
        std::string changed = change(text);
        if (changed.size() <= longestText) return changed;
        isDone = false;
        return std::string(text);
    };
    StoredReader reader(stored);
    StoredWriter changed;
    // Replaced only after the whole copy succeeded. The copy ends with the value, so bytes behind
    // it do not come over.
    if (copyValue(reader, changed, changeWithRoom, 0)) stored = std::move(changed.bytes);
    return isDone;
}

// The position tells the caller how many bytes the value took.
StoredValue ValueReadStored(CallRecord &call, std::span<const std::byte> stored) {
    StoredReader reader(stored);
    const Value value = readValue(call, reader, 0);
    return value ? StoredValue{value, reader.position()} : StoredValue{};
}

} // namespace engine
