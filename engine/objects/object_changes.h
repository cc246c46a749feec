// Objects that come to a page or background, or leave it, so that this can be undone.
//
// What has been removed is no longer in the book: the undo log keeps it, as a stream of objects. When it
// comes back it has the same id, so all references find it again.
#pragma once

#include "engine/books/layers.h"
#include "engine/call_record.h"

#include <cstdint>
#include <span>
#include <vector>

namespace engine {

// What has happened to them: clients show its name when it can be undone.
namespace objectsChange {
inline constexpr uint16_t created = 5, cut = 11, pasted = 13, cleared = 14;
}

// ---- Coming ----

// Gives a new object its place in front of the others. False, with a status: there is no room.
bool PutInFront(CallRecord &call, std::byte *layer, data::PageObject &object);
// Objects that have their ids already, the first of them at the back. Answers these. Empty, with a status:
// all have gone again.
std::vector<uint32_t> InsertObjects(CallRecord &call, Layer &layer,
                                    std::span<data::PageObject *const> objects);
// An object that could not be finished: it goes without a trace.
void DiscardNewObject(data::PageObject &object, std::byte *layer, bool isInList);
// After objects have come together.
void RecordNewObjects(Layer &layer, std::span<const uint32_t> ids, uint16_t kind = objectsChange::created);

// ---- Going ----

// Status 66: there is no such object. Then, and when they can't be kept, none has gone.
bool RemoveObjects(CallRecord &call, Layer &layer, std::span<const uint32_t> ids,
                   uint16_t kind = objectsChange::cleared);

} // namespace engine
