// The two files of an open book, and what is free in each: its own, which only a save writes to, and the work
// file, which takes what must leave memory before that.
#pragma once

#include "engine/store/free_space.h"
#include "engine/store/served_file.h"

namespace engine {

struct BookFiles {
    ServedFile book, work;
    FreeSpace bookSpace, workSpace;
};

} // namespace engine
