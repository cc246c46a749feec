// Copies of objects, pages and viewers, with all that belongs to them. Scripts make them, and the command
// Duplicate.
#pragma once

#include "engine/books/layers.h"
#include "engine/call_record.h"

#include <span>
#include <vector>

namespace engine {

// In front of the objects of a page or background, which may be that of another book; `offset` page units to
// the right and down. Answers their ids. Empty, with a status, when nothing has been added.
std::vector<uint32_t> CopyObjects(CallRecord &call, const Layer &from,
                                  std::span<data::PageObject *const> objects, Layer &to, int offset = 0);

// A page behind another one, with all that lies on it. In another book it gets a background of its own. Null
// with a status.
LayerPointer CopyPageBehind(CallRecord &call, Layer &page, Layer &other);

// For scripts: an object to a page or background, a page behind another one, or a viewer to a book. Answers a
// counted reference to the copy. A failure leaves a script error: 8381 when the source can't be copied to
// such a place.
Value CDBCOPYOBJECTVALUE(CallRecord &call, Value source, Value destination, int offset = 0);

} // namespace engine
