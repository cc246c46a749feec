// Objects on their way: to the clipboard, into another place or book, or into the undo log. They travel as a
// stream that holds all that belongs to them, and names nothing in the book that they have left.
//
// A class takes part by answering two messages. `writeStream` (a: the address of a WriteBuffer) comes when
// the record and what all objects have are written; the class adds what its own fields lead to. `readStream`
// (a: the address of a ReadBuffer, b: the record of the page or background) comes when these have been read
// again; the class reads what it wrote, and sets its fields. Whatever leads anywhere is 0 then.
// docs/object-classes.md tells more.
#pragma once

#include "engine/books/layers.h"
#include "engine/copying/stream_buffers.h"

namespace engine {

// ---- For classes ----

// An object that belongs to another one. False, with a status: the stream is of no use.
bool SerialWriteObject(CallRecord &call, const void *object, WriteBuffer &to);
// Null, with a status, when it can't be read; nothing of it stays. Its parent is the page until the caller
// says something else.
std::byte *SerialReadObject(CallRecord &call, void *layer, ReadBuffer &from);

// ---- For those who move objects ----

// Objects of a page or background. Empty with a status.
ObjectStream SerialWriteObjects(CallRecord &call, const Layer &layer,
                                std::span<data::PageObject *const> objects, ObjectIds ids = ObjectIds::fresh);
// Makes them in the segment of a page or background, but not yet among its objects: message insertObject does
// that. Empty, with a status, when not all can be made.
std::vector<data::PageObject *> SerialReadObjects(CallRecord &call, Layer &layer, const ObjectStream &stream,
                                                  ObjectIds ids = ObjectIds::fresh);
// An object that is not, or not any more, among those of its page: it goes with all that belongs to it.
void FreeObject(void *object);

} // namespace engine
