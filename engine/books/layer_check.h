// The look at all objects of a page or background when it comes into memory. A book comes from anywhere;
// after this nobody who walks along the objects gets lost.
//
// What only looks wrong (a style, bounds, the number of points) is let through: it shows something harmless.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"

namespace engine {

// In which an object can lie, one inside of the other.
inline constexpr int mostGroups = 16;

// Status 116: a list names what is no object, or more than it holds; or an object lies in two places, in
// itself, or in too many groups.
bool CheckObjects(CallRecord &call, const data::Page &layer);

} // namespace engine
