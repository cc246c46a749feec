// Lists, which the script language calls stacks. Element 0 is the top: what was pushed last. Reaching,
// setting, pushing and popping an element cost the same however long the list is.
//
// A list owns its elements: they are copies in its own frame. An element that is read is the list's own; copy
// what must outlive the frame or stay when the list is freed. At most 65,535 elements.
#pragma once

#include "engine/call_record.h"
#include "engine/values/datum.h"
#include "engine/values/script_heap.h"

#include <cstdint>
#include <span>

namespace engine {

Value VALUENEWSTACK(CallRecord &call, size_t count = 0); // of null values

uint32_t STACKGETSIZE(const CallRecord &call, Value list);        // 0 for anything else
Value STACKELEMENT(CallRecord &call, Value list, uint32_t index); // error 56 outside
bool STACKSETELEMENT(CallRecord &call, Value list, uint32_t index, Value value);
void removeElement(CallRecord &call, Value list, uint32_t index); // nothing outside
bool STACKPUSHONE(CallRecord &call, Value list, Value value);
Value STACKPOP(CallRecord &call, Value list); // error 8098 when empty
// For properties that are lists: element 0 is the first value, and the null value when there are none. Null,
// with status 13, when the heap is full.
Value ValuesToList(CallRecord &call, std::span<const Value> values);
// Adds an element behind the last one.
bool appendBelow(CallRecord &call, Value list, Value value);

// Pushes what the value consists of: the elements of a list, the coordinates of a point or rectangle, the
// items of a text; the first of them comes to stand at element 0. Other values are pushed whole.
bool STACKPUSH(CallRecord &call, Value list, Value value);
// The same behind the old elements. A failure changes nothing.
bool StackInsertAtTop(CallRecord &call, Value list, Value value);

// The items of a list's text, which need not be made for that: it may be longer than texts can be. Most often
// an item is the text of one element, but elements with commas or quotes in them make more items, or fewer.
size_t itemCount(CallRecord &call, Value list);
Value itemOfList(CallRecord &call, Value list, size_t index); // null: it is empty, or there is none

// ---- Inline ----

inline bool isList(Value value) {
    return value.type() == valueType::stack || value.type() == valueType::propertyEnumeration;
}
inline ListDatum &listOf(const CallRecord &call, Value list) {
    return *reinterpret_cast<ListDatum *>(HEAPVALUETOPOINTER(*call.heap, list));
}
// The elements, the last one first.
inline Value *elementsOf(const CallRecord &call, const ListDatum &list) {
    return reinterpret_cast<Value *>(call.heap->base + list.slots) + list.first;
}

inline uint32_t STACKGETSIZE(const CallRecord &call, Value list) {
    return isList(list) ? listOf(call, list).count : 0;
}
inline Value STACKELEMENT(CallRecord &call, Value list, uint32_t index) {
    if (index < STACKGETSIZE(call, list)) {
        const ListDatum &datum = listOf(call, list);
        return elementsOf(call, datum)[datum.count - 1 - index];
    }
    CDBSETPLERR(call, 56);
    return noValue;
}

} // namespace engine
