// The two files of an open book: its own, which only a save writes to, and the work file, which takes what
// must leave memory before that.
#pragma once

#include "engine/store/free_space.h"
#include "engine/store/served_file.h"

namespace engine {

struct BookFiles {
    ServedFile book, work;
    FreeSpace workSpace;
    // What belongs to the book in the file but not in memory any more. It stays until the next save is
    // complete.
    std::vector<FreeSpace::Extent> left;

    // Something is no longer needed that has these places, 0 for none.
    void leave(uint32_t position, uint32_t workPosition, uint64_t length) {
        if (position) left.push_back({position, length});
        workSpace.giveBack(workPosition, length);
    }
};

} // namespace engine
