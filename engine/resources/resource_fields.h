// Fields of records that name a resource of the book: graphics, palettes, menu bars, shared scripts. They
// keep its id + 1, or 0 for none, and each counts as a use.
#pragma once

#include "engine/classes/class_procedures.h"
#include "engine/resources/resource_types.h"

namespace engine {

// What scripts see of a field: a resource, or null.
Value ResourceRefValue(const AnyRequest &object, uint16_t type, uint16_t stored);
// Sets a field to a resource of that type, or to none. False: nothing has changed, or there is a status.
bool ResolveResourceReference(const AnyRequest &object, uint16_t type, data::Stored<uint16_t> &stored,
                              Value value);
// The same for cursors, bitmaps and icons, whose type is a field, too.
bool resolveGraphic(const AnyRequest &object, data::Stored<uint16_t> &type, data::Stored<uint16_t> &stored,
                    Value value);
// The record that holds the field goes.
void releaseField(const void *object, uint16_t type, data::Stored<uint16_t> &stored);

} // namespace engine
