// Where a save puts what has changed: into places of the file that the saved book does not use. So the old
// book stays whole until the new one is.
//
// When many pages have changed at once, the file is then much longer than what is in it. Later saves close it
// up again: whatever lies far behind gets a new home in front, a few megabytes with each save.
#pragma once

#include "engine/store/free_space.h"
#include "engine/store/served_file.h"

#include <utility>

namespace engine {

class NewHomes {
public:
    using Extents = std::vector<FreeSpace::Extent>;

    // `free` is what the saved book leaves free.
    NewHomes(ServedFile &file, FreeSpace free);

    // These answer a position; 0 with a status when there is no room in the file or on the disk.
    uint32_t take(CallRecord &call, uint64_t length);
    uint32_t put(CallRecord &call, const void *bytes, uint64_t length);
    // The same for something that stands elsewhere until now.
    uint32_t move(CallRecord &call, const void *bytes, uint64_t length, uint32_t oldPosition);

    // Whether something that hasn't changed should move to the front all the same.
    bool isFar(uint32_t position) const { return position >= wantedEnd_; }
    // A place for it there; 0 when it stays for now.
    uint32_t takeCloser(uint32_t oldPosition, uint64_t length);

    // What the new book does not need any more, once it is complete. Position 0 names nothing.
    void leave(uint32_t position, uint64_t length);

    const FreeSpace &free() const { return free_; }
    const Extents &taken() const { return taken_; }
    const Extents &left() const { return left_; }

private:
    ServedFile &file_;
    FreeSpace free_;
    Extents taken_, left_;
    uint64_t wantedEnd_ = FreeSpace::top; // of the file, when it should become shorter
    uint64_t mayMove_ = 4 << 20;          // bytes that have not changed
};

} // namespace engine
