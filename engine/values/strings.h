// Text values: 8-bit characters of Windows-1252, at most 65,532 of them, closed with a NUL that does not
// count. Literals in compiled code and texts on the evaluation stack are text values too, read in place.
#pragma once

#include "engine/call_record.h"
#include "engine/values/datum.h"
#include "engine/values/script_heap.h"

#include <cstring>
#include <initializer_list>
#include <optional>
#include <string_view>

namespace engine {

inline constexpr size_t longestText = 65532;

// Fails with textTooLong, or with the heap's error.
Value VALUENEWSTRING(CallRecord &call, std::string_view text);
Value TextToValue(CallRecord &call, std::string_view text); // the null value for an empty text
// A text whose characters the caller writes next.
Value newText(CallRecord &call, size_t length);
// Several texts in a row.
Value joinTexts(CallRecord &call, std::initializer_list<std::string_view> parts);

// The characters of a text value; none for the null value. They may be written while the value lives.
char *VALUESTRINGPOINTER(const CallRecord &call, Value text);
size_t VALUESTRINGLENGTH(const CallRecord &call, Value text);
std::string_view textOf(const CallRecord &call, Value text);

// Without regard to case. The position of the first occurrence; nothing when one of the two is empty.
std::optional<size_t> VALUESTRSTRI(std::string_view text, std::string_view pattern);
// Without the blanks and tabs at both ends.
std::string_view VALUECLEANSTRING(std::string_view text);
// Names of persons: by the last word, then the first, then the second. Below, at or above 0.
int COMPAREASNAME(std::string_view a, std::string_view b);

// ---- Inline ----

// A text that is read in place: in the code of a running handler, or on the evaluation stack.
std::string_view textInPlace(const CallRecord &call, Value text);

inline std::string_view textOf(const CallRecord &call, Value text) {
    if (text.type() != valueType::string) return text.isNull() ? std::string_view() : textInPlace(call, text);
    const auto *datum = reinterpret_cast<const TextDatum *>(HEAPVALUETOPOINTER(*call.heap, text));
    return {datum->characters, datum->length};
}
inline char *VALUESTRINGPOINTER(const CallRecord &call, Value text) {
    return const_cast<char *>(textOf(call, text).data());
}
inline size_t VALUESTRINGLENGTH(const CallRecord &call, Value text) {
    return textOf(call, text).size();
}

inline Value newText(CallRecord &call, size_t length) {
    if (length > longestText) {
        CDBSETPLERR(call, errorNumber::textTooLong);
        return noValue;
    }
    void *block = newBlock(call, TextDatum::size(length), valueType::string);
    if (!block) return noValue;
    auto *datum = new (block) TextDatum{static_cast<uint16_t>(length), {}};
    datum->characters[length] = 0;
    return HEAPPOINTERTOVALUE(*call.heap, datum);
}
inline Value VALUENEWSTRING(CallRecord &call, std::string_view text) {
    const Value made = newText(call, text.size());
    if (made && !text.empty()) std::memcpy(VALUESTRINGPOINTER(call, made), text.data(), text.size());
    return made;
}

inline Value joinTexts(CallRecord &call, std::initializer_list<std::string_view> parts) {
    size_t length = 0;
    for (const std::string_view part : parts) length += part.size();
    const Value made = newText(call, length);
    if (!made) return noValue;
    char *to = VALUESTRINGPOINTER(call, made);
    for (const std::string_view part : parts) to += part.copy(to, part.size());
    return made;
}

inline Value TextToValue(CallRecord &call, std::string_view text) {
    return text.empty() ? nullValue : VALUENEWSTRING(call, text);
}

} // namespace engine
