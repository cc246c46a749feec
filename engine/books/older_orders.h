// Older books keep the order of their pages and backgrounds in another form: its entries say nothing about
// navigation, and what their pages say about it had no meaning yet.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"

namespace engine {

// Brings both orders of a book that is being opened up to date; that does not count as a change. On failure
// they are as they were.
bool upgradeOrders(CallRecord &call, data::Book &book);

} // namespace engine
