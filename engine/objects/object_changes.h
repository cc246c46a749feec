// Objects that come to a page or background, or leave it, so that this can be undone.
//
// An object that has been removed is no longer among those of its layer: nobody finds it, by no reference.
// Its record stays where it is until the removal can't be undone any more.
#pragma once

#include "engine/books/layers.h"
#include "engine/call_record.h"

#include <cstdint>
#include <span>

namespace engine {

// Gives a new object its place in front of the others. False, with a status: there is no room.
bool PutInFront(CallRecord &call, std::byte *layer, data::PageObject &object);
// An object that could not be finished: it goes without a trace.
void DiscardNewObject(data::PageObject &object, std::byte *layer, bool isInList);
// After an object has come.
void RecordNewObject(Layer &layer, uint32_t id);
// Status 66: there is no such object; those before it have gone.
bool RemoveObjects(CallRecord &call, Layer &layer, std::span<const uint32_t> ids);

} // namespace engine
