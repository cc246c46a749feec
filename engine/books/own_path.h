// What books keep of themselves: properties may hold references to their own pages and objects. These name
// the book by an empty path, so that they hold in each copy of it.
#pragma once

namespace engine {

struct BookFile;

// Before a book is saved, under whatever name. Older books still have their path there, and would lead into
// the old file.
void ForgetOwnPath(BookFile &book);
// Before it is saved under another name: what names the book that had this name until now will name itself.
void ExpectOwnPath(BookFile &book);

} // namespace engine
