// A book comes from anywhere: what its records say of others isn't believed.
#pragma once

#include <cstddef>

namespace engine {

// Makes the records of a segment fit to be used that has just been read from a book, and whose arena is
// sound. Words that name pens, windows and the like are left-overs of another run. And a part of an object on
// a page is a record of its own, which nobody else has: where a field leads anywhere else, the object has no
// such part. Each object has a number of its own, too, by which the page finds it.
void prepareRecords(std::byte *segment);

} // namespace engine
