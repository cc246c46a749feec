// Viewers on their way into another book.
#pragma once

#include "engine/copying/stream_buffers.h"

namespace engine {

struct BookFile;

// Some viewers of a book, by their ids. Empty with a status.
ObjectStream SerialWriteViewers(CallRecord &call, const BookFile &book, std::span<const uint32_t> ids);
// Their ids in the new book. Empty with a status: nothing has been added.
std::vector<uint32_t> SerialReadViewers(CallRecord &call, BookFile &book, const ObjectStream &stream);

} // namespace engine
