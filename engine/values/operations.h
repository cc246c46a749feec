// What each type of value can do, for the general calls in conversion.cpp. Nobody else needs these.
#pragma once

#include "engine/call_record.h"
#include "engine/values/native.h"
#include "engine/values/script_heap.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

constexpr bool isOneOf(uint16_t number, std::initializer_list<uint16_t> numbers) {
    for (const uint16_t one : numbers)
        if (one == number) return true;
    return false;
}

inline void skipBlanks(std::string_view &text) {
    while (!text.empty() && (text[0] == ' ' || text[0] == '\t')) text.remove_prefix(1);
}

template<class Datum>
const Datum &datumOf(const CallRecord &call, Value value) {
    return *reinterpret_cast<const Datum *>(HEAPVALUETOPOINTER(*call.heap, value));
}

// Makes values in another frame for as long as it lives.
class InFrame {
public:
    InFrame(CallRecord &call, uint16_t frame) : call_(call), before_(call.frame) { call.frame = frame; }
    ~InFrame() { call_.frame = before_; }
    InFrame(const InFrame &) = delete;
    InFrame &operator=(const InFrame &) = delete;

private:
    CallRecord &call_;
    uint16_t before_;
};

// A value whose type a constraint type accepts, as that type takes it. noValue: it does not pass, and nothing
// may have been recorded.
Value passingValue(CallRecord &call, TypeCode wanted, Value value);

// Adds the text that shows a value. False: it has none, and the error is recorded.
bool appendText(CallRecord &call, std::string &text, Value value);
bool appendKeyword(CallRecord &call, std::string &text, Value keywordOrName);
bool appendList(CallRecord &call, std::string &text, Value list);

// Records the error of a calculation that had no proper result: an infinite number, or none at all.
void recordNoNumber(CallRecord &call, double number);

// The nearest integer, halves up, as a double; nothing when a fraction is refused.
std::optional<double> roundedReal(const CallRecord &call, double number);

// Values from texts. They record the error of their type.
Value keywordFromText(CallRecord &call, TypeCode type, Value text);
Value nameFromText(CallRecord &call, Value text);
Value listFromText(CallRecord &call, Value text);
std::optional<Point> pointFromText(CallRecord &call, Value text);
std::optional<Rect> rectFromText(CallRecord &call, Value text);
std::optional<uint32_t> colorFromText(CallRecord &call, Value text, bool rgb);

std::optional<Point> pointFromList(CallRecord &call, Value list);
std::optional<Rect> rectFromList(CallRecord &call, Value list);

// Copies into the call's frame, and everything that the copy needs with it.
Value copyList(CallRecord &call, Value list);
Value copyArray(CallRecord &call, Value array);
void freeList(CallRecord &call, Value list);
void freeArray(CallRecord &call, Value array);

// Arrays, element by element.
struct ArrayDatum;
size_t elementCount(const ArrayDatum &array); // of a fixed one
bool copyElements(CallRecord &call, const ArrayDatum &array, const std::byte *from, std::byte *to,
                  size_t count);
// The value of a datum in the form in which arrays hold it.
Value valueOfData(CallRecord &call, TypeCode type, const std::byte *data);

} // namespace engine
