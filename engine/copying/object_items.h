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

// A resource that a field of the object names by its id + 1; nothing for 0.
void writeResource(CallRecord &call, const void *object, uint16_t type, uint16_t stored, WriteBuffer &to);
// Counts a use. Answers what the field is to keep: where the resource is still there, that is the old one.
uint16_t readResource(CallRecord &call, const void *object, uint16_t type, uint16_t stored, ReadBuffer &from);
// The shared script of a page, background or viewer. Its field arrives with a mark when there is one.
void writeSharedScript(CallRecord &call, const void *object, Near<data::SharedScript> script,
                       WriteBuffer &to);
void readSharedScript(CallRecord &call, const void *object, Near<data::SharedScript> &script,
                      ReadBuffer &from);

} // namespace engine
