// A book comes from anywhere: what its records say of others isn't believed.
#pragma once

#include <cstddef>

namespace engine {

// Makes the records of a segment fit to be used that has just been read from a book, and whose arena is
// sound. Words that name pens, windows and the like are left-overs of another run. A part of a book, a page
// or an object is a record of its own, which nobody else has: where a field leads anywhere else, there is no
// such part. Each object on a page names what holds it, and has a number of its own, by which the page finds
// it. The tables of handlers have no more room than their records.
void prepareRecords(std::byte *segment);

} // namespace engine
