// Who wants to hear of the messages that others get. An object's script can have handlers that run before or
// after a message reaches any object of the same page. The page keeps a table of them by name, so that
// sending a message doesn't visit every object.
//
// Scripts, and lists of objects, keep the tables up to date; nobody else changes them. They lie in the
// segment of the page or background, whose record must be locked.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "engine/scripts/compiled_script.h"

#include <vector>

namespace engine {

// Enters the notify handlers of an object on a page, in place of those that were entered before: whenever its
// script has changed, and when it comes to the page. Objects that belong to a book itself have none. On
// failure none are entered.
bool NotifyEntriesRegister(CallRecord &call, const void *object);
// The object goes.
void NotifyEntriesWithdraw(const void *object);
// Makes the tables anew from the objects that are there.
bool rebuildNotifyTables(CallRecord &call, data::Page &layer);

// The objects with such a handler, in the order in which they were entered.
std::vector<data::NotifyItem> notifiedObjects(CallRecord &call, const data::Page &layer,
                                              const HandlerName &handler);

// A list value: the objects of a page, each as often as it has notify handlers.
Value notifyingObjects(CallRecord &call, const data::Page &layer);

} // namespace engine
