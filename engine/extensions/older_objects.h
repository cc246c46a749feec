// Objects that were stored by an older version of their library.
#pragma once

#include "data/records.h"
#include "engine/classes/class_table.h"

namespace engine {

// Gives the records of a page or background the length that their classes have now; what is new in them is 0.
// The book counts as changed only if it did before. False, with a status: there is no room for that.
bool lengthenOlderObjects(CallRecord &call, data::Page &layer, const ClassTable &classes);

} // namespace engine
