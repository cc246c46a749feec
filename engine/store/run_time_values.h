// Some words of stored records name pens, windows and the like. In a file they are left-overs of another run.
#pragma once

#include <cstddef>

namespace engine {

// Clears them in all records of a segment that has just been read from a book, and whose arena is sound.
void clearRunTimeValues(std::byte *segment);

} // namespace engine
