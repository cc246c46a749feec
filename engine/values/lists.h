// Lists, which the script language calls stacks. Element 0 is the top: what was pushed last. Reaching,
// setting, pushing and popping an element cost the same however long the list is.
//
// A list owns its elements: they are copies in its own frame. An element that is read is the list's own and
// goes with it; copy what must live longer. At most 65,535 elements.
#pragma once

#include "engine/call_record.h"
#include "engine/values/script_heap.h"

#include <cstdint>

namespace engine {

Value VALUENEWSTACK(CallRecord &call, size_t count = 0); // of null values

uint32_t STACKGETSIZE(const CallRecord &call, Value list);        // 0 for the null value
Value STACKELEMENT(CallRecord &call, Value list, uint32_t index); // error 56 outside
bool STACKSETELEMENT(CallRecord &call, Value list, uint32_t index, Value value);
bool STACKPUSHONE(CallRecord &call, Value list, Value value);
Value STACKPOP(CallRecord &call, Value list); // error 8098 when empty
// Adds an element behind the last one.
bool appendBelow(CallRecord &call, Value list, Value value);

// Pushes what the value consists of: the elements of a list, the coordinates of a point or rectangle, the
// items of a text; the first of them comes to stand at element 0. Other values are pushed whole.
bool STACKPUSH(CallRecord &call, Value list, Value value);
// The same behind the old elements. A failure changes nothing.
bool StackInsertAtTop(CallRecord &call, Value list, Value value);

} // namespace engine
