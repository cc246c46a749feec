// What objects of all kinds take along: their script, their user properties, and for pages the book that they
// come from. False: there is a status in the call record or in the buffer.
#pragma once

#include "engine/copying/stream_buffers.h"

namespace engine {

struct BookFile;

bool writeScript(CallRecord &call, const void *object, WriteBuffer &to);
// The object need not be on its page yet: it learns of messages to others when it comes there.
bool readScript(CallRecord &call, const void *object, ReadBuffer &from);

bool writeUserProperties(CallRecord &call, const void *object, WriteBuffer &to);
bool readUserProperties(CallRecord &call, const void *object, ReadBuffer &from);

void writeBookIdentity(const BookFile &book, WriteBuffer &to);
bool isFromBook(const BookFile &book, ReadBuffer &from);

// Takes out of a record whatever has a meaning only in its place. A part that is there or not leaves a mark
// in its field, where no record can be; all others that lead anywhere are 0. False: the record is too short.
bool leavePlace(uint16_t classId, std::span<std::byte> record);

// There are no resources yet. Those of a stream from elsewhere stay where they are.
void skipResource(ReadBuffer &from);

} // namespace engine
