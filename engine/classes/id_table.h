// Finding the objects of a page, background or viewer list by their id numbers. The table lies beside them,
// in the segment of its owner, in order of the ids.
//
// This is only the table. Objects are entered and taken out by whoever holds them: objects on pages through
// engine/objects/object_list.h.
#pragma once

#include "data/records.h"
#include "engine/store/store.h"

#include <cstdint>
#include <span>

namespace engine {

using data::IdEntry;
using data::IdTable;

Near<IdTable> newIdTable(CallRecord &call, const void *owner);

// 0, without a status, when there is no such object.
Near<void> findById(CallRecord &call, const void *owner, Near<IdTable> table, uint32_t id);
std::span<IdEntry> idEntries(CallRecord &call, const void *owner, Near<IdTable> table);

// Ids are unique: status 116 when another object has this one.
bool IdTableAdd(CallRecord &call, const void *owner, Near<IdTable> table, uint32_t id, Near<void> object);
// Answers what stood there.
Near<void> IdTableRemove(CallRecord &call, const void *owner, Near<IdTable> table, uint32_t id);
// Makes room for more objects at once.
bool IdTableReserve(CallRecord &call, const void *owner, Near<IdTable> table, size_t more);

} // namespace engine
