// Pages on their way, with all that lies on them, and with their backgrounds or onto another one.
#pragma once

#include "engine/books/pages.h"
#include "engine/copying/object_stream.h"

namespace engine {

// A page that comes alone brings the names of its record fields, so that its words find their way into those
// of another background. Empty with a status.
ObjectStream SerialWritePage(CallRecord &call, Layer &page, bool withBackground);

// Makes a page that the book does not know yet: message adoptPage takes it in. `background` is that of pages
// which come alone. A page with one of its own finds it again in the book that it comes from. No page, with a
// status, when it can't be read: nothing of it stays. Another program may have the same book open and another
// background there: a page from outside takes only one that is the same.
NewLayers SerialReadPage(CallRecord &call, BookFile &book, const ObjectStream &stream, ObjRef background);

} // namespace engine
