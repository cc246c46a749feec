// Copies of objects and pages, with their texts, scripts and user properties. Scripts make them, and the
// command Duplicate.
#pragma once

#include "engine/books/layers.h"
#include "engine/call_record.h"

namespace engine {

// In front of the objects of a page or background, which may be that of another book; `offset` page units to
// the right and down. Null, with a status, when nothing has been added.
data::PageObject *CopyObjectTo(CallRecord &call, data::PageObject &object, Layer &layer, int offset = 0);

// A page behind another one, with all that lies on it. In another book it gets a background of its own.
// Null with a status.
LayerPointer CopyPageBehind(CallRecord &call, Layer &page, Layer &other);

// For scripts: an object to a page or background, or a page behind another one. Answers a counted reference
// to the copy. A failure leaves a script error: 8381 when the source can't be copied to such a place.
Value CDBCOPYOBJECTVALUE(CallRecord &call, Value source, Value destination, int offset = 0);

} // namespace engine
